// Zones are found, joined and put in order as boxes. For a host that wants polygons they are made
// boxes for that time.
#ifndef DORVANE_ENGINE_PREP_ZONE_FORMS_H_
#define DORVANE_ENGINE_PREP_ZONE_FORMS_H_

namespace dorvane {

class BoxFormScope {
 public:
  BoxFormScope();
  ~BoxFormScope();
  BoxFormScope(const BoxFormScope&) = delete;
  BoxFormScope& operator=(const BoxFormScope&) = delete;

  // Gives the zones the form that the host wants. They keep exactly the pixels that they own.
  void Finish();

 private:
  const bool wants_polygons_;
};

}  // namespace dorvane

#endif  // DORVANE_ENGINE_PREP_ZONE_FORMS_H_
