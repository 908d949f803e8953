/*
 * Tells pages of known paragraphs word by word and checks that the analysis finds their ends,
 * justification and labels again. Each test describes paragraphs, and TellPage sets them as lines,
 * runs the whole analysis, copies its result into found_ and then strips the zone back to bare
 * lines. Tests either compare found_ with the line numbers that TellPage answers, or run single
 * steps by hand on the stripped zone. Those steps need that stripping, since groups, labels and
 * inactive lines of the first run would get in their way.
 */
#include "engine/document/paragraph_analysis.h"

#include <gtest/gtest.h>

#include <string_view>
#include <vector>

#include "engine/document/document_lifetime.h"
#include "engine/document/document_queries.h"
#include "engine/document/finalisation.h"
#include "engine/document/format_analysis.h"
#include "engine/document/label_paragraphs.h"
#include "engine/document/line_blocks.h"
#include "engine/document/line_groups.h"
#include "engine/document/paragraph_description.h"
#include "engine/runtime/pool.h"
#include "engine/runtime/settings.h"
#include "engine/runtime/status.h"
#include "testkit/told_page.h"
#include "testkit/word_reader.h"

namespace dorvane {
namespace {

constexpr std::string_view kText =
    "The surveyor had left the harbour before dawn and walked along the shore until the sun stood "
    "above the hills, where a small road turned inland between fields of barley and low stone "
    "walls. Nobody met him there, and so he sat down on a milestone to write a few lines about the "
    "weather, the tide and the price of nails in the last village.";

struct Paragraph {
  int indent = 0;   // of the first line
  int hanging = 0;  // of the others
  bool is_flush = false;
  // Added to the normal line height: with 60, the baselines of two paragraphs lie 50 + 60 = 110
  // apart.
  int gap_above = 0;
  std::string_view label = {};  // stands at the left edge, the text behind it at `hanging`
  std::string_view text = kText;
};

class ParagraphAnalysis : public testing::Test {
 protected:
  static constexpr int kWidth = 800, kPitch = testkit::ToldPage::kPitch, kLineHeight = 50;

  void SetUp() override {
    StatusInit();
    reader_.SelectEnglish();
  }
  void TearDown() override {
    // The page has to go first: what the analysis made for it still counts as live until then.
    PageDocumentNewPage();
    EXPECT_EQ(PoolsLiveCount(kFormatAnalysisLifetime), 0);
  }

  // Answers the number of lines.
  int Tell(const Paragraph& paragraph) {
    // Breaks the text greedily into lines of at most kWidth, the indent included. A word must fit
    // into a line by itself; otherwise `first` would not move and the loop would not end.
    std::vector<std::string_view> words;
    for (std::string_view rest = paragraph.text; !rest.empty();) {
      // Behind the last space find answers npos, and the smaller value is then the length of what
      // is left.
      const size_t length = std::min(rest.find(' '), rest.size());
      words.push_back(rest.substr(0, length));
      rest.remove_prefix(std::min(length + 1, rest.size()));
    }
    int lines = 0;
    baseline_ += paragraph.gap_above;
    for (size_t first = 0; first < words.size(); ++lines) {
      const bool has_label = lines == 0 && !paragraph.label.empty();
      // A labelled first line takes its text to the hanging indent, so `indent` has no effect on
      // it.
      const int indent = lines > 0 || has_label ? paragraph.hanging : paragraph.indent;
      int width = 0;
      size_t last = first;
      for (; last < words.size(); ++last) {
        const int longer =
            width + (last > first ? kPitch : 0) + static_cast<int>(words[last].size()) * kPitch;
        if (indent + longer > kWidth) break;
        width = longer;
      }
      // A paragraph's last line stays at its natural width, as in print, and a line of one word
      // has no gap to widen.
      const bool is_stretched = paragraph.is_flush && last < words.size() && last > first + 1;
      page_.Line(1, baseline_, has_label ? 0 : indent);
      // The zone begins at x 100, so the text starts at 100 + indent however wide the label is.
      // With a hanging indent of 80 that is 180.
      if (has_label) page_.Word(paragraph.label).Gap(100 + indent - page_.x());
      int rest = is_stretched ? kWidth - indent - width : 0;
      for (size_t i = first; i < last; ++i) {
        // Shares the space out over the gaps still to come, so that nothing is lost in rounding:
        // 10 over three gaps gives 3, 3 and 4.
        const int wider = i > first ? rest / static_cast<int>(last - i) : 0;
        if (i > first) page_.Gap(kPitch + wider);
        page_.Word(words[i]);
        rest -= wider;
      }
      page_.EndLine();
      baseline_ += kLineHeight;
      first = last;
    }
    return lines;
  }

  // Tells a page of them. Answers the number of each one's last line. Nothing of what the page's
  // analysis has found is left but `found_`.
  std::vector<int> TellPage(const std::vector<Paragraph>& paragraphs) {
    page_ = {};
    baseline_ = 140;
    page_.Zone(1, {100, 100, 100 + kWidth, 1900});
    std::vector<int> last_lines;
    int lines = 0;
    for (const Paragraph& paragraph : paragraphs) {
      lines += Tell(paragraph);
      // Lines are numbered from 0 through the whole page: paragraphs of four and five lines end at
      // 3 and 8.
      last_lines.push_back(lines - 1);
    }
    page_.End();
    // Must come before the analysis below, which is to work with this width.
    for (DocFont& font : CurrentDocument().fonts) font.char_width = 2000;  // as they are told
    FinalizePageDocument(Finalisation::kAnalysis);
    found_.clear();
    for (const LineGroup* group = Zone().groups; group != nullptr; group = group->next) {
      const LineGroupMember& member = *group->members;
      // Copied by value, because the groups are freed right below. The first member stands for the
      // reading that was kept.
      found_.push_back({member.line->number, member.paragraph->justification});
    }
    LineGroupsFree(Zone());
    LineBlocksFree(Zone());
    FaListsFree();
    for (DocLine& line : Zone().lines) {
      // A label left on a line would make GrowMember end the paragraph before it, whatever the
      // votes say.
      line.label_white = nullptr;
      // Lines taken out by blocks come back, so that later steps walk over the full text.
      line.flags &= ~uint32_t{kLineInactive};
    }
    return last_lines;
  }

  // Looks through every reading of the group that begins at `first`, not just the first one. Null
  // means that no reading runs exactly from `first` to `last`.
  static const LineGroupMember* MemberBetween(int first, int last) {
    for (const LineGroup* group = Zone().groups; group != nullptr; group = group->next) {
      const LineGroupMember* member = group->members;
      while (member != nullptr && member->line->number != last) member = member->next;
      if (group->first_line->number == first && member != nullptr) return member;
    }
    return nullptr;
  }

  // Needs a told page, as it takes the first zone without a check.
  static DocZone& Zone() { return *CurrentDocument().page.zones.first; }

  struct Found {
    int last_line = 0;
    Justification justification = Justification::kUndecided;
  };
  std::vector<Found> found_;

  testkit::WordReader reader_;
  testkit::ToldPage page_;
  int baseline_ = 140;
};

// Uncertain ends leave other readings beside the right one.
TEST_F(ParagraphAnalysis, EndsAreFound) {
  constexpr auto kFlush = Justification::kFlush, kRagged = Justification::kRagged;
  const struct {
    const char* what;
    Justification justification;
    std::vector<Paragraph> paragraphs;
  } cases[] = {
      {"first lines are indented", kRagged, {{.indent = 60}, {.indent = 60}, {.indent = 60}}},
      {"justified", kFlush, {{.indent = 60, .is_flush = true}, {.indent = 60, .is_flush = true}}},
      {"with space between them", kRagged, {{}, {.gap_above = 60}, {.gap_above = 60}}},
      {"a hanging indent", kRagged, {{.hanging = 80}, {.hanging = 80}}},
      {"numbers", kRagged, {{.hanging = 80, .label = "1."}, {.hanging = 80, .label = "2."}}},
      {"bullets", kRagged, {{.hanging = 60, .label = "\x95"}, {.hanging = 60, .label = "\x95"}}},
  };
  for (const auto& [what, justification, paragraphs] : cases) {
    // Each case is checked twice: the complete analysis must have settled on the right ends, and
    // then the building of groups alone must at least offer the right reading among others.
    const std::vector<int> last_lines = TellPage(paragraphs);
    // Fatal on purpose, since the loop below uses one index for both lists.
    ASSERT_EQ(found_.size(), last_lines.size()) << what;
    for (size_t i = 0; i < found_.size(); ++i) {
      EXPECT_EQ(found_[i].last_line, last_lines[i]) << what;
      EXPECT_EQ(found_[i].justification, justification) << what;
    }
    ParagraphGroupsBuild(Zone());
    int first = 0;
    for (const int last : last_lines) {
      const LineGroupMember* member = MemberBetween(first, last);
      ASSERT_NE(member, nullptr) << what << ", lines " << first << " to " << last;
      EXPECT_EQ(member->paragraph->justification, justification) << what;
      // The line height told by the page. The wider step between paragraphs, 110 in the third
      // case, must not enter the average.
      EXPECT_EQ(FuzzyAverageMean(*member->paragraph->Average(FuzzyType::kLineSpacing)), 50);
      first = last + 1;
    }
  }
}

// Without an indent, quotation marks alone tell that somebody else speaks.
TEST_F(ParagraphAnalysis, SpeechBeginsParagraphs) {
  // A hexadecimal escape takes in all the hexadecimal digits behind it, so the word after \x93
  // must not begin with a digit or a letter from A to F.
  const std::vector<int> last_lines = TellPage(
      {{.text = "\x93Where did he go?\x94"},
       {.text = "\x93The road turned inland between fields of barley and low stone walls.\x94"},
       {.text =
            "\x93He left before dawn and walked along the shore until the sun stood high.\x94"}});
  ASSERT_EQ(found_.size(), last_lines.size());
  for (size_t i = 0; i < found_.size(); ++i) EXPECT_EQ(found_[i].last_line, last_lines[i]);
}

// All lines are full.
TEST_F(ParagraphAnalysis, AnswersBeginParagraphs) {
  // The four lines have 37 to 39 characters with their quotation marks, and no indent or extra
  // space, so neither length nor position sets one apart from another.
  const std::vector<int> last_lines =
      TellPage({{.text = "\"They sold the boat in the old town.\""},
                {.text = "\"To whom was it sold in the old town?\""},
                {.text = "\"A man who wants to live on it alone.\""},
                {.text = "\"Then we must find him before he goes.\""}});
  ASSERT_EQ(found_.size(), last_lines.size());
  for (size_t i = 0; i < found_.size(); ++i) EXPECT_EQ(found_[i].last_line, last_lines[i]);
}

// Both are full lines, but each has its label.
TEST_F(ParagraphAnalysis, RowsAreParagraphsOfTheirOwn) {
  TellPage({{.hanging = 300, .label = "Monday", .text = "Soup with a small salad"},
            {.hanging = 300, .label = "Tuesday", .text = "Baked potatoes and herbs"}});
  ParagraphGroupsBuild(Zone());
  // What is tested is the absence of a reading: not even an uncertain one may join the two rows.
  EXPECT_EQ(MemberBetween(0, 1), nullptr);
}

// Replies of one line each, between longer ones. Nothing else tells where they begin.
TEST_F(ParagraphAnalysis, IndentedLinesBeginParagraphs) {
  std::vector<Paragraph> dialogue;
  for (const std::string_view text :
       {"I never saw the garden so fine", "You were not there when we came here in May",
        "Perhaps I was", "You always say so when you must",
        "And you know what I mean before I have said it", "It is a plain fact and no more",
        "Facts do not complain as you do", "The river then or would you sooner stay"}) {
    // Stretching touches the replies that wrap, and there each line but the last. A reply of one
    // line is its own last line and keeps its natural width.
    dialogue.push_back({.indent = 60, .is_flush = true, .text = text});
  }
  const std::vector<int> last_lines = TellPage(dialogue);
  ASSERT_EQ(found_.size(), last_lines.size());
  for (size_t i = 0; i < found_.size(); ++i) EXPECT_EQ(found_[i].last_line, last_lines[i]);
}

TEST_F(ParagraphAnalysis, JustifiedTextLeavesNoDoubt) {
  const std::vector<int> last_lines =
      TellPage({{.indent = 60, .is_flush = true}, {.indent = 60, .is_flush = true}});
  ParagraphGroupsBuild(Zone());
  const LineGroup* group = Zone().groups;
  for (const int last : last_lines) {
    ASSERT_NE(group, nullptr);
    // One member in each group means that no end was doubtful enough for a fork.
    EXPECT_EQ(group->members->next, nullptr);
    EXPECT_EQ(group->members->line->number, last);
    group = group->next;
  }
  // No group is left over, so no paragraph was split further.
  EXPECT_EQ(group, nullptr);
}

// Builds the groups by hand from the known line numbers, so that PpdLabelTabs is tested without
// the votes or the search.
TEST_F(ParagraphAnalysis, LabelsAreFoundBeforeTheirText) {
  const std::vector<int> last_lines =
      TellPage({{.hanging = 80, .label = "1."}, {.hanging = 80, .label = "2."}, {.gap_above = 80}});
  int first = 0;
  for (const int last : last_lines) {
    LineGroup* group = nullptr;
    for (DocLine& line : Zone().lines) {
      if (line.number == first)
        group = LineGroupAtLine(line, ParagraphKind::kNormal);
      else if (line.number > first && line.number <= last)
        LineGroupMemberExtend(*group->members);
    }
    first = last + 1;
  }
  PpdLabelTabs(Zone(), nullptr);
  const DocLine* plain = nullptr;
  for (const LineGroup* group = Zone().groups; group != nullptr; group = group->next) {
    const DocLine& line = *group->first_line;
    const FuzzyAverage* tab = group->members->paragraph->Average(FuzzyType::kFirstTab);
    // The last group is the paragraph with space above it and no label, so neither a label nor a
    // tab may be found there.
    if (group->next == nullptr) {
      EXPECT_EQ(line.label_white, nullptr);
      EXPECT_EQ(tab, nullptr);
      plain = &line;
    } else {
      EXPECT_EQ(line.label_white, line.whites.first);
      ASSERT_NE(tab, nullptr);
      // The tab is the hanging indent, measured from the zone's left edge and not from the page's.
      EXPECT_EQ(FuzzyAverageMean(*tab), 80);
    }
  }
  // Shows that the walk did reach the plain paragraph, as the checks inside the loop would pass
  // unnoticed on a zone without groups.
  ASSERT_NE(plain, nullptr);

  // All three go into the document; the two numbered ones are of one kind.
  LineGroupPpdsMakePermanent(Zone());
  EXPECT_EQ(Zone().groups->members->paragraph, Zone().groups->next->members->paragraph);
  // The second description was merged into the first, which is now used by both groups; the plain
  // one matches neither.
  EXPECT_EQ(Zone().groups->members->paragraph->usage_count, 2);
  EXPECT_NE(Zone().groups->members->paragraph, Zone().groups->next->next->members->paragraph);
}

// The document knows numbered paragraphs already when two more come as a block.
TEST_F(ParagraphAnalysis, BlocksOfLabelsAndTextBecomeParagraphs) {
  const std::vector<int> last_lines = TellPage({{.hanging = 80, .label = "1."},
                                                {.hanging = 80, .label = "2."},
                                                {.hanging = 80, .label = "3."}});
  LineGroup* known = LineGroupAtLine(*Zone().lines.first, ParagraphKind::kNormal);
  DocLine* line = Zone().lines.first;
  // Adds a line for each step and stops with `line` at the last line of the first paragraph, so
  // line->next below begins the second.
  for (; line->number < last_lines[0]; line = line->next) LineGroupMemberExtend(*known->members);
  PpdLabelTabs(Zone(), nullptr);
  // Only a permanent description can be found again when the block is matched.
  LineGroupPpdsMakePermanent(Zone());

  TpdRecord table;
  // The block has to agree with the known paragraph, so it borrows its font.
  table.font = known->members->paragraph->font;
  LineBlock block;
  block.description = &table;
  block.first_line = line->next;
  block.last_line = Zone().lines.last;
  // A narrow column for the labels and one that starts at 80, the hanging indent of the known
  // paragraph.
  block.columns = {{.left = 0, .right = 40}, {.left = 80, .right = kWidth}};
  // Lines inside a block are out of the normal flow. The conversion has to bring them back, which
  // is checked right after it.
  for (DocLine* in = block.first_line; in != nullptr; in = in->next) in->flags |= kLineInactive;
  ASSERT_TRUE(BlockAsLabelledParagraphs(block));
  for (const DocLine& any : Zone().lines) EXPECT_TRUE(any.IsActive());
  LineGroup* group = Zone().groups;
  for (const int last : last_lines) {
    ASSERT_NE(group, nullptr);
    EXPECT_EQ(group->members->line->number, last);
    // The new groups share the description already in the document instead of bringing equal ones
    // of their own.
    EXPECT_EQ(group->members->paragraph, known->members->paragraph);
    EXPECT_EQ(group->first_line->label_white, group->first_line->whites.first);
    group = group->next;
  }
  EXPECT_EQ(group, nullptr);
}

// The counterpart of the test above, with the same columns but no group made permanent beforehand.
// A refusal must leave everything as it was: the lines stay inactive and no group appears.
TEST_F(ParagraphAnalysis, OtherBlocksStay) {
  TellPage({{.hanging = 80, .label = "1."}});
  TpdRecord table;
  LineBlock block;
  block.description = &table;
  block.first_line = Zone().lines.first;
  block.last_line = Zone().lines.last;
  block.columns = {{.left = 0, .right = 40}, {.left = 80, .right = kWidth}};
  for (DocLine& line : Zone().lines) line.flags |= kLineInactive;
  EXPECT_FALSE(BlockAsLabelledParagraphs(block)) << "the document has no such paragraphs";
  for (const DocLine& line : Zone().lines) EXPECT_FALSE(line.IsActive());
  EXPECT_EQ(Zone().groups, nullptr);
}

}  // namespace
}  // namespace dorvane
