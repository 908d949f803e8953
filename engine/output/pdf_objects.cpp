/*
 * Writes numbered PDF objects to a stream and keeps the offset of each for the table at the end of
 * the file. Start writes the header and the catalog, which already points to the page tree; Finish
 * adds that tree once all pages are known. Everything rests on offset_, so bytes that go to the
 * stream by another way must be told to Count.
 */
#include "engine/output/pdf_objects.h"

#include <algorithm>
#include <array>
#include <cstdarg>
#include <cstdio>
#include <iterator>

#include "engine/runtime/stream.h"

namespace dorvane {

// Needs a stream from WriteTo. After one short write nothing more is sent, but the offset still
// grows.
void PdfObjects::Put(std::string_view text) {
  const auto size = static_cast<int32_t>(text.size());
  is_whole_ = is_whole_ && stream_->Write(text.data(), 1, size) == text.size();
  offset_ += size;
}

// The result must fit into 255 characters, as the length is that of the full text.
void PdfObjects::Print(const char* format, ...) {
  std::array<char, 256> text;
  va_list arguments;
  va_start(arguments, format);
  const int length = std::vsnprintf(text.data(), text.size(), format, arguments);
  va_end(arguments);
  Put({text.data(), static_cast<size_t>(length)});
}

void PdfObjects::Begin(int32_t number) {
  const auto index = static_cast<size_t>(number);
  offsets_.resize(std::max(offsets_.size(), index + 1));
  // Taken before the header, since the table must point at the object's number.
  offsets_[index] = offset_;
  Print("%d 0 obj\n", number);
}

void PdfObjects::End() {
  Put("endobj\n");
}

// Takes two numbers in a row, so the dictionary can name the length as the returned number plus
// one. Only one such object can be open at a time.
int32_t PdfObjects::BeginWithData() {
  const int32_t number = NewNumber();
  length_number_ = NewNumber();
  Begin(number);
  return number;
}

void PdfObjects::BeginData() {
  Put("stream\n");
  data_start_ = offset_;
}

void PdfObjects::EndData(std::string_view before_end) {
  // Measured before before_end is written, which keeps that out of the length.
  const int64_t length = offset_ - data_start_;
  Put(before_end);
  Put("endstream\n");
  End();
  Begin(length_number_);
  Print("%lld\n", static_cast<long long>(length));
  End();
}

void PdfObjects::Start(const char* version, std::string_view language) {
  Print("%%PDF-%s\n", version);
  Begin(kCatalog);
  Print("<<\n/Type /Catalog\n/Pages %d 0 R\n", kPageTree);
  if (!language.empty()) {
    Put("/Lang (");
    Put(language);
    Put(")\n");
  }
  Put(">>\n");
  End();
}

// The table comes last because it needs the offsets of all other objects.
void PdfObjects::Finish(const About& about) {
  PutPageTree();
  PutInformation(about);
  PutPlaces(about.information);
}

void PdfObjects::PutPageTree() {
  constexpr int32_t kLongestLine = 71;
  Begin(kPageTree);
  Put("<<\n/Type /Pages\n/Kids [");
  int64_t line_start = offset_;
  for (const int32_t page : pages_) {
    const int64_t start = offset_;
    Print(" %d 0 R", page);
    if (start - line_start < kLongestLine) {
      Put("\n");
    } else {
      line_start = start;
    }
  }
  // The tree is flat, so the count is simply that of the pages added.
  Print(" ]\n/Count %d\n>>\n", static_cast<int>(std::ssize(pages_)));
  End();
}

void PdfObjects::PutInformation(const About& about) {
  constexpr const char* kProducer = "Lumetra(TM) https://lumetra.example";
  Begin(about.information);
  Print("<<\n/Creator (%s)\n/Producer (%s)\n", kProducer, kProducer);
  if (!about.title.empty()) {
    Put("/Title <FEFF");
    // A title is UTF-16 in hexadecimal, big end first, as the mark FEFF tells: "A" becomes 0041.
    for (const char16_t unit : about.title) Print("%04X", unsigned{unit});
    Put(">\n");
  }
  Put(">>\n");
  End();
}

void PdfObjects::PutPlaces(int32_t information) {
  const auto start = static_cast<long long>(offset_);
  // Numbers that were given out but never begun get offset 0 and are listed as free. No object can
  // really start there, as the file's header does.
  offsets_.resize(static_cast<size_t>(next_number_));
  Print("xref\n0 %d\n0000000000 65535 f \n", next_number_);
  for (size_t number = 1; number < offsets_.size(); ++number) {
    const auto offset = static_cast<long long>(offsets_[number]);
    // PDF demands entries of exactly 20 bytes, so the space before the line break must stay.
    Print(offset != 0 ? "%010lld 00000 n \n" : "%010lld 65535 f \n", offset);
  }
  Print("trailer\n<<\n/Size %d\n/Root %d 0 R\n/Info %d 0 R\n>>\nstartxref\n%lld\n%%%%EOF\n",
        next_number_, kCatalog, information, start);
}

}  // namespace dorvane
