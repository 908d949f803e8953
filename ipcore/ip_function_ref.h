// A callback argument: refers to a callable object of the caller for the length of one call.
// Unlike std::function it allocates nothing, so a lambda with any captures can be passed.
#ifndef DORVANE_IPCORE_IP_FUNCTION_REF_H_
#define DORVANE_IPCORE_IP_FUNCTION_REF_H_

#include <type_traits>
#include <utility>

namespace dorvane {

template <typename Signature>
class IpFunctionRef;

template <typename Result, typename... Arguments>
class IpFunctionRef<Result(Arguments...)> {
 public:
  template <typename Callable>
  requires(!std::is_same_v<std::remove_cvref_t<Callable>, IpFunctionRef> &&
           std::is_invocable_r_v<Result, Callable&, Arguments...>)
      IpFunctionRef(Callable&& callable)  // implicit, so that a lambda can stand in a call
      : object_(const_cast<void*>(static_cast<const void*>(&callable))),
        call_([](void* object, Arguments... arguments) -> Result {
          return (*static_cast<std::remove_reference_t<Callable>*>(object))(
              std::forward<Arguments>(arguments)...);
        }) {}

  Result operator()(Arguments... arguments) const {
    return call_(object_, std::forward<Arguments>(arguments)...);
  }

 private:
  void* object_;
  Result (*call_)(void*, Arguments...);
};

}  // namespace dorvane

#endif  // DORVANE_IPCORE_IP_FUNCTION_REF_H_
