/*
 * Fits the prices of the signs by which the engine's judge tells columns from the rows of a table,
 * and writes them as rows of source text. Pages are drawn, or found in folders beside their true
 * text, and each is read while NoteGutter gathers in g_gutters what the judge saw. AreRows finds
 * from the true text which answer was right, and JudgementsOn brings this back from the reading
 * processes as text. FitPrices turns the judgements into prices, LossOnUnseen tests them on
 * designs left out of the fitting, and WriteColumnPrices runs it all and reports what changes.
 */
#include "datakit/column_training.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <fstream>
#include <functional>
#include <iomanip>
#include <iterator>
#include <map>
#include <numeric>
#include <optional>
#include <set>
#include <span>
#include <sstream>
#include <stdexcept>
#include <string>
#include <string_view>
#include <utility>

#include "bench/in_processes.h"
#include "datakit/column_pages.h"
#include "engine/plan/column_judge.h"
#include "engine/zones/page_record.h"
#include "host/dorvane.h"
#include "hostkit/host_setup.h"
#include "hostkit/image_file.h"
#include "pagescan/page_scan.h"
#include "program/picture_job.h"
#include "testkit/document_pages.h"
#include "testkit/read_page.h"
#include "testkit/reading_score.h"
#include "testkit/source_path.h"

namespace dorvane::datakit {
namespace {

// --- What was judged on a page, and what is true ---

// What the judge saw, as it lies on the scan.
struct Gutter {
  Rect box;
  std::vector<Rect> in_columns, in_rows;  // the lines of both columns, in either order
  std::vector<ColumnSign> signs;
};

// Global, as the witness is a plain function with no object to write to. Filled while a page is
// read, so it has to be emptied before each page.
std::vector<Gutter> g_gutters;

void NoteGutter(const TextColumn& left, const TextColumn& right,
                std::span<const ColumnSign> signs) {
  const PageOrigin& origin = CurrentPage().origin;
  const Rect box = origin.OnImage({left.box.right, std::min(left.box.top, right.box.top),
                                   right.box.left, std::max(left.box.bottom, right.box.bottom)});
  // The gaps of several rows lead to the same one.
  if (std::ranges::find(g_gutters, box, &Gutter::box) != g_gutters.end()) return;
  Gutter gutter = {
      .box = box, .in_columns = {}, .in_rows = {}, .signs = {signs.begin(), signs.end()}};
  TextCells lines = left.lines;
  lines.insert(lines.end(), right.lines.begin(), right.lines.end());
  for (const TextCell& line : lines) gutter.in_columns.push_back(origin.OnImage(line.box));
  // PlanRows puts the lines of both columns in the order in which a table would be read. AreRows
  // compares this with the order above, column after column.
  for (const TextCell& line : CellsOf(PlanRows(lines))) {
    gutter.in_rows.push_back(origin.OnImage(line.box));
  }
  g_gutters.push_back(std::move(gutter));
}

struct Word {
  std::string text;
  Rect box;  // on the scan
};

std::vector<Word> ReadWords(PageScan scan) {
  HostPage page(std::move(scan));
  page.EnableLanguage(HostLanguage::kEnglish);
  page.AddZone(page.Area());
  CLetterCont letters;
  const uint32_t result = RecognisePage(PictureJob(page, &letters));
  if (result != 0) throw std::runtime_error("a page ends with " + std::to_string(result));
  int32_t count = 0;
  const LETTER* const first = letters.GetText(&count);
  // Starts with an empty word, so that back() is there for the first letter. A space after a
  // letter that ends a word leaves another empty one, which TextIn passes over.
  std::vector<Word> words(1);
  for (const LETTER& letter : std::span(first, static_cast<size_t>(count))) {
    if (letter.code != u' ') {
      words.back().text += ToUtf8({&letter.code, 1});
      BoxUnion(words.back().box,
               {letter.x, letter.y, letter.x + letter.width - 1, letter.y + letter.height - 1});
    }
    if (letter.code == u' ' || (letter.flags & (kLetterLineEnd | kLetterWordEnd)) != 0) {
      words.emplace_back();
    }
  }
  return words;
}

std::string TextIn(const std::vector<Rect>& lines, const std::vector<Word>& words) {
  std::string text;
  for (const Rect& line : lines) {
    for (const Word& word : words) {
      // A word belongs to a line that holds its middle, so one that sticks out a little is still
      // found. The order comes from lines, not from how the engine read the page, which lets
      // AreRows try both orders with the same words.
      const int32_t x = word.box.MiddleX(), y = word.box.MiddleY();
      const bool is_there = x >= line.left && x <= line.right && y >= line.top && y <= line.bottom;
      if (is_there && !word.text.empty()) text += word.text + ' ';
    }
  }
  return text;
}

// Whether the page is read row by row there. Nothing where the true text hardly tells.
std::optional<bool> AreRows(const Gutter& gutter, const std::vector<Word>& words,
                            std::u32string_view truth) {
  // The order that agrees with more of the truth wins, if by 3 words and by 8 percent of the
  // better count. 40 words against 37 say nothing, as 300 is less than 8 * 40 = 320; 40 against 36
  // do, as 400 is enough.
  constexpr int kFewestWords = 3, kPercent = 8;
  const auto count = [&](const std::vector<Rect>& lines) {
    return testkit::WordsInOrder(truth, testkit::ComparedText(TextIn(lines, words)));
  };
  const int in_columns = count(gutter.in_columns), in_rows = count(gutter.in_rows);
  const int more = std::abs(in_rows - in_columns), most = std::max(in_rows, in_columns);
  if (more < kFewestWords || 100 * more < kPercent * most) return std::nullopt;
  return in_rows > in_columns;
}

// --- Pages ---

struct TaughtPage {
  std::string design, name;
  std::function<std::pair<PageScan, std::string>()> read;  // with its true text
};

std::vector<TaughtPage> DrawnPages() {
  std::vector<TaughtPage> pages;
  // kind and file are kept by reference until read is called, so both have to outlive the pages.
  const auto add = [&pages](const std::vector<testkit::DocumentKind>& kinds,
                            const testkit::DocumentFile& file) {
    for (const testkit::DocumentKind& kind : kinds) {
      pages.push_back({kind.name, kind.name + ", " + file.name, [&kind, &file] {
                         testkit::DrawnDocument drawn = DrawDocumentPage(kind, file);
                         return std::pair(MakePageScan(std::move(drawn.picture)), drawn.text);
                       }});
    }
  };
  constexpr uint32_t kPagesOfDesign = 8;
  for (const ColumnDesign& design : ColumnDesigns()) {
    for (uint32_t seed = 0; seed < kPagesOfDesign; ++seed) {
      // Numbered through all designs, so that no two of these pages share a seed: the first page
      // of the second design is called 0 but drawn with 8. A design put in between gives new pages
      // to those after it.
      const auto number = static_cast<uint32_t>(pages.size());
      pages.push_back({design.name, design.name + ", " + std::to_string(seed), [&design, number] {
                         ColumnPage drawn = DrawColumnPage(design, number);
                         return std::pair(testkit::ScanOf(drawn.page.image, drawn.page.dpi),
                                          std::move(drawn.text));
                       }});
    }
  }
  for (const testkit::DocumentFile& file : testkit::kOrderFiles) {
    if (file.upside_down) continue;
    add(testkit::DocumentsInOrder(), file);
    add(testkit::AllDocumentKinds(), file);
  }
  return pages;
}

std::vector<TaughtPage> PagesIn(const std::filesystem::path& folder) {
  std::set<std::filesystem::path> files;
  for (const auto& file : std::filesystem::directory_iterator(folder)) {
    std::filesystem::path truth = file.path();
    truth.replace_extension(".txt");
    if (file.path() != truth && std::filesystem::exists(truth)) files.insert(file.path());
  }
  std::vector<TaughtPage> pages;
  for (const std::filesystem::path& file : files) {
    const std::string name = file.stem();
    // Pages of one design share what stands before the first '-': menu-1 and menu-2 both belong to
    // menu. Without a '-' the whole name is the design. file is copied, as files ends with this
    // function.
    pages.push_back({name.substr(0, name.find('-')), name, [file] {
                       std::filesystem::path truth = file;
                       std::ifstream text(truth.replace_extension(".txt"));
                       return std::pair(
                           ImageFile(file).ReadPage(0, nullptr, PageNotUpright::kIsTurned),
                           std::string(std::istreambuf_iterator<char>(text), {}));
                     }});
  }
  return pages;
}

// --- What the signs are worth ---

struct Judgement {
  std::string design, place;
  bool are_rows = false;
  double weight = 0;  // that the present prices give it
  std::vector<double> signs;
};

struct Judgements {
  std::vector<std::string> signs;
  std::vector<double> prices;  // the present ones
  std::vector<Judgement> all;
};

// Each page is read in a process of its own, which answers a line for each sign of each gutter.
Judgements JudgementsOn(const std::vector<TaughtPage>& pages) {
  const auto judge = [&pages](size_t i) {
    g_gutters.clear();
    auto [scan, text] = pages[i].read();
    const std::vector<Word> words = ReadWords(std::move(scan));
    const std::u32string truth = testkit::ComparedText(text);
    std::ostringstream answer;
    for (const Gutter& gutter : g_gutters) {
      const std::optional<bool> are_rows = AreRows(gutter, words, truth);
      if (!are_rows) continue;
      // One gutter takes a line for its place, one for the answer and the number of signs, and one
      // for each sign. The name comes last there, as it may hold spaces. The reader below must
      // keep to the same order.
      answer << "columns " << gutter.box.left << '-' << gutter.box.right << ", rows "
             << gutter.box.top << '-' << gutter.box.bottom << '\n'
             << *are_rows << ' ' << gutter.signs.size() << '\n';
      for (const ColumnSign& sign : gutter.signs) {
        answer << sign.value << ' ' << sign.price << ' ' << sign.name << '\n';
      }
    }
    return answer.str();
  };
  Judgements found;
  DoInProcesses(pages.size(), judge, [&](size_t i, const std::optional<std::string>& answer) {
    // A page without an answer adds no judgements.
    std::istringstream lines(answer.value_or(""));
    for (std::string place; std::getline(lines, place);) {
      Judgement judgement;
      judgement.design = pages[i].design;
      judgement.place = pages[i].name + ", " + place;
      size_t count = 0;
      lines >> judgement.are_rows >> count;
      // Every gutter is taken to bring the same signs in the same order, so names and prices are
      // just written over, and a value belongs to the price at its place.
      found.signs.resize(count);
      found.prices.resize(count);
      for (size_t sign = 0; sign < count; ++sign) {
        double value = 0;
        double& price = found.prices[sign];
        std::getline(lines >> value >> price >> std::ws, found.signs[sign]);
        judgement.signs.push_back(value);
        judgement.weight += value * price;
      }
      found.all.push_back(std::move(judgement));
    }
  });
  return found;
}

// A weight above 0 speaks for rows; 0 itself counts as columns.
double WeightOf(const Judgement& judgement, const std::vector<double>& prices) {
  return std::inner_product(prices.begin(), prices.end(), judgement.signs.begin(), 0.0);
}

// How much each judgement counts, so that each design counts as one.
std::vector<double> SharesOf(std::span<const Judgement* const> judgements) {
  // Of a design with 4 judgements each counts 0.25. Only the judgements given are counted, so the
  // shares add up to the number of designs among them.
  std::map<std::string_view, double> counts;
  for (const Judgement* judgement : judgements) ++counts[judgement->design];
  std::vector<double> shares;
  for (const Judgement* judgement : judgements) shares.push_back(1 / counts[judgement->design]);
  return shares;
}

// Solves equations, each a row with what it's equal to at its end.
std::vector<double> Solved(std::vector<std::vector<double>> rows) {
  // Each row clears its column from all other rows. Rows are not exchanged, so no rows[i][i] may
  // become 0; FitPrices sees to that with kCost on the diagonal. 2x + y = 5 and x + 3y = 10 become
  // 2x = 2 and 2.5y = 7.5, so the solution is 1 and 3.
  for (size_t i = 0; i < rows.size(); ++i) {
    for (size_t k = 0; k < rows.size(); ++k) {
      if (k == i) continue;
      const double times = rows[k][i] / rows[i][i];
      for (size_t j = i; j < rows[k].size(); ++j) rows[k][j] -= times * rows[i][j];
    }
  }
  std::vector<double> solution;
  for (size_t i = 0; i < rows.size(); ++i) solution.push_back(rows[i].back() / rows[i][i]);
  return solution;
}

// Logistic regression, by Newton's steps. Prices stay near the present ones where these pages tell
// little, and that of the sign `without` is 0.
std::vector<double> FitPrices(std::span<const Judgement* const> judgements,
                              const std::vector<double>& present,
                              std::optional<size_t> without = {}) {
  constexpr int kSteps = 30;
  constexpr double kCost = 0.3, kForbidden = 1e9, kLongestStep = 4;
  const std::vector<double> shares = SharesOf(judgements);
  const size_t count = present.size();
  std::vector<double> prices = present;
  if (without) prices[*without] = 0;
  for (int step = 0; step < kSteps; ++step) {
    std::vector<std::vector<double>> rows(count, std::vector<double>(count + 1));
    for (size_t i = 0; i < count; ++i) {
      // kCost pulls each price back to the present one. The huge kForbidden makes the change of
      // the price left out next to nothing, so it stays at the 0 it starts with.
      rows[i][i] = i == without ? kForbidden : kCost;
      rows[i][count] = i == without ? 0 : kCost * (present[i] - prices[i]);
    }
    for (size_t n = 0; n < judgements.size(); ++n) {
      const std::vector<double>& signs = judgements[n]->signs;
      const double chance = 1 / (1 + std::exp(-WeightOf(*judgements[n], prices)));
      for (size_t i = 0; i < count; ++i) {
        for (size_t k = 0; k < count; ++k) {
          rows[i][k] += shares[n] * chance * (1 - chance) * signs[i] * signs[k];
        }
        rows[i][count] += shares[n] * (judgements[n]->are_rows - chance) * signs[i];
      }
    }
    const std::vector<double> change = Solved(std::move(rows));
    for (size_t i = 0; i < count; ++i) {
      // Where the answers are nearly certain, chance * (1 - chance) is close to 0 and a step could
      // leap far off. Going 4 at most at a time keeps that in hand.
      prices[i] += std::clamp(change[i], -kLongestStep, kLongestStep);
    }
  }
  return prices;
}

// What goes wrong on designs that took no part in the fitting.
struct Loss {
  double wrong = 0;     // as a number of designs
  double surprise = 0;  // which also tells how sure the wrong answers were
};

Loss LossOnUnseen(const std::array<std::vector<const Judgement*>, 2>& halves,
                  const std::vector<double>& present, std::optional<size_t> without = {}) {
  Loss loss;
  for (const size_t half : {0, 1}) {
    const std::vector<double> prices = FitPrices(halves[1 - half], present, without);
    const std::vector<double> shares = SharesOf(halves[half]);
    for (size_t n = 0; n < shares.size(); ++n) {
      const Judgement& judgement = *halves[half][n];
      const double weight = WeightOf(judgement, prices);
      loss.wrong += shares[n] * ((weight > 0) != judgement.are_rows);
      // A weight of 2 costs log(1 + e^-2) = 0.13 where rows are true, and log(1 + e^2) = 2.13
      // where columns are.
      loss.surprise += shares[n] * std::log1p(std::exp(judgement.are_rows ? -weight : weight));
    }
  }
  return loss;
}

}  // namespace

void WriteColumnPrices(testkit::DataWriter& writer,
                       const std::vector<std::filesystem::path>& folders, std::ostream& report) {
  SetHostDataFolder(testkit::SourcePath("data"));
  std::vector<TaughtPage> pages = DrawnPages();
  for (const std::filesystem::path& folder : folders) {
    std::ranges::move(PagesIn(folder), std::back_inserter(pages));
  }
  // Has to be in place before JudgementsOn reads the pages, or g_gutters stays empty and nothing
  // is judged.
  SetColumnWitness(NoteGutter);
  const Judgements judgements = JudgementsOn(pages);
  SetColumnWitness(nullptr);
  // These are views of the names in judgements.all, and the lists below hold pointers into it, so
  // it must not change from here on.
  std::set<std::string_view> designs;
  for (const Judgement& judgement : judgements.all) designs.insert(judgement.design);
  report << pages.size() << " pages, " << designs.size() << " designs with text side by side, "
         << judgements.all.size() << " judgements\n";

  std::vector<const Judgement*> all;
  std::array<std::vector<const Judgement*>, 2> halves;
  for (const Judgement& judgement : judgements.all) {
    // Designs take turns in the order of their names, and all judgements of a design go to the
    // same half. Otherwise a design would be tested with prices fitted to its own pages.
    const auto number = std::distance(designs.begin(), designs.find(judgement.design));
    halves[static_cast<size_t>(number % 2)].push_back(&judgement);
    all.push_back(&judgement);
  }
  const std::vector<double> prices = FitPrices(all, judgements.prices);
  const Loss loss = LossOnUnseen(halves, judgements.prices);
  report << std::fixed << std::setprecision(2) << loss.wrong
         << " designs are wrong when half of them judges the prices of the other half.\n"
            "So many more would be without a sign, and so much less sure:\n";
  for (size_t i = 0; i < prices.size(); ++i) {
    // Both halves are fitted anew without this sign. A difference above 0 means that the sign
    // helps on unseen designs.
    const Loss without = LossOnUnseen(halves, judgements.prices, i);
    report << std::setw(8) << without.wrong - loss.wrong << std::setw(8)
           << without.surprise - loss.surprise << "  " << judgements.signs[i] << '\n';
    std::ostringstream price;
    price << std::fixed << std::setprecision(2) << prices[i] << ",  // " << judgements.signs[i];
    writer.Bytes(price.str() + '\n');
  }
  for (const Judgement& judgement : judgements.all) {
    const double weight = WeightOf(judgement, prices);
    // Only judgements that turn over are listed: one with -0.40 before and +1.10 now has changed
    // from columns to rows.
    if ((weight > 0) == (judgement.weight > 0)) continue;
    report << judgement.place << ": " << std::showpos << judgement.weight << " becomes " << weight
           << std::noshowpos
           << (judgement.are_rows == (weight > 0) ? ", rightly\n" : ", wrongly\n");
  }
  DorvaneQuit();
}

}  // namespace dorvane::datakit
