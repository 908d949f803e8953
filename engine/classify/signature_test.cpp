#include "engine/classify/signature.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>
#include <string>

#include "engine/classify/character_set.h"
#include "engine/classify/languages.h"
#include "engine/classify/letter.h"
#include "engine/classify/signature_classifier.h"
#include "engine/classify/signature_rules.h"
#include "engine/lines/recognition_resolution.h"
#include "engine/runtime/error.h"
#include "engine/runtime/settings.h"
#include "testkit/data_writer.h"
#include "testkit/font.h"

namespace dorvane {
namespace {

using testkit::DataStream;
using testkit::DataWriter;

ByteMap RandomMap(std::mt19937& random) {
  ByteMap map(kSignatureSide, kSignatureSide);
  for (uint8_t& pixel : map.pixels) pixel = random() % 2;
  return map;
}

TEST(Signature, StandsInTiles) {
  const struct {
    int x, y, byte, value;
  } cases[] = {{0, 0, 0, 0x80}, {11, 0, 4, 0x10}, {0, 11, 13, 0x08}, {5, 6, 9, 0x40}};
  for (const auto& c : cases) {
    ByteMap map(kSignatureSide, kSignatureSide);
    map.Row(c.y)[c.x] = 1;
    const GlyphSignature signature = GlyphSignaturePack(map);
    for (int i = 0; i < kSignatureBytes; ++i) {
      EXPECT_EQ(signature.Byte(i), i == c.byte ? c.value : 0) << c.x << ", " << c.y;
    }
    EXPECT_EQ(GlyphSignatureUnpack(signature).pixels, map.pixels);
  }
}

TEST(Signature, DifferencesThatTouchCountMore) {
  std::mt19937 random(1);
  for (int round = 0; round < 500; ++round) {
    const ByteMap a = RandomMap(random), b = RandomMap(random);
    int expected = 0;
    const auto differs = [&](int x, int y) { return a.Row(y)[x] != b.Row(y)[x]; };
    for (int y = 0; y < kSignatureSide; ++y) {
      for (int x = 0; x < kSignatureSide; ++x) {
        if (!differs(x, y)) continue;
        expected += 1 + (x % 4 < 3 && differs(x + 1, y)) + (y % 4 < 3 && differs(x, y + 1));
      }
    }
    ASSERT_EQ(SignatureDistance(GlyphSignaturePack(a), GlyphSignaturePack(b)), expected);
  }
}

TEST(Signature, OfAGlyphTellsItsProportionsAndSlant) {
  EXPECT_LT(SignatureAspect(10, 170, 300, 300), 0);
  EXPECT_GE(SignatureAspect(10, 160, 300, 300), 0);
  EXPECT_EQ(SignatureAspect(10, 20, 200, 100), 32) << "as wide as a quarter of its height";
  SetRecognitionResolution(300, 300);
  for (const int lean : {-6, 0, 6}) {
    Letter letter;
    letter.glyph.Reset(30, 48);
    for (int y = 0; y < 48; ++y) {
      const int x = 10 + lean * (24 - y) / 24;
      for (int i = 0; i < 8; ++i) letter.glyph.Row(y)[x + i] = 1;
    }
    SignatureGlyph glyph;
    ASSERT_TRUE(SignatureGlyphBuild(glyph, letter, false));
    EXPECT_EQ(glyph.slant < 22, lean < 0);
    EXPECT_EQ(glyph.slant > 22, lean > 0);
    EXPECT_FALSE(glyph.is_small);
  }
}

// A set of three letters and a hyphen, with a tree or without.
class SignatureClassifierTest : public testing::Test {
 protected:
  static constexpr std::string_view kCharacters = "aHo-";

  void SetUp() override {
    SettingsDefaults();
    SetRecognitionResolution(300, 300);
    DataWriter characters;
    characters.U8(2).U8(0).U8(0).U16(static_cast<uint32_t>(kCharacters.size()));
    for (const char code : kCharacters) {
      characters.U16(static_cast<uint8_t>(code)).U16(0).U16(0).U8(0).U16(0).U8(0).Text("", 15);
      characters.U16(0).U16(0).U16(0).U16(0);
      characters.U32(kDefined | (code == '-' ? uint32_t{kPunctuation} : uint32_t{kSmallLetter}));
      characters.U8(0).U8(0).U8(0).U8(1);
    }
    DataStream stream(characters.bytes);
    ASSERT_EQ(CharsetSectionLoad(0, 1252, stream), 0);
  }
  void TearDown() override {
    SignatureSectionFree();
    CharacterSetsFree();
  }

  static void Draw(Letter& letter, char32_t character, float points = 12) {
    static const testkit::FontFile file = testkit::InstalledFont("DejaVu Serif", "Book");
    testkit::TextStyle style;
    style.font = file;
    style.points = points;
    const std::u32string text(1, character);
    const testkit::PageImage image = testkit::Font(style, 300).Draw(text).ink.Threshold();
    const testkit::PageImage cropped = image.Crop(image.InkBox());
    letter.glyph.Reset(cropped.width, cropped.height);
    for (int y = 0; y < cropped.height; ++y) {
      for (int x = 0; x < cropped.width; ++x) letter.glyph.Row(y)[x] = cropped.Get(x, y);
    }
    letter.box = {0, 0, cropped.width - 1, cropped.height - 1};
  }

  // Small glyphs, such as the hyphen, are looked up in a set of their own.
  static std::string Section(bool with_tree) {
    DataWriter writer;
    writer.U32(5).U32(2);
    for (const SignatureSet set : {SignatureSet::kMain, SignatureSet::kSmallGlyphs}) {
      writer.U32(static_cast<uint32_t>(set)).U8(with_tree).U8(0);
      if (with_tree) WriteTree(writer);
      WriteTemplates(writer);
    }
    return writer.bytes;
  }

 private:
  // The root shares its score out by the ink; both leaves hold everything.
  static void WriteTree(DataWriter& writer) {
    writer.U8(12).U8(12).U8(0).U16(3);
    writer.U8(0).Text(std::string(kSignatureBits, 127), kSignatureBits).U32(0);
    for (int leaf = 0; leaf < 2; ++leaf) writer.U8(1).U16(4).U16(0).U16(1).U16(2).U16(3);
  }

  static void WriteTemplates(DataWriter& writer) {
    writer.U16(static_cast<uint32_t>(kCharacters.size()));
    for (const char code : kCharacters) {
      Letter letter;
      Draw(letter, static_cast<char32_t>(code));
      SignatureGlyph glyph;
      EXPECT_TRUE(SignatureGlyphBuild(glyph, letter, false));
      writer.U16(static_cast<uint8_t>(code));
      for (int i = 0; i < kSignatureBytes; ++i) writer.U8(glyph.signature.Byte(i));
      writer.U8(30).U8(static_cast<uint32_t>(glyph.AspectClass()));
    }
  }
};

TEST_F(SignatureClassifierTest, KnowsItsOwnTemplates) {
  for (const bool with_tree : {false, true}) {
    const std::string section = Section(with_tree);
    DataStream stream(section);
    ASSERT_EQ(SignatureSectionLoad(stream), 0);
    EXPECT_TRUE(stream.AtEnd());
    for (const char character : kCharacters) {
      Letter letter;
      Draw(letter, static_cast<char32_t>(character));
      SignatureCandidateList list;
      ASSERT_EQ(SignatureClassifyLetter(list, letter, nullptr, 0), 1000) << character;
      EXPECT_EQ(list.candidates.front().Code(), character);
      const int wanted[] = {character == 'a' ? 'o' : 'a'};
      EXPECT_LT(SignatureClassifyFor(list, letter, nullptr, 4, wanted), 1000);
      for (const auto& candidate : list.candidates) EXPECT_EQ(candidate.Code(), wanted[0]);
    }
    // Another size is a little different and still nearest.
    Letter letter;
    Draw(letter, 'a', 9.5f);
    SignatureCandidateList list;
    EXPECT_GT(SignatureClassifyLetter(list, letter, nullptr, 1), 300);
    EXPECT_EQ(list.candidates.front().Code(), 'a');
  }
  CharacterSetSelect(0, "o");
  Letter letter;
  Draw(letter, 'a');
  SignatureCandidateList list;
  SignatureClassifyLetter(list, letter, nullptr, 2);
  for (const auto& candidate : list.candidates) EXPECT_EQ(candidate.Code(), 'o') << "by the filter";
}

int NearestBuiltInCode(Letter& letter) {
  SignatureGlyph glyph;
  EXPECT_TRUE(SignatureGlyphBuild(glyph, letter, false));
  const auto distance = [&](const SignatureTemplate& t) {
    return SignatureDistance(glyph.signature, t.signature);
  };
  return std::ranges::min_element(BuiltInTemplates(), {}, distance)->Code();
}

TEST_F(SignatureClassifierTest, BringsTheCharactersOfTheHostsLanguages) {
  const struct {
    bool language_124, vietnamese;
    size_t templates;
  } cases[] = {{false, false, 18}, {true, false, 37}, {false, true, 95}, {true, true, 114}};
  const std::string section = Section(false);
  for (const auto& c : cases) {
    SetHostLanguages(c.language_124, c.vietnamese);
    DataStream stream(section);
    ASSERT_EQ(SignatureSectionLoad(stream), 0);
    EXPECT_EQ(BuiltInTemplates().size(), c.templates);
  }
  SetHostLanguages(false, false);
  EXPECT_EQ(BuiltInTemplates().size(), 114u) << "until the next data is loaded";

  // Some of the others differ by less than such small signatures show.
  const struct {
    char32_t character;
    int code;
  } letters[] = {{U'ư', 21},  {U'ừ', 6},   {U'ộ', 22},  {U'ạ', 29},
                 {U'ẳ', 160}, {U'đ', 240}, {U'ế', 142}, {U'§', 167}};
  for (const auto& expected : letters) {
    Letter letter;
    Draw(letter, expected.character);
    EXPECT_EQ(NearestBuiltInCode(letter), expected.code);
  }
}

TEST_F(SignatureClassifierTest, DamagedSectionsAreRefusedOrSafe) {
  const std::string sound = Section(true);
  for (size_t length = 0; length < sound.size(); ++length) {
    const std::string cut = sound.substr(0, length);
    DataStream stream(cut);
    ASSERT_EQ(SignatureSectionLoad(stream), Result(EngineError::kMalformedData)) << length;
  }
  std::mt19937 random(2);
  const int rounds = std::getenv("DORVANE_LONG") != nullptr ? 100'000 : 2'000;
  for (int round = 0; round < rounds; ++round) {
    std::string damaged = sound;
    for (unsigned i = 0; i <= random() % 4; ++i) {
      damaged[random() % damaged.size()] = static_cast<char>(random());
    }
    DataStream stream(damaged);
    SignatureSectionLoad(stream);
    if (round % 10 != 0) continue;
    Letter letter;
    letter.glyph = GlyphSignatureUnpack(GlyphSignaturePack(RandomMap(random)));
    letter.box = {0, 0, 11, 11};
    SignatureCandidateList list;
    SignatureClassifyLetter(list, letter, nullptr, 2);
  }
}

}  // namespace
}  // namespace dorvane
