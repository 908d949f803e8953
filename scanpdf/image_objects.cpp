/*
 * Writes stored pictures into a PDF with their coded data as they stand, so the dictionary has to
 * tell readers how to decode and colour them. A colour profile becomes an object of its own, and
 * it's kept between calls so that a run of pictures with the same one shares it.
 */
#include "scanpdf/image_objects.h"

#include <algorithm>
#include <string_view>

#include "scanpdf/pdf_data.h"

namespace dorvane {
namespace {

std::string_view Text(const std::vector<uint8_t>& bytes) {
  return {reinterpret_cast<const char*>(bytes.data()), bytes.size()};
}

int32_t ColoursOf(const StoredPicture& picture) {
  return picture.palette.empty() ? picture.channels : 3;
}

// Some programs leave the profile of other colours in a picture.
bool HasItsProfile(const StoredPicture& picture) {
  constexpr size_t kColours = 16;  // their place in a profile
  const std::string_view names[] = {"GRAY", "", "RGB ", "CMYK"};
  const std::string_view profile = Text(picture.profile);
  // The size is compared first, as substr throws where it would start beyond the end.
  return picture.bits > 1 && profile.size() > kColours &&
         profile.substr(kColours).starts_with(names[ColoursOf(picture) - 1]);
}

std::string Coding(const StoredPicture& picture) {
  switch (picture.coding) {
    case PictureCoding::kJpeg:
      return "/Filter /DCTDecode";
    case PictureCoding::kJpeg2000:
      return "/Filter /JPXDecode";
    case PictureCoding::kFax:
      return Printed("/Filter /CCITTFaxDecode\n/DecodeParms << /K -1 /Columns %d /Rows %d%s >>",
                     picture.width, picture.height, picture.is_negative ? " /BlackIs1 true" : "");
    // The rows of a picture with a palette hold numbers of colours, so Colors is its channels and
    // not the 3 that ColoursOf answers.
    default:
      return Printed(
          "/Filter /FlateDecode\n"
          "/DecodeParms << /Predictor 15 /Colors %d /BitsPerComponent %d /Columns %d >>",
          picture.channels, picture.bits, picture.width);
  }
}

}  // namespace

std::string ImageObjects::ColourSpace(const StoredPicture& picture) {
  const int32_t colours = ColoursOf(picture);
  std::string space = colours == 1 ? "/DeviceGray" : colours == 3 ? "/DeviceRGB" : "/DeviceCMYK";
  if (HasItsProfile(picture)) {
    // Only the last profile is remembered: pictures with A, A, B and A write three objects.
    if (picture.profile != profile_) {
      profile_ = picture.profile;
      profile_number_ = PutDeflated(pdf_, Printed("/N %d", colours), Text(profile_));
    }
    space = Printed("[/ICCBased %d 0 R]", profile_number_);
  }
  if (picture.palette.empty()) return space;
  // Readers want the highest number here, not the count: 768 bytes are 256 colours and give 255.
  space = "[/Indexed " + space + Printed(" %zu <", picture.palette.size() / 3 - 1);
  for (const uint8_t colour : picture.palette) space += Printed("%02X", colour);
  return space + ">]";
}

int32_t ImageObjects::Put(const StoredPicture& picture) {
  std::string fields = Printed("/Type /XObject /Subtype /Image /Width %d /Height %d\n",
                               picture.width, picture.height);
  if (picture.coding != PictureCoding::kJpeg2000) {  // which tells its colours itself
    // This may write the profile's object, so it has to be done before PutData begins that of the
    // image.
    fields += Printed("/BitsPerComponent %d /ColorSpace ", picture.bits) + ColourSpace(picture);
    fields += '\n';
  }
  // With 8 bits, 255 then stands for no ink and 0 for full ink.
  if (picture.channels == 4 && picture.is_negative) fields += "/Decode [1 0 1 0 1 0 1 0]\n";
  return PutData(pdf_, fields + Coding(picture), Text(picture.data));
}

}  // namespace dorvane
