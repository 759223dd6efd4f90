/*
 * Builds the pictures as XPM text in memory. The table pairs an icon number with a paper colour, a
 * mark and its height; Draw lays the mark over the envelope as characters, XpmText puts the
 * colours of those characters in front, and Add keeps the text and enters it among the resources
 * under its number. A new character in a drawing therefore needs a colour line in XpmText as well.
 */
#include "relay/relay_icons.h"

#include <algorithm>
#include <array>
#include <deque>
#include <string>
#include <string_view>

#include "foundation/program_messages.h"
#include "platform/resources.h"

namespace lark {
namespace {

constexpr size_t kSize = 16;
using Rows = std::array<std::string, kSize>;

// Every picture is this envelope in some colour, most of them with a mark in the lower right corner.
// 'o' is a line, 'p' paper, 's' shadow.
constexpr std::string_view kEnvelope[kSize] = {
    "                ", "                ", "oooooooooooooooo", "osppppppppppppso",
    "opsppppppppppspo", "oppsppppppppsppo", "opppsppppppspppo", "oppppsppppsppppo",
    "opppppsppspppppo", "oppppppssppppppo", "oppppppppppppppo", "oppppppppppppppo",
    "oppppppppppppppo", "oooooooooooooooo", "                ", "                ",
};

// 'm' is the mark's colour, '.' the light edge that parts it from the envelope.
using Mark = std::array<std::string_view, 9>;

// Nine empty lines leave Draw nothing to copy, so the envelope stays bare.
constexpr Mark kNoMark = {"", "", "", "", "", "", "", "", ""};
constexpr Mark kArrowDown = {"  .....  ", "  .mmm.  ", "  .mmm.  ", "...mmm...", ".mmmmmmm.",
                             " .mmmmm. ", "  .mmm.  ", "   .m.   ", "    .    "};
constexpr Mark kArrowUp = {"    .    ", "   .m.   ", "  .mmm.  ", " .mmmmm. ", ".mmmmmmm.",
                           "...mmm...", "  .mmm.  ", "  .mmm.  ", "  .....  "};
constexpr Mark kCross = {" ..   .. ", ".mm. .mm.", ".mmm.mmm.", " .mmmmm. ", "  .mmm.  ",
                         " .mmmmm. ", ".mmm.mmm.", ".mm. .mm.", " ..   .. "};
constexpr Mark kStar = {"    .    ", "   .m.   ", "...mmm...", ".mmmmmmm.", " .mmmmm. ",
                        " .mmmmm. ", ".mmm.mmm.", ".mm. .mm.", " ..   .. "};
constexpr Mark kKey = {"  .....  ", " .mmmmm. ", " .m...m. ", " .m...m. ", " .mmmmm. ",
                       "  ..m..  ", "   .mmm. ", "   .m..  ", "   .mmm. "};
constexpr Mark kPlug = {"  .. ..  ", " .mm.mm. ", " .mm.mm. ", ".mmmmmmm.", ".mmmmmmm.",
                        " .mmmmm. ", "  ..m..  ", "   .m.   ", "   .m.   "};
constexpr Mark kList = {".........", ".mmmmmmm.", ".........", ".mmmmmmm.", ".........",
                        ".mmmmmmm.", ".........", ".mmmmm. .", ".......  "};
constexpr Mark kTick = {"       ..", "      .mm", "     .mmm", "..  .mmm.", "mm..mmm. ",
                        "mmmmmm.  ", ".mmmm.   ", " .mm.    ", "  ..     "};
constexpr Mark kBang = {"  .....  ", "  .mmm.  ", "  .mmm.  ", "  .mmm.  ", "  .mmm.  ",
                        "  .....  ", "  .mmm.  ", "  .mmm.  ", "  .....  "};
// The light bar lies right, below and left in the three wheels, so that shown in order they seem
// to turn.
constexpr Mark kWheel1 = {"  .....  ", " .mmmmm. ", ".mmmm..m.", ".mmmm..m.", ".mmmm..m.",
                          ".mmmm..m.", ".mmmm..m.", " .mmmmm. ", "  .....  "};
constexpr Mark kWheel2 = {"  .....  ", " .mmmmm. ", ".mmmmmmm.", ".mmmmmmm.", ".mmmmmmm.",
                          ".m.....m.", ".m.....m.", " .mmmmm. ", "  .....  "};
constexpr Mark kWheel3 = {"  .....  ", " .mmmmm. ", ".m..mmmm.", ".m..mmmm.", ".m..mmmm.",
                          ".m..mmmm.", ".m..mmmm.", " .mmmmm. ", "  .....  "};

constexpr std::string_view kWhite = "#ffffff", kYellow = "#ffe66b", kOrange = "#ffb52e", kGrey = "#c4c8cc",
                           kBlue = "#1668c7", kGreen = "#1a8f3c", kRed = "#c9281c", kViolet = "#7a3fb0";

struct Picture {
  uint16_t number;
  std::string_view paper;
  // Refers to one of the constants above, which live as long as the table.
  const Mark& mark;
  std::string_view markColour;
  // At most 7: the mark is 9 rows high and the picture 16, and a higher lift would make the
  // unsigned row in Draw wrap round.
  size_t lift = 0;  // rows that the mark stands above the corner
};

// The four flashing pictures of a series need consecutive numbers, since NewMailNotice adds 0 to 3
// to the first. The lifts make the movement: the star goes 0, 2, 4, 2, the arrow down 6, 3, 0 and
// the arrow up 0, 3, 6.
const Picture kPictures[] = {
    {kIconIdle, kWhite, kNoMark, kBlue},
    {kIconFlashOnline, kYellow, kStar, kRed},
    {kIconFlashOnline + 1, kOrange, kStar, kRed, 2},
    {kIconFlashOnline + 2, kYellow, kStar, kBlue, 4},
    {kIconFlashOnline + 3, kWhite, kStar, kBlue, 2},
    {kIconOffline, kGrey, kCross, kRed},
    {kIconApop, kWhite, kKey, kViolet},
    {kIconConnect, kWhite, kPlug, kBlue},
    {kIconDelete, kWhite, kCross, kOrange},
    {kIconList, kWhite, kList, kBlue},
    {kIconPassword, kWhite, kKey, kBlue},
    {kIconQuit, kWhite, kTick, kGreen},
    {kIconUserName, kWhite, kKey, kGreen},
    {kIconSmtpStart, kWhite, kPlug, kGreen},
    {kIconSmtpEnd, kWhite, kTick, kBlue},
    {kIconConvert, kWhite, kWheel1, kViolet},
    {kIconConvert + 1, kWhite, kWheel2, kViolet},
    {kIconConvert + 2, kWhite, kWheel3, kViolet},
    {kIconFlashOffline, kYellow, kStar, kRed},
    {kIconFlashOffline + 1, kGrey, kStar, kRed, 2},
    {kIconFlashOffline + 2, kYellow, kStar, kBlue, 4},
    {kIconFlashOffline + 3, kGrey, kStar, kBlue, 2},
    {kIconReceive, kWhite, kArrowDown, kGreen, 6},
    {kIconReceive + 1, kWhite, kArrowDown, kGreen, 3},
    {kIconReceive + 2, kWhite, kArrowDown, kGreen},
    {kIconSend, kWhite, kArrowUp, kBlue},
    {kIconSend + 1, kWhite, kArrowUp, kBlue, 3},
    {kIconSend + 2, kWhite, kArrowUp, kBlue, 6},
    {kIconMessageBox, kOrange, kBang, kRed},
};

Rows Draw(const Picture& picture) {
  Rows rows;
  std::copy(std::begin(kEnvelope), std::end(kEnvelope), rows.begin());
  // Without a lift the mark takes rows 7 to 15; with a lift of 6, rows 1 to 9.
  const size_t top = kSize - picture.mark.size() - picture.lift;
  for (size_t y = 0; y < picture.mark.size(); ++y) {
    const std::string_view line = picture.mark[y];
    // Lines of 9 characters start at column 7 and end at the right edge.
    const size_t left = kSize - line.size();
    for (size_t x = 0; x < line.size(); ++x) {
      // A blank leaves the envelope as it is, while '.' is drawn and covers it.
      if (line[x] != ' ') rows[top + y][left + x] = line[x];
    }
  }
  return rows;
}

// The picture as the text of an XPM file.
std::string XpmText(const Picture& picture) {
  const std::string size = std::to_string(kSize);
  // The first string gives width, height, number of colours and characters for each pixel. The 6
  // must match the colour lines that follow: blank, 'o', 's', '.', 'p' and 'm'.
  std::string text = "/* XPM */\nstatic char* picture[] = {\n\"" + size + " " + size + " 6 1\",\n";
  text += "\"  c None\",\n\"o c #3c4650\",\n\"s c #8d98a3\",\n\". c #ffffff\",\n";
  text += "\"p c " + std::string(picture.paper) + "\",\n\"m c " + std::string(picture.markColour) + "\"";
  for (const std::string& row : Draw(picture)) text += ",\n\"" + row + "\"";
  return text + "};\n";
}

// Resources keep no copy of their bytes.
void Add(const Picture& picture) {
  static std::deque<std::string> texts;
  // A deque that grows at its end doesn't move its elements, so the bytes of earlier pictures stay
  // where the resources look for them.
  const std::string& kept = texts.emplace_back(XpmText(picture));
  const std::span<const uint8_t> bytes(reinterpret_cast<const uint8_t*>(kept.data()), kept.size());
  ByteBlocks{{"ICON", std::to_string(picture.number), bytes}};
}

}  // namespace

void AddRelayPictures() {
  // The language runs the initialiser of a local static once, even when several threads come at
  // the same time; later calls find it done.
  static const bool isDone = [] {
    for (const Picture& picture : kPictures) Add(picture);
    return true;
  }();
  static_cast<void>(isDone);
}

}  // namespace lark
