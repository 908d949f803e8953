// The objects that a PDF file consists of, whatever its pages show: it numbers them, knows where
// each of them begins, and writes those that every file has. All bytes of the file are written here
// or counted. As it needs neither the engine's session nor its memory, a file can go on after the
// engine broke off.
//
//   PdfObjects pdf;
//   pdf.WriteTo(stream);
//   pdf.Start("1.0");
//   const int32_t page = pdf.NewNumber();
//   pdf.Begin(page);
//   pdf.Put("<<\n/Type /Page\n...>>\n");
//   pdf.End();
//   pdf.AddPage(page);
//   pdf.Finish({.information = pdf.NewNumber()});
#ifndef DORVANE_ENGINE_OUTPUT_PDF_OBJECTS_H_
#define DORVANE_ENGINE_OUTPUT_PDF_OBJECTS_H_

#include <cstdint>
#include <string_view>
#include <vector>

namespace dorvane {

class EngineStream;

class PdfObjects {
 public:
  static constexpr int32_t kCatalog = 1, kPageTree = 2, kFirstFree = 3;  // numbers of objects

  explicit PdfObjects(int32_t next_number = kFirstFree) : next_number_(next_number) {}

  void WriteTo(EngineStream& stream) { stream_ = &stream; }  // what comes from now on
  bool IsWhole() const { return is_whole_; }  // false once a stream didn't take everything

  void Put(std::string_view text);
  [[gnu::format(printf, 2, 3)]] void Print(const char* format, ...);  // short texts
  void Count(int64_t bytes) { offset_ += bytes; }                     // that others have written

  // Of objects that are written later; the first one where there are several.
  int32_t NewNumber(int32_t count = 1) { return (next_number_ += count) - count; }
  void Begin(int32_t number);
  void End();

  // An object with data behind its dictionary, where the next number stands for their length:
  // that's an object, too, which follows once it's known.
  int32_t BeginWithData();
  void BeginData();
  void EndData(std::string_view before_end = {});  // which are no part of the data

  // The language of most text is told as "en".
  void Start(const char* version, std::string_view language = {});
  void AddPage(int32_t number) { pages_.push_back(number); }  // in their order
  struct About {
    int32_t information;  // number of the object that tells all this
    std::u16string_view title = {};
  };
  void Finish(const About& about);

 private:
  void PutPageTree();
  void PutInformation(const About& about);
  void PutPlaces(int32_t information);

  EngineStream* stream_ = nullptr;
  bool is_whole_ = true;
  int32_t next_number_;
  int64_t offset_ = 0, data_start_ = 0;
  int32_t length_number_ = 0;     // of the data that are being written
  std::vector<int64_t> offsets_;  // by number; 0 for objects that were never written
  std::vector<int32_t> pages_;
};

}  // namespace dorvane

#endif  // DORVANE_ENGINE_OUTPUT_PDF_OBJECTS_H_
