/*
 * Turns words into a lexicon record: a block of tables with an automaton of arc lists behind it.
 * The words are first translated to codes and sorted, then a tree is made of them from its leaves
 * up, where Add gives equal lists one number, so that words with the same ending share it.
 * WriteAutomaton lays the lists out as bytes, and WriteLexicon puts these behind the tables that
 * lead to them. Codes have to be multiples of 4 up to 188, since labels start at 64 and keep flags
 * in their two lowest bits.
 */
#include "testkit/lexicon_writer.h"

#include <algorithm>
#include <numeric>
#include <stdexcept>

namespace dorvane::testkit {
namespace {

// A link's first byte is below this and a label is not, so the two can be told apart.
constexpr int kFirstLabel = 64;
constexpr size_t kPageSize = 0x10000;
constexpr uint8_t kLastOfWord = 1;
constexpr uint8_t kMoreArcs = 2;

// The places of a record's tables. All records have the same.
constexpr uint32_t kNearLinks = 92;
constexpr uint32_t kNearLinkCount = 47;
constexpr uint32_t kClassDirectory = kNearLinks + 3 * kNearLinkCount;
constexpr uint32_t kClassRecord = kClassDirectory + 2;
constexpr uint32_t kFirstLetters = kClassRecord + 32;
constexpr uint32_t kMapDirectory = kFirstLetters + 144;
constexpr uint32_t kMapEntryLength = 14;
constexpr uint32_t kMap = kMapDirectory + kMapEntryLength;
constexpr uint32_t kFirstMapped = 6;
constexpr uint32_t kMappedCount = 250;
constexpr uint32_t kTablesEnd = kMap + kMappedCount;

// Every arc adds the same number of bytes, so different lists can't get the same key. The lowest
// bit of a code is free for `ends_word`. Keys stay in memory, so the byte order of their numbers
// doesn't matter.
std::string Key(const ArcLists::List& list) {
  std::string key;
  const auto add_number = [&key](int number) {
    key.append(reinterpret_cast<const char*>(&number), sizeof number);
  };
  for (const ArcLists::Arc& arc : list.arcs) {
    key.push_back(static_cast<char>(arc.code | arc.ends_word));
    add_number(arc.below);
  }
  add_number(list.rest);
  return key;
}

template <typename Use>
void ForEachLink(const ArcLists::List& list, Use use) {
  // An arc with nothing below it is passed on too, as a 0 is written for it, while a missing
  // `rest` takes no byte.
  for (const ArcLists::Arc& arc : list.arcs) use(arc.below);
  if (list.rest != ArcLists::kNone) use(list.rest);
}

// The lists that most links lead to, and for each list its place among them.
std::vector<int> MostUsed(const std::vector<ArcLists::List>& lists, size_t count) {
  std::vector<int> uses(lists.size());
  for (const ArcLists::List& list : lists) {
    ForEachLink(list, [&uses](int target) {
      if (target != ArcLists::kNone) ++uses[static_cast<size_t>(target)];
    });
  }
  std::vector<int> order(lists.size());
  std::iota(order.begin(), order.end(), 0);
  std::stable_sort(order.begin(), order.end(), [&uses](int a, int b) {
    return uses[static_cast<size_t>(a)] > uses[static_cast<size_t>(b)];
  });
  order.resize(std::min(count, order.size()));
  return order;
}

// Needs at least one word. A word that ends at `depth` sorts before all longer ones, so only the
// first can be it. The others are split by their code at `depth`, and each group's list is made
// before the arc that leads to it, so `below` is known.
int WriteTree(std::span<const std::string> words, size_t depth, const ArcLists::MakeList& make) {
  const std::string_view read = std::string_view(words.front()).substr(0, depth);
  const bool ends_word = words.front().size() == depth;
  if (ends_word) words = words.subspan(1);
  std::vector<ArcLists::Arc> arcs;
  while (!words.empty()) {
    const char code = words.front()[depth];
    const auto end = std::find_if(words.begin(), words.end(),
                                  [depth, code](const std::string& w) { return w[depth] != code; });
    const auto count = static_cast<size_t>(end - words.begin());
    const bool is_last = words.front().size() == depth + 1;
    const int below = WriteTree(words.first(count), depth + 1, make);
    arcs.push_back({static_cast<uint8_t>(code), is_last, below});
    words = words.subspan(count);
  }
  return make(read, ends_word, std::move(arcs));
}

}  // namespace

int ArcLists::Add(List list) {
  // Lists filled by Define have no key here, so an equal one that is added gets a number of its
  // own.
  const auto [place, is_new] = numbers_.try_emplace(Key(list), static_cast<int>(lists_.size()));
  if (is_new) lists_.push_back(std::move(list));
  return place->second;
}

// Until Define fills it, the list is empty. Written so, it would take no bytes, and links to it
// would lead to whatever comes next.
int ArcLists::Declare() {
  lists_.emplace_back();
  return static_cast<int>(lists_.size()) - 1;
}

void ArcLists::Define(int number, List list) {
  lists_[static_cast<size_t>(number)] = std::move(list);
}

int ArcLists::AddWords(std::span<const std::string> words, const MakeList& make_list) {
  return WriteTree(words, 0, make_list);
}

int ArcLists::AddPlainWords(std::span<const std::string> words) {
  // A word's end is an arc with code 0, which leads to one shared list that holds only the class.
  const Arc end_of_word{0, false, Add({{{0, true, kNone}}})};
  return AddWords(words, [&](std::string_view, bool ends_word, std::vector<Arc> arcs) {
    if (ends_word) arcs.insert(arcs.begin(), end_of_word);
    return Add({std::move(arcs)});
  });
}

// For the single word "a" with code 4 and a `first_page_link` of 2, the lists stand at 1, 3, 5 and
// 9: the class, what follows the a, the first letters and the root. Only the one at 1 gets a short
// link. The link to 3 is a 2 for page 0, then the 3 in two bytes.
Automaton WriteAutomaton(const ArcLists& arc_lists, int first_letters, int first_page_link) {
  std::vector<ArcLists::List> lists = arc_lists.lists();
  lists.push_back({{{0, false, first_letters}}});

  // A list's links have the same length wherever it stands, so all addresses are known before the
  // first byte is written.
  const std::vector<int> near_lists = MostUsed(lists, static_cast<size_t>(first_page_link) - 1);
  std::vector<int> near_place(lists.size(), 0);
  for (size_t i = 0; i < near_lists.size(); ++i) {
    near_place[static_cast<size_t>(near_lists[i])] = static_cast<int>(i) + 1;
  }
  std::vector<uint32_t> address(lists.size());
  uint32_t end = 1;  // no list is at address 0
  for (size_t i = 0; i < lists.size(); ++i) {
    address[i] = end;
    end += static_cast<uint32_t>(lists[i].arcs.size());
    ForEachLink(lists[i], [&](int target) {
      const bool is_short =
          target == ArcLists::kNone || near_place[static_cast<size_t>(target)] != 0;
      end += is_short ? 1 : 3;
    });
  }
  // With a `first_page_link` of 48 there are 16 pages, 1048576 bytes in all. In a further page, a
  // link's first byte would be 64 and look like a label.
  if (end > static_cast<size_t>(kFirstLabel - first_page_link) * kPageSize) {
    throw std::length_error("A lexicon has too many words");
  }

  DataWriter writer;
  writer.U8(0);
  const auto write_link = [&](int target) {
    if (target == ArcLists::kNone) {
      writer.U8(0);
    } else if (const int place = near_place[static_cast<size_t>(target)]; place != 0) {
      writer.U8(static_cast<uint32_t>(place));
    } else {
      const uint32_t to = address[static_cast<size_t>(target)];
      writer.U8(static_cast<uint32_t>(first_page_link) + (to >> 16)).U16(to);
    }
  };
  for (const ArcLists::List& list : lists) {
    for (const ArcLists::Arc& arc : list.arcs) {
      // The flag is also set on the last arc if `rest` follows, whose link stands there without a
      // label.
      const bool more = &arc != &list.arcs.back() || list.rest != ArcLists::kNone;
      const uint32_t flags = (arc.ends_word ? kLastOfWord : 0u) | (more ? kMoreArcs : 0u);
      writer.U8((kFirstLabel + arc.code) | flags);
      write_link(arc.below);
    }
    if (list.rest != ArcLists::kNone) write_link(list.rest);
  }

  Automaton automaton{std::move(writer.bytes), {}, address.back()};
  for (const int list : near_lists) {
    automaton.near_links.push_back(address[static_cast<size_t>(list)]);
  }
  return automaton;
}

// Offsets count from where the record starts, so `writer` may already hold other data.
// `first_page_link` can be 48 at most, as the table has room for 47 near links.
void WriteLexicon(DataWriter& writer, const ArcLists& lists, int first_letters,
                  const LexiconMap& map, const LexiconForm& form) {
  const Automaton automaton = WriteAutomaton(lists, first_letters, form.first_page_link);
  const auto first_page_link = static_cast<uint32_t>(form.first_page_link);
  const size_t start = writer.bytes.size();
  const auto go_to = [&writer, start](uint32_t offset) -> DataWriter& {
    // Fills the gap with zeros. Offsets have to ascend, since going back would cut off what is
    // already written.
    writer.bytes.resize(start + offset);
    return writer;
  };

  go_to(0x04).U8(48).U8(3).U8(1).U8(first_page_link).U8(first_page_link).U8(kFirstLabel);
  go_to(0x0C).U16(kNearLinks).U16(kClassDirectory);
  go_to(0x12).U16(kTablesEnd).U16(kMapDirectory).U8(0).U8(kShiftCode);
  go_to(0x20).U8(kNearLinks).U8(0).U8(0).U8(188);
  go_to(0x2A).U16(kClassDirectory);
  go_to(0x2F).U8(1);
  go_to(0x44).U32(static_cast<uint32_t>(automaton.bytes.size()));
  go_to(0x52).U8(1);

  go_to(kNearLinks);
  for (const uint32_t address : automaton.near_links) writer.U8(address >> 16).U16(address);
  go_to(kClassDirectory).U16(kClassRecord);
  go_to(kClassRecord + 2).U16(kFirstLetters);
  go_to(kClassRecord + 9).U8(automaton.root >> 16).U16(automaton.root);
  go_to(kClassRecord + 19).U8(form.takes_words ? 2 : 0);
  go_to(kMapDirectory).U8(kMapEntryLength).U8(255).U8(0).U8(0).U8(0);
  writer.U8(kFirstMapped).U16(kMappedCount).U16(kMap);
  go_to(kMap);
  for (size_t c = kFirstMapped; c < map.size(); ++c) writer.U8(map[c]);
  writer.Bytes(automaton.bytes);
}

std::string SmallLexicon(std::span<const std::string> words, bool takes_words) {
  constexpr uint8_t kAcuteE = 0xE9;
  LexiconMap map;
  map.fill(255);
  for (uint8_t i = 0; i < 26; ++i) map[size_t{'a'} + i] = map[size_t{'A'} + i] = 4 * (i + 1);
  // The two lowest bits count the shifts: e is 20, so this is 21, and a word gets 184 and 20 for
  // it. Words may only have characters from the map, as 255 would pass for three shifts and a code
  // of 252.
  map[kAcuteE] = map['e'] + 1;
  map['\''] = 168;
  map['.'] = 176;

  std::vector<std::string> codes;
  for (const std::string& word : words) {
    std::string& text = codes.emplace_back();
    for (const char c : word) {
      const uint8_t code = map[static_cast<uint8_t>(c)];
      text.append(code & 3, static_cast<char>(kShiftCode)).push_back(static_cast<char>(code & ~3));
    }
  }
  // The tree needs the order of the codes, not of the characters. "Cat" and "cat" have the same
  // codes, so one of them goes.
  std::sort(codes.begin(), codes.end());
  codes.erase(std::unique(codes.begin(), codes.end()), codes.end());
  ArcLists lists;
  const int first_letters = lists.AddPlainWords(codes);
  DataWriter writer;
  WriteLexicon(writer, lists, first_letters, map, {takes_words ? 2 : 48, takes_words});
  return writer.bytes;
}

}  // namespace dorvane::testkit
