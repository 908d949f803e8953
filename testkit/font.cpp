/*
 * Finds the machine's fonts and draws their characters into grey images with FreeType. A Font
 * keeps one face open, and measuring and drawing both use the outline that Load leaves in that
 * face's only slot. Text is gone through twice: first to place the pen and find the room needed,
 * then to draw into an image of that size. All faces share one library, so opening and closing
 * them takes a lock; the slot itself has none, so a Font must not be used by two threads at once.
 */
#include "testkit/font.h"

#include <ft2build.h>
#include FT_FREETYPE_H
#include FT_OUTLINE_H
#include FT_BBOX_H

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <filesystem>
#include <fstream>
#include <mutex>
#include <stdexcept>

#include "testkit/source_path.h"

namespace dorvane::testkit {
namespace {

constexpr double kPointsPerInch = 72;
// Lies beyond the last Unicode character, so it never equals a code that a font can have.
constexpr char32_t kNoCode = 0xFFFFFFFF;

// One for the process; it lives as long as any Font can.
FT_Library Library() {
  static const FT_Library library = [] {
    FT_Library made = nullptr;
    if (FT_Init_FreeType(&made) != 0) throw std::runtime_error("FreeType does not start");
    return made;
  }();
  return library;
}

// Faces of one library can draw at the same time, but not be opened or closed.
std::mutex face_list_mutex;

// Answers null if the file can't be opened; FontsIn then passes over it, while the constructor of
// Font throws.
FT_Face OpenFace(const std::string& path, FT_Long index) {
  const std::scoped_lock lock(face_list_mutex);
  FT_Face face = nullptr;
  return FT_New_Face(Library(), path.c_str(), index, &face) == 0 ? face : nullptr;
}

void CloseFace(FT_Face face) {
  const std::scoped_lock lock(face_list_mutex);
  FT_Done_Face(face);
}

// FreeType counts in 64ths of a pixel here: 1.5 becomes 96.
FT_Pos To26Dot6(double pixels) {
  return static_cast<FT_Pos>(std::lround(pixels * 64));
}

// Collects the covered stretches of an outline: FreeType hands them over row by row.
struct InkTarget {
  GreyImage& image;
  Rect box;

  static void AddSpans(int y, int count, const FT_Span* spans, void* user) {
    auto& target = *static_cast<InkTarget*>(user);
    // In an image 10 rows high, y = 0 is row 9.
    const int row_number = target.image.height - 1 - y;  // outlines count rows upwards
    uint8_t* row = target.image.Row(row_number);
    for (const FT_Span& span : std::basic_string_view<FT_Span>(spans, static_cast<size_t>(count))) {
      const int end = span.x + span.len;
      for (int x = span.x; x < end; ++x) {
        // Adds to what is there, as neighbouring characters can touch the same pixel: 200 and 100
        // give 255 instead of wrapping round.
        row[x] = static_cast<uint8_t>(std::min(255, row[x] + span.coverage));
      }
      // Only pixels covered by half or more count for the box, so a faint edge doesn't widen it.
      if (span.coverage >= 128) BoxUnion(target.box, {span.x, row_number, end - 1, row_number});
    }
  }
};

bool IsFontPath(const std::filesystem::path& path) {
  const std::string type = path.extension();
  return type == ".ttf" || type == ".otf" || type == ".ttc" || type == ".pfb";
}

std::vector<FontFile> FontsIn(std::vector<std::string> paths) {
  // Folders list their files in no fixed order; sorting keeps the choice among equal fonts the
  // same from run to run.
  std::sort(paths.begin(), paths.end());
  std::vector<FontFile> fonts;
  for (const std::string& path : paths) {
    // How many faces a file has is known only once one is open. A collection of 4 raises the limit
    // to 4 at index 0; a file that doesn't open leaves it at 1 and the loop ends.
    for (FT_Long index = 0, faces = 1; index < faces; ++index) {
      const FT_Face face = OpenFace(path, index);
      if (face == nullptr) continue;
      faces = face->num_faces;
      // Load needs outlines and looks characters up by their Unicode code, so bitmap fonts and
      // those with other character maps are left out.
      if (FT_IS_SCALABLE(face) && face->charmap != nullptr &&
          face->charmap->encoding == FT_ENCODING_UNICODE && face->family_name != nullptr) {
        fonts.push_back({.family = face->family_name,
                         .style = face->style_name != nullptr ? face->style_name : "Regular",
                         .path = path,
                         .index = static_cast<int>(index),
                         .bold = (face->style_flags & FT_STYLE_FLAG_BOLD) != 0,
                         .italic = (face->style_flags & FT_STYLE_FLAG_ITALIC) != 0,
                         .fixed_width = FT_IS_FIXED_WIDTH(face) != 0});
      }
      CloseFace(face);
    }
  }
  return fonts;
}

// What every machine has that ./install-packages prepared.
const std::vector<FontFile>& ListedFonts() {
  static const std::vector<FontFile> fonts = [] {
    std::vector<std::string> paths;
    std::ifstream packages(SourcePath("testkit/packages.txt"));
    for (std::string package; std::getline(packages, package);) {
      // The list of files that dpkg keeps for an installed package. For a package that isn't
      // installed there is nothing to read, and it adds no fonts.
      std::ifstream files("/var/lib/dpkg/info/" + package + ".list");
      for (std::string path; std::getline(files, path);) {
        if (IsFontPath(path)) paths.push_back(path);
      }
    }
    return FontsIn(std::move(paths));
  }();
  return fonts;
}

}  // namespace

// Errors end the search without an exception: a folder that doesn't exist gives an empty list.
std::vector<FontFile> FindFonts(const std::string& folder) {
  std::vector<std::string> paths;
  std::error_code error;
  for (std::filesystem::recursive_directory_iterator
           entry(folder, std::filesystem::directory_options::follow_directory_symlink, error),
       end;
       !error && entry != end; entry.increment(error)) {
    if (IsFontPath(entry->path())) paths.push_back(entry->path());
  }
  return FontsIn(std::move(paths));
}

const std::vector<FontFile>& InstalledFonts() {
  static const std::vector<FontFile> fonts = FindFonts("/usr/share/fonts");
  return fonts;
}

// Asking for "Regular" also finds the other names in use for the plain style. The first match in
// the order of the paths wins, and the reference stays valid because the list is static.
const FontFile& InstalledFont(std::string_view family, std::string_view style) {
  const auto same_style = [&](std::string_view name) {
    return name == style ||
           (style == "Regular" && (name == "Book" || name == "Roman" || name == "Normal"));
  };
  for (const FontFile& font : ListedFonts()) {
    if (font.family == family && same_style(font.style)) return font;
  }
  throw std::runtime_error("no package of testkit/packages.txt has the font " +
                           std::string(family) + " " + std::string(style));
}

// Figures that no character code leads to have names of their own, which each maker spells anew.
FT_UInt OldStyleFigure(FT_Face face, char32_t code) {
  static constexpr const char* kFigures[] = {"zero", "one", "two",   "three", "four",
                                             "five", "six", "seven", "eight", "nine"};
  if (code < '0' || code > '9') return 0;
  // For '3' this tries "three.oldstyle", then "three.osf" and so on. If the font has none of them,
  // the answer is 0 and Load falls back on the usual figure.
  for (const char* kind : {".oldstyle", ".osf", "oldstyle", ".os", ".onum"}) {
    std::string name = std::string(kFigures[code - '0']) + kind;
    if (const FT_UInt glyph = FT_Get_Name_Index(face, name.data()); glyph != 0) return glyph;
  }
  return 0;
}

// The open face together with the changes that the style asks for. What's in the slot is already
// thickened and slanted, so it must not be changed again for the same character.
struct Font::Face {
  ~Face() {
    if (face != nullptr) CloseFace(face);
  }

  // Brings the outline of a character into the face's slot, changed as the style wants it.
  void Load(char32_t code) {
    if (code == loaded) return;
    FT_UInt glyph = old_style ? OldStyleFigure(face, code) : 0;
    if (glyph == 0) glyph = FT_Get_Char_Index(face, code);
    // From here on the slot may hold anything. If loading throws, the next call must not take the
    // old character for still present.
    loaded = kNoCode;
    // Without hinting the outline keeps its true shape at each size, and without bitmaps there is
    // always an outline to change and draw.
    if (glyph == 0 || FT_Load_Glyph(face, glyph, FT_LOAD_NO_HINTING | FT_LOAD_NO_BITMAP) != 0) {
      char number[16];
      std::snprintf(number, sizeof number, "U+%04X", static_cast<unsigned>(code));
      throw std::runtime_error(name + " has no " + number);
    }
    FT_Outline& outline = face->glyph->outline;
    if (weight != 0) {
      FT_Outline_Embolden(&outline, weight);
      FT_Outline_Translate(&outline, -weight / 2, -weight / 2);  // it grew up and to the right
    }
    if (slant != 0) {
      // In 16.16 fixed point, where 0x10000 is 1. Each point moves right by slant times its
      // height: with 0.2, one that is 10 pixels up moves by 2, and the baseline stays where it is.
      const FT_Matrix matrix = {0x10000, std::lround(slant * 0x10000), 0, 0x10000};
      FT_Outline_Transform(&outline, &matrix);
    }
    loaded = code;
  }

  // The pixels that a character with its origin at (x, y) can touch.
  Rect Room(char32_t code, double x, double y) {
    Load(code);
    FT_BBox box;
    FT_Outline_Get_BBox(&face->glyph->outline, &box);
    // A blank has no outline and takes no room.
    if (box.xMin == box.xMax) return {};
    const double left = x + static_cast<double>(box.xMin) / 64;
    const double top = y - static_cast<double>(box.yMax) / 64;
    const double right = x + static_cast<double>(box.xMax) / 64;
    const double bottom = y - static_cast<double>(box.yMin) / 64;
    // Both ends are inclusive, hence the -1: ink from 10.3 to 14.6 touches columns 10 to 14, and
    // ink that ends at exactly 14.0 stops at column 13.
    return {static_cast<int32_t>(std::floor(left)), static_cast<int32_t>(std::floor(top)),
            static_cast<int32_t>(std::ceil(right)) - 1,
            static_cast<int32_t>(std::ceil(bottom)) - 1};
  }

  FT_Face face = nullptr;
  std::string name;
  char32_t loaded = kNoCode;
  FT_Pos weight = 0;
  double slant = 0;
  double tracking = 0;
  double scale = 0;  // pixels per font unit
  bool old_style = false;
};

Font::Font(const TextStyle& style, double dpi) : face_(std::make_unique<Face>()) {
  const FontFile& file = style.font.path.empty() ? InstalledFont("Liberation Serif") : style.font;
  // In pixels: 12 points at 144 dpi are 24.
  const double size = style.points * dpi / kPointsPerInch;
  face_->face = OpenFace(file.path, file.index);
  // At 72 dpi a point is a pixel, so the size in pixels can be handed over as points. The stretch
  // changes the width alone.
  if (face_->face == nullptr ||
      FT_Set_Char_Size(face_->face, To26Dot6(size * style.stretch), To26Dot6(size), 72, 72) != 0) {
    throw std::runtime_error("can't use the font " + file.path);
  }
  face_->name = file.path;
  face_->weight = To26Dot6(style.weight * dpi / kPointsPerInch);
  face_->slant = style.slant;
  face_->tracking = style.tracking * dpi / kPointsPerInch;
  face_->scale = size / face_->face->units_per_EM;
  face_->old_style = style.old_style;
}

// Stands here because the unique_ptr can destroy a Face only where that type is complete.
Font::~Font() = default;
Font::Font(Font&&) noexcept = default;

bool Font::Has(char32_t code) const {
  return FT_Get_Char_Index(face_->face, code) != 0;
}

double Font::Advance(char32_t code) {
  face_->Load(code);
  // The unrounded advance, in 16.16 pixels. It comes from the font and doesn't grow with the added
  // weight or slant.
  return static_cast<double>(face_->face->glyph->linearHoriAdvance) / 0x10000 + face_->tracking;
}

// Gives 0 for a face without a kerning table. Negative values draw the two characters together.
double Font::Kerning(char32_t code, char32_t next) const {
  FT_Vector distance = {0, 0};
  if (FT_HAS_KERNING(face_->face)) {
    FT_Get_Kerning(face_->face, FT_Get_Char_Index(face_->face, code),
                   FT_Get_Char_Index(face_->face, next), FT_KERNING_UNFITTED, &distance);
  }
  return static_cast<double>(distance.x) / 64;
}

double Font::Ascent() const {
  return face_->face->ascender * face_->scale;
}

double Font::Descent() const {
  // FreeType gives depths below the baseline as negative numbers; the sign is turned so that
  // downwards is positive, as in the image.
  return -face_->face->descender * face_->scale;
}

double Font::UnderlinePosition() const {
  return -face_->face->underline_position * face_->scale;
}

double Font::UnderlineThickness() const {
  return face_->face->underline_thickness * face_->scale;
}

Rect Font::Draw(char32_t code, double x, double y, GreyImage& image) {
  face_->Load(code);
  FT_Outline& outline = face_->face->glyph->outline;
  // Image rows count downwards and outlines upwards, so y is taken from the height.
  const FT_Pos move_x = To26Dot6(x), move_y = To26Dot6(image.height - y);
  InkTarget target{image, {}};
  FT_Raster_Params params = {};
  // Direct mode hands the stretches to AddSpans instead of filling a bitmap. The clip box keeps
  // them inside the image, which AddSpans relies on, as it checks no bounds.
  params.flags = FT_RASTER_FLAG_AA | FT_RASTER_FLAG_DIRECT | FT_RASTER_FLAG_CLIP;
  params.gray_spans = InkTarget::AddSpans;
  params.user = &target;
  params.clip_box = {0, 0, image.width, image.height};
  FT_Outline_Translate(&outline, move_x, move_y);
  const FT_Error error = FT_Outline_Render(Library(), &outline, &params);
  // Load reuses the slot if the same character comes next, so the outline has to go back to its
  // origin, and before the throw too. Otherwise the second l of "all" would be moved by both
  // distances.
  FT_Outline_Translate(&outline, -move_x, -move_y);
  if (error != 0) throw std::runtime_error("can't draw with " + face_->name);
  return target.box;
}

DrawnText Font::Draw(std::u32string_view text, int margin, double shift_x, double shift_y) {
  std::vector<double> starts;
  Rect room;  // of all characters, around the origin of the first
  double pen = shift_x;
  for (size_t i = 0; i < text.size(); ++i) {
    // Kerning belongs to the gap before a character, so it moves the pen before the start is
    // noted.
    if (i > 0) pen += Kerning(text[i - 1], text[i]);
    starts.push_back(pen);
    BoxUnion(room, face_->Room(text[i], pen, shift_y));
    pen += Advance(text[i]);
  }

  DrawnText drawn;
  drawn.ink = GreyImage(room.Width() + 2 * margin, room.Height() + 2 * margin);
  // If the room begins at column 3 and the margin is 5, all moves right by 2 and the ink begins at
  // 5. These are whole pixels, so each character keeps the fraction it was measured with and fits
  // the room.
  const int left = room.IsEmpty() ? 0 : margin - room.left;
  const int top = room.IsEmpty() ? 0 : margin - room.top;
  // The baseline is an edge between two rows; this names the row just above it, the last one that
  // letters standing on it fill.
  drawn.baseline = top + shift_y - 1;
  for (size_t i = 0; i < text.size(); ++i) {
    drawn.boxes.push_back(Draw(text[i], left + starts[i], top + shift_y, drawn.ink));
  }
  return drawn;
}

}  // namespace dorvane::testkit
