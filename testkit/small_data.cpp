/*
 * Builds the bytes of recognition and lexicon files in memory and writes them, along with a few
 * plain text files, into a test's folder. WriteSmallData picks the file names, code pages and
 * words; RecognitionFile and LexiconFile append one field after another to a DataWriter and hand
 * back its bytes. The fields carry no names, so the order and width of the writes are the format
 * itself: one field moved or left out shifts everything behind it.
 */
#include "testkit/small_data.h"

#include <string>
#include <vector>

#include "engine/classify/character_codes.h"
#include "engine/classify/lexicon_registry.h"
#include "engine/classify/recognition_data.h"
#include "testkit/data_writer.h"
#include "testkit/lexicon_writer.h"
#include "testkit/network_writer.h"

namespace dorvane::testkit {
namespace {

// Writes a header with the count and then one record for each of 62 characters: ten digits, then
// the letters in pairs, "AaBb" and so on.
void WriteCharacters(DataWriter& writer) {
  constexpr uint32_t kVersion = 2, kNames = 0, kGroups = 0;
  std::string characters = "0123456789";
  for (char letter = 'A'; letter <= 'Z'; ++letter) {
    characters += letter;
    characters += static_cast<char>(letter - 'A' + 'a');
  }
  writer.U8(kVersion).U8(kNames).U8(kGroups).U16(static_cast<uint32_t>(characters.size()));
  for (const char character : characters) {
    const uint32_t code = static_cast<uint8_t>(character);
    // Two comparisons are enough, because ASCII puts digits before capitals before small letters
    // and the list holds nothing else: '7' is 55, 'Q' 81, 'q' 113.
    const uint32_t kind = code < 'A' ? kDigit : code < 'a' ? kCapital : kSmallLetter;
    writer.U16(code).U16(code).U16(0).U32(0).Text("", 15).U16(0).U16(0).U16(0).U16(0);
    writer.U32(kDefined | kind).U8(0).U8(0).U8(0).U8(1);
  }
}

// They leave every confidence at the middle.
void WriteConfidenceNets(DataWriter& writer) {
  constexpr uint32_t kOnlyConfidenceNets = 101;
  constexpr int kInputs = 61;
  // The weights start as zeros and so does the bias, so the weighted sum is 0 for every input.
  const NetworkLayer layer = {
      .inputs = kInputs, .bias = {0}, .weights = std::vector<int8_t>(kInputs), .scale = 1};
  writer.U16(kOnlyConfidenceNets);
  for (int net = 0; net < 2; ++net) WriteNetwork(writer, {.layers = {layer}, .codes = {0}});
}

std::string RecognitionFile(uint32_t code_page) {
  DataWriter writer;
  writer.U32(0).U32(kRecognitionFileKind).U32(kRecognitionFileFormat).U32(0).U32(code_page);
  writer.U32('c').U32(0).U32(0).U16(1);
  writer.U32('m').U32(kUserLexicon).Bytes(SmallLexicon(std::vector<std::string>{"internet"}, true));
  // U32 returns the writer, so the tag is already written when the section's body follows it.
  WriteConfidenceNets(writer.U32('n'));
  WriteCharacters(writer.U32('s'));
  writer.U32('t').U32(5).U32(0);
  return writer.bytes;
}

std::string LexiconFile(uint32_t code_page, uint32_t language, std::vector<std::string> words) {
  DataWriter writer;
  writer.U32(0).U32(kLexiconFileKind).U32(kLexiconFileFormat).U32(0).U32(code_page).U32(language);
  writer.U32('f').Text("etaoinshrdlu", 25);
  writer.U32('q');
  for (int field = 0; field < 23; ++field) writer.Text("0", 16);
  writer.U32('m').U32(language).Bytes(SmallLexicon(words));
  writer.U32(kAddressLexicon).Bytes(SmallLexicon(std::vector<std::string>{"at"}));
  writer.Text("0", 9).Text("0", 9);
  return writer.bytes;
}

}  // namespace

void WriteSmallData(const TemporaryFolder& folder) {
  folder.Write("charsettable.chr", "A=S B=1\n\"English\" 0, 1, 0,\n41, A\n61, a\n\" x \"\n\"");
  folder.Write("latin1.shp", RecognitionFile(1252));
  folder.Write("vietnam.shp", RecognitionFile(1252));
  folder.Write("cyrillic.shp", RecognitionFile(1251));
  folder.Write("baltic.shp", RecognitionFile(1257));
  folder.Write("english.lng", LexiconFile(1252, 1, {"engine", "word"}));
  folder.Write("german.lng", LexiconFile(1252, 2, {"wort"}));
  folder.Write("asciieng.lng", LexiconFile(1251, 47, {"engine", "word"}));
  folder.Write("russian.lng", LexiconFile(1251, 13, {"da"}));
  folder.Write("vietnamese_words.txt", "nam\n");
  folder.Write("catalan_dic.txt", "bon dia\n" + std::string(200, 'a') + "\nparaula");
}

}  // namespace dorvane::testkit
