// The program as its users have it: what it prints where, and how it ends.
#include <fcntl.h>
#include <gtest/gtest.h>
#include <leptonica/allheaders.h>
#include <signal.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <cstdlib>
#include <filesystem>

#include "pictures/pix_pointer.h"
#include "testkit/pdf_text.h"
#include "testkit/source_path.h"
#include "testkit/temporary_folder.h"
#include "testkit/text_page.h"
#include "testkit/wear.h"

namespace dorvane {
namespace {

using testkit::TemporaryFolder;

// Reads the file byte for byte, so images and PDFs come back unchanged. A file that can't be
// opened gives an empty string, just as an empty file does, so a test that expects "" can't tell
// the two apart.
std::string Content(const std::string& path) {
  std::ifstream file(path, std::ios::binary);
  return {std::istreambuf_iterator<char>(file), {}};
}

// A copy of the program that finds data for two languages above its own folder.
class RecogniseTest : public testing::Test {
 protected:
  // Lays out bin/recognise beside data/ in a fresh folder. Two language files are copied and no
  // more: that is what lets a test ask for Greek, a language the program knows but has no data for
  // here, and get exit code 1, where the unknown "klingon" gets 2.
  void SetUp() override {
    std::filesystem::create_directory(home_.Path("data"));
    for (const char* file : {"charsettable.chr", "latin1.shp", "english.lng", "german.lng"}) {
      std::filesystem::copy(testkit::SourcePath("data/") + file, home_.Path("data"));
    }
    std::filesystem::create_directory(home_.Path("bin"));
    std::filesystem::copy(DORVANE_RECOGNISE, program_);
    page_ = home_.Path("page.png");
    testkit::DrawText("Two words").image.WritePng(page_, 300);
  }

  // Answers the exit code; `output_` and `errors_` take what was printed.
  int Run(const std::string& arguments) {
    // The shell takes redirections from left to right, so one within `arguments`, such as
    // >/dev/full, overrides the one set here. The file `out` has been emptied by then and reads as
    // "". Starting in / shows that the program finds its data from its own place, not from the
    // folder it is called in.
    const std::string out = home_.Path("out"), err = home_.Path("err");
    const int status =
        std::system(("cd / && " + program_ + " >" + out + " 2>" + err + " " + arguments).c_str());
    output_ = Content(out);
    errors_ = Content(err);
    return WEXITSTATUS(status);
  }

  // Members are initialised in the order they are declared, so `home_` has to stay above
  // `program_`, whose path is made from it.
  const TemporaryFolder home_;
  const std::string program_ = home_.Path("bin/recognise");
  std::string page_, output_, errors_;
};

// Code 2 stands for a command line that makes no sense, 1 for a sound one that couldn't be carried
// out, 0 for success. A file that can't be read gives 1 even if the page after it can.
TEST_F(RecogniseTest, ExitCodesAndReasons) {
  const struct {
    std::string arguments;
    int code;
    const char* reason;  // in the only line on standard error; empty for no line
  } cases[] = {
      {"--help", 0, ""},
      {"-h", 0, ""},
      {"- <" + page_, 0, ""},
      {page_, 0, ""},
      {"--letters --zone 0,0,50,50 --zone=10,10,90,40 --languages 'German, en' " + page_, 0, ""},
      {"--language german " + page_, 2, "--language"},
      {"--languages klingon " + page_, 2, "klingon"},
      {"--languages", 2, "needs a value"},
      {"- </dev/null", 1, "standard input is empty"},
      {"--zone 1,2,3 " + page_, 2, "LEFT,TOP,RIGHT,BOTTOM"},
      {"--zone 90000,0,90010,10 " + page_, 1, "nothing at 90000,0"},
      {"--languages greek " + page_, 1, "recognition data"},
      {"/no/such/file " + page_, 1, "/no/such/file"},
      {program_, 1, "bin/recognise"},
  };
  for (const auto& [arguments, code, reason] : cases) {
    EXPECT_EQ(Run(arguments), code) << arguments;
    // An empty reason is found in every string, so for the cases that should be silent this check
    // passes whatever was printed. The count of line ends below is what holds them to silence.
    EXPECT_NE(errors_.find(reason), std::string::npos) << errors_;
    EXPECT_EQ(std::ranges::count(errors_, '\n'), *reason == 0 ? 0 : 1) << errors_;
  }
}

// Both pages go into one document.
TEST_F(RecogniseTest, Documents) {
  // What marks a page includes the character after it where needed: "/Type /Page" alone would also
  // match "/Type /Pages", the node above the pages, and the count would be too high.
  const struct {
    const char* format;
    const char* begin;
    const char* end;
    const char* of_each_page;
  } cases[] = {
      {"pdf", "%PDF-1.", "%%EOF", "/Type /Page "},
      {"typeset", "%PDF-1.", "%%EOF", "/Type /Page\n"},
      {"ps", "%!PS", "", "showpage\n"},
      {"html", "<HTML>\n<HEAD>", "</HTML>\n", "<DIV CLASS=p"},
      {"veld", "\r\n[a;\"VELD.12.0\"", "]\r\n", "[p;"},
  };
  for (const auto& [format, begin, end, of_each_page] : cases) {
    SCOPED_TRACE(format);
    EXPECT_EQ(Run(std::string("--format ") + format + " " + page_ + " " + page_), 0) << errors_;
    EXPECT_TRUE(output_.starts_with(begin)) << output_.substr(0, 100);
    // Looks for the ending in the last ten bytes. The size is unsigned, so taking 10 from a
    // shorter output would wrap round to a huge position; the search then starts at 0 instead. For
    // "ps" the ending is empty and matches anyway.
    EXPECT_NE(output_.find(end, output_.size() < 10 ? 0 : output_.size() - 10), std::string::npos);
    int pages = 0;
    // The condition moves `i` to the next match and ++i steps past its first character, so that
    // the same match isn't found again.
    for (size_t i = 0; (i = output_.find(of_each_page, i)) != std::string::npos; ++i) ++pages;
    EXPECT_EQ(pages, 2);
  }
  // Writes to /dev/full fail as on a full disk, and that must show in the exit code. A document
  // without a single readable page fails too, and leaves nothing behind, not even the beginning of
  // a PDF.
  EXPECT_EQ(Run("--format pdf " + page_ + " >/dev/full"), 1);
  EXPECT_EQ(Run("--format pdf /no/such/file"), 1);
  EXPECT_EQ(output_, "");
  // The name of a format may be in capitals. Of the two languages, the one named first becomes
  // that of the document.
  EXPECT_EQ(Run("--format PDF --languages german,english " + page_), 0);
  EXPECT_TRUE(output_.starts_with("%PDF"));
  EXPECT_NE(output_.find("/Lang (de)\n"), std::string::npos);
  EXPECT_EQ(Run("--format doc " + page_), 2);
  EXPECT_EQ(Run("--format ps --letters " + page_), 2);
}

// A photograph that gets lighter from left to right, on paper.
PIX* PageWithPhotograph() {
  // The photograph covers 300 x 200 pixels, a ratio of 1.5. Its shade is (x - 100) / 2, so it runs
  // from 25 at x = 150 to 174 at x = 449, on white. The test below relies on these numbers.
  PIX* page = pixCreate(600, 450, 8);
  pixSetAll(page);
  for (int y = 100; y < 300; ++y) {
    for (int x = 150; x < 450; ++x) pixSetPixel(page, x, y, static_cast<l_uint32>((x - 100) / 2));
  }
  pixSetResolution(page, 150, 150);
  return page;
}

TEST_F(RecogniseTest, PhotographsKeepTheirShades) {
  PIX* const grey = PageWithPhotograph();
  // The same picture in pure black and white, its shades made of dots. Both must come out as
  // shades of grey, so the loop runs the same checks on a depth of 8 and of 1.
  PIX* const dots = pixDitherToBinary(grey);
  pixSetResolution(dots, 150, 150);
  for (PIX* const page : {grey, dots}) {
    SCOPED_TRACE(pixGetDepth(page));
    ASSERT_EQ(pixWrite(page_.c_str(), page, IFF_PNG), 0);
    EXPECT_EQ(Run("--format html " + page_), 0) << errors_;
    // "/9j/" is FF D8 FF in base64, the bytes a JPEG starts with. In the PDF below the same three
    // bytes stand as they are.
    EXPECT_NE(output_.find("<IMG SRC=\"data:image/jpeg;base64,/9j/"), std::string::npos);
    EXPECT_EQ(Run("--format typeset " + page_), 0) << errors_;
    const size_t start = output_.find("\xFF\xD8\xFF");
    ASSERT_NE(start, std::string::npos);
    // Where the JPEG ends isn't known, so the reader gets everything up to the end of the PDF; it
    // stops at the end of the image by itself.
    PIX* picture = pixReadMem(reinterpret_cast<const l_uint8*>(output_.data()) + start,
                              output_.size() - start);
    ASSERT_NE(picture, nullptr);
    const int width = pixGetWidth(picture), height = pixGetHeight(picture);
    // The ratio is compared, not the size, so the program is free to scale the picture or to cut
    // it a little wider or closer.
    EXPECT_NEAR(1.0 * width / height, 1.5, 0.1);
    for (const int percent : {25, 50, 75}) {
      l_uint32 shade = 0;
      pixGetPixel(picture, width * percent / 100, height / 2, &shade);
      // At `percent` of the width the page had x = 150 + 3 * percent, and so the shade 25 + 1.5 *
      // percent: 100 in the middle, for example. The wide tolerance allows for dots smoothed into
      // grey, for JPEG and for slightly different edges.
      EXPECT_NEAR(shade, 25 + 1.5 * percent, 25) << percent;
    }
    pixDestroy(&picture);
  }
  pixDestroy(&const_cast<PIX*&>(grey));
  pixDestroy(&const_cast<PIX*&>(dots));
}

TEST_F(RecogniseTest, DocumentsOfTinyPicturesAreEmpty) {
  // pixCreate leaves all pixels 0, which is black at this depth. So these are solid black specks
  // or a thin line, and must pass without a complaint and without a picture in the PDF.
  for (const auto& [width, height] : {std::pair(1, 1), std::pair(3, 3), std::pair(300, 2)}) {
    const PixPointer tiny(pixCreate(width, height, 8));
    ASSERT_EQ(pixWrite(page_.c_str(), tiny.get(), IFF_PNG), 0);
    EXPECT_EQ(Run("--format typeset " + page_), 0);
    EXPECT_EQ(errors_, "") << width << " x " << height;
    EXPECT_EQ(output_.find("/DCTDecode"), std::string::npos);
  }
}

// Recognition takes a signature for nothing, or for a letter or two.
TEST_F(RecogniseTest, SignaturesAreShown) {
  testkit::TextPage page =
      testkit::DrawPage({.width = 440, .height = 220, .margin = 10, .dpi = 300},
                        {{.runs = {{"Two words and two words\nTwo words and two words"}}}});
  // Draws a zigzag with a pen of 5 pixels. It swings between y = 500 and 580: x = 240 gives 500, x
  // = 320 gives 580. It moves by one pixel per column, so the stroke has no gaps.
  for (int x = 200; x < 700; ++x) {
    const int y = 500 + std::abs(x % 160 - 80);
    page.image.Fill({x, y, x + 5, y + 5});
  }
  page.image.WritePng(page_, 300);
  EXPECT_EQ(Run("--format typeset " + page_), 0) << errors_;
  EXPECT_NE(output_.find("/DCTDecode"), std::string::npos);
  EXPECT_EQ(Run("--format html " + page_), 0) << errors_;
  EXPECT_NE(output_.find("<IMG SRC=\"data:"), std::string::npos);
  // The zone ends at y = 300, well above the stroke, which starts at 500.
  EXPECT_EQ(Run("--format html --zone 0,0,1800,300 " + page_), 0) << errors_;
  EXPECT_EQ(output_.find("<IMG"), std::string::npos) << "it's outside of what was asked for";
}

// As the parts of a stamp are.
TEST_F(RecogniseTest, ADrawingWithinAnotherIsShownOnce) {
  testkit::TextPage page =
      testkit::DrawPage({.width = 440, .height = 320, .margin = 10, .dpi = 300},
                        {{.runs = {{"Two words and two words\nTwo words and two words"}}}});
  const auto draw = [&page](int x, int y) { page.image.Fill({x, y, x + 5, y + 5}); };
  // A wide roof from x = 300 to 1000 with its peak at y = 500 and its feet near 675, and a small
  // zigzag below the peak, between y = 600 and 650. Over the zigzag the roof is at about y = 550
  // or higher, so the strokes don't touch, yet the box around the one holds the box around the
  // other.
  for (int x = 0; x < 700; ++x) draw(300 + x, 500 + std::abs(x - 350) / 2);
  for (int x = 0; x < 200; ++x) draw(550 + x, 600 + std::abs(x % 100 - 50));
  page.image.WritePng(page_, 300);
  EXPECT_EQ(Run("--format html " + page_), 0) << errors_;
  const size_t picture = output_.find("<IMG SRC=\"data:");
  ASSERT_NE(picture, std::string::npos);
  EXPECT_EQ(output_.find("<IMG", picture + 1), std::string::npos);
}

// Lines and pictures of a skewed page stand straight in its text. Zones and letters are told on the
// image as it is.
TEST_F(RecogniseTest, SkewedPagesAreTurned) {
  std::string text;
  for (int line = 0; line < 30; ++line) text += "Two words and two words and two words\n";
  const testkit::TextPage page = testkit::DrawPage(testkit::kA4, {{.runs = {{text}}}});
  constexpr char kNotTurned[] = ";P;0;S;0;";
  for (const double skew : {0.6, 2.0}) {
    testkit::Worn(page, {.skew = skew}, 1).image.WritePng(page_, 300);
    EXPECT_EQ(Run("--format veld " + page_), 0) << errors_;
    EXPECT_EQ(output_.find(kNotTurned), std::string::npos) << skew << output_.substr(0, 100);
  }
  // The file still holds the page with a skew of 2.0 from the last pass. Asking for a zone is
  // enough to keep it from being turned, even one this large.
  EXPECT_EQ(Run("--format veld --zone 0,0,2400,3400 " + page_), 0) << errors_;
  EXPECT_NE(output_.find(kNotTurned), std::string::npos) << output_.substr(0, 100);
}

// A banner across a poster slopes, its lines don't.
TEST_F(RecogniseTest, ASlopingBannerLeavesThePageLevel) {
  testkit::TextPage page = testkit::DrawPage(
      testkit::kA4, {{.runs = {{"Two words and two words\nTwo words and two words\nTwo words"}}}});
  // The band climbs one pixel in ten, from y = 1580 at the left to 1371 at the right. It is the
  // largest dark thing on the page, so a skew measured from it instead of from the lines would
  // turn the page.
  for (int x = 200; x < 2300; ++x) {
    const int top = 1600 - x / 10;
    page.image.Fill({x, top, x, top + 150});
  }
  page.image.WritePng(page_, 300);
  EXPECT_EQ(Run("--format veld " + page_), 0) << errors_;
  EXPECT_NE(output_.find(";P;0;S;0;"), std::string::npos) << output_.substr(0, 100);
}

TEST_F(RecogniseTest, CtrlCStopsThePage) {
  const std::string pipe = home_.Path("pipe");
  ASSERT_EQ(mkfifo(pipe.c_str(), 0600), 0);
  // The fork comes before the pipe is opened here, so the child has no writing end of its own.
  // Otherwise the program would hold its own input open and wait for an end that doesn't come.
  const pid_t child = fork();
  if (child == 0) {
    // The readable page after the pipe gives the program more work that it could go on with after
    // the signal.
    execl(program_.c_str(), program_.c_str(), pipe.c_str(), page_.c_str(), nullptr);
    _exit(99);
  }
  const int writer = open(pipe.c_str(), O_WRONLY);  // waits until the program reads
  kill(child, SIGINT);
  const std::string image = Content(page_);
  EXPECT_EQ(write(writer, image.data(), image.size()), static_cast<ssize_t>(image.size()));
  // Ends the program's input. It has to come before waitpid, or both sides could wait for each
  // other.
  close(writer);
  int status = 0;
  waitpid(child, &status, 0);
  // The program has to end by itself with 130, which is 128 + SIGINT, the code shells use for
  // this. Death by the signal would fail the first check.
  EXPECT_TRUE(WIFEXITED(status));
  EXPECT_EQ(WEXITSTATUS(status), 130);
}

// The program with a module that reads each page as its file's first letter and its number; see
// module_stand_in.cpp. Its user is in the folder of the pages.
class RecognisePagesTest : public testing::Test {
 protected:
  // The names matter, since their first letters become the text: sample.png reads "s1", a.png
  // "a1", -b.png "-1". testdata/sample.png is what the program reads when it is started at a
  // terminal without arguments.
  void SetUp() override {
    for (const char* folder : {"bin", "data", "testdata", "my pages"}) {
      std::filesystem::create_directory(home_.Path(folder));
    }
    home_.Write("data/charsettable.chr", "");
    std::filesystem::copy(DORVANE_RECOGNISE_STAND_IN, home_.Path("bin/recognise"));
    const testkit::PageImage page(120, 80);
    for (const char* name : {"testdata/sample.png", "my pages/a.png", "my pages/-b.png"}) {
      page.WritePng(home_.Path(name), 300);
    }
    // Half a PNG can't be read at all, while a JPEG short of its last 20 bytes still gives an
    // image. The tests expect a different complaint for each, and text from the JPEG alone.
    const std::string whole = Content(home_.Path("my pages/a.png"));
    home_.Write("my pages/cut.png", whole.substr(0, whole.size() / 2));
    PIX* photo = pixCreate(120, 80, 8);
    pixWrite(home_.Path("my pages/photo.jpg").c_str(), photo, IFF_JFIF_JPEG);
    pixDestroy(&photo);
    const std::string jpeg = Content(home_.Path("my pages/photo.jpg"));
    home_.Write("my pages/cut.jpg", jpeg.substr(0, jpeg.size() - 20));
    for (const char* name : {"my pages/three pages.tif", "my pages/x.tif"}) {
      // G4 compression takes images of one bit per pixel only. Mode "w" starts the file and each
      // "a" adds a page, three in all.
      PIX* pix = pixCreate(120, 80, 1);
      for (const char* mode : {"w", "a", "a"}) {
        pixWriteTiff(home_.Path(name).c_str(), pix, IFF_TIFF_G4, mode);
      }
      pixDestroy(&pix);
    }
  }

  // Answers the exit code and leaves the output in `out` and `err` for the tests to read.
  // Redirections stand before the arguments, so that a case can override them or add its own
  // input.
  int Run(const std::string& arguments) {
    const std::string command = "cd '" + home_.Path("my pages") +
                                "' && ../bin/recognise 2>../err " + ">../out " + arguments;
    const int status = std::system(command.c_str());
    return WEXITSTATUS(status);
  }

  const TemporaryFolder home_;
};

TEST_F(RecognisePagesTest, TextGoesOutAndComplaintsGoElsewhere) {
  constexpr const char* kBrokeOff = "the engine broke off; perhaps there is too little memory";
  // Pages are parted by a form feed on a line of its own, across files as well as within one. A
  // page that fails leaves no gap in the text: x.tif gives x1 and x3. In the case with printf, the
  // escape, the control character U+009B and the line end each become "?", while é stays, so the
  // complaint keeps to one line.
  const struct {
    std::string arguments;
    int code;
    std::string text;
    std::vector<std::string> complaints;
  } cases[] = {
      {"</dev/null", 1, "", {"standard input is empty"}},
      {"<'three pages.tif'", 0, "s1\n\f\ns2\n\f\ns3\n", {}},
      {"a.png 'three pages.tif' ./a.png", 0, "a1\n\f\nt1\n\f\nt2\n\f\nt3\n\f\na1\n", {}},
      {"none.png a.png cut.png x.tif -- -b.png",
       1,
       "a1\n\f\nx1\n\f\nx3\n\f\n-1\n",
       {"none.png cannot be read: No such file or directory", "cut.png is a damaged image",
        std::string("x.tif, page 2: ") + kBrokeOff}},
      {"cut.jpg a.png",
       1,
       "c1\n\f\na1\n",
       {"cut.jpg: the file is damaged or cut off; what is left was read"}},
      {"a.png --letters --zone 10,20,30,40 --zone 50,20,70,40",
       0,
       "a\t10,20,30,40\t80\té\n1\t10,20,30,40\t80\t\n"
       "a\t50,20,70,40\t80\té\n1\t50,20,70,40\t80\t\n",
       {}},
      {"a.png --zone", 2, "", {"--zone needs a value"}},
      {"-b.png", 2, "", {"no option '-b.png'; for the file write ./-b.png"}},
      {"\"$(printf '\\033[2Jé\\302\\233\\n.')\"",
       1,
       "",
       {"?[2Jé??. cannot be read: No such file or directory"}},
      {"a.png >/dev/full", 1, "", {"can't write the text: No space left on device"}},
  };
  for (const auto& [arguments, code, text, complaints] : cases) {
    SCOPED_TRACE(arguments);
    EXPECT_EQ(Run(arguments), code);
    EXPECT_EQ(Content(home_.Path("out")), text);
    std::string expected;
    for (const std::string& complaint : complaints) expected += "recognise: " + complaint + "\n";
    // The whole of standard error is compared, so the order of the complaints counts and nothing
    // else may be printed.
    EXPECT_EQ(Content(home_.Path("err")), expected);
  }
}

// No language helps where letters have too few pixels.
TEST_F(RecognisePagesTest, DoubtfulLettersComeWithTheHintThatHelps) {
  std::filesystem::copy(home_.Path("my pages/a.png"), home_.Path("my pages/doubtful.png"));
  // The zones differ in height alone, 8 pixels against 15, and that decides which hint is given.
  // The zone is repeated sixty times so that there are many letters to doubt. Doubts don't change
  // the exit code.
  for (const auto& [zone, hint] :
       {std::pair("10,10,20,18", "a larger picture"), std::pair("10,10,20,25", "--languages")}) {
    std::string arguments = "doubtful.png";
    for (int i = 0; i < 60; ++i) arguments += std::string(" --zone ") + zone;
    EXPECT_EQ(Run(arguments), 0);
    const std::string complaint = Content(home_.Path("err"));
    EXPECT_NE(complaint.find(hint), std::string::npos) << complaint;
  }
}

TEST_F(RecognisePagesTest, EveryDoubtfulPageIsToldAndItsHelpOnce) {
  std::filesystem::copy(home_.Path("my pages/a.png"), home_.Path("my pages/d.png"));
  std::filesystem::copy(home_.Path("my pages/three pages.tif"), home_.Path("my pages/d.tif"));
  std::string arguments = "d.tif d.png d.tif";
  for (int i = 0; i < 60; ++i) arguments += " --zone 10,10,20,25";
  EXPECT_EQ(Run(arguments), 0);
  // Help comes with the first doubtful page. Later pages get the short form, and neighbouring ones
  // of a file are joined: page 1 has its own line because of its wording, 2-3 share one, and the
  // second d.tif gets 1-3. A file with one page is told without a number.
  EXPECT_EQ(Content(home_.Path("err")),
            "recognise: d.tif, page 1: many letters are doubtful; if this is in another language, "
            "name that with --languages\n"
            "recognise: d.tif, page 2-3: many letters are doubtful, too\n"
            "recognise: d.png: many letters are doubtful, too\n"
            "recognise: d.tif, page 1-3: many letters are doubtful, too\n");
}

// The program where it was built, which has all recognition data.
TEST(Recognise, PagesInAnotherLanguageAreTold) {
  const TemporaryFolder folder;
  const std::string page = folder.Path("page.png"), errors = folder.Path("err");
  testkit::DrawText("Nie jest to od nas,\nale przez nie dla was.").image.WritePng(page, 300);
  const std::string told = "recognise: " + page + " looks like Polish: --languages polish\n";
  // The page is given twice but the hint is expected once. Whoever names a language has made a
  // choice and gets no hint. The options end in a space because the path is put right behind them.
  for (const auto& [options, complaint] :
       {std::pair("", told), {"--format html ", told}, {"--languages en ", std::string()}}) {
    const std::string command = std::string(DORVANE_RECOGNISE " ") + options + page + " " + page;
    EXPECT_EQ(std::system((command + " >/dev/null 2>" + errors).c_str()), 0);
    EXPECT_EQ(Content(errors), complaint) << options;
  }
}

TEST(Recognise, DoubtsAreToldWhateverIsWritten) {
  const TemporaryFolder folder;
  const std::string page = folder.Path("page.png"), errors = folder.Path("err");
  testkit::DrawText(
      "Река всё лето стояла низко,\nи к концу августа паром\nлежал на илу, как забытая вещь.",
      {.font = testkit::InstalledFont("DejaVu Serif")})
      .image.WritePng(page, 300);
  // `format` has to be a std::string: with a plain const char* the + below would try to add two
  // pointers.
  for (const std::string format : {"text", "html", "pdf"}) {
    const std::string command =
        DORVANE_RECOGNISE " --format " + format + " " + page + " >/dev/null 2>" + errors;
    EXPECT_EQ(std::system(command.c_str()), 0);
    EXPECT_NE(Content(errors).find("many letters are doubtful"), std::string::npos) << format;
  }
}

// What is found on a page that lies on its head isn't quite the same, and parts a table's columns.
TEST(Recognise, ATableReadsTheSameWhicheverWayItLies) {
  const TemporaryFolder folder;
  const std::string path = folder.Path("page.png");
  std::vector<testkit::TextBlock> blocks = {
      {.runs = {{"Next: Swan v Plough B, 12 Jan, 7.30 pm"}}, .top = 120}};
  // Each column is a block of its own, set at its distance from the left. All have five lines and
  // the same spacing, so the rows line up across the blocks.
  for (const auto& [left, column] : {std::pair(12, "Team\nRed Lion\nPlough A\nPlough B\nSwan"),
                                     {78, "P\n6\n6\n6\n6"},
                                     {109, "W\n5\n3\n1\n0"},
                                     {141, "D\n0\n2\n1\n3"},
                                     {170, "L\n1\n1\n4\n3"},
                                     {199, "Pts\n15\n11\n4\n3"}}) {
    // The factor 1.0 makes the int a double, since braces don't allow that conversion by
    // themselves.
    blocks.push_back({.runs = {{column}}, .left = 1.0 * left, .line_spacing = 1.9});
  }
  testkit::DrawPage({.width = 300, .height = 250, .dpi = 200}, blocks).image.WritePng(path, 200);
  const PixPointer page(pixRead(path.c_str()));
  const auto text = [&](int quarters) {
    // Each turn starts from the page as first drawn, not from the last one written, so quarters
    // don't add up: 1 is a quarter clockwise, 2 is upside down.
    pixWrite(path.c_str(), PixPointer(pixRotateOrth(page.get(), quarters)).get(), IFF_PNG);
    return testkit::OutputOf(DORVANE_RECOGNISE " " + path);
  };
  const std::string upright = text(0);
  // Makes sure there is a text to compare with; otherwise three empty outputs would count as
  // equal.
  EXPECT_NE(upright.find("Red Lion"), std::string::npos) << upright;
  for (const int quarters : {1, 2}) EXPECT_EQ(text(quarters), upright) << quarters;
}

// Whoever reads a table misses its upright heads, and what is told in a margin, but not what names
// the axis of a chart.
TEST_F(RecognisePagesTest, ManyUprightLinesAreMissed) {
  const auto drawn = [this](const std::string& text) {
    const std::string path = home_.Path("text.png");
    testkit::DrawText(text).image.WritePng(path, 300);
    const PixPointer picture(pixRead(path.c_str()));
    // Brings the picture to 8 bits, the depth of the page, because pixRasterop copies between
    // images of the same depth.
    return PixPointer(pixConvertTo8(picture.get(), 0));
  };
  const PixPointer text = drawn(
      "Leek soup and a roll\nFish pie and peas\nPlum tart and cream\nCheese rolls\nLamb stew");
  constexpr int kPitch = 100;
  // One short word may be the name of an axis and is passed over. Three of them side by side, or a
  // single line as long as a sentence, are worth a complaint.
  const struct {
    const char* text;
    int count;
    bool are_missed;
  } kCases[] = {{"Mustard", 1, false},
                {"Mustard", 3, true},
                {"Please keep this copy for your records", 1, true}};
  for (const auto& [upright, count, are_missed] : kCases) {
    // Three quarters clockwise make the line run from the bottom to the top.
    const PixPointer line(pixRotateOrth(drawn(upright).get(), 3));
    const PixPointer page(pixCreate(1500, 1500, 8));
    pixSetAll(page.get());
    const auto put = [&page](Pix* picture, int left) {
      pixRasterop(page.get(), left, kPitch, pixGetWidth(picture), pixGetHeight(picture), PIX_SRC,
                  picture, 0, 0);
    };
    put(text.get(), kPitch);
    // Three lines stand at x = 1000, 1100 and 1200, to the right of the level text.
    for (int i = 0; i < count; ++i) put(line.get(), 1000 + i * kPitch);
    pixWrite(home_.Path("my pages/menu.png").c_str(), page.get(), IFF_PNG);
    EXPECT_EQ(Run("menu.png"), 0);
    EXPECT_EQ(Content(home_.Path("err")),
              are_missed ? "recognise: menu.png: lines that run up or down the page were left out\n"
                         : "");
  }
}

TEST_F(RecognisePagesTest, TerminalsGetTheSampleButNoPdf) {
  const int terminal = posix_openpt(O_RDWR | O_NOCTTY);
  if (terminal == -1) GTEST_SKIP() << "this system has no terminals";
  close(terminal);
  const auto run = [this](const std::string& arguments) {
    // `script` runs the program on a terminal of its own, and -e hands on its exit code. Standard
    // error arrives mixed with the text, and the terminal turns each line end into \r\n. The
    // arguments stand within single quotes and so can't contain any.
    const std::string command = "cd '" + home_.Path("my pages") +
                                "' && script -qec '../bin/recognise " + arguments +
                                "' /dev/null >../out </dev/null";
    return WEXITSTATUS(std::system(command.c_str()));
  };
  // Without arguments the program reads the sample. Anything it says about that on standard error
  // is dropped, to leave the bare text.
  EXPECT_EQ(run("2>/dev/null"), 0);
  EXPECT_EQ(Content(home_.Path("out")), "s1\r\n");
  for (const std::string format : {"pdf", "typeset"}) {
    EXPECT_EQ(run("--format " + format + " a.png"), 2);
    EXPECT_EQ(Content(home_.Path("out")),
              "recognise: a PDF is nothing for a terminal; write it to a file: > FILE.pdf\r\n");
  }
}

TEST_F(RecognisePagesTest, APdfShowsPagesThatCantBeRead) {
  EXPECT_EQ(Run("--format pdf x.tif cut.png a.png"), 1);
  // pdftotext ends each page with a form feed, so this is four pages: the second of x.tif is there
  // without text, as its image was fine and just its reading failed. cut.png gives no page, having
  // no image to show.
  EXPECT_EQ(testkit::OutputOf("pdftotext " + home_.Path("out") + " -"),
            "x1\n\n\f\fx3\n\n\fa1\n\n\f");
}

TEST_F(RecognisePagesTest, WhoeverTakesTheTextMayLeave) {
  // `true` ends at once, and the pause gives it time to, so the program writes into a pipe nobody
  // reads. The pipeline's own status is that of `true`, so the program's goes to a file. It must
  // be 0, with no complaint.
  const std::string command =
      "cd '" + home_.Path("my pages") +
      "' && { sleep 0.1; ../bin/recognise a.png 'three pages.tif' 2>../err; "
      "echo $? >../code; } | true";
  ASSERT_EQ(std::system(command.c_str()), 0);
  EXPECT_EQ(Content(home_.Path("code")), "0\n");
  EXPECT_EQ(Content(home_.Path("err")), "");
}

}  // namespace
}  // namespace dorvane
