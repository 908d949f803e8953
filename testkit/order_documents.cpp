/*
 * Builds a fixed list of named test pages, each made of parts set at given places, and shares that
 * one list with all callers. MakeKinds puts the pages together: Page sets the sheet, AcrossColumns
 * and Newspaper lay out whole pages, and Receipt joins the text of a till slip. Text parts stand
 * in the vector in the order a person would read them, and the starts given to Prose rise with it.
 * The layouts are 495 wide, which is 595 less two margins of 50.
 */
#include <string>
#include <vector>

#include "testkit/document_pages.h"
#include "testkit/document_parts.h"

namespace dorvane::testkit {
namespace {

constexpr Colour kShade = {235, 235, 235};

// Measures are in points, and 595 is the width of an A4 sheet. A page that needs another width or
// margin changes it on the result, as the receipts and facing pages do.
Document Page(std::vector<DocumentPart> parts, const char* font = "Liberation Serif") {
  return {.width = 595, .margin = 50, .font = font, .points = 10, .parts = std::move(parts)};
}

// The gutter is 260 - 235 = 25, and the second column ends at 260 + 235 = 495, the right margin.
constexpr double kHalf = 235, kSecond = 260;                // of two columns
constexpr double kThird = 153, kMiddle = 171, kLast = 342;  // of three

// Both upper columns come before `between` and the lower pair after it, so the page reads in two
// bands. The places are fixed: `between` has to end above the caption at 325.
Document AcrossColumns(const DocumentPart& between) {
  return Page({Column({0, 0, kHalf}, Prose(0, 8)), Column({kSecond, 0, kHalf}, Prose(8, 8)),
               between,
               At({0, 325, 495}, "The old harbour in the summer of 1903, before the fire", 0.9),
               Column({0, 360, kHalf}, Prose(16, 7)), Column({kSecond, 360, kHalf}, Prose(23, 7))});
}

// Gutters of less than an em, with specks in them.
Document Newspaper() {
  // The gutter is 125.5 - 118 = 7.5, and the fourth column ends at 3 * 125.5 + 118 = 494.5.
  constexpr double kWidth = 118, kStep = 125.5;
  Document page = Page({At({0, 0, 495}, "Ferry Sinks at Its Moorings", 2.8, "Bold")});
  for (int i = 0; i < 4; ++i) {
    // Each column asks Prose for nine but starts only seven further on, so the ranges overlap by
    // two: 0 to 8, then 7 to 15.
    page.parts.push_back(
        Column({i * kStep, 44, kWidth}, Prose(static_cast<size_t>(7 * i), 9), 0.85));
  }
  for (int i = 0; i < 12; ++i) {
    const int gutter = i % 3 + 1;
    // The first speck runs from 125.5 - 4.5 = 121 to 122.5, which leaves 3 points to the columns
    // on both sides, at 118 and 125.5.
    page.parts.push_back(
        Filled({gutter * kStep - 4.5, 60.0 + 19 * i, 1.5}, i % 2 == 0 ? 1.2 : 2, kBlack));
  }
  return page;
}

// The goods bring their own tabs and line breaks. The total is not added up here, so a changed
// price needs a new total at the call.
std::string Receipt(const char* shop, const char* goods, const char* total) {
  return std::string(shop) + "\n" + goods + "\nTOTAL\t" + total;
}

std::vector<DocumentKind> MakeKinds() {
  std::vector<DocumentKind> kinds;
  // Takes the page by value: one built in the call is moved into the list, while a named one such
  // as `notes` is copied.
  const auto add = [&kinds](const char* name, Document page) {
    kinds.push_back({name, std::move(page)});
  };
  add("photograph across columns", AcrossColumns(Photograph({0, 170, 495}, 145)));
  // White on white shows nothing, yet the caption and the lower columns stay at 325 and 360, so
  // the photograph's place is left empty.
  add("blank place across columns", AcrossColumns(Filled({0, 170, 10}, 10, kWhite)));
  // The photograph and its caption belong to the left column alone, so the right column comes
  // last, after the text that goes on below them.
  add("caption in a column",
      Page({Column({0, 0, kHalf}, Prose(0, 7)), Photograph({0, 140, kHalf}, 120),
            At({0, 268, kHalf}, "Apples on their way to the market", 0.85, "Italic"),
            Column({0, 292, kHalf}, Prose(7, 7)), Column({kSecond, 0, kHalf}, Prose(14, 20))}));
  add("headline over three columns",
      Page({At({0, 0, 495}, "What the River Left Behind", 2.4, "Bold"),
            Column({0, 40, kThird}, Prose(0, 10)), Column({kMiddle, 40, kThird}, Prose(10, 10)),
            Column({kLast, 40, kThird}, Prose(20, 10))}));
  // The title shares its centre with the middle column, 205 + 85 / 2 = 171 + 153 / 2 = 247.5, but
  // is listed before the left one.
  add("title over the middle one of three columns",
      Page({At({205, 0, 85}, "Low Water", 1.6, "Bold"), At({212, 22, 70}, "A diary of 1903"),
            Column({0, 52, kThird}, Prose(0, 10)), Column({kMiddle, 52, kThird}, Prose(10, 10)),
            Column({kLast, 52, kThird}, Prose(20, 10))}));
  add("authors over two columns",
      Page({At({140, 0, 250}, "The Ferry and Its Harbour", 1.8, "Bold"),
            At({120, 34, 100}, "Paul Marten\nLower Town School"),
            At({300, 34, 100}, "Clara Winter\nIsland Museum"), Column({0, 84, kHalf}, Prose(0, 10)),
            Column({kSecond, 84, kHalf}, Prose(10, 10))}));
  add("heading across the middle",
      Page({Column({0, 0, kHalf}, Prose(0, 8)), Column({kSecond, 0, kHalf}, Prose(8, 8)),
            At({0, 168, 495}, "The Second Winter", 1.5, "Bold"),
            Column({0, 196, kHalf}, Prose(16, 8)), Column({kSecond, 196, kHalf}, Prose(24, 8))}));
  // Everything in the wide column, table and bars included, comes before the narrow one. The bars
  // share a foot: 205 + 80, 225 + 60 and 215 + 70 are all 285.
  add("wide column beside a narrow one",
      Page({At({0, 0, 335}, "Results of the Year", 1.6, "Bold"), Column({0, 30, 335}, Prose(0, 6)),
            Rows({0, 120, 335}, {0, -190, -260, -330},
                 "Region\t2021\t2022\t2023\nNorth\t417\t438\t462\nSouth\t1,208\t1,175\t1,240\n"
                 "Islands\t96\t88\t103\nAll\t1,721\t1,701\t1,805"),
            Filled({10, 205, 40}, 80, kShade), Filled({70, 225, 40}, 60, kShade),
            Filled({130, 215, 40}, 70, kShade), Column({0, 305, 335}, Prose(6, 7)),
            At({360, 0, 135},
               "Key dates\nGeneral meeting 14 May\nDividend paid 2 June\n"
               "Half-year report 9 August",
               0.85),
            At({360, 70, 135}, "Contact\nHelen Brandt\nTelephone 555 0142\nbrandt@ferry.example",
               0.85),
            Column({360, 140, 135}, Prose(13, 5), 0.85)},
           "Liberation Sans"));
  add("letterhead",
      Page({At({0, 0, 250}, "Marten & Daughters", 2.4, "Bold"),
            At({360, 2, 135}, "Landing 4, Lower Town\nTelephone 555 0117\nwww.marten.example", 0.8),
            At({0, 80, 250}, "Mrs. Clara Winter\n18 Orchard Street\nUpper Town"),
            At({0, 140, 250}, "2 October 2019"), At({0, 170, 250}, "Dear Mrs. Winter,"),
            Column({0, 190, 495}, Prose(0, 9)),
            At({0, 290, 250}, "Yours sincerely,\nPaula Marten")}));
  add("letter from an address at the right",
      Page({At({360, 0, 135}, "Marten & Daughters\nLanding 4, Lower Town\nTelephone 555 0117"),
            At({0, 50, 250}, "Mrs. Clara Winter\n18 Orchard Street\nUpper Town"),
            At({360, 100, 135}, "2 October 2019"), At({0, 125, 250}, "The mooring at Mill Stairs"),
            At({0, 150, 250}, "Dear Mrs. Winter,"), Column({0, 170, 495}, Prose(0, 9))}));
  Document notes = Page({});
  for (size_t i = 0; i < 4; ++i) {
    constexpr const char* kNotes[] = {"Early service", "Storms of 1911 and what they cost",
                                      "The new bridge", "Visitors today, counted in May"};
    const double top = 85.0 * static_cast<double>(i);
    // A note goes in right before the text beside it, at the same height, so the notes are not
    // read as a column of their own.
    notes.parts.push_back(At({0, top, 90}, kNotes[i], 0.85, "Bold"));
    notes.parts.push_back(Column({110, top, 385}, Prose(6 * i, 6)));
  }
  add("side notes", notes);
  // The upright rule at 112 stands between the row names and the figures, and runs from 28 to 126
  // across the level one at 42.
  add("label column behind a rule",
      Page({At({0, 0, 495}, "Depth of water at the landings, in feet", 1.2, "Bold"),
            Rows({0, 30, 495}, {0, -190, -260, -330, -400},
                 "Landing\tSpring\tSummer\tAutumn\tWinter\nLower Town\t11.4\t7.9\t8.8\t12.0\n"
                 "Quarry\t9.1\t6.2\t6.9\t10.3\nOrchard Bank\t14.7\t10.8\t11.5\t15.2\n"
                 "Mill Stairs\t5.6\t2.9\t3.3\t6.1\nNorth Pier\t21.0\t18.4\t19.9\t22.7\n"
                 "Old Bridge\t8.3\t5.5\t6.0\t9.4"),
            Filled({112, 28, 1}, 98, kBlack), Filled({0, 42, 400}, 0.7, kBlack),
            Column({0, 145, 495}, Prose(3, 4))}));
  Document cells = Page({At({0, 0, 495}, "Excursions in June", 1.4, "Bold")});
  // A line break here stays within one row of the table: the second line of a cell follows as many
  // tabs as its first. The price has no second line.
  const std::vector<std::string> kRows = {
      "Saturday 4\tRound trip to the islands\t48.00\nat nine\twith lunch on board",
      "Sunday 12\tThe quarry and its museum,\t12.50\nat ten\ton foot",
      "Friday 17\tMusic on the upper deck,\t21.00\nat seven\tonly in good weather",
      "Monday 27\tShort trip for schools and\t6.00\nat noon\ttheir teachers"};
  for (size_t i = 0; i < kRows.size(); ++i) {
    cells.parts.push_back(
        Rows({0, 30 + 34.0 * static_cast<double>(i), 495}, {0, 120, 370}, kRows[i]));
  }
  add("cells of two lines", cells);
  // Two tabs in a row leave a cell empty, so each line needs all four tabs. T. Ilves has no boat
  // and no home port, 2019 falls under Sold, and the last tab leaves Length empty.
  add("table with empty cells",
      Page({At({0, 0, 495}, "Members and their boats", 1.4, "Bold"),
            Rows({0, 30, 495}, {0, 130, 250, 360, -480},
                 "Name\tBoat\tHome port\tSold\tLength\nA. Brandt\tSeagull\tLower Town\t\t24\n"
                 "C. Winter\t\tQuarry\t2016\t\nP. Marten\tOld Faithful\t\t\t38\n"
                 "J. Osgood\tNightingale\tNorth Pier\t2018\t19\nT. Ilves\t\t\t2019\t\n"
                 "R. Castle\tBlue Heron\tMill Stairs\t\t27"),
            Column({0, 145, 495}, Prose(9, 4))}));
  add("two addresses and a date",
      Page({At({0, 0, 200}, "From\nOlmstead Books\n117 Canal Street\nAlbany, NY 12207"),
            At({260, 0, 200}, "To\nTheodore Illingworth\n1011 Hill Road\nBoise, ID 83701"),
            At({0, 85, 200}, "10 January 2020"), Column({0, 115, 495}, Prose(0, 7))}));
  // Both columns have 15 entries and start level. The alphabet shows the order: Anchors to Engines
  // on the left, then Farmers to Mills.
  add("index in two columns",
      Page({At({0, 0, 495}, "Index", 1.8, "Bold"),
            At({0, 36, kHalf},
               "Anchors, 12, 47\nApples, 3, 88\nAttics, 102\nBakers, 31, 33\nBarges, 9, 14, 60\n"
               "Bells, 27\nBicycles, 5, 71\nBridges, 18, 19, 94\nCellars, 44\nCharts, 63, 65\n"
               "Cooks, 2, 81\nCrates, 7\nDances, 28, 29\nDust, 101\nEngines, 52, 90"),
            At({kSecond, 36, kHalf},
               "Farmers, 76\nFences, 58\nFerries, 1, 11, 99\nFish, 36, 70\nGardens, 85\n"
               "Gates, 77, 78\nGranite, 16\nHarbours, 96, 97\nIslands, 61\nLanterns, 73\n"
               "Letters, 20, 84\nLighthouses, 107\nMaps, 62, 64\nMarkets, 37\nMills, 8, 13")}));
  // The boxes go row by row, label and value in one part. Each row is cut at other places, but all
  // end at 490.
  add("form with boxes",
      Page({At({0, 0, 495}, "Request for a Mooring", 1.5, "Bold"),
            Boxed({0, 30, 240}, "Name of the owner\nIngrid Bergstrom"),
            Boxed({250, 30, 240}, "Telephone\n555 0193"),
            Boxed({0, 70, 160}, "Name of the boat\nBlue Heron"),
            Boxed({170, 70, 150}, "Length in feet\n27"), Boxed({330, 70, 160}, "Built in\n1988"),
            Boxed({0, 110, 490}, "Address\n2209 Alder Avenue, Lower Town"),
            Column({0, 155, 490}, Prose(2, 3))},
           "Liberation Sans"));
  add("newspaper", Newspaper());
  Document story = Page({At({0, 0, 240}, "Passengers were saved by the pilots", 1, "Italic")});
  for (size_t i = 0; i < 4; ++i) {
    const double left = 127.0 * static_cast<double>(i);
    std::string text = "Paul Marten";
    // The inner columns get one paragraph more than the outer ones. Steps of 7 keep the ranges
    // apart: 0 to 2, 7 to 10, 14 to 17, 21 to 23.
    const size_t paragraphs = i == 0 || i == 3 ? 3 : 4;
    for (size_t paragraph = 0; paragraph < paragraphs; ++paragraph) {
      text += '\n' + Prose(7 * i + paragraph, 1);
    }
    story.parts.push_back(Column({left, 20, 114}, text));
  }
  add("heading over two of four columns", story);
  const std::vector<double> tabs = {0, -160};
  // The second slip starts 7 points lower, less than the 10 points of the type, so its lines are
  // not level with those of the first.
  Document receipts =
      Page({Rows({0, 0, 170}, tabs,
                 Receipt("CORNER MARKET",
                         "MILK 2L\t3.49\nBREAD WHOLE WHEAT\t4.10\nEGGS 12 LARGE\t5.25\n"
                         "BANANAS\t2.08\nOLIVE OIL\t11.90\nCOFFEE\t13.50\nBUTTER\t2.95",
                         "43.27")),
            Rows({270, 7, 170}, tabs,
                 Receipt("HARBOUR HARDWARE",
                         "ROPE 10M\t8.75\nHOOKS BRASS\t6.20\nPAINT YELLOW\t17.80\n"
                         "BRUSH\t4.45\nSANDPAPER\t1.99\nLAMP OIL\t7.30\nNAILS\t3.15",
                         "49.64"))},
           "Liberation Mono");
  receipts.margin = 40;
  add("two receipts", receipts);
  // At a width of 860 the margins leave 760, where the right text ends: 430 + 330. The number 12
  // closes the left page before the right one begins.
  Document spread = Page({Column({0, 0, 330}, Prose(0, 22)), At({0, 330, 40}, "12"),
                          Column({430, 0, 330}, Prose(22, 22)), At({745, 330, 40}, "13")});
  spread.width = 860;
  add("facing pages", spread);
  // The numbers of the second list stand beside the entries of the first.
  add("numbered references in two columns",
      Page({At({0, 0, 495}, "References", 1.4, "Bold"),
            Rows({0, 30, kHalf}, {0, 24},
                 "[1]\tHalls, Peter. Tide tables for small\n\tharbours. Hartwell, 1971.\n"
                 "[2]\tMarsh, Lena. The ferry and its town.\n\tStourmouth, 1988.\n"
                 "[3]\tVoss, Edward. Lamps, lenses and the men\n\twho lit them. Dunster, 1964.\n"
                 "[4]\tCoster, Anna. A year on the coast.\n\tPenrose, 2003."),
            Rows({kSecond, 30, kHalf}, {0, 24},
                 "[5]\tGrist, Ruth. How to mend a net. Notes for\n\tbeginners. Hartwell, 1959.\n"
                 "[6]\tPilling, Tom. Letters from a pilot.\n\tThornbury, 1997.\n"
                 "[7]\tHurst, Colm. The price of herring in\n\ttwelve winters. Dunster, 1948.\n"
                 "[8]\tDevlin, John. Songs of the quay.\n\tPenrose, 2011.")}));
  return kinds;
}

}  // namespace

const std::vector<DocumentKind>& DocumentsInOrder() {
  // Built at the first call, and only once even when several threads arrive together.
  static const std::vector<DocumentKind> kinds = MakeKinds();
  return kinds;
}

}  // namespace dorvane::testkit
