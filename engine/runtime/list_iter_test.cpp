/*
 * Runs the same tests over a singly and a doubly linked list, comparing the names met on a walk
 * with the expected order. The fixture links five words through ListInsert, so building the list
 * already exercises insertion at the end.
 */
#include "engine/runtime/list_iter.h"

#include <gtest/gtest.h>

#include <string>
#include <vector>

namespace dorvane {
namespace {

struct Word {
  char name;
  Word* next = nullptr;
  Word* previous = nullptr;
};
struct Line {
  Word* first = nullptr;
  // Stays null under SingleIter, which maintains no links back.
  Word* last = nullptr;
};
using SingleIter = ListIter<&Line::first, &Word::next>;
using DoubleIter = ListIter<&Line::first, &Word::next, &Line::last, &Word::previous>;

std::string Forward(const Line& line) {
  std::string names;
  for (Word* word = line.first; word != nullptr; word = word->next) names += word->name;
  return names;
}

std::string Backward(const Line& line) {
  std::string names;
  for (Word* word = line.last; word != nullptr; word = word->previous) names += word->name;
  return names;
}

template <typename Iter>
class ListIterTest : public testing::Test {
 protected:
  // A list of the words a to e.
  void SetUp() override {
    Iter iter(&line_);
    for (Word& word : words_) {
      ListInsert(iter, &word);
      // The inserted word becomes the previous one, so the walk is still behind the end and the
      // next insertion appends.
      ASSERT_EQ(ListNext(iter), nullptr);
    }
    ExpectList("abcde");
  }
  void ExpectList(const std::string& names) {
    EXPECT_EQ(Forward(line_), names);
    if (Iter::kDouble) {
      EXPECT_EQ(Backward(line_), std::string(names.rbegin(), names.rend()));
    }
  }

  Line line_;
  // The links point into this vector, so it must not grow while a list is in use.
  std::vector<Word> words_ = {{'a'}, {'b'}, {'c'}, {'d'}, {'e'}};
};
using Iters = testing::Types<SingleIter, DoubleIter>;
TYPED_TEST_SUITE(ListIterTest, Iters);

// Every choice of words to take out, one bit each.
TYPED_TEST(ListIterTest, WalkGoesOnAfterARemoval) {
  for (int removed = 0; removed < 32; ++removed) {
    this->line_ = {};
    // Insertion overwrites the links that the round before left in the words, so clearing the line
    // is enough to start again.
    this->SetUp();
    std::string visited, kept;
    TypeParam iter(&this->line_);
    while (Word* word = ListNext(iter)) {
      visited += word->name;
      // Bit 0 stands for a: a value of 5 takes out a and c and keeps bde.
      if (removed >> (word->name - 'a') & 1) {
        EXPECT_EQ(ListRemoveCurrent(iter), word);
        EXPECT_EQ(word->next, nullptr);
        EXPECT_EQ(ListRemoveCurrent(iter), nullptr);
      } else {
        kept += word->name;
      }
    }
    EXPECT_EQ(visited, "abcde");
    this->ExpectList(kept);
  }
}

TYPED_TEST(ListIterTest, InsertionDoesNotDisturbTheWalk) {
  Word x{'x'}, y{'y'};
  TypeParam iter(&this->line_);
  ListNext(iter);
  // x goes in before a, which stays current, so the next step still leads to b.
  ListInsert(iter, &x);
  EXPECT_EQ(iter.current->name, 'a');
  EXPECT_EQ(ListNext(iter)->name, 'b');
  ListRemoveCurrent(iter);
  ListInsert(iter, &y);  // takes the place of b
  EXPECT_EQ(ListNext(iter)->name, 'c');
  this->ExpectList("xaycde");
}

}  // namespace
}  // namespace dorvane
