// What a host gives to a recognition module: pages with their zones and 1-bit images, the container
// that takes the letters, settings, character conversion, dictionaries and logs. The
// adapter in host/ includes this header and nothing else of the host. All of it lives in one shared
// library, libdorvanehost.so, so that its state exists once however many modules use it.
//
// Calls answer 0 for success unless their comment says otherwise. Text is UTF-8 as char and UTF-16
// as char16_t, both zero-terminated. Everything runs on the thread that recognises the page.
#ifndef DORVANE_HOSTKIT_HOST_API_H_
#define DORVANE_HOSTKIT_HOST_API_H_

#include <cstdarg>
#include <cstddef>
#include <cstdint>
#include <cstdio>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#define DORVANE_PRINTF(format_index, first_argument) \
  __attribute__((format(printf, format_index, first_argument)))

#pragma GCC visibility push(default)

namespace dorvane {

class CPage;
class Dictionary;
class WordChecker;

// Names a page in the host's calls. May be stale or plain wrong: CPage::CheckHandle tells.
using PageHandle = const void*;

// What a module answers for a page. Any other value is the code with which the progress callback
// stopped the page.
enum class HostResult : uint32_t {
  kOk = 0,
  kNoTextZones = 0x0004C905,      // the page has no zone for this engine
  kOutOfMemory = 0x8004C201,      // no memory for a zone's outline
  kStartFailed = 0x8004C40B,      // the engine did not start
  kPageInWork = 0x8004C40C,       // another page is still being read, and goes on
  kPageTextFailed = 0x8004C40D,   // the page's text could not be made
  kFault = 0x8004C40E,            // an exception or a processor fault ended the page
  kLanguagesFailed = 0x8004C414,  // recognition data of the page's languages is missing
  kInvalidPage = 0x8004C802,      // the handle names no page
  kZoneRefused = 0x8004C909,      // the engine refused a zone
};

// ---- Progress ----

struct ProgressBlock;

// Any answer but 0 stops the page, unless it's the first one: that call only tells that the page
// begins.
using ProgressCallback = uint32_t (*)(ProgressBlock* block, void* context);

struct ProgressBlock {
  uint32_t size_word;  // always 4
  int32_t percent;     // 0 to 100
  uint64_t zero[2];
  int32_t step;   // 0 to 3 while a phase of the page runs, -2 to -4 after one
  int32_t calls;  // units of work done in this step
  ProgressCallback callback;
  void* context;
  uint32_t cancel_code;  // the callback's last answer that was not 0
};
static_assert(offsetof(ProgressBlock, percent) == 4 && offsetof(ProgressBlock, zero) == 8 &&
              offsetof(ProgressBlock, step) == 24 && offsetof(ProgressBlock, calls) == 28 &&
              offsetof(ProgressBlock, callback) == 32 && offsetof(ProgressBlock, context) == 40 &&
              offsetof(ProgressBlock, cancel_code) == 48);

// ---- Zones ----

// Right and bottom lie one pixel beyond the area, in zones and their rectangles alike.
struct HostRect {
  int32_t left, top, right, bottom;
  bool operator==(const HostRect&) const = default;
};

struct HostPoint {
  int32_t x, y;
};

inline constexpr int32_t kZoneTypePicture = 2;     // CZone::type: not to be read
inline constexpr int32_t kZoneContentNone = 16;    // CZone::content: not to be read
inline constexpr int32_t kZoneEngineDorvane = 12;  // CZone::engine: read by this engine
inline constexpr uint32_t kCharacterSetAll = 1;    // CZone::character_set: no restriction

struct CZone {
  uint64_t unused_0;
  HostRect box;
  int32_t type;
  int32_t unused_28[2];
  int32_t content;
  int32_t engine;
  int32_t unused_44[7];
  const HostRect* rectangles;  // the zone's area; may overlap
  uint16_t rectangle_count;
  uint16_t unused_82[27];
  uint32_t character_set;  // kCharacterSetAll, or one bit for each set that the zone may hold
  uint32_t unused_140;

  // The rectangle that holds the point, -1 when none does.
  int32_t PntInZone(HostPoint point) const;
};
static_assert(offsetof(CZone, box) == 8 && offsetof(CZone, type) == 24 &&
              offsetof(CZone, content) == 36 && offsetof(CZone, engine) == 40 &&
              offsetof(CZone, rectangles) == 72 && offsetof(CZone, rectangle_count) == 80 &&
              offsetof(CZone, character_set) == 136);

// ---- Page images ----

struct IMG_INFO {
  int32_t width, height;
  int32_t x_resolution, y_resolution;  // pixels an inch
  int32_t row_bytes;
  int32_t unused_20;
  uint16_t bits_per_pixel;  // always 1
  uint16_t unused_26;
};
static_assert(offsetof(IMG_INFO, x_resolution) == 8 && offsetof(IMG_INFO, y_resolution) == 12 &&
              offsetof(IMG_INFO, row_bytes) == 16 && offsetof(IMG_INFO, bits_per_pixel) == 24);

// A page's image: 1 bit a pixel, the first pixel in the highest bit, ink = 1. The page owns it.
// `data`, `height` and `row_bytes` hold between OpenData and CloseData.
class HostImage {
 public:
  HostImage(const IMG_INFO& info, std::vector<uint8_t> bits);
  uint32_t OpenData(int32_t mode);  // mode 0: to read
  void CloseData();
  const IMG_INFO& info() const { return info_; }
  std::span<const uint8_t> bits() const { return bits_; }

  const uint8_t* data = nullptr;
  int32_t height = 0;
  int32_t row_bytes = 0;

 private:
  IMG_INFO info_;
  std::vector<uint8_t> bits_;
};

inline constexpr int32_t kRecognitionImage = 4;  // the only image that this host's pages have

uint32_t ImgGetImg(PageHandle page, int32_t image_index, HostImage** image);
// Copies the image into a block of its own, which kHostFree releases. This host copies whole images
// at their own size: `area` and `size` are null.
uint32_t ImgGetArea(const HostImage* image, const HostRect* area, const HostPoint* size,
                    IMG_INFO* info, uint8_t** bits);
void kHostFree(void* block);

// ---- Pages ----

// The languages that a host can enable; a page has one flag for each id. Those that are read
// without words of their own have no name here (host/language_table.h).
inline constexpr int32_t kHostLanguageCount = 127;
enum class HostLanguage : int32_t {
  kEnglish = 0,
  kGerman = 1,
  kFrench = 2,
  kDutch = 3,
  kNorwegian = 4,
  kSwedish = 5,
  kFinnish = 6,
  kDanish = 7,
  kPortuguese = 9,
  kSpanish = 10,
  kCatalan = 11,
  kItalian = 13,
  kGreek = 15,
  kPolish = 16,
  kCzech = 17,
  kHungarian = 19,
  kRomanian = 22,
  kTurkish = 24,
  kLatvian = 26,
  kRussian = 36,
  kBrazilian = 45,
  kVietnamese = 126,
};
using LanguageFlags = std::span<const uint32_t, kHostLanguageCount>;  // 1 = enabled

class CPage {
 public:
  static CPage* CheckHandle(PageHandle handle);  // null when it names no page

  virtual int32_t GetPage() const = 0;          // its number in the file, from 0
  virtual const char* GetPathName() const = 0;  // null when it came from no file
  virtual LanguageFlags GetEnabledLanguages() const = 0;
  virtual int32_t OCRZoneCount() const = 0;
  virtual const CZone& OCRZone(int32_t index) const = 0;
  virtual HostImage* GetImage(int32_t image_index) = 0;  // null when there is none

 protected:
  CPage();
  CPage(const CPage&) = delete;
  CPage& operator=(const CPage&) = delete;
  virtual ~CPage();
};

struct CPageRef {
  CPageRef(PageHandle handle, int32_t type);  // type 0
  CPage* page;                                // null when the handle names none
};

// The resolution to use where the page's file gives none or one that cannot be true.
int32_t ChangeResToEstimated(int32_t resolution, const CPage& page);

// The characters that a zone's `character_set` allows, in rising order. `characters` has room for
// as many as the first call counts.
int32_t ChrPageGetNumberOfEnabledInSet(PageHandle page, uint32_t character_set);
uint32_t ChrPageUGetEnabledInSet(PageHandle page, uint32_t character_set, char16_t* characters);

// ---- Letters ----

inline constexpr uint16_t kLetterLineEnd = 1;
inline constexpr uint16_t kLetterWordEnd = 4;
inline constexpr uint16_t kLetterPageEnd = 0x10;
inline constexpr uint16_t kLetterSpaceBelow = 0x20;  // an empty line follows; only if asked for
inline constexpr uint8_t kLetterUnverified = 0x80;  // in `confidence`: no dictionary knows the word
inline constexpr uint16_t kLetterNoDictionary = 0xFFFF;

struct LETTER {
  uint16_t x, y, width, height;  // pixels
  uint32_t zero;
  uint16_t font_height;  // pixels
  uint16_t baseline;     // row
  uint16_t zone;         // index of the host's zone
  char16_t code;
  uint8_t confidence;  // percent of doubt: 0 = certain; 255 = unknown character
  uint8_t unused_21;
  uint8_t alternative_count;
  uint8_t unused_23;
  uint32_t alternatives;  // where they begin in the container
  uint32_t space_count;   // of a space letter
  uint16_t style;
  uint16_t unused_34;
  uint32_t word_bits;
  uint16_t flags;  // kLetterLineEnd ...
  uint16_t unused_42[3];
  uint16_t dictionary;  // that knows the word, or kLetterNoDictionary
  uint16_t second_dictionary;
  uint32_t unused_52;
};
static_assert(sizeof(LETTER) == 56);
static_assert(offsetof(LETTER, zero) == 8 && offsetof(LETTER, font_height) == 12 &&
              offsetof(LETTER, baseline) == 14 && offsetof(LETTER, zone) == 16 &&
              offsetof(LETTER, code) == 18 && offsetof(LETTER, confidence) == 20 &&
              offsetof(LETTER, alternative_count) == 22 && offsetof(LETTER, alternatives) == 24 &&
              offsetof(LETTER, space_count) == 28 && offsetof(LETTER, style) == 32 &&
              offsetof(LETTER, word_bits) == 36 && offsetof(LETTER, flags) == 40 &&
              offsetof(LETTER, dictionary) == 48 && offsetof(LETTER, second_dictionary) == 50);

// Takes the letters of a page in reading order. A space is a letter too; a line end marks the
// letter before it.
class CLetterCont {
 public:
  void AddLetter(const LETTER& letter);
  void AddSpace(int32_t end_x, int32_t count, bool tab);
  void AddLineEnd();

  void Append(const CLetterCont& page);  // its letters, behind these; all of them or, thrown, none
  void KeepFirst(int32_t count);         // takes the others out, if there are any

  LETTER* GetText(int32_t* count);  // may be changed in place; holds until the next one is added

  // Inserts `text` before alternative `index` of a letter, whose two fields it brings up to date.
  // The letter itself may still be outside the container. Not 0 when the letter takes no more.
  uint32_t insertAltern(uint32_t* alternatives, uint8_t* alternative_count, int32_t index,
                        const char16_t* text, int32_t reserved);
  std::u16string_view Alternative(const LETTER& letter, int32_t index) const;

 private:
  std::vector<LETTER> letters_;
  std::u16string alternatives_;  // one after the other, each ended by a 0
};

// ---- Settings ----

// Settings live in collections. One is current; a new one starts as a copy of another.
int32_t kGetSID();
void kSetSID(int32_t sid);
int32_t kHostCreateSettingsCollection(int32_t sid);
void kHostDeleteSettingsCollection(int32_t sid);

// Chooses the format in which pages give their image. This host knows only kImageFormatOneBit.
inline constexpr int32_t kImageFormatOneBit = 4;
uint32_t kHostSetImgFormat(int32_t sid, int32_t reserved, int32_t format, int32_t reserved2);

struct HostSetting;  // a setting's name
// The handle is null when no such setting exists.
uint32_t kHostSettingGetHandle(int32_t sid, const char* key, const HostSetting** handle,
                               int32_t reserved);
uint32_t kHostSettingGetInt(int32_t sid, const HostSetting* handle, int32_t* value);  // 0 if unset

// A yes or no that the module reads at each use.
class CBoolSetting {
 public:
  constexpr CBoolSetting(const char* name, bool default_value)
      : name_(name), default_value_(default_value) {}
  operator bool() const;

 private:
  const char* name_;
  bool default_value_;
};
extern const CBoolSetting sts_EnableSpell;           // use lexicons; on by default
extern const CBoolSetting sts_quoteInDvn;            // keep typographic quotes
extern const CBoolSetting sts_bEnableSubstitutions;  // let the engine replace look-alikes
extern const CBoolSetting
    sts_DvnEnableConstraints;  // honour character sets of zones; on by default

// Customisation flags: module-level objects that take the host's configuration by their name.
// `extract` looks the configured value up, `update` puts it in force. The host does both again
// whenever the configuration changes.
class HostFlag {
 public:
  HostFlag(const HostFlag&) = delete;
  HostFlag& operator=(const HostFlag&) = delete;
  virtual void extract() = 0;
  virtual void update() = 0;

 protected:
  explicit HostFlag(const char* name);
  virtual ~HostFlag();
  const char* name_;
};

class INT_THRESHOLD : public HostFlag {
 public:
  explicit INT_THRESHOLD(const char* name) : HostFlag(name) {}
  void extract() override;
  void update() override;
  operator int32_t() const { return value; }

  int32_t value = 0;
  int32_t default_value = 0;

 private:
  int32_t extracted_ = 0;
};

template <class Kind>
class THRESHOLD : public Kind {
 public:
  THRESHOLD(const char* name, int32_t /*reserved*/, int32_t /*reserved*/, const char* /*type*/)
      : Kind(name) {}
};

class ARRAY_THRESHOLD : public HostFlag {
 public:
  ARRAY_THRESHOLD(const char* name, const char* default_text, int32_t capacity, int32_t reserved,
                  int32_t reserved2);
  void extract() override;
  void update() override;
  const char* text() const { return text_.c_str(); }

 private:
  std::string default_text_, extracted_, text_;
  size_t capacity_;
};

struct Glob {
  static int32_t AutoNum;  // numbers the files that a file-name pattern names
};

// ---- Characters ----

enum class HostCodePage : int32_t {
  k1252 = 2,  // Western European
  k1253 = 5,  // Greek
  k1250 = 6,  // Central European
  k1254 = 7,  // Turkish
  k1257 = 8,  // Baltic
  k1251 = 9,  // Cyrillic
};
uint32_t ChrConvCP2Unicode(HostCodePage code_page, uint8_t byte, char16_t* character);
uint32_t ChrConvUnicode2CP(char16_t character, HostCodePage code_page, uint8_t* byte);
uint8_t U2I(char16_t character);  // 0 when it is none of the first 256

// ---- Dictionaries ----

// The language of the engine's own that reads `language` best. `states` has one entry for each
// language: 0 the engine does not know it, 1 it does, more when the page enables it.
int32_t ChrRecommendLanguageDvn(int32_t language, const int32_t* states);

// A word counts as known when `status` is 3 or more and a dictionary is given.
uint32_t ChkZoneWord(PageHandle page, int32_t zone, WordChecker* checker, int32_t which,
                     const char16_t* word, int32_t* status, const Dictionary** dictionary,
                     int32_t reserved);

struct DICT_DESC {
  uint64_t unused_0;
  int32_t id;
  int32_t unused_12;
};
static_assert(offsetof(DICT_DESC, id) == 8);
uint32_t ChkGetDictDesc(const Dictionary* dictionary, DICT_DESC* description);

// The host's main dictionary of a language; null when it has none.
uint32_t ChkGetMDMD(int32_t language, const Dictionary** dictionary);
// Hands over every word, whatever the callback answers.
uint32_t DMD_EnumerateDict(const Dictionary* dictionary,
                           int32_t (*callback)(const char16_t* word, void* context), void* context);

// ---- Logs and errors ----

inline constexpr int32_t kLogInformation = 6;
inline constexpr int32_t kLogCancel = 4;
inline constexpr int32_t kLogError = 206593;

class LogModule {
 public:
  virtual void Record(int32_t level, const char* file, int32_t line, const char* format, ...)
      DORVANE_PRINTF(5, 6) = 0;
  // `prefix` is a format that takes the session id and the function's name.
  virtual void RecordCall(const char* prefix, int32_t session, const char* function,
                          const char* format, va_list arguments, const char* suffix, int32_t level,
                          const char* file, int32_t line) = 0;
  // `format` takes the session id, the function's name and its result.
  virtual void RecordReturn(const char* format, int32_t session, const char* function,
                            uint32_t result, int32_t level, const char* file, int32_t line) = 0;

 protected:
  virtual ~LogModule() = default;
};

// An entry that is null logs nothing. All are, until the host asks for a log.
inline constexpr int32_t kErrorLogModule = 2;
inline constexpr int32_t kInformationLogModule = 39;
inline constexpr int32_t kLogModuleCount = 40;
extern LogModule* g_RecLogModules[kLogModuleCount];
int32_t RmGetSID4Log();

// Notes the error in the log and answers its code.
uint32_t _kHostSetError(uint32_t code, int32_t reserved, const void* reserved2, int32_t reserved3,
                        const char* file, int32_t line);

// ---- Text and files ----

// What is not valid becomes U+FFFD.
std::string ToUtf8(std::u16string_view text);

// The folder of the recognition data with its '/' at the end. Answers its length; `target` takes
// what fits, always zero-terminated.
size_t kHostGetDataPathU8(char* target, size_t capacity);

// A text that grows: paths, most of all.
template <class Character>
class buff_of;
template <>
class buff_of<char> {
 public:
  using Filler = size_t (*)(char* target, size_t capacity);

  explicit buff_of(Filler filler);
  buff_of& add(std::string_view text);
  const char* data() const { return text_.c_str(); }

 private:
  std::string text_;
};

const char* find_name(const char* path);  // behind the last '/'
const char* find_ext(const char* name);   // its last '.', or its end

std::FILE* fopenU8(const char* path, const char* mode);

}  // namespace dorvane

#pragma GCC visibility pop

#endif  // DORVANE_HOSTKIT_HOST_API_H_
