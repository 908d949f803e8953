/*
 * Holds the language rows and writes from them the table that gives the letters of each language
 * by their codes. Characters get these codes from pages that iconv decodes and CodesOf keeps;
 * CodeInPage looks them up, and ToCodePage and CapitalOf build on it. WriteCharsetTable goes
 * through the rows with a lexicon, then Vietnamese, then the numbers without a lexicon, and sends
 * each through WriteRow and WriteLetters. The page for Vietnamese is code page 1252 with some
 * codes given to other letters. The rows are built at start-up, so static objects of other files
 * can't count on them.
 */
#include "datakit/languages.h"

#include <iconv.h>
#include <wctype.h>

#include <algorithm>
#include <array>
#include <cstdio>
#include <iterator>
#include <map>
#include <stdexcept>

#include "engine/classify/languages.h"
#include "testkit/utf8.h"

namespace dorvane::datakit {
namespace {

// Alphabets name small letters; their capitals belong to them.
const std::string kAToZ = "abcdefghijklmnopqrstuvwxyz";
// Names of people and places bring them into every western text.
const std::string kOfNames = "àáâäçèéêëïñóôöü";

// The lists from here to kRareEnglish serve both English rows, so a change reaches both. Plain
// English has no letters beyond a to z, so a word added to them must do without accents. Words
// keep the capitals that they are written with, as in TV or Mr.
constexpr std::string_view kShortEnglish =
    "a I O ad ah al am an as at ax be by CD cm Co do Dr Ed ex ft go ha he hi id if in is it Jr kg "
    "km la lb ma me mm Mr Ms my no of oh OK on or ow ox oz pa PC pi pm pp so Sr St to TV UK UN up "
    "us vs we ye";

// Of references and dictionaries, which print them small and in italics.
constexpr std::string_view kEnglishAbbreviations =
    "a.m. adj. adv. cf. cit. conj. e.g. eds. esp. fr. i.e. ibid. n. n.pl. obs. op. orig. p. "
    "p.m. pl. prep. pron. q.v. v. v.i. v.t. viz. vol. vols.";

// Without them, "Iain" has "lain", and a "Begum" "begun".
constexpr std::string_view kEnglishNames =
    "Aidan Begum Connor Gabriella Hussain Iain Isla Isobel Jemma Karim Paulina Rhona Ronan Selina "
    "Shona Silvio Valentina";

// Without them, a manual's "const" becomes "coast", and its "struct" a "street".
constexpr std::string_view kTechnicalEnglish =
    "allowlist argc args argv async backend boolean config const datetime def endpoint endpoints "
    "enum errno fallback filename filenames filesystem func hostname http https init json "
    "localhost malloc metadata namespace namespaces param params pathname printf regex runtime "
    "sizeof stderr stdin stdout struct structs sudo symlink timeout typedef unistd whitespace xml "
    "yaml";

// A word added here is given up in both English rows, so it should be rarer than the one it is
// mistaken for.
constexpr std::string_view kRareEnglish =
    "aver ell fer foo hes hew hod hos ifs lefter lire meh rime tho throe tike tittle toke tong tor";

// The six marks stand in the order of Language::Marks: thousands, decimal, then the single and the
// double quotes, each opening before closing. Swapping the first two compiles just as well, but
// turns 1.234,5 into 1,234.5.
constexpr Language::Marks kPlain = {'.', ',', '\'', '\'', '"', '"'};
// A space parts the thousands here: 1 234,5.
constexpr Language::Marks kPlainWithSpace = {' ', ',', '\'', '\'', '"', '"'};
// Opening and closing quotes differ here, so unlike with the straight ones above, their order
// matters.
constexpr Language::Marks kCurly = {'.', ',', U'‘', U'’', U'“', U'”'};
constexpr Language::Marks kCurlyWithSpace = {' ', ',', U'‘', U'’', U'“', U'”'};

// The order of the rows is the order in which the charset table lists them. Fields must follow
// their order in Language, as designated initializers demand, and those left out keep its
// defaults: without longest_rare_word, words of any length are taken, while 0 beside a thesaurus
// leaves only the words that it names. Alphabets are joined from kAToZ when the program starts, so
// that string must stay above this list. Letters in both alphabet and script_letters must exist in
// the row's code page.
const std::vector<Language> kLanguages = {
    {.id = 1,
     .name = "English",
     .code_page = 1252,
     .alphabet = kAToZ,
     .script_letters = kOfNames,
     .file = "english.lng",
     .letters_by_frequency = "etaoinsrhldcumfpgwybvkxjq",
     .marks = {',', '.', '\'', '\'', '"', '"'},
     .word_lists = {"/usr/share/dict/american-english", "/usr/share/dict/british-english"},
     .left_out = kRareEnglish,
     .short_words = kShortEnglish,
     .abbreviations = kEnglishAbbreviations,
     .names = kEnglishNames,
     .technical = kTechnicalEnglish},
    // For pages whose other languages need another code page: nothing but ASCII.
    {.id = 47,
     .name = "Plain English",
     .code_page = 1252,
     .alphabet = kAToZ,
     .script_letters = "",
     .file = "asciieng.lng",
     .letters_by_frequency = "etaoinsrhldcumfpgwybvkxjq",
     .marks = {',', '.', '\'', '\'', '"', '"'},
     .word_lists = {"/usr/share/dict/american-english", "/usr/share/dict/british-english"},
     .left_out = kRareEnglish,
     .short_words = kShortEnglish,
     .abbreviations = kEnglishAbbreviations,
     .names = kEnglishNames,
     .technical = kTechnicalEnglish},
    {.id = 2,
     .name = "German",
     .code_page = 1252,
     .alphabet = kAToZ + "äöüß",
     .script_letters = "àáâçèéêëïñóô",
     .file = "german.lng",
     .letters_by_frequency = "enisratdhulcgmobwfkzvpüäö",
     .marks = {'.', ',', U'‚', U'‘', U'„', U'“'},
     .word_lists = {"/usr/share/dict/ngerman", "/usr/share/dict/swiss"},
     .short_words = "à ab ah am an cm da Dr du eh Ei er es ex hm Hz im in ja je kg km la mm na nd "
                    "Nr ob oh Öl OS PC so St tu TV um wo zu"},
    {.id = 3,
     .name = "French",
     .code_page = 1252,
     .alphabet = kAToZ + "àâæçéèêëîïôœùûüÿ",
     .script_letters = "áäíñóöú",
     .file = "french.lng",
     .letters_by_frequency = "esaitnrulodcpmévqfbghjàxè",
     .marks = kCurlyWithSpace,
     .word_lists = {"/usr/share/dict/french"},
     .short_words =
         "a à M y ô ah ai as au ce ci cm de du Dr dû eh en es et eu ex ès fi ha hé id "
         "il je kg km la là le lu ma me mi mm mû ne né ni nu oh on or OS os ou où pu ré ri "
         "sa se si su ta te tu un us va vu çà ça",
     .elided_words = "c d j jusqu l lorsqu m n presqu puisqu qu quelqu quoiqu s t"},
    {.id = 4,
     .name = "Spanish",
     .code_page = 1252,
     .alphabet = kAToZ + "áéíñóúü¡¿ªº",
     .script_letters = "àâäçèêëïôö",
     .file = "spanish.lng",
     .letters_by_frequency = "eaosrnidlctumpbgvyqóhfzíj",
     .marks = kCurly,
     .word_lists = {"/usr/share/hunspell/es_ES.dic"},
     .thesaurus = "/usr/share/mythes/th_es_ES_v2.dat",
     .longest_rare_word = 0,
     .short_words =
         "a e o u y ah al cm da de dé di Dr el él en es ex fe ha he id ir kg km la le "
         "lo me mi mí mm ni no oh OS os re se sé si sí Sr su te té ti tu tú un va ve vi ya "
         "yo"},
    {.id = 5,
     .name = "Italian",
     .code_page = 1252,
     .alphabet = kAToZ + "àèéìòùª",
     .script_letters = "áâäçêëíîïñóôöúü",
     .file = "italian.lng",
     .letters_by_frequency = "eaionlrtscdupmvghfbzqàèòù",
     .marks = kCurly,
     .word_lists = {"/usr/share/dict/italian"},
     .short_words =
         "a e è i o ad ah ai al ci cm da dà dì di do ed eh ex fa fu ha ho il in io kg "
         "km la là le lì lo ma me mi mm ne né no od oh OS re sa se sé si sì so su te tè ti "
         "tu un va ve vi",
     .elided_words = "all anch bell c com coll cos d dall dell dev dov l m mezz n nell nessun "
                     "null quest quell quant s sant sett senz sott sull t tant tutt un v vent"},
    {.id = 6,
     .name = "Dutch",
     .code_page = 1252,
     .alphabet = kAToZ + "áèéëíïóöúü",
     .script_letters = "àâäçêñô",
     .file = "dutch.lng",
     .letters_by_frequency = "enatirodslghvkmubpwjzcfxy",
     .marks = kPlain,
     .word_lists = {"/usr/share/dict/dutch"},
     .longest_rare_word = 12,
     .short_words = "u ah al af bv ca cm de Dr en er ex ha hé hè ik in is ja je kg km la ma me mm "
                    "na nu of oh om op OS pa re te tv ui uw wc we ze zo"},
    {.id = 7,
     .name = "Swedish",
     .code_page = 1252,
     .alphabet = kAToZ + "åäöé",
     .script_letters = "àáâæçèêëïñóôøü",
     .file = "swedish.lng",
     .letters_by_frequency = "eantrslidomgkväfhupåöbcyj",
     .marks = kPlainWithSpace,
     .word_lists = {"/usr/share/dict/swedish"},
     .short_words =
         "i å ö ah al av bo by cm de dö du då ej ek el en er få ge gå ha he hm ID in is "
         "ja jo kg kl km ko le lo må mm nr nu ny ni oj om os OS på ro rå sa se si så så sy "
         "ta te ti tå tv ur ut vi åk ål år ås åt än är öl ön öm"},
    {.id = 8,
     .name = "Norwegian",
     .code_page = 1252,
     .alphabet = kAToZ + "æøåéòóôê",
     .script_letters = "àáâäçèëïñöü",
     .file = "norsk.lng",
     .letters_by_frequency = "erntsilakodgmvfupbhøjyåæc",
     .marks = kPlainWithSpace,
     .word_lists = {"/usr/share/hunspell/nb_NO.dic"},
     .thesaurus = "/usr/share/mythes/th_nb_NO_v2.dat",
     .longest_rare_word = 9,
     .short_words =
         "i å ah al at av be bo by bø cm da de du dø ei ek en er et få ga gi gå ha ho hm "
         "is ja jo kg kl km ku la le li lo lå må mm nr nå ni no ny oh om os på ro rå se "
         "si så sy ta te ti to tå tv ut uv vi øl øy år ås"},
    {.id = 9,
     .name = "Finnish",
     .code_page = 1252,
     .alphabet = kAToZ + "äöåšž",
     .script_letters = "àáâçèéêëïñóôøü",
     .file = "finnish.lng",
     .letters_by_frequency = "aintesloukämvrjhypdögbfcw",
     .marks = kPlainWithSpace,
     .word_lists = {},
     .texts = "/usr/share/libreoffice/help/fi",
     .checker = "voikkospell -d fi",
     .short_words =
         "ah ai cm ei en et he hm ja jo kg km ks me mm ne no ns oh oi on OS se te tv ui vs "
         "ym yö"},
    {.id = 10,
     .name = "Danish",
     .code_page = 1252,
     .alphabet = kAToZ + "æøåé",
     .script_letters = "àáâäçèêëïñóôöü",
     .file = "danish.lng",
     .letters_by_frequency = "erndtaisglokmfvubhpøyåæjc",
     .marks = kPlain,
     .word_lists = {"/usr/share/dict/danish"},
     .short_words =
         "i å ad af ah al at bi bo by cm da de dr du dø ed eg el en er et fx få ga gå ha "
         "he ja jo kg kl km ko la le lo lå må mm ni no nr nu ny nå og oh om op OS os på ro "
         "rå se si so sy så ta te ti to tå tv ud ur vi æg øl år ås"},
    {.id = 11,
     .name = "Portuguese",
     .code_page = 1252,
     .alphabet = kAToZ + "àáâãçéêíóôõúüªº",
     .script_letters = "äèëïñö",
     .file = "port.lng",
     .letters_by_frequency = "aeosrindmutclpvghqbfzãáçj",
     .marks = kCurly,
     .word_lists = {"/usr/share/dict/portuguese", "/usr/share/dict/brazilian"},
     .short_words = "a à e é o ó ah ai ao as às cá cm cu da dá de dê do dó Dr eh em és eu ex fã fé "
                    "há ia id ir já kg km lá lã lê li lo má me mm na no nó nu oh oi OS os ou pá pé "
                    "pó ré ri se sé si só Sr te ti tu um vá vê vi vó xá"},
    {.id = 37,
     .name = "Catalan",
     .code_page = 1252,
     .alphabet = kAToZ + "àçèéíïòóúü·¡¿ªº",
     .script_letters = "áâäêëñôö",
     .file = "catalan_dic.txt",
     .word_lists = {"/usr/share/dict/catalan"},
     .thesaurus = "/usr/share/mythes/th_ca_ES_v2.dat",
     .longest_rare_word = 0,
     .texts = "/usr/share/help/ca/gnome-help",
     .short_words =
         "a e i o u ah al cm de el em en és es et fa fe fi fou ha he hi ho id ja jo kg km "
         "la li ma me mm mà mi na ni no oh on or os pa pe què re sa se sé si sí so su te "
         "té ti tu un us va vi",
     .elided_words = "d l m n s t"},
    {.id = 32,
     .name = "Polish",
     .code_page = 1250,
     .alphabet = kAToZ + "ąćęłńóśźż",
     .script_letters = "áâäçčéëěíôöřšüž",
     .file = "polish.lng",
     .letters_by_frequency = "aioezncrwsytkdpmjułlbgęhą",
     .marks = {' ', ',', U'‚', U'’', U'„', U'”'},
     .word_lists = {"/usr/share/hunspell/pl_PL.dic"},
     .thesaurus = "/usr/share/mythes/th_pl_PL_v2.dat",
     .longest_rare_word = 0,
     .short_words =
         "a i o u w z aż ba bo by ci cm co da do dr ew go ha hm im iż ja ją je kg km ku "
         "ma mi mm mu my na ni no np nr od on OS oś ot po są ta tą te tę tj to tu ty ul we "
         "wy za ze zł że"},
    {.id = 33,
     .name = "Czech",
     .code_page = 1250,
     .alphabet = kAToZ + "áčďéěíňóřšťúůýž",
     .script_letters = "âäąćçęëľłńôöśüź",
     .file = "czech.lng",
     .letters_by_frequency = "eoanitsvlrkdpmuáíyzhjbcéě",
     .marks = {' ', ',', U'‚', U'‘', U'„', U'“'},
     .word_lists = {"/usr/share/hunspell/cs_CZ.dic"},
     .thesaurus = "/usr/share/mythes/th_cs_CZ_v2.dat",
     .longest_rare_word = 0,
     .texts = "/usr/share/games/fortunes/cs",
     .checker = "hunspell -i utf-8 -d cs_CZ -G",
     .short_words =
         "a i k o s u v z ač ah ať až by cm co či čí do Dr ho já je jí ji jo kg ke km ku "
         "li má mě mi mí mm mu my na ně ní no nu oč od oh on OS po se si sí ta tě té ti tí "
         "to tu ty už ve vy za zá ze že"},
    {.id = 34,
     .name = "Hungarian",
     .code_page = 1250,
     .alphabet = kAToZ + "áéíóöőúüű",
     .script_letters = "âäăąćčçđęëěîłńôřşśšţžź",
     .file = "hungar.lng",
     .letters_by_frequency = "eatlnskiozrágémydvhbuójöf",
     .marks = {' ', ',', U'‚', U'’', U'„', U'”'},
     .word_lists = {"/usr/share/hunspell/hu_HU.dic"},
     .texts = "/usr/share/libreoffice/help/hu",
     .checker = "hunspell -i utf-8 -d hu_HU -G",
     .short_words =
         "a e ó ő s ad ah ám ár át az be cm de dr ég el él én ép ér és ez év fa fő fű ha "
         "hé hő id is ír íz jó kb ki km kg kő le lé ló lő ma mi mm ne nő ok oh OS öl ön őr "
         "őt öt ők ős pl rá se sí só te ti tó tő túl új úr út ük üt"},
    {.id = 40,
     .name = "Romanian",
     .code_page = 1250,
     .alphabet = kAToZ + "ăâîşţ",
     .script_letters = "áäçčéëíóöőüű",
     .file = "romanian_dic.txt",
     .word_lists = {"/usr/share/hunspell/ro_RO.dic"},
     .thesaurus = "/usr/share/mythes/th_ro_RO_v2.dat",
     .longest_rare_word = 0,
     .texts = "/usr/share/help/ro/gnome-help",
     .short_words = "a e i o ai al am ar as aş au az ba ca că ce ci cm cu da de ea ei el eu ex fi "
                    "ia îi îl în kg km la le lei leu li lor lui ma mă mi mm ne ni nr nu oi or OS "
                    "os pe sa să se si şi ta te ţi tu un va vă"},
    {.id = 35,
     .name = "Turkish",
     .code_page = 1254,
     .alphabet = kAToZ + "âçğıİîöşüû",
     .script_letters = "àáäèéêëïñóô",
     .file = "turkish.lng",
     .letters_by_frequency = "aeinrlıkdmyutsboüşzgçhğvc",
     .marks = kPlain,
     .word_lists = {"/usr/share/hunspell/tr_TR.dic"},
     .longest_rare_word = 12,
     .texts = "/usr/share/libreoffice/help/tr",
     .checker = "hunspell -i utf-8 -d tr_TR -G",
     .short_words =
         "o a aç ad af ağ ah ak al an ar as aş at av ay az bu cm da de dr ek el en er eş "
         "et ev hâl iç id ile ip is iş it iyi iz kg ki km mı mi mm mu mü ne od ol on OS ot "
         "oy öç ön öz şu su tv uç un us üç ün üs üst üz ve vb ya ye yok"},
    {.id = 68,
     .name = "Latvian",
     .code_page = 1257,
     .alphabet = kAToZ + "āčēģīķļņšūž",
     .script_letters = "ąäåæćęėéįłńøóõöōŗśüųźżß",
     .file = "latvian.lng",
     .letters_by_frequency = "aisetrunmkoāpldvzīēbjgšūc",
     .marks = {' ', ',', U'‚', U'‘', U'„', U'“'},
     .word_lists = {"/usr/share/hunspell/lv_LV.dic"},
     .longest_rare_word = 9,
     .texts = "/usr/share/help/lv/gnome-help",
     .checker = "hunspell -i utf-8 -d lv_LV -G",
     .short_words = "ai ak ap ar cm dr ej es ik ir ja jā jo ka kā kg km ko ma mm ne nē no nr nu "
                    "OS pa re ša šā še šī šo ta tā te to tu TV un uz"},
    {.id = 36,
     .name = "Greek",
     .code_page = 1253,
     .alphabet = "αβγδεζηθικλμνξοπρσςτυφχψωάέήίόύώϊϋΐΰ",
     .script_letters = kAToZ,
     .file = "greek.lng",
     .letters_by_frequency = "αοιετσνηυρπκμλωςάγίδήέθχό",
     .marks = kCurly,
     .word_lists = {"/usr/share/hunspell/el_GR.dic"},
     .short_words =
         "α ή η ο ω αν ας αχ γη γι δε εκ εν ζω θα κι με μα μη μι να οι ον ου πω ρε σε τα "
         "τη το τι ως"},
    {.id = 13,
     .name = "Russian",
     .code_page = 1251,
     .alphabet = "абвгдеёжзийклмнопрстуфхцчшщъыьэюя",
     .script_letters = kAToZ + "і",  // the second part of ы looks like it
     .file = "russian.lng",
     .letters_by_frequency = "оеаинтсрвлкмдпуяыьгзбчйхж",
     .marks = kCurlyWithSpace,
     .word_lists = {"/usr/share/hunspell/ru_RU.dic"},
     .thesaurus = "/usr/share/mythes/th_ru_RU_v2.dat",
     .longest_rare_word = 9,
     .short_words = "а б в ж и к о с у я ад ах бы во вы да до её ее ей ел ем ею за из им их кг км "
                    "ко ли мм мы на не ни но ну об ой он от ох по пр св см со та те то ту ты уж ум "
                    "ус эй эх юг яд"},
};

// Read without a lexicon, and with all letters of their code page.
const struct {
  // All ids of a group share the alphabet that AllLetters makes from this page.
  int code_page;
  // The engine's numbers. One that also stands in another group or in kLanguages makes
  // WriteCharsetTable throw.
  std::vector<int> ids;
} kWithoutLexicon[] = {
    {1252, {50, 52, 53, 54, 57, 59, 60, 61, 62, 64, 65, 67, 72, 73, 78, 79, 81, 82, 83}},
    {1250, {51, 56, 70, 76, 77}},
    {1254, {66}},
    {1257, {49, 63, 69}},
    {1251, {38, 39, 55, 71, 74}},
};

// Whose own letters are known of these. The others of the code page come from names.
struct OwnLetters {
  // Must be among the ids of kWithoutLexicon too, because only those are looked up here. A row for
  // another number changes nothing.
  int id;
  // Takes the place of the made-up name, here "Language 69".
  std::string_view name;
  // Small letters beyond a to z, which WithOwnLetters adds by itself. They have to be in the
  // language's code page, since a letter without a code is written as 0.
  std::string_view accented;
};
constexpr OwnLetters kOwnLetters[] = {
    {69, "Lithuanian", "ąčęėįšųūž"},
};

// Vietnamese is read with code page 1252, and puts its own letters where others are rarer.
constexpr std::string_view kVietnameseCodes =
    "\x06\x13\x14\x15\x16\x17\x18\x19\x1A\x1B\x1C\x1D\x1E\x7F\x81\x83\x85\x86\x87\x88\x89\x8B\x8D"
    "\x8E\x8F\x90"
    "\x96\x98\x9B\x9D\x9E\xA0\xA1\xA4\xA6\xA8\xAA\xAC\xAF\xB2\xB3\xB4\xB5\xB7\xB8\xB9\xBA\xD0\xD7"
    "\xDE\xF0\xFE";
// Pairs with kVietnameseCodes by position: the first character, ừ, has the first code, 0x06. Both
// must have the same length, as ReadVietnamesePage takes one character for each code. Apart from Đ
// these are small letters, so in this page the others have no capital.
constexpr std::u32string_view kVietnameseCharacters =
    U"ừảứưộặậớệụửạợốồổủữơờỏởềếểĩấầăắằẳẩẫẵẹẻẽễỵỹỉịọỗỡũĐựỳđỷ";
// Kept out of kLanguages, so Languages() doesn't return it and WriteCharsetTable adds it by
// itself. The alphabet mixes letters that code page 1252 already has, such as à, with those of the
// table above, such as ả.
const Language kVietnameseLanguage = {
    .id = kVietnameseId,
    .name = "Vietnamese",
    .code_page = kVietnamesePage,
    .alphabet = kAToZ + "àáảãạăằắẳẵặâầấẩẫậđèéẻẽẹêềếểễệìíỉĩịòóỏõọôồốổỗộơờớởỡợùúủũụưừứửữựỳýỷỹỵ",
    .word_lists = {"/usr/share/hunspell/vi_VN.dic"},
    .texts = "/usr/share/libreoffice/help/vi"};

using PageCodes = std::map<char32_t, int>;

// Declared early because it and ReadPage call each other. That ends after one round, since it asks
// for page 1252, which ReadPage decodes by itself.
PageCodes ReadVietnamesePage();

// Builds the way from character to code by decoding each code of the page in turn. Throws when
// iconv doesn't know the page.
PageCodes ReadPage(int code_page) {
  // This number must not reach iconv, whose CP1258 is a different page that writes some accents as
  // separate characters.
  if (code_page == kVietnamesePage) return ReadVietnamesePage();
  // The byte order is named because plain UTF-32 may put a byte order mark first, which would fill
  // the four bytes meant for the character.
  const iconv_t to_unicode = iconv_open("UTF-32LE", ("CP" + std::to_string(code_page)).c_str());
  // iconv_open reports failure with -1, not with a null pointer.
  if (to_unicode == reinterpret_cast<iconv_t>(-1)) {
    throw std::runtime_error("unknown code page " + std::to_string(code_page));
  }
  PageCodes codes;
  // Code 0 is left out, so that CodeInPage can return 0 for a character that the page lacks.
  for (int code = 1; code < 256; ++code) {
    char byte = static_cast<char>(code);
    std::array<unsigned char, 4> unicode;
    // iconv moves both pointers and counts down both sizes, so they are set anew for each code.
    char* from = &byte;
    char* to = reinterpret_cast<char*>(unicode.data());
    size_t from_left = 1, to_left = unicode.size();
    // Nothing usable is in the buffer after a failure, so this has to come before it is read.
    if (iconv(to_unicode, &from, &from_left, &to, &to_left) != 0) continue;  // a free code
    // The lowest byte comes first. In page 1252, code 0x80 gives AC 20 00 00, which is 0xAC | 0x20
    // << 8 = 0x20AC, the euro sign. The fourth byte can be ignored, because Unicode ends at
    // 0x10FFFF.
    codes[char32_t{unicode[0]} | char32_t{unicode[1]} << 8 | char32_t{unicode[2]} << 16] = code;
  }
  iconv_close(to_unicode);
  return codes;
}

// Starts from code page 1252 and hands the codes in kVietnameseCodes to the Vietnamese letters.
// All other characters keep the codes that they have there.
PageCodes ReadVietnamesePage() {
  PageCodes codes = ReadPage(1252);
  // The old owners must go first. The map is keyed by character, so adding a new one doesn't
  // remove the character that had its code, and two would then share it: Ð would keep 0xD0 beside
  // Đ.
  std::erase_if(codes, [](const auto& entry) {
    return kVietnameseCodes.find(static_cast<char>(entry.second)) != kVietnameseCodes.npos;
  });
  for (size_t i = 0; i < kVietnameseCodes.size(); ++i) {
    // Where char is signed, 0xD0 would become -48 without the cast to an unsigned byte.
    codes[kVietnameseCharacters[i]] = static_cast<uint8_t>(kVietnameseCodes[i]);
  }
  return codes;
}

// Reads a page when it is first asked for and keeps it until the program ends. References stay
// valid as other pages join, because a std::map doesn't move its entries. The first request for a
// page changes the map, so it must not run beside other calls.
const PageCodes& CodesOf(int code_page) {
  static std::map<int, PageCodes> pages;
  const auto page = pages.find(code_page);
  // The right side of an assignment is evaluated first, so when ReadPage throws, no empty page is
  // left behind to be taken for a real one.
  return page != pages.end() ? page->second : pages[code_page] = ReadPage(code_page);
}

// The small letters of a page in the order of Unicode, a to z among them, for languages whose own
// alphabet isn't listed.
std::string AllLetters(int code_page) {
  std::string letters;
  for (const auto& [character, code] : CodesOf(code_page)) {
    // A small letter is one whose capital is also in the page. That passes over digits, marks and
    // capitals, but also ß, which has no single capital here and is therefore named. A letter
    // whose capital the page lacks, such as ƒ in 1252, stays out.
    const bool is_small = CapitalOf(character, code_page) != character || character == U'ß';
    if (is_small) testkit::AppendUtf8(letters, character);
  }
  return letters;
}

// One letter a line: the engine's reader skips what follows the comma.
void WriteLetter(testkit::DataWriter& writer, int code, char32_t letter) {
  char line[32];
  if (letter == 0) {
    std::snprintf(line, sizeof line, "%02X,\n", code);
  } else if (letter < 0x80) {
    std::snprintf(line, sizeof line, "%02X, %c\n", code, static_cast<char>(letter));
  } else {
    // Other letters are written by number, which keeps the line in ASCII whatever the code page: ą
    // in page 1250 becomes "B9, U+0105", while a is "61, a".
    std::snprintf(line, sizeof line, "%02X, U+%04X\n", code, static_cast<unsigned>(letter));
  }
  writer.Bytes(line);
}

// Capitals first.
void WriteLetters(testkit::DataWriter& writer, std::string_view letters, int code_page) {
  // Decoded first, because an accented letter takes several bytes in UTF-8 and the loops need
  // whole characters.
  const std::u32string small = testkit::FromUtf8(letters);
  for (const char32_t letter : small) {
    const char32_t capital = CapitalOf(letter, code_page);
    // CapitalOf returns the letter itself when there is no capital in the page, so ß gets a single
    // line, among the small letters. For "ab" the codes come out as 41, 42, 61, 62.
    if (capital != letter) WriteLetter(writer, CodeInPage(capital, code_page), capital);
  }
  // CodeInPage gives 0 for a letter that the page lacks, and that would be written as code 00
  // without an error. Alphabets must therefore keep to their code page.
  for (const char32_t letter : small) WriteLetter(writer, CodeInPage(letter, code_page), letter);
}

// Begins in the middle of a quoted name: the quote before it was written by WriteCharsetTable for
// the first row, and by the row before for the others. English thus starts as "English" 0, 1, 0,
// and after its letters and those from other languages comes the quote for the next name. After
// the last row, that quote ends the table.
void WriteRow(testkit::DataWriter& writer, const Language& language) {
  writer.Bytes(language.name).Bytes("\" 0, ").Bytes(std::to_string(language.id)).Bytes(", 0,\n");
  WriteLetters(writer, language.alphabet, language.code_page);
  writer.Bytes("\" and from other languages \"\n");
  WriteLetters(writer, language.script_letters, language.code_page);
  writer.Bytes("\"");  // opens the next name, too
}

// Narrows a language that has all letters of its page to a to z and its own accented ones. The
// rest move to script_letters, so none is lost: for Lithuanian, ą stays in the alphabet and ā
// moves.
Language WithOwnLetters(const Language& language, const OwnLetters& own) {
  Language result = language;
  result.name = own.name;
  result.alphabet = kAToZ + std::string(own.accented);
  // Compared as whole characters, since single bytes of UTF-8 could match parts of different
  // letters.
  const std::u32string ours = testkit::FromUtf8(result.alphabet);
  for (const char32_t letter : testkit::FromUtf8(language.alphabet)) {
    if (ours.find(letter) == ours.npos) testkit::AppendUtf8(result.script_letters, letter);
  }
  return result;
}

}  // namespace

const Language& Vietnamese() {
  return kVietnameseLanguage;
}

std::span<const Language> Languages() {
  return kLanguages;
}

// Throws for a page that iconv doesn't know; a missing character only gives 0.
int CodeInPage(char32_t character, int code_page) {
  const PageCodes& codes = CodesOf(code_page);
  const auto code = codes.find(character);
  return code != codes.end() ? code->second : 0;
}

// Each character becomes one byte, so é shrinks from two bytes to 0xE9 in page 1252. Empty text
// gives an empty string.
std::string ToCodePage(std::string_view text, int code_page) {
  std::string bytes;
  for (const char32_t character : testkit::FromUtf8(text)) {
    const int code = CodeInPage(character, code_page);
    // One missing character refuses the whole text, and the message quotes all of it, so that the
    // entry can be found in its list.
    if (code == 0) {
      throw std::runtime_error("not in code page " + std::to_string(code_page) + ": " +
                               std::string(text));
    }
    bytes += static_cast<char>(code);
  }
  return bytes;
}

char32_t CapitalOf(char32_t letter, int code_page) {
  // Made once and kept. With a locale of its own, the result doesn't depend on the one that the
  // program has set; in the plain C locale, accented letters would have no capitals.
  static const locale_t unicode = newlocale(LC_CTYPE_MASK, "C.UTF-8", nullptr);
  // A code page with a dotted I is Turkish.
  if (letter == 'i' && CodeInPage(U'İ', code_page) != 0) return U'İ';
  // Leaves a character without a capital as it is.
  const auto capital = static_cast<char32_t>(towupper_l(static_cast<wint_t>(letter), unicode));
  // In the Vietnamese page ả has the capital Ả by Unicode, but no code for it, so ả comes back.
  // Callers tell by this that there is no capital to write.
  return CodeInPage(capital, code_page) != 0 ? capital : letter;
}

void WriteCharsetTable(testkit::DataWriter& writer, std::span<const Language> with_lexicon) {
  // The names are copied, because those in the last loop are views of a string that is gone after
  // its turn.
  std::map<int, std::string> names;
  const auto write = [&](const Language& language) {
    // When the number is taken, emplace changes nothing and returns the entry that holds it, which
    // gives the message its second name. The check comes before the row is written, but earlier
    // rows are already in the writer when it throws.
    const auto [known, is_free] = names.emplace(language.id, language.name);
    if (!is_free) {
      throw std::runtime_error("number " + std::to_string(language.id) + " of " +
                               std::string(language.name) + " is taken by " + known->second);
    }
    WriteRow(writer, language);
  };

  // The last quote opens the first name, as WriteRow expects.
  writer.Bytes("A=S B=1\n\"");
  for (const Language& language : with_lexicon) write(language);
  // Written whatever the caller passes, so with_lexicon must not contain it as well.
  write(kVietnameseLanguage);
  for (const auto& [code_page, ids] : kWithoutLexicon) {
    // The letters are gathered once for a whole group; only number and name change from one id to
    // the next.
    Language language{.code_page = code_page, .alphabet = AllLetters(code_page)};
    for (const int id : ids) {
      // Must live until the row is written, since language.name is only a view of it.
      const std::string name = "Language " + std::to_string(id);
      language.id = id;
      language.name = name;
      const auto known = std::ranges::find(kOwnLetters, id, &OwnLetters::id);
      if (known == std::end(kOwnLetters)) {
        write(language);
      } else {
        // Works on a copy, so the next id of the group still starts with all letters of the page.
        write(WithOwnLetters(language, *known));
      }
    }
  }
}

}  // namespace dorvane::datakit
