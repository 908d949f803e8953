// DocList: the linked lists of the page-text document. Records carry their own links, `next` and
// `previous`, so a pass may take them out, or put others in, while it walks.
//
//   for (DocLine& line : zone.lines) ...
//
// A list doesn't own its records: whoever takes one out frees it.
#ifndef DORVANE_ENGINE_DOCUMENT_DOC_LIST_H_
#define DORVANE_ENGINE_DOCUMENT_DOC_LIST_H_

namespace dorvane {

template <typename Node>
struct DocList {
  struct Iterator {
    Node& operator*() const { return *node; }
    Iterator& operator++() {
      node = node->next;
      return *this;
    }
    friend bool operator==(const Iterator&, const Iterator&) = default;

    Node* node;
  };

  Iterator begin() const { return {first}; }
  Iterator end() const { return {nullptr}; }
  bool IsEmpty() const { return first == nullptr; }

  void Append(Node* node) { InsertAfter(last, node); }

  // Null stands before the first.
  void InsertAfter(Node* place, Node* node) {
    node->previous = place;
    node->next = place != nullptr ? place->next : first;
    (place != nullptr ? place->next : first) = node;
    (node->next != nullptr ? node->next->previous : last) = node;
  }

  void Remove(Node* node) {
    (node->previous != nullptr ? node->previous->next : first) = node->next;
    (node->next != nullptr ? node->next->previous : last) = node->previous;
    node->previous = node->next = nullptr;
  }

  // Takes all out and hands each to `free`.
  template <typename Free>
  void Clear(Free free) {
    Node* node = first;
    first = last = nullptr;
    while (node != nullptr) {
      Node* next = node->next;
      free(node);
      node = next;
    }
  }

  Node* first = nullptr;
  Node* last = nullptr;
};

}  // namespace dorvane

#endif  // DORVANE_ENGINE_DOCUMENT_DOC_LIST_H_
