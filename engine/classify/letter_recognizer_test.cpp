/*
 * Runs RecognizeLetter on drawn blocks of ink and checks the readings and flags it leaves. The
 * character set loaded here has codes but no templates, so a reading comes from the test itself,
 * from a learnt glyph or from a rule of the recogniser. Whether the letter was classified shows in
 * the kChosenInMode flags. Resolution, status, settings and learnt glyphs are shared by the whole
 * process, so the fixture sets up what it needs before each test and clears it afterwards.
 */
#include "engine/classify/letter_recognizer.h"

#include <gtest/gtest.h>

#include "engine/classify/adaptive_templates.h"
#include "engine/classify/word.h"
#include "engine/lines/recognition_resolution.h"
#include "engine/runtime/settings.h"
#include "engine/runtime/status.h"
#include "testkit/character_set_writer.h"
#include "testkit/letter_art.h"

namespace dorvane {
namespace {

using testkit::DrawnLetter;

// Without templates the classifiers add nothing, but a letter's flags tell whether they ran.
class LetterRecognizer : public testing::Test {
 protected:
  // The 7 needs its class kDigit, as the recogniser asks for a new classification of digits by
  // class and not by code. Row limits in the tests below are worked out for a resolution of 300.
  void SetUp() override {
    SetRecognitionResolution(300, 300);
    MpdResolutionChanged(0);
    MpdPageStart();
    ASSERT_TRUE(testkit::LoadCharacters({{.code = '#'},
                                         {.code = '-'},
                                         {.code = '.'},
                                         {.code = 'c'},
                                         {.code = 'e'},
                                         {.code = 'x'},
                                         {.code = 'y'},
                                         {.code = 'z'},
                                         {.code = '7', .char_class = kDigit}}));
  }
  // The tests change the loaded-lexicons status and the resolution mode; without the reset the
  // next test would start with other thresholds.
  void TearDown() override {
    MpdSessionEnd();
    CharacterSetsFree();
    StatusInit();
    SettingsDefaults();
  }

  struct Outcome {
    std::string readings;
    uint32_t flags;
  };
  // Recognises a solid block of 20 by 30 with the given guesses. The word has no line, so the
  // rules that need an x-height or a baseline stay out of the result.
  static Outcome Recognize(const std::vector<std::pair<const char*, int>>& guesses, int mode,
                           bool only_if_weak, uint32_t flags = 0, uint32_t word_flags = 0) {
    DrawnLetter drawn(std::vector<std::string>(30, std::string(20, '#')));
    for (const auto& [text, confidence] : guesses) {
      GuessInsert(drawn.letter, text, nullptr, confidence, kFromClassifier);
    }
    // Assigned after the guesses are in, so that the letter starts with exactly these flags.
    drawn.letter.flags = flags;
    WordChunk word;
    word.flags = word_flags;
    word.box = drawn.letter.box;
    const int confidence = RecognizeLetter(word, drawn.letter, mode, only_if_weak);
    // The returned confidence must be that of the first reading left after pruning, or 0 when none
    // is left.
    EXPECT_EQ(confidence, drawn.letter.guesses ? drawn.letter.guesses->confidence : 0);
    return {drawn.Readings(), drawn.letter.flags};
  }
};

TEST_F(LetterRecognizer, WeakReadingsAreClassifiedAgain) {
  struct Case {
    int confidence;
    bool has_lexicons;
    ResolutionMode resolution;
    int mode;
    bool is_classified;
  };
  // The limit itself is not weak: 400 stays and 399 is classified. Without lexicons the limit is
  // 700 in normal resolution; on a coarse page with lexicons it is 250, 400 or 200 by mode.
  const Case cases[] = {
      {750, false, ResolutionMode::kNormal, 0, false},
      {699, false, ResolutionMode::kNormal, 0, true},
      {400, true, ResolutionMode::kNormal, 0, false},
      {399, true, ResolutionMode::kNormal, 2, true},
      {250, true, ResolutionMode::kCoarse, 0, false},
      {399, true, ResolutionMode::kCoarse, 1, true},
      {200, true, ResolutionMode::kCoarse, 2, false},
  };
  for (const Case& test : cases) {
    StatusSet(StatusWord::kLexiconsLoaded, test.has_lexicons);
    SettingSet(Setting::kResolutionMode, static_cast<int32_t>(test.resolution));
    // The shift relies on kChosenInMode0 to kChosenInMode2 being the three lowest bits, in that
    // order.
    EXPECT_EQ(Recognize({{"x", test.confidence}}, test.mode, true).flags,
              test.is_classified ? 1u << test.mode : 0)
        << test.confidence << " in mode " << test.mode;
  }
  // Confidence 10 is below every threshold, yet without only_if_weak and without flags nothing is
  // classified.
  EXPECT_EQ(Recognize({{"x", 10}}, 0, false).flags, 0u);
}

TEST_F(LetterRecognizer, FlagsAskForAClassification) {
  struct Case {
    const char* text;
    uint32_t flags, word_flags;
    uint32_t flags_after;
  };
  // All run in mode 1 with confidence 900, so only flags or the digit rule can ask. kClassifyAgain
  // is always cleared, but does nothing more once some mode has chosen the letter. kMinorityKind
  // outlives the classification, while kSkipTemplates, kPiecesCutAway and kCapitalDropped are used
  // up by it. A digit must have been chosen in this very mode: being chosen in mode 0 is not
  // enough.
  const Case cases[] = {
      {"x", kClassifyAgain, 0, kChosenInMode1},
      {"x", kClassifyAgain | kChosenInMode0, 0, kChosenInMode0},
      {"x", kMinorityKind, 0, kMinorityKind | kChosenInMode1},
      {"x", kSkipTemplates, 0, kChosenInMode1},
      {"x", kPiecesCutAway, 0, kChosenInMode1},
      {"x", kCapitalDropped, 0, kChosenInMode1},
      {"x", 0, kTopsFitUpperLine, kChosenInMode1},
      {"7", kChosenInMode0, 0, kChosenInMode0 | kChosenInMode1},
      {"7", kChosenInMode1, 0, kChosenInMode1},
  };
  for (const Case& test : cases) {
    EXPECT_EQ(Recognize({{test.text, 900}}, 1, false, test.flags, test.word_flags).flags,
              test.flags_after)
        << std::hex << test.flags << ' ' << test.word_flags;
  }
}

// The cells of a learnt glyph are too large to tell an n from an o there.
TEST_F(LetterRecognizer, SmallLettersAreClassifiedThoughTheyWereLearnt) {
  const struct {
    size_t height;
    // The limit is 17 * height <= 300: 14 rows give 238 and are too small, 20 rows give 340 and
    // are not.
    bool is_classified;
  } cases[] = {{14, true}, {20, false}};
  for (const auto& [height, is_classified] : cases) {
    const std::vector<std::string> art(height, "###....###");
    DrawnLetter learnt(art), same(art);
    Guess* guess = GuessInsert(learnt.letter, "x", nullptr, 900, kFromClassifier);
    for (int i = 0; i < 9; ++i) MpdMatchLetter(learnt.letter, *guess, MpdEvidence::kHost, 0);
    // 700 is the highest of the weak thresholds, so a confidence above it shows that the size, not
    // a weak reading, asked for the classification.
    EXPECT_GT(RecognizeLetter(WordChunk(), same.letter, 0, true), 700) << height;
    EXPECT_EQ(same.letter.HasFlags(kChosenInMode0), is_classified) << height;
  }
}

TEST_F(LetterRecognizer, WeakReadingsBehindAStrongOneGo) {
  // What lies more than 500 behind the first reading goes. Here the least is 900 - 500 = 400, so
  // 420 stays and 350 does not.
  EXPECT_EQ(Recognize({{"x", 900}, {"y", 420}, {"z", 350}}, 0, false).readings, "x 900, y 420");
  // Both others are below 400, but the c stays because an e leads.
  EXPECT_EQ(Recognize({{"e", 900}, {"x", 300}, {"c", 100}}, 0, false).readings, "e 900, c 100");
  // Pruning starts only above 500, so even a reading of 1 stays here.
  EXPECT_EQ(Recognize({{"x", 500}, {"y", 1}}, 0, false).readings, "x 500, y 1");
}

// A word whose letters touch is a dark block as wide as a dash, a letter that has filled in one as
// round as a full stop.
TEST_F(LetterRecognizer, MarksAreLow) {
  TextLineRec line;
  line.references.is_known = true;
  line.references.x_height = 20;
  line.box = {0, 0, 999, 31};
  WordChunk word;
  word.line = &line;
  const struct {
    const char* mark;
    size_t width, height;
    bool stays;
  } cases[] = {{"-", 60, 4, true},
               {"-", 60, 25, false},
               {".", 14, 14, true},
               {".", 17, 17, false},
               {".", 20, 20, false}};
  for (const auto& [mark, width, height, stays] : cases) {
    DrawnLetter drawn(std::vector<std::string>(height, std::string(width, '#')));
    GuessInsert(drawn.letter, mark, nullptr, 900, kFromClassifier);
    RecognizeLetter(word, drawn.letter, 0, true);
    EXPECT_EQ(drawn.letter.guesses != nullptr, stays) << mark << ' ' << height;
  }
}

// No template fits them.
TEST_F(LetterRecognizer, FlatMarksOnTheBaselineAreFullStops) {
  TextLineRec line;
  line.references.is_known = true;
  line.references.x_height = 24;
  WordChunk word;
  word.line = &line;
  const struct {
    size_t width, height;
    int above_baseline;
    const char* readings;
  } cases[] = {{6, 3, 0, ". 700"}, {6, 3, 10, ""}, {12, 3, 0, ""}, {12, 6, 0, ""}};
  for (const auto& [width, height, above_baseline, readings] : cases) {
    DrawnLetter drawn(std::vector<std::string>(height, std::string(width, '#')));
    // Rows count downwards, so a baseline with a larger number lies below the block.
    line.references.baseline = drawn.letter.box.bottom + above_baseline;
    RecognizeLetter(word, drawn.letter, 0, true);
    EXPECT_EQ(drawn.Readings(), readings) << width << 'x' << height << ' ' << above_baseline;
  }
}

// As the point of an amount in figures of double height is, which looks like a filled-in #.
TEST_F(LetterRecognizer, ATallBlockOnTheBaselineIsAFullStop) {
  TextLineRec line;
  line.references.is_known = true;
  line.references.x_height = 60;
  WordChunk word;
  word.line = &line;
  // With x-height 60 the bottom may be 7 rows off the baseline. At 0 the # gives way to a stop; at
  // 20 it stays, since 8 * 20 > 60.
  for (const int above_baseline : {0, 20}) {
    DrawnLetter drawn(std::vector<std::string>(20, std::string(10, '#')));
    GuessInsert(drawn.letter, "#", nullptr, 900, kFromClassifier);
    line.references.baseline = drawn.letter.box.bottom + above_baseline;
    RecognizeLetter(word, drawn.letter, 0, true);
    EXPECT_EQ(drawn.letter.Text(), above_baseline == 0 ? "." : "#");
  }
}

}  // namespace
}  // namespace dorvane
