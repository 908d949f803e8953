// ListIter walks the linked records of recognition and lets them be taken out on the way: the
// letters of a word (singly linked) and the words of a line (doubly linked).
//
//   using LetterIter = ListIter<&WordChunk::letters, &Letter::next>;
//   using WordIter = ListIter<&TextLineRec::first_word, &WordChunk::next,
//                             &TextLineRec::last_word, &WordChunk::previous>;
//   LetterIter letters{word};
//   while (Letter* letter = ListNext(letters)) ...
//
// After a removal the walk goes on with the record that followed. Whoever removes a record owns it.
//
// Only tests use it so far: recognition walks its lists by hand.
#ifndef DORVANE_ENGINE_RUNTIME_LIST_ITER_H_
#define DORVANE_ENGINE_RUNTIME_LIST_ITER_H_

#include <cstddef>

namespace dorvane {

template <typename Member>
struct MemberOf;
template <typename Owner, typename Field>
struct MemberOf<Field Owner::*> {
  using Record = Owner;
};

// The members that hold the list together: the owner's first record and the link to the next, and
// for a doubly linked list the owner's last record and the link to the previous.
template <auto kFirst, auto kNext, auto kLast = nullptr, auto kPrevious = nullptr>
struct ListIter {
  using Owner = typename MemberOf<decltype(kFirst)>::Record;
  using Node = typename MemberOf<decltype(kNext)>::Record;
  static constexpr bool kDouble = kLast != nullptr;
  static_assert(kDouble == (kPrevious != nullptr));

  Owner* owner;
  Node* previous = nullptr;  // null at the head
  Node* current = nullptr;   // null before the first step, behind the end and after a removal

  explicit ListIter(Owner* list_owner) : owner(list_owner) {}

  // The link that leads on from `previous`.
  Node*& LinkBehindPrevious() const {
    return previous != nullptr ? previous->*kNext : owner->*kFirst;
  }

  // Makes `node` the one before `successor`, or the last of the list.
  void LinkBack(Node* successor, Node* node) const {
    if constexpr (kDouble) {
      (successor != nullptr ? successor->*kPrevious : owner->*kLast) = node;
    }
  }
};

// Steps on and answers the record there, null behind the last.
template <auto kFirst, auto kNext, auto kLast, auto kPrevious>
auto* ListNext(ListIter<kFirst, kNext, kLast, kPrevious>& iter) {
  if (iter.current != nullptr) iter.previous = iter.current;
  return iter.current = iter.LinkBehindPrevious();
}

// Takes the current record out of the list and answers it; null when there is none.
template <auto kFirst, auto kNext, auto kLast, auto kPrevious>
auto* ListRemoveCurrent(ListIter<kFirst, kNext, kLast, kPrevious>& iter) {
  auto* removed = iter.current;
  if (removed == nullptr) return removed;
  iter.LinkBehindPrevious() = removed->*kNext;
  iter.LinkBack(removed->*kNext, iter.previous);
  removed->*kNext = nullptr;
  if constexpr (iter.kDouble) removed->*kPrevious = nullptr;
  iter.current = nullptr;
  return removed;
}

// Puts a record between the previous and the current one; the walk goes on as if it had been there
// before.
template <auto kFirst, auto kNext, auto kLast, auto kPrevious>
void ListInsert(ListIter<kFirst, kNext, kLast, kPrevious>& iter,
                typename ListIter<kFirst, kNext, kLast, kPrevious>::Node* node) {
  auto* successor = iter.LinkBehindPrevious();
  node->*kNext = successor;
  if constexpr (iter.kDouble) node->*kPrevious = iter.previous;
  iter.LinkBack(successor, node);
  iter.LinkBehindPrevious() = node;
  iter.previous = node;
}

}  // namespace dorvane

#endif  // DORVANE_ENGINE_RUNTIME_LIST_ITER_H_
