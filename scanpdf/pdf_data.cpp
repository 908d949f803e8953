/*
 * Writes whole objects into a PDF: a dictionary alone, or one with data behind it, which may be
 * deflated first. Each function answers the number of what it wrote, so an object is written
 * before those that name it.
 */
#include "scanpdf/pdf_data.h"

#include <libdeflate.h>

#include <array>
#include <cstdarg>
#include <cstdio>
#include <memory>
#include <new>

namespace dorvane {

std::string Printed(const char* format, ...) {
  std::array<char, 400> text;
  va_list arguments;
  va_start(arguments, format);
  const int length = std::vsnprintf(text.data(), text.size(), format, arguments);
  va_end(arguments);
  return {text.data(), static_cast<size_t>(length)};
}

int32_t PutObject(PdfObjects& pdf, std::string_view fields) {
  const int32_t number = pdf.NewNumber();
  pdf.Begin(number);
  pdf.Put("<<\n");
  pdf.Put(fields);
  pdf.Put("\n>>\n");
  pdf.End();
  return number;
}

int32_t PutData(PdfObjects& pdf, std::string_view fields, std::string_view data) {
  const int32_t number = pdf.BeginWithData();
  pdf.Put("<<\n");
  pdf.Put(fields);
  // The length is an object too, numbered right behind this one: object 7 names 8.
  pdf.Print("\n/Length %d 0 R\n>>\n", number + 1);
  pdf.BeginData();
  pdf.Put(data);
  pdf.EndData("\n");
  return number;
}

int32_t PutDeflated(PdfObjects& pdf, std::string_view fields, std::string_view data) {
  constexpr int kLevel = 9;
  const std::unique_ptr<libdeflate_compressor, decltype(&libdeflate_free_compressor)> deflater(
      libdeflate_alloc_compressor(kLevel), libdeflate_free_compressor);
  if (!deflater) throw std::bad_alloc();
  // The bound is the most that deflating can take, so the data fit. Then the string shrinks to
  // what was used.
  std::string deflated(libdeflate_zlib_compress_bound(deflater.get(), data.size()), '\0');
  deflated.resize(libdeflate_zlib_compress(deflater.get(), data.data(), data.size(),
                                           deflated.data(), deflated.size()));
  return PutData(pdf, std::string(fields) + "\n/Filter /FlateDecode", deflated);
}

}  // namespace dorvane
