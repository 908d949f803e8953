/*
 * Draws glyphs as rows of characters, has the store learn them under given readings and checks
 * what the same or another glyph then reads as. The fixture loads a small character set and starts
 * a page at 300 dpi. Learn and Read each draw a fresh letter, so what was learnt reaches a reading
 * only through the store. That store is shared state and expectations build on what was learnt
 * before, so the order of calls within a test matters.
 */
#include "engine/classify/adaptive_templates.h"

#include <gtest/gtest.h>

#include <random>

#include "engine/classify/recognition_data.h"
#include "engine/classify/word.h"
#include "engine/lines/recognition_resolution.h"
#include "engine/runtime/settings.h"
#include "engine/runtime/status.h"
#include "testkit/character_set_writer.h"
#include "testkit/letter_art.h"

namespace dorvane {
namespace {

using testkit::DrawnLetter;
using Art = std::vector<std::string>;

constexpr uint32_t kWord = 0x1234;

// A black box with a hole, its sides as thick as `stroke`: Ring(20, 25, 4) leaves a hole 12 wide
// and 17 high. A stroke of half the width or more leaves no hole.
Art Ring(int width, int height, int stroke) {
  Art art;
  for (int y = 0; y < height; ++y) {
    std::string& line = art.emplace_back(static_cast<size_t>(width), '#');
    if (y < stroke || y >= height - stroke) continue;
    for (int x = stroke; x < width - stroke; ++x) line[static_cast<size_t>(x)] = '.';
  }
  return art;
}

// Both diagonals, two pixels wide. In the top row the second pixels would fall at -1 and at
// `size`, outside the string, so they are clamped to the edges.
Art Cross(int size) {
  Art art(static_cast<size_t>(size), std::string(static_cast<size_t>(size), '.'));
  for (int i = 0; i < size; ++i) {
    for (const int x : {i, size - 1 - i, std::max(i - 1, 0), std::min(size - i, size - 1)}) {
      art[static_cast<size_t>(i)][static_cast<size_t>(x)] = '#';
    }
  }
  return art;
}

class AdaptiveTemplates : public testing::Test {
 protected:
  void SetUp() override {
    ASSERT_TRUE(testkit::LoadCharacters({{.code = 'o'},
                                         {.code = 'x'},
                                         {.code = 'r'},
                                         {.code = 'n'},
                                         {.code = 191, .char_class = kOpeningMark},
                                         {.code = '-', .char_class = kHyphenMark},
                                         {.code = 173, .char_class = kHyphenMark}}));
    StatusSet(StatusWord::kLexiconsLoaded, 1);
    StartPage(300);
  }
  void TearDown() override {
    // The session ends while the character set is still loaded, and the count must be back at 0 so
    // that no class reaches the next test.
    MpdSessionEnd();
    EXPECT_EQ(StatusGet(StatusWord::kTemplateClasses), 0);
    CharacterSetsFree();
    StatusInit();
    SettingsDefaults();
  }

  // The resolution is set first, because MpdResolutionChanged takes it over into the context's
  // part of the store.
  static void StartPage(int dpi, int context = 0) {
    SetRecognitionResolution(dpi, dpi);
    MpdResolutionChanged(context);
    MpdPageStart();
  }

  // Reads the letter as `text` and learns it.
  static const MpdAlter* Learn(const Art& art, const char* text,
                               MpdEvidence evidence = MpdEvidence::kLexicon, int times = 1,
                               uint32_t word = kWord) {
    // Points into the store and not at the drawn letter, so it outlives the loop and shows what
    // later calls do to the reading.
    const MpdAlter* alter = nullptr;
    for (int i = 0; i < times; ++i) {
      DrawnLetter drawn(art);
      Guess* guess = GuessInsert(drawn.letter, text, nullptr, 900, kFromClassifier);
      MpdMatchLetter(drawn.letter, *guess, evidence, word);
      alter = MpdFindAlter(*guess);
    }
    return alter;
  }

  static std::string Read(const Art& art, int word_left = 0, int mode = 0) {
    DrawnLetter drawn(art);
    WordChunk word;
    // A negative `word_left` makes the word begin before the letter, which then no longer stands
    // at its start.
    word.box = {word_left, 0, 400, 50};
    const int best = MpdPrecheckLetter(drawn.letter, word, 100, mode);
    // The guesses are kept best first, so the first one must have the confidence that the call
    // returned.
    EXPECT_EQ(best, drawn.letter.guesses != nullptr ? drawn.letter.guesses->confidence : 0);
    return drawn.Readings();
  }
};

TEST_F(AdaptiveTemplates, WhatWasLearntIsRecognised) {
  EXPECT_EQ(Read(Ring(20, 25, 4)), "");
  Learn(Ring(20, 25, 4), "o");
  Learn(Cross(22), "x");
  EXPECT_EQ(StatusGet(StatusWord::kTemplateClasses), 2);
  EXPECT_EQ(Read(Ring(20, 25, 4)), "o 640") << "as high as a quality of 32 can rise";
  EXPECT_EQ(Read(Cross(22)), "x 640");
  EXPECT_EQ(Read(Ring(20, 50, 4)), "");

  Learn(Ring(20, 25, 4), "o", MpdEvidence::kHost, 2);
  EXPECT_EQ(Read(Ring(20, 25, 4)), "o 925") << "as good as its best reading, and 25 for the word";
  Art thick_top = Ring(20, 25, 4);
  // Fills the topmost row of the hole: 12 black pixels more than in the learnt ring.
  thick_top[4] = thick_top[0];
  const std::string bolder = Read(thick_top);
  // Strings compare character by character, which ranks the confidences rightly as long as they
  // have three digits.
  EXPECT_TRUE(bolder > "o 400" && bolder < "o 900") << bolder;
}

TEST_F(AdaptiveTemplates, EvidenceMakesAReadingSteady) {
  const Art art = Ring(20, 25, 4);
  EXPECT_EQ(Learn(art, "o", MpdEvidence::kLetters)->quality, 30);
  EXPECT_EQ(Learn(art, "o", MpdEvidence::kLetters)->quality, 31);
  EXPECT_EQ(Learn(art, "o")->quality, 33);
  EXPECT_EQ(Learn(art, "o")->word, kWord);
  // A second word, 99 after kWord, replaces the signature by the mark for several words.
  EXPECT_EQ(Learn(art, "o", MpdEvidence::kLexicon, 1, 99)->word, MpdAlter::kSeveralWords);
  EXPECT_EQ(Learn(art, "o", MpdEvidence::kHost)->quality, 67);
  // One more host reading adds only 4 here. The step to 67 above is not that of one reading from
  // 33, as two lexicon readings lie between.
  EXPECT_EQ(Learn(art, "o", MpdEvidence::kHost)->quality, 71);
  EXPECT_EQ(StatusGet(StatusWord::kTemplateClasses), 1);
}

TEST_F(AdaptiveTemplates, AGlyphThatReadsOtherwiseIsPenalised) {
  const MpdAlter* ring = Learn(Ring(20, 25, 4), "o");
  Learn(Ring(20, 25, 4), "x");
  EXPECT_EQ(StatusGet(StatusWord::kTemplateClasses), 2);
  // The pointer is from before the second reading was learnt: that call put its own class beside
  // this one and penalised this reading.
  EXPECT_EQ(ring->penalties, 2);
  EXPECT_EQ(ring->tolerance, 100);
  EXPECT_EQ(ring->quality, 30);
  MpdAlter restored = *ring;
  restored.tolerance = 0;  // of a saved state
  // A tolerance of 0 must not be divided by. The 350 lies halfway between the floor of 100 and
  // 600, twenty times the quality of 30, just as 50 is half of the tolerance of 100 seen above.
  EXPECT_EQ(MpdMatchConfidence(50, restored, 100), 350);
}

TEST_F(AdaptiveTemplates, OpeningMarksStartWords) {
  Learn(Ring(20, 25, 4), "\xBF", MpdEvidence::kHost);
  EXPECT_NE(Read(Ring(20, 25, 4), 0), "");
  EXPECT_EQ(Read(Ring(20, 25, 4), -50), "");
}

TEST_F(AdaptiveTemplates, SoftHyphensAreLearntAsHyphens) {
  DrawnLetter drawn(Art(3, "#########"));
  Guess* guess = GuessInsert(drawn.letter, "\xAD", nullptr, 900, kFromClassifier);
  MpdMatchLetter(drawn.letter, *guess, MpdEvidence::kHost, 0);
  // The caller's guess keeps its soft hyphen; only the learnt reading becomes a plain one.
  EXPECT_EQ(guess->FirstCode(), 173);
  EXPECT_EQ(Read(Art(3, "#########")).substr(0, 2), "- ");
}

TEST_F(AdaptiveTemplates, TouchingLettersAreLearntTogether) {
  DrawnLetter r(Ring(10, 20, 3)), n(Cross(20), 10, 0), x(Ring(12, 20, 3), 30, 0);
  r.letter.next = &n.letter;
  n.letter.next = &x.letter;
  GuessInsert(r.letter, "r", nullptr, 900, kFromClassifier);
  GuessInsert(n.letter, "n", nullptr, 800, kFromClassifier);
  GuessInsert(x.letter, "x", nullptr, 800, kFromClassifier);
  r.letter.flags = n.letter.flags = x.letter.flags = kCutRight;
  MpdMatchLetterRun(r.letter, MpdEvidence::kHost, 0);
  Art joined = Ring(10, 20, 3);
  const Art cross = Cross(20);
  // Sets the rows of the cross right behind those of the ring, without a gap, as `n` was drawn at
  // 10, where `r` ends.
  for (size_t y = 0; y < 20; ++y) joined[y] += cross[y];
  // The weaker of the two confidences, 900 and 800, counts for the run.
  EXPECT_EQ(Read(joined), "rn 800");
  // `r` still has its flag, but without that of `n` the second call must add no class to the one
  // learnt before.
  n.letter.flags = 0;
  MpdMatchLetterRun(r.letter, MpdEvidence::kHost, 0);
  EXPECT_EQ(StatusGet(StatusWord::kTemplateClasses), 1) << "one letter is no run";
}

TEST_F(AdaptiveTemplates, ThePageEndsByKeepingOrDropping) {
  Learn(Ring(20, 25, 4), "o", MpdEvidence::kHost);
  MpdKeepForDocument();
  Learn(Cross(22), "x", MpdEvidence::kHost);
  // Learnt again after the keeping: dropping the page must not take the kept class along.
  Learn(Ring(20, 25, 4), "o", MpdEvidence::kHost);
  MpdDropPageTemplates();
  PoolsClearByLifetime(kPageLifetime);
  StartPage(300);
  EXPECT_EQ(Read(Ring(20, 25, 4)), "o 900");
  EXPECT_EQ(Read(Cross(22)), "");

  StartPage(600, 1);
  EXPECT_EQ(Read(Ring(20, 25, 4)), "") << "each resolution has its own";
  // Context 0 has served no resolution but 300, so what it kept is still there.
  StartPage(300, 0);
  EXPECT_EQ(Read(Ring(20, 25, 4)), "o 900");
}

TEST_F(AdaptiveTemplates, OtherRecognitionDataHasOtherCodes) {
  Learn(Cross(22), "x");
  MpdKeepForDocument();
  EXPECT_EQ(StatusGet(StatusWord::kTemplateClasses), 1);
  // Templates kept for the document go too, since their readings are codes of the unloaded set.
  EXPECT_EQ(UnloadRecognitionData(), 0);
  EXPECT_EQ(StatusGet(StatusWord::kTemplateClasses), 0);
}

TEST_F(AdaptiveTemplates, TheDocumentKeepsTheLatest800) {
  std::mt19937 random(1);
  // A 30 by 30 glyph of 36 squares, each black or white at random. The fixed seed gives the same
  // glyphs in each run.
  const auto noise = [&] {
    Art art(30, std::string(30, '.'));
    for (size_t top = 0; top < 30; top += 5) {
      for (size_t left = 0; left < 30; left += 5) {
        if (random() % 2 == 0) continue;
        for (size_t row = top; row < top + 5; ++row) art[row].replace(left, 5, "#####");
      }
    }
    return art;
  };
  const Art first = noise(), steady = noise();
  Learn(steady, "o", MpdEvidence::kHost);
  Learn(first, "o");
  for (int i = 0; i < 900; ++i) Learn(noise(), "x", MpdEvidence::kLetters);
  // Some random glyphs may fall into a class that exists, so the 902 calls need not give 902
  // classes; the test only needs more than 800.
  ASSERT_GT(StatusGet(StatusWord::kTemplateClasses), 800);
  MpdKeepForDocument();
  EXPECT_EQ(StatusGet(StatusWord::kTemplateClasses), 799);
  // The oldest glyph stays thanks to its host evidence, while the second oldest, read once by the
  // lexicon, has to go.
  EXPECT_EQ(Read(steady).substr(0, 2), "o ");
  EXPECT_EQ(Read(first), "");
}

TEST_F(AdaptiveTemplates, AnyResolutionAndSizeWorks) {
  for (const int dpi : {1, 60, 1200, 2400}) {
    StartPage(dpi);
    for (const Art& art : {Art(1, "#"), Art(200, "#"), Ring(300, 300, 130)}) {
      Learn(art, "o", MpdEvidence::kHost);
      // Whether such a glyph is learnt at all is left open; reading it must agree with the
      // outcome.
      const bool is_learnt = StatusGet(StatusWord::kTemplateClasses) != 0;
      EXPECT_EQ(Read(art), is_learnt ? "o 900" : "") << dpi << ' ' << art.size();
      // Empties the store, so that the count above speaks of one glyph alone.
      MpdSessionEnd();
      StartPage(dpi);
    }
  }
}

}  // namespace
}  // namespace dorvane
