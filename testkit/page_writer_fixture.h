// What every test of a page writer begins and ends with: no page, and the default settings.
#ifndef DORVANE_TESTKIT_PAGE_WRITER_FIXTURE_H_
#define DORVANE_TESTKIT_PAGE_WRITER_FIXTURE_H_

#include <gtest/gtest.h>

#include "engine/document/document_lifetime.h"
#include "engine/document/page_document.h"
#include "engine/output/page_text_buffer.h"
#include "engine/output/pdf_document.h"
#include "engine/runtime/settings.h"
#include "engine/runtime/status.h"

namespace dorvane::testkit {

class PageWriterFixture : public testing::Test {
 protected:
  PageWriterFixture() {
    StatusInit();
    SettingsDefaults();
  }
  ~PageWriterFixture() override {
    PageDocumentNewPage();
    PageTextBufferFree();
    PdfDocumentFree();
    SettingsDefaults();
    StatusInit();
  }
};

}  // namespace dorvane::testkit

#endif  // DORVANE_TESTKIT_PAGE_WRITER_FIXTURE_H_
