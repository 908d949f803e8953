/*
 * Builds sample pages of everyday kinds and turns a page into a picture as a file would hold it.
 * Most pages are constant Documents laid out in points; Button, Field and the helpers of
 * document_parts.h make parts that recur, and ScreenTable computes its page from a grid.
 * AllDocumentKinds gathers the pages under names. DrawDocumentPage takes a kind with a
 * DocumentFile, draws it, passes the picture through marring, scanning, turning and JPEG where
 * asked, in that order, and states a resolution last. The text that goes with the picture comes
 * from the drawing and is left alone by the later steps.
 */
#include "testkit/document_pages.h"

#include <leptonica/allheaders.h>

#include <array>
#include <stdexcept>
#include <utility>

#include "testkit/document_parts.h"

namespace dorvane::testkit {
namespace {

// Used for letters on light pages and also as the paper of kDarkWindow, so a change here shows in
// both.
constexpr Colour kInk = {32, 33, 36};
// Serves as ink, as the frame of buttons and as a ground in kDarkWindow, where kSilver letters
// stand on it.
constexpr Colour kGrey = {95, 99, 104};
constexpr Colour kSilver = {160, 160, 160};
constexpr Colour kPearl = {217, 217, 217};
constexpr Colour kSmoke = {243, 243, 243};
constexpr Colour kCream = {248, 246, 240};
constexpr Colour kNavy = {27, 42, 73};
constexpr Colour kNight = {18, 38, 63};
constexpr Colour kDusk = {36, 80, 140};
constexpr Colour kTitleBar = {47, 93, 155};
constexpr Colour kSky = {60, 110, 180};
constexpr Colour kPaleBlue = {168, 199, 240};
constexpr Colour kIce = {220, 232, 248};
constexpr Colour kLink = {26, 86, 196};
constexpr Colour kStamp = {30, 60, 200};
constexpr Colour kForest = {20, 83, 45};
constexpr Colour kMint = {238, 245, 240};
constexpr Colour kCrimson = {179, 38, 30};
constexpr Colour kRose = {252, 232, 230};

// The margins leave 672 points. The article takes the first 440 and the opening hours begin at
// 470, so 30 stay free between them; with no width given, that box runs on to the right margin and
// is 202 wide. Its top is fixed at 108, so it does not move along when the parts above it grow or
// shrink. Here and below, the designators must keep the order in which DocumentPart declares its
// members, or the code won't compile.
const Document kWebPage = {
    .width = 720,
    .margin = 24,
    .points = 12,
    .ink = kInk,
    .parts = {
        {.text = "Harbour Museum\tVisit\tExhibitions\tShop\tAbout us",
         .style = "Bold",
         .tabs = {0, 300, 360, 460, 520},
         .ink = kWhite,
         .ground = kNavy,
         .padding = 10,
         .space = 0},
        {.text = "The Lighthouse at Cape Marrow", .size = 2, .style = "Bold", .space = 18},
        {.text = "By Ellen Ward | Updated 11 March 2024 | 6 min read", .size = 0.8, .ink = kGrey},
        {.text = "Built in 1843 under George III’s youngest surveyor, the tower stood 31 m high "
                 "and "
                 "burned 4 litres of oil an hour. On the 11th of November 1887 its keeper, Thomas "
                 "Hale, wrote “Wind N.W. 10, sea over the rocks, light kept” – and nothing else "
                 "for "
                 "three days.\nToday the lamp is a 250-watt bulb, and 98% of its visitors come by "
                 "bus. "
                 "The lens, cleaned every Monday, still throws its beam 19 miles (30 km) out to "
                 "sea.",
         .width = 440,
         .space = 12},
        {.text = "Read more: www.harbour-museum.org/lighthouse/history.html",
         .ink = kLink,
         .width = 440},
        {.text = "Opening hours\nMon–Fri 9:30–17:00\nSat 10:00–16:00\nAdults $12.50\n"
                 "Children (under 12) free",
         .size = 0.9,
         .ground = kIce,
         .padding = 8,
         .left = 470,
         .top = 108},
        {.text = "© 2024 Harbour Museum. Questions? Write to info@harbour-museum.org or call (555) "
                 "010-4477.",
         .size = 0.75,
         .ink = kGrey,
         .space = 18},
    }};

// `left` counts from the margin, not from the box the button seems to lie in. A second button
// passes `beside` to stand as high as the one before it; without that it would go below.
DocumentPart Button(const char* text, double left, bool beside = false) {
  return {.text = text,
          .alignment = Alignment::kCentre,
          .ground = kPearl,
          .frame = kGrey,
          .padding = 4,
          .left = left,
          .width = 70,
          .beside = beside};
}

// The heading and the rows are separate parts, so their columns line up only because both have the
// same tabs and padding; change them together. The sizes end at 510 of the 540 points between the
// margins. The question's box spans 150 to 390, and the buttons span 190 to 350, so both are
// centred on 270.
const Document kFileList = {
    .width = 560,
    .margin = 10,
    .font = "DejaVu Sans",
    .points = 9,
    .paper = kSmoke,
    .parts = {
        {.text = "Documents",
         .style = "Bold",
         .ink = kWhite,
         .ground = kTitleBar,
         .padding = 6,
         .space = 0},
        {.text = "File   Edit   View   Tools   Help"},
        {.text = "Name\tChanged\tType\tSize",
         .tabs = {0, 210, 330, -510},
         .ground = kPearl,
         .padding = 4},
        {.text = "Budget_2023.xlsx\t03/14/2023 10:42\tSpreadsheet\t148 KB\n"
                 "IMG_0471.jpg\t07/02/2022 18:05\tPicture\t3.1 MB\n"
                 "Minutes of the meeting on 11-06.docx\t11/06/2023 09:17\tText\t52 KB\n"
                 "invoice-20871.pdf\t12/01/2023 16:30\tDocument\t210 KB\n"
                 "setup.exe\t01/19/2021 08:00\tProgram\t11.6 MB\n"
                 "notes.txt\t10/10/2023 22:51\tText\t1 KB",
         .tabs = {0, 210, 330, -510},
         .ground = kWhite,
         .frame = kSilver,
         .padding = 4,
         .space = 1},
        {.text = "Delete 1 file?\nThis can’t be undone.",
         .ground = kWhite,
         .frame = kTitleBar,
         .padding = 10,
         .left = 150,
         .width = 240,
         .space = 16},
        Button("Yes", 190),
        Button("Cancel", 280, true),
        {.text = "6 files, 1 selected (52 KB)", .ink = kGrey, .space = 14},
    }};

// The three boxes are 205 wide and begin at 0, 227 and 455, so the last one ends at 660, exactly
// at the right margin. The second and third are `beside`, which takes their height from the part
// just before, so nothing may be put between them. The third has a frame but no ground, and the
// passing colours of the paper show inside it. With `emphasis` set to bold, the words between two
// * become headings.
const Document kSlide = {
    .width = 720,
    .least_height = 405,
    .margin = 30,
    .font = "Lato",
    .points = 18,
    .ink = kWhite,
    .paper = kNight,
    .lower_paper = kDusk,
    .parts = {
        {.text = "Where the energy goes", .size = 2, .style = "Bold"},
        {.text = "Results of the second quarter", .ink = kPaleBlue},
        {.text = "*Heating*\n42% of the total\n1,250 kWh a month\nDown 11% since May",
         .emphasis = "Bold",
         .ground = kSky,
         .padding = 14,
         .width = 205,
         .space = 20},
        {.text = "*Light*\n17% of the total\n310 lamps replaced\nPaid back by 2026",
         .emphasis = "Bold",
         .ink = kNavy,
         .ground = kIce,
         .padding = 14,
         .left = 227,
         .width = 205,
         .beside = true},
        {.text = "*Machines*\n41% of the total\nTwo old pumps left\nNew ones cost $8,400",
         .emphasis = "Bold",
         .frame = kWhite,
         .padding = 14,
         .left = 455,
         .width = 205,
         .beside = true},
        {.text = "Next step: measure hall B for 30 days before anything is bought.", .space = 24},
        {.text = "Green Office Team\t7",
         .size = 0.7,
         .tabs = {0, -655},
         .ink = kPaleBlue,
         .space = 20},
    }};

// Between the margins lie 202 points, so the tab of -202 makes the amounts end at the right
// margin. The figures agree with one another: the items less the discount of 1.19 come to 39.13,
// and 50.00 less that is the change of 10.87. Whoever alters a price should carry it through to
// these.
const Document kReceipt = {
    .width = 230,
    .margin = 14,
    .font = "Liberation Mono",
    .points = 9,
    .ink = kInk,
    .paper = kCream,
    .parts = {
        {.text = "CORNER MARKET\n14 Harbour Street\nTel. 555-0163",
         .alignment = Alignment::kCentre},
        {.text = "11/18/2023 17:42\tNo. 004719", .tabs = {0, -202}},
        {.text = "MILK 2L\t3.49\nBREAD WHOLE WHEAT\t4.10\nEGGS 12 LARGE\t5.25\n"
                 "BANANAS 1.3 KG\t2.08\nOLIVE OIL 500ML\t11.90\nDISCOUNT 10%\t-1.19\n"
                 "COFFEE 2 @ 6.75\t13.50",
         .tabs = {0, -202}},
        {.text = "TOTAL\t$39.13", .size = 1.3, .style = "Bold", .tabs = {0, -202}},
        {.text = "CASH\t50.00\nCHANGE\t10.87\nTAX 7% INCL.\t2.56", .tabs = {0, -202}},
        {.text = "THANK YOU!\nPlease keep this receipt.",
         .alignment = Alignment::kCentre,
         .space = 10},
    }};

// Empty cells hold their columns: "Opening balance\t\t\t1,204.55" skips withdrawals and deposits
// to put the amount under the balance. Taking out a '\t' would move the rest of the row one column
// to the left. Heading, rows and totals are three parts with the same tabs and padding, which
// keeps the columns in line. The balances run on from row to row, as in 1,204.55 - 86.10 =
// 1,118.45, and the totals add up the columns above them.
const Document kStatement = {
    .width = 612,
    .least_height = 792,
    .parts = {
        {.text = "Northern Savings Bank", .size = 1.7, .style = "Bold", .ink = kForest},
        {.text = "Mr. Daniel Okafor\n81 Mill Lane, Apt. 3B\nSpringfield, OH 45501",
         .tabs = {0},
         .space = 14},
        {.text = "*Account*\t40-2817-0093\n*Period*\t10/01/2023 – 10/31/2023\n*Page*\t1 of 2",
         .emphasis = "Bold",
         .tabs = {290, 360},
         .beside = true},
        {.text = "Date\tDescription\tWithdrawals\tDeposits\tBalance",
         .style = "Bold",
         .tabs = {0, 60, -330, -415, -505},
         .ink = kWhite,
         .ground = kForest,
         .padding = 5,
         .space = 14},
        {.text = "10/01\tOpening balance\t\t\t1,204.55\n"
                 "10/03\tCard 7731 Grocer\t86.10\t\t1,118.45\n"
                 "10/05\tPayroll 110588\t\t2,310.00\t3,428.45\n"
                 "10/09\tRent October\t1,150.00\t\t2,278.45\n"
                 "10/11\tATM 0046 Main St.\t60.00\t\t2,218.45\n"
                 "10/17\tPhone 555-0188\t41.37\t\t2,177.08\n"
                 "10/24\tInterest 0.25%\t\t.45\t2,177.53\n"
                 "10/30\tCheck 1017\t318.99\t\t1,858.54",
         .tabs = {0, 60, -330, -415, -505},
         .ground = kMint,
         .padding = 5,
         .space = 0},
        {.text = "Totals\t\t1,656.46\t2,310.45\t1,858.54",
         .style = "Bold",
         .tabs = {0, 60, -330, -415, -505},
         .frame = kForest,
         .padding = 5,
         .space = 2},
        {.text = "Questions about this statement? Call 1-800-555-0110 within 30 days, or write to "
                 "service@nsb-bank.com. A fee of $12.00 applies if the balance falls below $500.",
         .size = 0.8,
         .ink = kGrey,
         .space = 14},
    }};

// The label and what was filled in are two rows of one part, so they share a frame. A field at 0
// begins a new line of the form; one further right is set as high as the field before it. Fields
// of a line must therefore be listed from left to right, starting with the one at 0.
DocumentPart Field(const char* text, double left, double width, Colour ground = kWhite) {
  return {.text = text,
          .ground = ground,
          .frame = kBlack,
          .padding = 4,
          .left = left,
          .width = width,
          .beside = left > 0};
}

// The margins leave 468 points, and each line of fields fills them with gaps of 6: 230 + 6 + 232,
// 310 + 6 + 152, and 150 + 6 + 90 + 6 + 216. A field made wider needs its neighbours moved by as
// much.
const Document kForm = {
    .width = 612,
    .least_height = 792,
    .margin = 72,
    .points = 10,
    .parts = {
        {.text = "Application for a Parking Permit", .size = 1.6, .style = "Bold"},
        {.text = "Form P-11 (rev. 04/2022). Please type or print. Send to City Hall, Room 101.",
         .size = 0.9},
        Field("1. Last name\nBergstrom", 0, 230),
        Field("2. First name(s)\nIngrid M.", 236, 232),
        Field("3. Street and number\n2209 W. Alder Avenue", 0, 310),
        Field("4. ZIP code\n60614", 316, 152),
        Field("5. License plate\nKX7 019L", 0, 150, kCream),
        Field("6. Year\n2018", 156, 90, kCream),
        Field("7. E-mail\ningrid.b@postbox.net", 252, 216),
        {.text = "I declare that the vehicle(s) named above are registered to me, that all fees "
                 "($35.00 a year) are paid, and that I will return the permit if I move.",
         .space = 12},
        {.text = "Signed: I. Bergstrom\tDate: 02/11/2023", .tabs = {0, 280}, .space = 14},
        {.text = "For office use only. Permit no. 10-0457. Approved by J. Li.",
         .ground = kPearl,
         .filling = Filling::kDots,
         .padding = 5,
         .space = 12},
    }};

// The numbers end at their tabs, 65 points apart, so figures from ".1" to "1,113.0" line up on the
// right. The last row has an empty cell under 2019, which keeps the changes under the later years.
// The means follow from the rows: 31.4, 28.9, .7 and 30.1 give 22.8.
const Document kTable = {
    .width = 500,
    .font = "Caladea",
    .parts = {
        {.text = "Table 4. Rainfall and yield in four districts, 2019–2022", .style = "Bold"},
        {.text = "District\t2019\t2020\t2021\t2022\tMean\n"
                 "Ashfield\t31.4\t28.9\t.7\t30.1\t22.8\n"
                 "Bellmoor\t102.6\t98.0\t110.3\t87.5\t99.6\n"
                 "Crowley\t5.5\t.1\t6.2\t4.9\t4.2\n"
                 "Dunmere\t1,040.2\t996.7\t1,113.0\t871.1\t1,005.3\n"
                 "Change (%)\t\t-4.8\t+9.4\t(19.2)\t-4.9",
         .tabs = {0, -160, -225, -290, -355, -420},
         .space = 10},
        {.text = "Rain in mm, yield in t/ha. Figures in brackets are estimates; n = 118. See "
                 "Chapter 1, f(x) = 0.35x + 11.",
         .size = 0.85},
    }};

// A * switches the emphasis and can't stand in the text for itself, so the marks have to come in
// pairs. Case names keep the default italics, while the part with the ruling sets `emphasis` to
// bold. Of the 612 points the margins leave 432 for the justified lines.
const Document kCourtPaper = {
    .width = 612,
    .least_height = 792,
    .margin = 90,
    .font = "Liberation Serif",
    .points = 13,
    .parts = {
        {.text = "Case 3:21-cv-01107 Document 41-1 Filed 06/11/22 Page 3 of 18",
         .size = 0.8,
         .alignment = Alignment::kCentre,
         .ink = kStamp,
         .space = 0},
        {.text = "III. DISCUSSION", .style = "Bold", .alignment = Alignment::kCentre, .space = 14},
        {.text = "To survive, a complaint must show more than a “[r]easonable suspicion.” *Hart v. "
                 "Loomis*, 118 F.3d 1011, 1017 (11th Cir. 1997). The court looks to the text "
                 "first, "
                 "*id.* at 1019, and “[w]here it is plain, the inquiry ends.” 28 U.S.C. § "
                 "1331(a)(1); "
                 "*see also* Fed. R. Civ. P. 12(b)(6).",
         .alignment = Alignment::kJustified},
        {.text = "The plaintiff relies on *In re Talbot Mills, Inc.*, 540 U.S. 101, 110–11 (2003), "
                 "which held that notice given ten days late was no notice at all. But that case "
                 "turned on § 4(c), not on § 4(d), and its facts differ: the letter was never "
                 "sent. "
                 "(Doc. 17 at 5.)",
         .alignment = Alignment::kJustified},
        {.text = "B. The Second Claim", .style = "Italic"},
        {.text = "Nor does Count II fare better. Under Rule 9(b) a party must “state with "
                 "particularity” who said what, when, and where. *Osgood Bros. v. Lane Cty.*, 31 "
                 "F. "
                 "Supp. 2d 110, 114 n.7 (D. Or. 1998). Paragraphs 40–61 name neither a date nor a "
                 "speaker; ¶ 58 speaks of “several e-mail(s)” but attaches none. The exhibits "
                 "(Exs. "
                 "A–F) do not help, since each was written in or after 2020, eleven months too "
                 "late.",
         .alignment = Alignment::kJustified},
        {.text = "For these reasons the motion (Doc. 12) is *DENIED* in part.",
         .emphasis = "Bold",
         .alignment = Alignment::kJustified},
        {.text = "3", .alignment = Alignment::kCentre, .space = 20},
    }};

// The heading has a ground and the rows have none, yet both have a padding of 4: without it in the
// rows, their columns would no longer stand under the headings. A space of 0 sets the rows right
// below the red bar.
const Document kPriceList = {
    .width = 480,
    .font = "Lato",
    .points = 10,
    .parts = {
        {.text = "PRICE LIST SPRING 2024", .size = 1.5, .style = "Bold", .ink = kCrimson},
        {.text = "Item\tDescription\tPack\tPrice",
         .style = "Bold",
         .tabs = {0, 80, 270, -400},
         .ink = kWhite,
         .ground = kCrimson,
         .padding = 4},
        {.text = "GX-1011\tGarden hose, 1/2 inch, green\t25 m\t$18.95\n"
                 "GX-1018\tSpray nozzle with 7 patterns\t1\t$6.50\n"
                 "PT-0300\tPotting soil, peat-free\t30KG\t$11.00\n"
                 "PT-0045\tClay pot 4.5 in. (box of 12)\t12\t$22.80\n"
                 "TL-7710\tPruning shears, steel\t1\t$31.49\n"
                 "TL-7101\tHand rake, 3 prongs\t1\t$9.99\n"
                 "FR-0020\tPlant food 10-10-10\t2.5KG\t$14.75",
         .tabs = {0, 80, 270, -400},
         .padding = 4,
         .space = 0},
        {.text = "Orders over $75 ship free. Use code SAVE10 for 10% off your first order at "
                 "shop.greenacre.com/spring.",
         .ground = kRose,
         .padding = 6,
         .space = 10},
    }};

// The emphasis works within cells, so the labels and the total are bold while the rest of their
// part stays regular. "*Total*\t\t*$61.98*" leaves the quantity empty to reach the price column,
// and the sum is that of 48.00, 13.98 and 0.00.
const Document kMail = {
    .width = 600,
    .margin = 20,
    .font = "DejaVu Sans",
    .points = 9.5,
    .parts = {
        {.text = "Your order 114-2059871-0016 has shipped", .size = 1.4, .style = "Bold"},
        {.text = "*From:*\torders@paperandink.com\n*To:*\tl.fielding@mailhaven.org\n"
                 "*Sent:*\tTue, 01/16/2024 11:08 AM\n*Attached:*\tlabel_0016.pdf (114 KB)",
         .emphasis = "Bold",
         .tabs = {0, 70},
         .ink = kInk},
        {.text = "Dear Lily,\nGood news: order no. 114-2059871-0016 left our warehouse today and "
                 "should arrive by Friday, January 19. Its tracking number is 1Z 999 AA1 01 2345 "
                 "6784.",
         .space = 14},
        {.text = "Item\tQty\tPrice\nFountain pen X11, black\t1\t$48.00\n"
                 "Ink cartridges (pack of 10)\t2\t$13.98\nShipping\t\t$0.00\n*Total*\t\t*$61.98*",
         .emphasis = "Bold",
         .tabs = {0, -330, -420},
         .frame = kSilver,
         .padding = 8,
         .width = 440,
         .space = 12},
        {.text = "To return an item, go to https://www.paperandink.com/returns?id=0016 within 30 "
                 "days. Please don’t reply to this message.",
         .space = 12},
        {.text = "Paper & Ink Ltd., P.O. Box 1108, Portland, OR 97201", .size = 0.85, .ink = kGrey},
    }};

// The bar at the top is 260 points wide; less its padding of 6 on either side that makes 248,
// where "2-Day" ends. The barcode's text is four rows of one blank each, so the part has rows but
// nothing to read. Its number is a part of its own below it.
const Document kLabel = {
    .width = 288,
    .least_height = 432,
    .margin = 14,
    .points = 10,
    .parts = {
        {.text = "PRIORITY MAIL\t2-Day",
         .size = 1.5,
         .style = "Bold",
         .tabs = {0, -248},
         .ink = kWhite,
         .ground = kBlack,
         .padding = 6},
        {.text =
             "From: Olmstead Books, 117 Canal St., Unit 10, Albany, NY 12207\nWeight: 3 lb 11 oz"
             "   Ship date: 01/10/2024",
         .size = 0.8,
         .space = 10},
        {.text =
             "SHIP TO:\n*Theodore Illingworth*\n*1011 Hill Road, Apt. 0B*\n*Boise, ID 83701-0110*",
         .size = 1.3,
         .emphasis = "Bold",
         .frame = kBlack,
         .padding = 8,
         .space = 12},
        {.text = " \n \n \n ", .filling = Filling::kBars, .left = 20, .width = 220, .space = 16},
        {.text = "9405 5111 0620 8300 1174 01", .alignment = Alignment::kCentre},
        {.text = "Ref. 1: PO-30118",
         .ground = kPearl,
         .filling = Filling::kDots,
         .padding = 5,
         .space = 16},
    }};

// Light letters on dark paper: the document's ink is kPearl, and parts that need another colour
// set their own. The two groups of log lines are separate parts because ink belongs to a whole
// part, not to a row.
const Document kDarkWindow = {
    .width = 600,
    .margin = 12,
    .font = "DejaVu Sans Mono",
    .points = 9.5,
    .ink = kPearl,
    .paper = kInk,
    .parts = {
        {.text = "backup.log - Log Viewer",
         .ink = kSilver,
         .ground = kGrey,
         .padding = 5,
         .space = 0},
        {.text = "2024-01-17 03:00:01  Backup of /home/olga started\n"
                 "2024-01-17 03:00:14  1,408 files found (11.3 GB)\n"
                 "2024-01-17 03:10:52  Copied to 192.168.0.110:/vol1/backup\n"
                 "2024-01-17 03:11:00  Done in 659 s, 0 errors",
         .space = 10},
        {.text = "2024-01-18 03:00:02  WARNING: disk sdb1 is 91% full\n"
                 "2024-01-18 03:00:10  ERROR 0x1F: can't write \"IMG_1101.raw\"",
         .ink = kOrange},
        {.text = "for (int i = 0; i < 10; ++i) sum += x[i];",
         .ink = kPaleBlue,
         .ground = kBlack,
         .frame = kGrey,
         .padding = 8,
         .space = 12},
        {.text = "Line 7 of 118\tUTF-8",
         .tabs = {0, -560},
         .ink = kWhite,
         .ground = kTitleBar,
         .padding = 4,
         .space = 12},
    }};

// As a spreadsheet shows them on a screen, or a browser: there each cell has a frame of its own
// that looks carved. Lines are a pixel wide at 96 dpi.
enum class Cells { kRuled, kCarved };
// Lays out the grid cell by cell, with a text and four thin filled strips for the edges of each.
// As At gives every part its own top, nothing depends on the flow of the page, and the ruled and
// the carved table differ only in `apart` and the two colours.
Document ScreenTable(Cells cells) {
  constexpr Colour kPale = {212, 212, 212}, kDarkSide = {84, 84, 84}, kPaleSide = {168, 168, 168};
  // At 96 dpi 0.75 points are one pixel and a row of 18 is 24. The columns are multiples of 0.75
  // too, so the lines fall on whole pixels there; other values would put their edges between two.
  constexpr double kLine = 0.75, kFirst = 0.75, kRow = 18;
  // One value more than there are cells: cell i lies between value i and the next, and the last
  // closes the fourth column.
  constexpr double kColumns[] = {kFirst, 111, 171, 231, 318};
  const bool are_carved = cells == Cells::kCarved;
  // Carved cells stay two pixels apart. Ruled ones overlap by one line, so that neighbours share
  // it: the first row's bottom line begins at 0.75 + 18.75 - 0.75 = 18.75, just where the second
  // row's top line does. With 0 here, lines between cells would be doubled.
  const double apart = are_carved ? 2 * kLine : -kLine;  // from one cell to the next
  Document page = {.width = 400, .parts = {}};
  double top = kFirst;
  // The first row names its type, from which that of the whole list is deduced; the bare braces
  // after it could not provide one.
  for (const std::array<const char*, 4>& row :
       {std::array{"Landing", "Spring", "Autumn", "Seen by"},
        {"Lower Town", "11.4", "8.8", "Lilly"},
        {"Quarry", "9.1", "6.9", "Ellis"},
        {"Orchard Bank", "14.7", "11.5", "Will"},
        {"Mill Stairs", "5.6", "3.3", "Ida"},
        {"Old Bridge", "8.3", "6.0", "Phil"}}) {
    const double height = kRow - apart;
    for (size_t i = 0; i < row.size(); ++i) {
      // The first column is 111 wide when ruled, and 111 - 0.75 - 1.5 = 108.75 when carved.
      const double left = kColumns[i], width = kColumns[i + 1] - left - apart;
      const Colour upper = are_carved ? kDarkSide : kPale, lower = are_carved ? kPaleSide : kPale;
      // The width is cut by the same 3 points by which the text is moved in, so it still ends at
      // the cell's right edge.
      page.parts.push_back(At({left + 3, top + 2, width - 3}, row[i]));
      // Top and left edges take one colour, bottom and right the other. Dark above and pale below
      // makes a cell look sunken; ruled cells have the same colour on all sides.
      page.parts.push_back(Filled({left, top, width}, kLine, upper));
      page.parts.push_back(Filled({left, top, kLine}, height, upper));
      page.parts.push_back(Filled({left, top + height - kLine, width}, kLine, lower));
      page.parts.push_back(Filled({left + width - kLine, top, kLine}, height, lower));
    }
    top += kRow;
  }
  return page;
}

PixPointer Scanned(Pix* picture) {
  constexpr float kSkew = 0.01f, kBlur = 0.6f;  // radians and pixels
  // The zeros for width and height keep the picture at its size, so the corners that turn out of
  // it are lost, and the gaps that open are filled with white.
  const PixPointer turned(pixRotate(picture, kSkew, L_ROTATE_AREA_MAP, L_BRING_IN_WHITE, 0, 0));
  // Reaches 2 pixels each way, thus 5 by 5. It is a plain Leptonica object that no PixPointer
  // holds, hence the kernelDestroy below.
  L_KERNEL* kernel = makeGaussianKernel(2, 2, kBlur, 1);
  PixPointer blurred(pixConvolveRGB(turned.get(), kernel));
  kernelDestroy(&kernel);
  return blurred;
}

// Writes the picture as a JPEG in memory and reads it back, which leaves the marks of the
// compression in its pixels. The given picture stays as it was.
PixPointer ThroughJpeg(Pix* picture, int quality) {
  l_uint8* bytes = nullptr;
  size_t size = 0;
  pixWriteMemJpeg(&bytes, &size, picture, quality, 0);
  PixPointer read(pixReadMemJpeg(bytes, size, 0, 1, nullptr, 0));
  // Leptonica allocated the bytes, so its own function frees them, and only after the picture was
  // decoded from them.
  lept_free(bytes);
  return read;
}

}  // namespace

// The list is built on the first call and shared from then on, so references into it stay valid.
// It copies the constants above, which are themselves set up when the program starts; code that
// runs before that, such as the initialiser of a global in another file, must not call this. None
// of these kinds has a `mar`.
const std::vector<DocumentKind>& AllDocumentKinds() {
  static const std::vector<DocumentKind> kinds = {
      {"web page", kWebPage},
      {"file list", kFileList},
      {"slide", kSlide},
      {"receipt", kReceipt},
      {"statement", kStatement},
      {"form", kForm},
      {"table", kTable},
      {"court paper", kCourtPaper},
      {"price list", kPriceList},
      {"mail", kMail},
      {"label", kLabel},
      {"dark window", kDarkWindow},
      {"spreadsheet", ScreenTable(Cells::kRuled)},
      {"cells with frames", ScreenTable(Cells::kCarved)},
  };
  return kinds;
}

// The order is that of a paper's way into a file: damage first, then the scanner, then which way
// up it lies, and the JPEG last, so that its marks are not themselves turned or blurred.
// `file.dpi` sets the real size in pixels; `file.stated_dpi` changes no pixel.
DrawnDocument DrawDocumentPage(const DocumentKind& kind, const DocumentFile& file) {
  DrawnDocument drawn = Draw(kind.document, file.dpi);
  // The picture is handed over to `mar`, and what that returns takes its place.
  if (kind.mar != nullptr) drawn.picture = kind.mar(std::move(drawn.picture), file.dpi);
  if (file.scanned) drawn.picture = Scanned(drawn.picture.get());
  // Turned in place, as source and target are the same. The text still reads as on the upright
  // page.
  if (file.upside_down) pixRotate180(drawn.picture.get(), drawn.picture.get());
  if (file.jpeg_quality != 0) {
    drawn.picture = ThroughJpeg(drawn.picture.get(), file.jpeg_quality);
  }
  // One check serves the steps above: Scanned and ThroughJpeg give back null when Leptonica fails,
  // and it has to come before the resolution is set.
  if (!drawn.picture) throw std::runtime_error("no picture of the " + kind.name);
  // Set last, since the steps above may have put a new picture in place of the drawn one. A page
  // of 612 points drawn at 120 dpi has 1020 pixels across; called 300 dpi, it claims to be 3.4
  // inches wide instead of 8.5.
  pixSetResolution(drawn.picture.get(), file.stated_dpi, file.stated_dpi);
  return drawn;
}

}  // namespace dorvane::testkit
