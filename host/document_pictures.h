// The pictures of the page that the engine holds, as the host's file shows them. The engine takes
// parts of a photograph for letters, and others for pictures of their own: here it's one again.
#ifndef DORVANE_HOST_DOCUMENT_PICTURES_H_
#define DORVANE_HOST_DOCUMENT_PICTURES_H_

#include <vector>

#include "engine/document/document_records.h"
#include "engine/output/picture_info.h"
#include "hostkit/page_pictures.h"

namespace dorvane {

enum class PictureSide { kNone, kLeft, kRight };  // where text runs around it

struct DocumentPicture {
  DocExtraZone* zone = nullptr;
  PictureInfo info;  // of the JPEG, for the PDF writer
  PagePicture file;
  PictureSide side = PictureSide::kNone;
};

// What was read in photographs and isn't text leaves the document, before its lines are analysed.
void DropNoiseInPhotographs(PagePictures& host);

// Those that the host can show. In the document, photographs take the place of what the engine has
// found in them, and their lines of text are marked (kLineInPhotograph). Text beside a picture is
// left out of it.
std::vector<DocumentPicture> PicturesOfPage(PagePictures& host);

}  // namespace dorvane

#endif  // DORVANE_HOST_DOCUMENT_PICTURES_H_
