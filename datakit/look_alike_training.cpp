#include "datakit/look_alike_training.h"

#include <algorithm>
#include <array>
#include <clocale>
#include <cmath>
#include <cstdint>
#include <cwctype>
#include <functional>
#include <random>
#include <span>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "datakit/program_output.h"
#include "engine/words/page/look_alike_context.h"

namespace dorvane::datakit {
namespace {

// A context has the characters before the answer in its first kNeighbours places and those behind
// it in the rest, the nearest first in both halves.
constexpr size_t kNeighbours = LookAlikeNet::kNeighbours, kPlaces = 2 * kNeighbours,
                 kSymbols = LookAlikeNet::kSymbols, kNotes = LookAlikeNet::kNotes;
constexpr std::string_view kAnswers = LookAlikeNet::kAnswers;

// Texts as the packages of packages.txt install them.
struct Texts {
  std::string_view name;
  std::string command = {};  // that prints them
  // With 4, ReadExamples keeps the first 50,000 bytes of each 200,000. A text shorter than one
  // part stays whole.
  size_t every = 1;          // of long ones, only each such part counts
  float weight = 1;
  // The exponent of the count: at 0.7, a context that was seen 100 times weighs about 25 times as
  // much as one seen once.
  float power = 0.7f;    // of how often the same is there
  bool is_list = false;  // of words, each of them once
};

// Without the requests and the escapes of the typesetter.
constexpr std::string_view kPlainManual =
    R"( | xargs zcat -f | sed -E '/^['"'"'.]\\"/d; s/^\.[A-Za-z]+ *//; )"
    R"(s/\\f(\([A-Z]{2}|\[[A-Z]*\]|.)//g; s/\\s[-+]?[0-9]//g; s/\\-/-/g; s/\\\(aq/'"'"'/g; )"
    R"(s/\\\(em/-/g; s/\\\([dclr]q/"/g; s/\\e/\\/g; s/\\[&%|^\/,]//g; s/\\ / /g')";

// The lists of files are sorted, because both the sampling by `every` and the choice of the parts
// held back go by the position in the output. The filter for manuals starts with a pipe, so it can
// only follow a command that prints file names.
std::vector<Texts> AllTexts() {
  const std::string plain_manual(kPlainManual);
  return {
      // Those of subcommands repeat themselves.
      {"manuals", "find /usr/share/man/man? -name '*.gz' ! -name '*_*_*' | sort" + plain_manual},
      {"translated manuals",
       "find /usr/share/man/?? /usr/share/man/pt_BR -name '*.gz' | grep -v /man/[jkz] | sort" +
           plain_manual},
      {"program texts",
       "find /usr/include /usr/share/perl /usr/lib/python3 -name '*.h' -o -name '*.pm' -o"
       " -name '*.py' | sort | xargs cat",
       4},
      {"notes on packages",
       "find /usr/share/doc -type f -name '*.txt*' -o -type f -name copyright -o -type f -name"
       " 'changelog*' | sort | xargs zcat -f 2>/dev/null || true",
       4},
      {"prose", "find /usr/share/games/fortunes/ -type f ! -name '*.dat' | sort | xargs cat", 1, 4},
      {"help",
       "find /usr/share/help /usr/share/libreoffice/help -name '*.page' -o -name '*.html' | sort"
       " | grep -Ev '/help/(fa|gu|he|hi|ja|kn|ko|ml|mr|pa|ta|te|th|zh)' | xargs sed -E"
       " 's/<[^>]*>?/ /g; s/^[^<]*>//'"},
      {"typesetting",
       "find /usr/share/texlive/texmf-dist/tex -name '*.sty' -o -name '*.cls' -o -name '*.tex' -o"
       " -name '*.def' -o -name '*.ltx' | sort | xargs cat"},
      {.name = "English words", .command = "cat /usr/share/dict/*english", .is_list = true},
      {.name = "names",
       .command = "grep -rhoE \"[[:upper:]][[:alpha:]]+['\\\"]\""
                  " /usr/lib/python3/dist-packages/faker/providers | sed 's/.$//' | sort -u",
       .is_list = true},
  };
}

// --- Examples ---

// What a character has to be told from. The I stands in two of them.
struct Choice {
  // A half-open range of indexes into kAnswers.
  size_t begin, end;  // of the answers
};
constexpr Choice kChoices[] = {{0, 3}, {2, 4}, {4, 7}, {7, 11}};
// The indexes above hold for this order alone, so a change of kAnswers has to stop the build here.
static_assert(kAnswers == "1lIi0Oo58SB");

using Context = std::array<uint8_t, kPlaces + 1>;  // of its neighbours, and the answer
// The standard library has no hash for arrays, so the bytes are hashed as a string. The answer is
// among them: the same neighbours around another answer are another key.
struct HashOfContext {
  size_t operator()(const Context& context) const {
    return std::hash<std::string_view>()(
        {reinterpret_cast<const char*>(context.data()), context.size()});
  }
};

// `choice` is an index into kChoices, while the last byte of `context` is one into kAnswers.
struct Example {
  Context context;
  uint8_t choice;
  float weight;
};
using Examples = std::vector<Example>;

// Characters beyond ASCII, as the engine tells them apart. Files of an old encoding have some that
// are none.
size_t SymbolOf(char32_t character) {
  const auto letter = static_cast<wint_t>(character);
  // Three symbols follow those of ASCII: small letters, capitals and the rest. Which is which
  // depends on the LC_CTYPE locale that is set at the time.
  return LookAlikeNet::kAscii + (std::iswlower(letter) ? 0 : std::iswupper(letter) ? 1 : 2);
}

// The two strings run in parallel, so a mark added to one needs its counterpart at the same index
// of the other. A result of '\0' means that the character stays as it is.
char PlainMark(char32_t character) {
  constexpr std::u32string_view kTypeset = U"‘’“”„–—−", kPlain = U"''\"\"\"---";
  const size_t mark = kTypeset.find(character);
  return mark == kTypeset.npos ? '\0' : static_cast<char>(kPlain[mark]);
}

// The symbols of a text, with one blank between its words.
std::string SymbolsOf(std::string_view text) {
  // Symbol 0 is the blank. These first ones give the first character a full set of neighbours.
  std::string symbols(kNeighbours, '\0');
  for (size_t i = 0; i < text.size();) {
    const auto first = static_cast<uint8_t>(text[i++]);
    char32_t character = first;
    // Decodes UTF-8: the first byte tells how many follow, and each of those adds six bits. E2 80
    // 93 begins with 2, becomes 0x80 and then 0x2013, a dash that PlainMark turns into '-'. A
    // sequence cut off by the end of the text ends early.
    if (first >= 0xC0) {
      const int more = first >= 0xF0 ? 3 : first >= 0xE0 ? 2 : 1;
      character = first & (0x3F >> more);
      for (int k = 0; k < more && i < text.size(); ++k) {
        character = character << 6 | (static_cast<uint8_t>(text[i++]) & 0x3F);
      }
    }
    if (const char plain = PlainMark(character)) character = static_cast<uint8_t>(plain);
    if (character <= U' ' || character == U'\u00A0') {
      // A form feed separates by so many blanks that the characters on its two sides are never
      // neighbours of each other.
      if (character == U'\f') symbols.append(kNeighbours, '\0');
      // Since the symbols start with blanks, blanks at the beginning of a text add nothing here.
      if (symbols.back() != '\0') symbols += '\0';
    } else {
      // ASCII counts from the blank, so 'A' becomes 33, and adding ' ' gets the character back, as
      // Count does.
      const bool is_ascii = character < U' ' + LookAlikeNet::kAscii;
      symbols += static_cast<char>(is_ascii ? character - U' ' : SymbolOf(character));
    }
  }
  return symbols.append(kNeighbours, '\0');
}

// --- Words by themselves ---

// Texts repeat a few words again and again, and tell little of names, headings and tables. So each
// word also stands among others that have nothing to do with it, more or less often.
using WordWeights = std::unordered_map<std::string, float>;

// Adds to the weights from earlier texts. In running text a word weighs the logarithm of its
// count: one seen 8 times gets 3, and one seen once gets 0 and is left out. In a list it gets 1.
// Marks stay attached, so a word with a comma counts separately.
void AddWords(const Texts& texts, std::string_view text, WordWeights& weights) {
  constexpr size_t kLongest = 39;
  std::unordered_map<std::string_view, int> counts;
  for (size_t begin = 0; begin < text.size();) {
    const size_t end = std::min(text.find_first_of(" \t\n\r\f", begin), text.size());
    // Blanks in a row give empty words, which are dropped here. AddNamesAndCodes relies on that
    // when it looks at the first character.
    if (end > begin && end - begin <= kLongest) ++counts[text.substr(begin, end - begin)];
    begin = end + 1;
  }
  for (const auto& [word, count] : counts) {
    const float weight = texts.is_list ? 1 : std::log2(static_cast<float>(count));
    if (weight > 0) weights[std::string(word)] += weight;
  }
}

// Knows ASCII letters only, and is true of an empty word.
bool IsSmall(std::string_view word) {
  return std::ranges::all_of(word, [](char c) { return c >= 'a' && c <= 'z'; });
}

bool IsCapital(char character) {
  return character >= 'A' && character <= 'Z';
}

// Bytes of characters beyond ASCII stay as they are, so UTF-8 remains intact.
std::string InCapitals(std::string word) {
  for (char& c : word) c = IsSmall({&c, 1}) ? static_cast<char>(c - 'a' + 'A') : c;
  return word;
}

// "XXIV", "21st"
void AddNumbers(WordWeights& weights) {
  constexpr float kWeight = 33;
  constexpr int kLastRoman = 39, kLastOrdinal = 129;
  constexpr const char* kOnes[] = {"", "I", "II", "III", "IV", "V", "VI", "VII", "VIII", "IX"};
  for (int i = 1; i <= kLastRoman; ++i) {
    // The tens are repeated X and the ones come from the table: 24 gives "XX" and "IV". This works
    // up to 39, since 40 would need "XL".
    const std::string number = std::string(static_cast<size_t>(i / 10), 'X') + kOnes[i % 10];
    weights[number] += kWeight;
    for (const char* behind : {"", ".", ",", ")", ":", "'s"}) weights[number + behind] += kWeight;
  }
  for (int i = 1; i <= kLastOrdinal; ++i) {
    // Numbers whose tens digit is 1 take "th" whatever their last digit is: 12 and 112 do, while
    // 22 and 122 take "nd".
    const int last = i / 10 % 10 == 1 ? 0 : i % 10;
    const char* const ending = last == 1 ? "st" : last == 2 ? "nd" : last == 3 ? "rd" : "th";
    for (const char* behind : {"", ","}) weights[std::to_string(i) + ending + behind] += kWeight;
  }
}

// "I. Vance", "spec1", "l.fielding@"
void AddNamesAndCodes(WordWeights& weights) {
  constexpr float kUsualName = 4, kUsualWord = 8;
  std::vector<std::string> names, words;
  // Picks from the weights gathered so far, so the texts have to be added before. The words are
  // copied out first, because inserting into the map during this loop could invalidate its
  // iterators.
  for (const auto& [word, weight] : weights) {
    const bool is_name = IsCapital(word[0]) && IsSmall(std::string_view(word).substr(1));
    if (is_name && weight >= kUsualName && word.size() > 3) names.push_back(word);
    if (IsSmall(word) && weight > kUsualWord && word.size() > 2) words.push_back(word);
  }
  // The order in a hash map isn't specified, and the position in the sorted list decides which
  // words get an initial or a number.
  std::ranges::sort(names);  // the same each time
  std::ranges::sort(words);
  const auto letter = [](char first, size_t i) {
    return std::string(1, static_cast<char>(first + i % 26)) + '.';
  };
  // Every third name gets an initial, running through the alphabet: names 0, 3 and 6 get A, B and
  // C, and name 78 gets A again.
  for (size_t i = 0; i < names.size(); i += 3) weights[letter('A', i / 3) + ' ' + names[i]] += 1;
  for (size_t i = 1; i <= words.size(); ++i) {
    const std::string& word = words[i - 1];
    // Word 2 gets 1, word 4 gets 2 and word 6 gets 3. Where half the position divides by 3, the
    // number runs up to 129.
    const size_t number = i / 2 % 3 == 0 ? i / 2 % 130 : i / 2 % 3;  // mostly 1 and 2
    if (i % 2 == 0) weights[word + std::to_string(number)] += 1;
    // Words 1, 5, 9 and so on become the first part of an address: word 5 gets "b." in front and
    // '@' behind.
    if (i % 4 == 1) weights[letter('a', i / 4) + word + '@'] += 1;
  }
}

constexpr char kEmptyLine = '\f';

// Makes a text in which a word stands about half as often as it weighs: a weight of 1 gives one
// copy, 7 gives four, and less than 1 none. Words above kUsual also come once in capitals, unless
// that changes nothing.
std::string Shuffled(const WordWeights& weights) {
  constexpr float kUsual = 12;
  constexpr int kInLine = 6;
  std::vector<std::string> words;
  for (const auto& [word, weight] : weights) {
    words.insert(words.end(), static_cast<size_t>(std::lround(weight / 2)), word);
    if (weight > kUsual && InCapitals(word) != word) words.push_back(InCapitals(word));
  }
  // Shuffling with a fixed seed gives the same order again only if it starts from the same order.
  std::ranges::sort(words);
  std::ranges::shuffle(words, std::mt19937(1));
  std::string text;
  std::mt19937 random(2);
  // About one word in six is followed by a form feed, which SymbolsOf turns into blanks, so that
  // it ends as if nothing came after it.
  for (const std::string& word : words) text += word + (random() % kInLine != 0 ? ' ' : kEmptyLine);
  return text;
}

// --- What stands around the answers ---

using Counts = std::unordered_map<Context, int, HashOfContext>;

void Count(std::string_view text, Counts& counts) {
  const std::string symbols = SymbolsOf(text);
  // The bounds leave kNeighbours symbols on both sides of each place, which the padding from
  // SymbolsOf provides even at the ends of the text.
  for (size_t i = kNeighbours; i + kNeighbours < symbols.size(); ++i) {
    const size_t answer = kAnswers.find(static_cast<char>(symbols[i] + ' '));
    if (answer == kAnswers.npos) continue;
    Context context;
    for (size_t k = 0; k < kNeighbours; ++k) {
      context[k] = static_cast<uint8_t>(symbols[i - 1 - k]);
      // The characters behind pass through LookAlikeNet::Folded, those before don't. Whoever uses
      // the network has to build its contexts the same way.
      const char behind = LookAlikeNet::Folded(static_cast<char>(symbols[i + 1 + k] + ' '));
      context[kNeighbours + k] = static_cast<uint8_t>(behind - ' ');
    }
    context.back() = static_cast<uint8_t>(answer);
    ++counts[context];
  }
}

// What stands in a text a hundred times tells more than what stands there once, but not as much as
// a hundred others.
void AddExamples(const Counts& counts, const Texts& texts, Examples& examples) {
  for (const auto& [context, count] : counts) {
    for (size_t choice = 0; choice < std::size(kChoices); ++choice) {
      const auto& [begin, end] = kChoices[choice];
      if (context.back() < begin || context.back() >= end) continue;
      examples.push_back({context, static_cast<uint8_t>(choice),
                          texts.weight * std::pow(static_cast<float>(count), texts.power)});
    }
  }
}

// `learnt` trains the network, `others` is used by Report alone.
struct AllExamples {
  Examples learnt, others;
};

// In bytes. ReadExamples samples and AddText splits by the same size.
constexpr size_t kPart = 50'000;

void AddText(const Texts& texts, std::string_view text, AllExamples& examples,
             std::ostream& report) {
  constexpr size_t kForOthers = 20;  // each such part shows what has been learnt
  Counts learnt, others;
  for (size_t part = 0; part * kPart < text.size(); ++part) {
    // Parts 0, 20, 40 and so on are held back, so a text of no more than one part teaches nothing
    // and serves only for the report. Each part is padded by itself, and no context reaches across
    // a cut.
    Count(text.substr(part * kPart, kPart), part % kForOthers == 0 ? others : learnt);
  }
  AddExamples(learnt, texts, examples.learnt);
  AddExamples(others, texts, examples.others);
  report << texts.name << ": " << learnt.size() << " places" << std::endl;
}

AllExamples ReadExamples(std::ostream& report) {
  AllExamples examples;
  WordWeights words;
  for (const Texts& texts : AllTexts()) {
    const std::string all = OutputOf(texts.command);
    std::string text;
    for (size_t i = 0; i < all.size(); i += texts.every * kPart) text += all.substr(i, kPart);
    // Neighbouring entries of a list have nothing to do with each other, so lists contribute
    // through their words alone.
    if (!texts.is_list) AddText(texts, text, examples, report);
    AddWords(texts, text, words);
  }
  // The order matters: AddNamesAndCodes chooses from the weights that are there, and Shuffled
  // needs them complete.
  AddNumbers(words);
  AddNamesAndCodes(words);
  AddText({.name = "words by themselves", .power = 0.9f}, Shuffled(words), examples, report);
  return examples;
}

// --- The network in floating point ---

using Notes = std::array<float, kNotes>;

// One layer of notes between the neighbours and the answers. It may hold nothing but floats,
// because Numbers treats it as one flat array.
struct Net {
  Notes neighbours[kPlaces][kSymbols];
  Notes biases;
  Notes answers[kAnswers.size()];
  float answer_biases[kAnswers.size()];
};
constexpr size_t kNumbers = sizeof(Net) / sizeof(float);

float* Numbers(Net& net) {
  return reinterpret_cast<float*>(&net);
}

// Adds one row of weights for each place, which equals multiplying by an input that is 1 for the
// symbol there and 0 for the others. The answer at the end of the context isn't read. Negative
// notes become 0.
Notes NotesOf(const Net& net, const Context& context) {
  Notes notes = net.biases;
  for (size_t place = 0; place < kPlaces; ++place) {
    const Notes& neighbour = net.neighbours[place][context[place]];
    for (size_t i = 0; i < kNotes; ++i) notes[i] += neighbour[i];
  }
  for (float& note : notes) note = std::max(note, 0.0f);
  return notes;
}

// How likely each answer of a choice is.
using Likelihoods = std::array<float, kAnswers.size()>;
// The exponentials are divided by their sum over this choice alone, so its answers add up to 1 and
// those outside it stay 0.
Likelihoods LikelihoodsOf(const Net& net, const Notes& notes, const Choice& choice) {
  Likelihoods likelihoods = {};
  float sum = 0;
  for (size_t answer = choice.begin; answer < choice.end; ++answer) {
    float value = net.answer_biases[answer];
    for (size_t i = 0; i < kNotes; ++i) value += notes[i] * net.answers[answer][i];
    sum += likelihoods[answer] = std::exp(value);
  }
  for (float& likelihood : likelihoods) likelihood /= sum;
  return likelihoods;
}

// Descends the loss one example at a time. `squares_` is laid out like `net_` and sums up the
// squared slopes of each number, which shortens its later steps.
class Trainer {
 public:
  Trainer() {
    std::mt19937 random(1);
    std::normal_distribution<float> small(0, 0.1f);
    // With equal numbers at the start, the notes would all learn the same.
    for (size_t i = 0; i < kNumbers; ++i) Numbers(net_)[i] = small(random);
    // Above 0, so that Move doesn't divide 0 by 0 for a number whose slope is still 0.
    std::fill_n(Numbers(squares_), kNumbers, 1e-4f);
  }

  void Learn(const Example& example, float rate) {
    constexpr float kCertain = 0.9995f;
    rate_ = rate;
    const Context& context = example.context;
    const Notes notes = NotesOf(net_, context);
    const Choice& choice = kChoices[example.choice];
    const Likelihoods likelihoods = LikelihoodsOf(net_, notes, choice);
    // What is as good as known changes nothing, which saves most of the work for such examples.
    if (likelihoods[context.back()] > kCertain) return;
    Notes slopes = {};  // of the loss, by each note
    for (size_t answer = choice.begin; answer < choice.end; ++answer) {
      // The slope of the loss by the sum of this answer. With weight 2 and a likelihood of 0.7 for
      // the right answer it is -0.6, so Move raises that sum; the wrong ones have positive slopes
      // and sink.
      const float slope =
          example.weight * (likelihoods[answer] - (answer == context.back() ? 1.0f : 0.0f));
      Notes& weights = net_.answers[answer];
      // Has to come before the Move of the same weights, as the slopes belong to the values that
      // gave the likelihoods.
      for (size_t i = 0; i < kNotes; ++i) slopes[i] += slope * weights[i];
      Move(weights, slope, notes);
      Move({&net_.answer_biases[answer], 1}, slope, kUnit);
    }
    // A note that was cut off at 0 doesn't react to small changes, so nothing in front of it
    // learns.
    for (size_t i = 0; i < kNotes; ++i) slopes[i] = notes[i] > 0 ? slopes[i] : 0;
    Move(net_.biases, 1, slopes);
    for (size_t place = 0; place < kPlaces; ++place) {
      Move(net_.neighbours[place][context[place]], 1, slopes);
    }
  }

  const Net& net() const { return net_; }

 private:
  static constexpr Notes kUnit = {1};

  // What has moved much moves less.
  void Move(std::span<float> numbers, float times, const Notes& slopes) {
    // `numbers` must lie within `net_`: its offset there finds the matching squares.
    float* const squares = Numbers(squares_) + (numbers.data() - Numbers(net_));
    for (size_t i = 0; i < numbers.size(); ++i) {
      const float slope = times * slopes[i];
      squares[i] += slope * slope;
      // The first step is about as long as the rate, whatever the slope; a second one with the
      // same slope is shorter by the root of 2.
      numbers[i] -= rate_ * slope / std::sqrt(squares[i]);
    }
  }

  Net net_, squares_;
  float rate_ = 0;
};

void Report(const Net& net, const Examples& examples, std::ostream& report) {
  double loss = 0, wrong = 0, all = 0;
  for (const auto& [context, choice, weight] : examples) {
    const Likelihoods likelihoods = LikelihoodsOf(net, NotesOf(net, context), kChoices[choice]);
    const float likelihood = likelihoods[context.back()];
    loss -= weight * std::log(likelihood);
    // The right answer counts as wrong if another of its choice is likelier. A tie counts as
    // right.
    wrong += likelihood < std::ranges::max(likelihoods) ? weight : 0;
    all += weight;
  }
  report << "other texts: " << 100 * wrong / all << " % wrong, loss " << loss / all << std::endl;
}

// The numbers of a LookAlikeNet, in its order.
void Write(const Net& net, testkit::DataWriter& writer) {
  int written = 0;
  const auto write = [&](std::span<const float> values, int one, long most) {
    constexpr int kNumbersALine = 20;
    for (const float value : values) {
      // The limits are symmetric, so a weight ends between -127 and 127. Larger ones are cut off
      // rather than wrapped.
      const long number = std::clamp(std::lround(value * static_cast<float>(one)), -most, most);
      // `written` goes on across the calls, so lines break after 20 numbers and not where an array
      // ends.
      writer.Bytes(std::to_string(number) + (++written % kNumbersALine == 0 ? ",\n" : ","));
    }
  };
  constexpr int kOne = LookAlikeNet::kOne;
  for (const auto& place : net.neighbours) {
    for (const Notes& neighbour : place) write(neighbour, kOne, INT8_MAX);
  }
  write(net.biases, kOne, INT16_MAX);
  for (const Notes& weights : net.answers) write(weights, kOne, INT8_MAX);
  write(net.answer_biases, kOne, INT16_MAX);
  writer.Bytes("\n");
}

}  // namespace

void WriteLookAlikeNet(testkit::DataWriter& writer, std::ostream& report) {
  constexpr int kRounds = 3;
  constexpr float kFirstRate = 0.1f, kLastRate = 0.005f;
  std::setlocale(LC_CTYPE, "C.UTF-8");  // for all letters
  auto [examples, others] = ReadExamples(report);
  Trainer trainer;
  std::mt19937 random(1);
  const auto steps = static_cast<double>(kRounds * examples.size());
  double step = 0;
  for (int round = 0; round < kRounds; ++round) {
    // The generator goes on from round to round, so each round has another order.
    std::ranges::shuffle(examples, random);
    for (const Example& example : examples) {
      // The rate falls in a straight line over all rounds, from 0.1 through 0.0525 halfway to
      // almost 0.005.
      trainer.Learn(example, std::lerp(kFirstRate, kLastRate, static_cast<float>(step++ / steps)));
    }
    Report(trainer.net(), others, report);
  }
  Write(trainer.net(), writer);
}

}  // namespace dorvane::datakit
