// What a reader finds in a PDF, as pdftotext tells it.
#ifndef DORVANE_TESTKIT_PDF_TEXT_H_
#define DORVANE_TESTKIT_PDF_TEXT_H_

#include <array>
#include <cstdio>
#include <memory>
#include <string>
#include <vector>

namespace dorvane::testkit {

inline std::string OutputOf(const std::string& command) {
  const std::unique_ptr<std::FILE, decltype(&pclose)> pipe(popen(command.c_str(), "r"), pclose);
  std::string output;
  std::array<char, 4096> block;
  while (const size_t size = std::fread(block.data(), 1, block.size(), pipe.get())) {
    output.append(block.data(), size);
  }
  return output;
}

struct PdfWord {
  std::string text;
  double left, top, right, bottom;  // points on the page as it's shown
};

// In the order in which they're copied.
inline std::vector<PdfWord> WordsOfPdf(const std::string& path) {
  std::vector<PdfWord> words;
  const std::string told = OutputOf("pdftotext -bbox '" + path + "' -");
  for (size_t at = 0; (at = told.find("<word ", at)) != told.npos; ++at) {
    PdfWord word;
    std::sscanf(&told[at], "<word xMin=\"%lf\" yMin=\"%lf\" xMax=\"%lf\" yMax=\"%lf\"", &word.left,
                &word.top, &word.right, &word.bottom);
    const size_t start = told.find('>', at) + 1;
    word.text = told.substr(start, told.find('<', start) - start);
    words.push_back(std::move(word));
  }
  return words;
}

}  // namespace dorvane::testkit

#endif  // DORVANE_TESTKIT_PDF_TEXT_H_
