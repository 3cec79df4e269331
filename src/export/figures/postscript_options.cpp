/*
 * Keeps the settings of `psoption` and checks them as they are entered. A line goes through
 * option_table to a handler, which writes into the one shared postscript_options that the figure
 * writers read. Settings that end up in the PostScript text, such as names, the number format and
 * the phantom extent, are tested before they are kept. The reset hook restores the defaults and
 * then chooses the first page size. The functions at the end turn user text into strings, comments
 * and font calls of PostScript.
 */
#include "export/figures/postscript_options.h"

#include <algorithm>
#include <cctype>
#include <cstdlib>
#include <cstring>
#include <utility>

#include "app/shell/windows.h"
#include "command/command.h"
#include "command/options.h"
#include "command/reset.h"
#include "core/link.h"
#include "core/numbers.h"
#include "core/output.h"
#include "core/strings.h"
#include "export/figures/figure.h"
#include "export/figures/page_styles.h"
#include "export/figures/patch_images.h"
#include "export/figures/pdf.h"
#include "export/figures/postscript.h"
#include "export/figures/postscript_prolog.h"
#include "export/models/surface.h"

namespace vortikal {

PostscriptOptions postscript_options;

namespace {

// A second name for the shared object, not a copy: what the handlers set here is seen at once by
// its other readers.
PostscriptOptions& options = postscript_options;

// Texts that are kept and shown only.
std::string arrows_text, xxx_text = "c fc bd";

// Page sizes.

struct PageSizeEntry {
  // The sizes as the file has them, kept for messages; the numbers below are the same in points.
  std::string name, width_text, height_text;
  double width, height;
};

/// "210mm", "11in" or plain points; 0 after a message.
double parse_dimension(const std::string& text) {
  // Without a letter at the end the text is taken as points, and an empty one gives 0.
  if (text.empty() || !std::isalpha((unsigned char)text.back())) return std::atof(text.c_str());
  // A number and a unit of two letters need three characters at least; the test also keeps the
  // subtraction below from wrapping.
  if (text.size() < 3) {
    report_message("!Error in parsing dimension.");
    return 0;
  }
  const std::string unit = string_to_lower(text.substr(text.size() - 2));
  static constexpr OptionWord<double> kUnits[] = {{"mm", 72 / 25.4}, {"cm", 72 / 2.54}, {"in", 72}, {"ft", 864}};
  // atof stops at the unit, so "210mm" gives 210 * 72 / 25.4, about 595.3 points.
  if (const double* points = find_option(kUnits, unit, match_whole)) return *points * std::atof(text.c_str());
  report_message("!Unrecognized unit, choose from (mm in cm ft).");
  return 0;
}

/// Lines "name width height" and comments behind %.
std::vector<PageSizeEntry> read_page_sizes() {
  std::vector<PageSizeEntry> sizes;
  // A missing file is no error: the list stays empty, and only Debug mentions it.
  const std::optional<std::string> content = read_whole_file(find_file_path("psout_pagesizes.txt", FileUse::Own));
  if (!content && par.Debug) output_text("can't open file `psout_pagesizes.txt'\n");
  for (const std::string& line : string_split(content.value_or(""), "\n")) {
    const std::vector<std::string> words = string_split(line, " \t\r");
    // Words after the third are ignored, and lines with fewer than three are skipped.
    if (line.front() == '%' || words.size() < 3) continue;
    sizes.push_back({words[0], words[1], words[2], parse_dimension(words[1]), parse_dimension(words[2])});
    if (par.Debug)
      output_textf("Adding pagesize `%s' of dimensions %s x %s (%.1f PSpt x %.1f PSpt).\n", words[0].c_str(),
                   words[1].c_str(), words[2].c_str(), sizes.back().width, sizes.back().height);
  }
  return sizes;
}
const std::vector<PageSizeEntry>& page_sizes() {
  // The file is read once, at the first call; later changes to it are not seen while the program
  // runs, not even after a reset.
  static const std::vector<PageSizeEntry> sizes = read_page_sizes();
  return sizes;
}

bool set_page_size(const std::string& name, double width, double height) {
  // Written as a negation so that a NaN is refused too. It also catches the 0 of a dimension that
  // couldn't be parsed, and the former page stays.
  if (!(width > 0 && height > 0)) return report_failure("!neither width nor height may be zero");
  // A margin of half an inch, or less on tiny pages.
  const double side = std::min(width, height), half = std::max((side - 72) / 2, side / 4);
  options.page_name = name;
  options.page_width = width;
  options.page_height = height;
  // A square around the middle of the page. Letter, 612 by 792, has half = 270 and gives 36 126
  // 576 666. The quarter of the side takes over below 144 points: a side of 100 gives half = 25,
  // where the margin of half an inch would leave 14.
  options.square_box = {round_to_int(width / 2 - half), round_to_int(height / 2 - half), round_to_int(width / 2 + half),
                        round_to_int(height / 2 + half)};
  const auto& box = options.square_box;
  if (par.Debug)
    output_textf("PostScript pagesize %.1f x %.1f,\nsquare bbox set to %d %d %d %d\n", width, height, box[0], box[1],
                 box[2], box[3]);
  return true;
}

void set_first_page_size() {
  // The first entry of the file is the default; letter stands in when there is none.
  if (page_sizes().empty())
    set_page_size("letter", 612, 792);
  else
    set_page_size(page_sizes()[0].name, page_sizes()[0].width, page_sizes()[0].height);
}

void page_size_option(const CommandWords& line) {
  // The count includes the word `pagesize` itself: 1 shows the present size, 2 names one from the
  // list, and 3 gives width and height.
  if (line.count() == 1) {
    const auto& box = options.square_box;
    return output_textf("PostScript pagesize %s %.1f x %.1f PostScript points, square bbox set to %d %d %d %d.\n",
                        options.page_name.c_str(), options.page_width, options.page_height, box[0], box[1], box[2],
                        box[3]);
  }
  if (line.count() == 3)
    return void(set_page_size("custom", parse_dimension(line.word(2)), parse_dimension(line.word(3))));
  if (line.count() != 2) return report_message("!wrong number of parameters");
  std::string names;
  for (const PageSizeEntry& entry : page_sizes()) {
    // Collected on the way, so when no entry fits the message below can list them all.
    names += (names.empty() ? "" : " ") + entry.name;
    // An abbreviation takes the first entry it fits, so the order in the file decides between
    // similar names.
    if (!match_abbrev_nocase(line.word(2), entry.name)) continue;
    if (set_page_size(entry.name, entry.width, entry.height))
      output_textf("PostScript pagesize set to `%s' (%s X %s, %.1f X %.1f PostScript points).\n", entry.name.c_str(),
                   entry.width_text.c_str(), entry.height_text.c_str(), entry.width, entry.height);
    return;
  }
  report_messagef("!unknown option `%s', choose from (%s).", line.word(2).c_str(), names.c_str());
}

// Other settings.

/// A name that can stand in a PostScript program; empty after a message.
std::string checked_name(const std::string& text) {
  // Printable ASCII without blanks and without the characters that end a name in PostScript. The
  // test against the blank comes first because strchr would also find the zero that ends its list.
  const auto regular = [](unsigned char c) { return c > ' ' && c < 127 && !std::strchr("()<>[]{}/%", c); };
  // PostScript would read "12" or "-3.5" as a number, not as a name. An empty text counts as a
  // number here and is refused as well.
  const bool number = text.find_first_not_of("+-.0123456789") == text.npos;
  if (!number && std::all_of(text.begin(), text.end(), regular)) return text;
  report_messagef("!`%s' can't be a name in PostScript", text.c_str());
  return {};
}

void format_option(const CommandWords& line) {
  const std::string& format = line.word(2);
  if (format.size() >= 9) return report_message("!String too long.");
  // The only % must be the first character and a letter the last, so no other text can stand
  // around the conversion. An empty format fails at starts_with, before back() is called.
  const bool alone = format.starts_with('%') && format.rfind('%') == 0 && std::isalpha((unsigned char)format.back());
  if (!alone || !format_has_one_conversion(format, "eEfFgG"))
    return report_messagef("!`%s' is no format for a number, such as \"%%.2f\"", format.c_str());
  // Doubled for a pair of coordinates, each followed by a blank: "%.2f" becomes "%.2f %.2f ".
  options.coordinate_format = format + " " + format + " ";
}

void phantom_option(const CommandWords& line) {
  const std::string& word = line.word(2);
  // Numbers that don't make up a whole extent of four are margins around the link as it is seen
  // now; with no number the margin is 0.
  if (word.empty() || word == "on" || (line.numeric(2) && !line.numeric(2, 5))) {
    // One number serves both directions. `phantom 2 3` widens the extent by 2 at the left and
    // right and by 3 below and above.
    const double x = line.numeric(2) ? line.real(2) : 0, y = line.count() >= 3 ? line.real(3) : x;
    const ViewFrame seen;
    FigureExtent extent;
    for_each_shown_bead([&](int b, int k) { extent.add(seen(link.position[b]), strand_room(k)); });
    // With no bead added the extent is still inside out, which is how an absent link shows.
    if (extent.right < extent.left) return report_message("!there is no link");
    options.phantom = text_printf("%f %f %f %f", extent.left - x, extent.bottom - y, extent.right + x, extent.top + y);
  } else {
    const std::string text = word == "none" || word == "off" ? "" : line.text_from(2);
    // The new text is stored first because phantom_extent reads it from the options; when it
    // doesn't parse, the former text is put back. An empty text, from `none` or `off`, needs no
    // test.
    const std::string before = std::exchange(options.phantom, text);
    if (!text.empty() && !phantom_extent()) {
      options.phantom = before;
      return report_messagef("!`%s' is no extent, write it like -10 -10 10 10", text.c_str());
    }
  }
  if (options.phantom.empty())
    output_text("phantom knot disabled\n");
  else
    output_textf("phantom knot enabled with extent: %s\n", options.phantom.c_str());
}

void extension_option(const CommandWords& line) {
  if (line.count() < 2) return report_message("!needs the extension");
  const std::string& word = line.word(2);
  // A slash would turn the end of the file name into a directory.
  if (word.find('/') != std::string::npos) return report_message("!an extension holds no `/'");
  // `eps` becomes `.eps`, but a word that holds a dot anywhere, such as `_a.eps`, is kept as it
  // is. An empty word stays empty, so that files can go without an extension.
  options.extension = word.empty() || word.find('.') != std::string::npos ? word : "." + word;
}

/// In the order of the rules.
constexpr OptionWord<PostscriptOptions::BoxRule> kBoxRules[] = {{"square", PostscriptOptions::Square},
                                                                {"fullpage", PostscriptOptions::FullPage},
                                                                {"smallest", PostscriptOptions::Smallest}};
void bbox_option(const CommandWords& line) {
  const auto* rule = find_option(kBoxRules, line.word(2));
  if (!rule)
    return report_messagef("!unrecognized option `%s', use one of: square fullpage smallest", line.word(2).c_str());
  options.box_rule = *rule;
}

void patch_name_option(const CommandWords& line) {
  // Without a name, or with one that is refused, the old name stays and is shown below.
  if (line.count() >= 2)
    if (const std::string name = checked_name(line.word(2)); !name.empty()) options.patch_name = name;
  output_textf("PostScript patchname set to `%s'\n", options.patch_name.c_str());
}
void font_option(const CommandWords& line) {
  const std::string& word = line.word(2);
  // The result of starts_with serves as 0 or 1 characters to skip, so `Times-Roman` and
  // `/Times-Roman` both end as `/Times-Roman`. The slash has to go first because checked_name
  // refuses it.
  if (const std::string name = checked_name(word.substr(word.starts_with('/'))); !name.empty())
    options.font = "/" + name;
}

void show_options() {
  // The pointer belongs to the string passed in, so the argument must outlive the output call; a
  // temporary one would not do if the result were stored.
  const auto or_none = [](const std::string& text) { return text.empty() ? "<< none >>" : text.c_str(); };
  output_textf(
      " bbox: %s  (options: square, fullpage, smallest)\n extension: %s\n arrows: %s\n xxx: %s\n font: %s\n"
      " format: %s\n phantom: %s\n texture: %s\n",
      std::string(kBoxRules[options.box_rule].word).c_str(), options.extension.c_str(), or_none(arrows_text),
      xxx_text.c_str(), options.font.c_str(), options.coordinate_format.c_str(), or_none(options.phantom),
      options.texture.c_str());
}

const OptionWord<> option_table[] = {
    {"pagesize", page_size_option},
    {"name",
     [](const CommandWords& line) {
       // Without an argument the setting flips; with one, 0 means no and other integers mean yes.
       options.name_label = line.count() >= 2 ? line.integer(2) != 0 : !options.name_label;
       output_text(options.name_label ? "yes\n" : "no\n");
     }},
    {"clip", [](const CommandWords& line) { page_path_option(PagePath::Clip, line); }},
    {"eoclip", [](const CommandWords& line) { page_path_option(PagePath::EvenOddClip, line); }},
    {"frame", [](const CommandWords& line) { page_path_option(PagePath::Frame, line); }},
    {"fancy", fancy_option},
    {"format", format_option},
    {"font", font_option},
    {"extension", extension_option},
    {"arrows", [](const CommandWords& line) { arrows_text = line.word(2) == "none" ? "" : line.text_from(2); }},
    {"xxx", [](const CommandWords& line) { xxx_text = line.text_from(2); }},
    {"texture",
     [](const CommandWords& line) {
       if (line.count() < 2) return report_message("!needs a filename!");
       // Only the name is kept. Whether the file can be read shows when open_ps_file_texture opens
       // it.
       options.texture = line.word(2);
     }},
    {"phantom", phantom_option},
    {"bbox", bbox_option},
    {"patchname", patch_name_option},
    {"specials", [](const CommandWords&) {}},
    {"tholders", tangle_holder_option},
    {"scenery", [](const CommandWords&) {}},
};

void set_PostScript_option(const CommandWords& line) {
  if (line.count() == 0) return show_options();
  if (run_option(option_table, line)) return;
  report_messagef(
      "!unknown option `%s', use one of:\n     phantom bbox pagesize name clip frame fancy format\n"
      "     font extension arrows patchname texture tholders",
      line.word(1).c_str());
}

void psout_reset_options() {
  // The patch name is the one setting of the struct that outlives a reset.
  const std::string patch_name = options.patch_name;
  options = {};
  options.patch_name = patch_name;
  arrows_text.clear();
  xxx_text = "c fc bd";
  reset_page_styles();
  // Must follow the assignment above, which also wiped the name, size and square box of the page.
  set_first_page_size();
}

}  // namespace

std::optional<std::array<double, 4>> phantom_extent() {
  const std::vector<std::string> words = string_split(options.phantom, " ");
  // An empty phantom, which means disabled, ends here like a malformed one: callers get no extent
  // in either case.
  if (words.size() != 4) return {};
  std::array<double, 4> extent;
  for (int i = 0; i < 4; ++i) {
    const Value value = parse_value(words[i]);
    if (!(value.kind & kNumeric)) return {};
    extent[i] = value.real;
  }
  // The order is left, bottom, right, top; an extent without width or height is refused, and so is
  // a NaN.
  if (!(extent[0] < extent[2] && extent[1] < extent[3])) return {};
  return extent;
}

std::string postscript_string(std::string_view text) {
  std::string out;
  for (const char c : postscript_comment(text)) {
    // An unpaired parenthesis would end the string too early or too late, and a backslash would
    // change the character after it. `a(b` is written as `a\(b`.
    if (c == '(' || c == ')' || c == '\\') out += '\\';
    out += c;
  }
  return out;
}
std::string postscript_comment(std::string_view text) {
  std::string out = latin1_text(text);
  // A line break would end a PostScript comment and let the rest run as program text, so control
  // characters become blanks. Bytes from 128 up are kept, which is why the character is taken as
  // unsigned.
  std::replace_if(
      out.begin(), out.end(), [](unsigned char c) { return c < ' ' || c == 127; }, ' ');
  return out;
}
std::string find_font(const std::string& name, std::string_view text) {
  // Plain ASCII needs no new encoding. The longer text below copies the font without its FID, as
  // definefont requires, and sets the Latin-1 encoding with code 45 as a hyphen instead of a
  // minus. Both leave one font on the stack, so the caller can go on in the same way. The name
  // must bring its own slash.
  if (std::ranges::none_of(text, [](unsigned char c) { return c >= 128; })) return name + " findfont";
  // Fonts come with the plain letters only.
  return name +
         " findfont dup length dict begin {1 index /FID eq {pop pop} {def} ifelse} forall\n"
         "/Encoding ISOLatin1Encoding dup length array copy dup 45 /hyphen put def currentdict end\n"
         "/Latin1Font exch definefont";
}

void register_postscript_commands() {
  register_command("psout", psout_command);
  register_command("pdfout", pdfout_command);
  register_command("psoption,psop", set_PostScript_option);
  register_command("pspattern,pspat", pspattern_command);
  // The hook runs with the other exporters' step of a reset, and through it the page sizes are
  // loaded if nothing asked for them before.
  add_reset_hook(ResetStep::Exporters, psout_reset_options);
}

}  // namespace vortikal
