#include "host/document_output.h"

#include <gtest/gtest.h>

#include <sstream>

#include "engine/classify/languages.h"
#include "host/romanian.h"
#include "host/vietnamese.h"

namespace dorvane {
namespace {

// The engine has codes of its own for these letters, though it calls them Windows-1252.
TEST(DocumentOutput, VietnameseLettersAreRightOrRefused) {
  EXPECT_EQ(HtmlWithVietLetters("<DIV>\nVi\x1At \xF0\x13o\n</DIV>"),
            "<DIV>\nVi&#7879;t &#273;&#7843;o\n</DIV>");
  SetHostLanguages(false, true);
  for (const DocumentFormat format : {DocumentFormat::kPdf, DocumentFormat::kPostScript}) {
    std::ostringstream stream;
    DocumentOutput document(format, stream);
    EXPECT_EQ(document.WritePage("", true), HostResult::kPageTextFailed);
    EXPECT_NE(document.TakeProblem(), "");
    EXPECT_EQ(stream.str(), "");
  }
  SetHostLanguages(false, false);
}

TEST(DocumentOutput, RomanianLettersHaveCommas) {
  EXPECT_EQ(HtmlWithRomanianLetters("<P>\xAA\xBA \xDE\xFE \xE3</P>"),
            "<P>&#536;&#537; &#538;&#539; \xE3</P>");
}

}  // namespace
}  // namespace dorvane
