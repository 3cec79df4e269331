/*
 * Helpers that cut, change, compare, format and hash text. They take string views, return new
 * values and keep no state between calls, so their order doesn't matter. Numbers are formatted
 * through text_printf, while output.cpp in turn uses the suffix and replacement functions from
 * here. The hashes and the MD5 digest work on unsigned bytes and 32-bit words that wrap around,
 * and they put words together byte by byte or in a fixed byte order.
 */
#include "core/strings.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cctype>
#include <cmath>
#include <cstdint>
#include <cstring>

#include "core/bytes.h"
#include "core/output.h"

namespace vortikal {

namespace {

// The cast matters: tolower is undefined for negative values, which a plain char above 127 can
// have.
char lower(char c) {
  return char(std::tolower((unsigned char)c));
}
bool same_nocase(char a, char b) {
  return lower(a) == lower(b);
}

// Nouns that don't just take an "s". count_noun compares the whole word and its case, so a new
// irregular noun has to be entered here.
const std::pair<std::string_view, std::string_view> kPlurals[] = {
    {"vertex", "vertices"}, {"index", "indices"}, {"matrix", "matrices"}, {"axis", "axes"},
    {"radius", "radii"},    {"entry", "entries"}, {"copy", "copies"},     {"polyhedron", "polyhedra"},
    {"box", "boxes"},       {"match", "matches"}, {"pass", "passes"},     {"energy", "energies"}};

}  // namespace

// With "," the text "a,,b" gives "a", "" and "b", or "a" and "b" when empty pieces are dropped.
// Without delimiters there are no pieces at all, not even the whole text.
std::vector<std::string> string_split(std::string_view text, std::string_view delimiters, bool drop_empty) {
  std::vector<std::string> pieces;
  if (delimiters.empty()) return pieces;
  // The `<=` gives the empty piece after a final delimiter: for "a," begin becomes 2, the size,
  // and one more round adds "". An empty text likewise gives one empty piece.
  for (std::size_t begin = 0; begin <= text.size();) {
    const std::size_t end = std::min(text.find_first_of(delimiters, begin), text.size());
    if (end > begin || !drop_empty) pieces.emplace_back(text.substr(begin, end - begin));
    begin = end + 1;
  }
  return pieces;
}

std::string string_replace_all(std::string_view text, std::string_view from, std::string_view to) {
  // An empty `from` would be found at the same place for ever.
  if (from.empty()) return std::string(text);
  std::string out;
  for (std::size_t begin = 0;;) {
    const std::size_t found = text.find(from, begin);
    // When nothing more is found, found - begin is huge and substr cuts it to the rest of the
    // text.
    out.append(text.substr(begin, found - begin));
    if (found == text.npos) return out;
    out.append(to);
    // The search goes on behind the match in the source, so what was put in is not replaced again:
    // "aaa" with "aa" to "a" gives "aa".
    begin = found + from.size();
  }
}

std::string string_to_lower(std::string_view text) {
  std::string out(text);
  std::transform(out.begin(), out.end(), out.begin(), lower);
  return out;
}
std::string string_capitalize(std::string_view text) {
  std::string out = string_to_lower(text);
  if (!out.empty()) out[0] = char(std::toupper((unsigned char)out[0]));
  return out;
}
std::string string_trim(std::string_view text, std::string_view set) {
  const std::size_t begin = text.find_first_not_of(set);
  if (begin == text.npos) return {};
  return std::string(text.substr(begin, text.find_last_not_of(set) - begin + 1));
}
std::string string_add_suffix(std::string_view text, std::string_view suffix) {
  return text.ends_with(suffix) ? std::string(text) : std::string(text).append(suffix);
}
std::string newlines_to_blanks(std::string_view text) {
  std::string out(text);
  // Only one final newline goes; the others become blanks one for one, so "\r\n" inside the text
  // leaves two.
  if (out.ends_with('\n')) out.pop_back();
  for (const char end : {'\n', '\r'}) std::replace(out.begin(), out.end(), end, ' ');
  return out;
}

std::string count_noun(long n, std::string_view noun) {
  std::string out = std::to_string(n) + ' ';
  if (n == 1) return out.append(noun);
  for (const auto& [one, many] : kPlurals)
    if (noun == one) return out.append(many);
  return out.append(noun).append("s");
}

std::string format_duration(double seconds) {
  if (seconds < 0.3) return text_printf("%f seconds", seconds);
  if (seconds < 60) return text_printf("%.2f seconds", seconds);
  if (seconds < 3600) return text_printf("%.2f minutes", seconds / 60);
  if (seconds < 86400) return text_printf("%.2f hours", seconds / 3600);
  if (seconds < 365.24 * 86400) return text_printf("%.2f days", seconds / 86400);
  return text_printf("%.4f years", seconds / (365.24 * 86400));
}
// Decimals shrink as the number grows, to keep about three digits: 1234567 gives "1.23M" and
// 12345678 gives "12.3M".
std::string format_size(double count) {
  if (count < 1e3) return text_printf("%.0f", count);
  if (count < 1e6) return text_printf("%.0fk", count / 1e3);
  if (count < 1e7) return text_printf("%.2fM", count / 1e6);
  if (count < 1e8) return text_printf("%.1fM", count / 1e6);
  if (count < 1e9) return text_printf("%.0fM", count / 1e6);
  return text_printf("%.3fG", count / 1e9);
}
std::string format_memory_size(double bytes) {
  const double megabytes = bytes / 1048576;
  if (megabytes < 1) return text_printf("%.0f kilobytes", bytes / 1024);
  return text_printf("%.*f megabytes", megabytes < 10 ? 2 : megabytes < 100 ? 1 : 0, megabytes);
}

// The empty word is excluded because every keyword starts with it.
bool match_abbrev(std::string_view word, std::string_view keyword) {
  return !word.empty() && keyword.starts_with(word);
}
bool match_abbrev_nocase(std::string_view word, std::string_view keyword) {
  return match_abbrev_min(word, keyword, 1);
}
bool match_abbrev_min(std::string_view text, std::string_view word, int minimum) {
  // The size test must precede std::equal, which gets no end for `word` and would read beyond a
  // shorter one.
  return int(text.size()) >= minimum && !text.empty() && text.size() <= word.size() &&
         std::equal(text.begin(), text.end(), word.begin(), same_nocase);
}

// For formats that get a single argument. "%5.2f" with the letters "fg" passes; "%d %d" has two
// conversions and fails, as does a lone '%' at the end. Length modifiers and '*' fail unless
// `letters` lists them.
bool format_has_one_conversion(std::string_view format, std::string_view letters) {
  int conversions = 0;
  for (std::size_t i = 0; i < format.size(); ++i) {
    if (format[i] == '\0') return false;
    if (format[i] != '%') continue;
    // The increment also steps over the second sign of "%%", which takes no argument.
    if (++i < format.size() && format[i] == '%') continue;
    while (i < format.size() && std::strchr("-+ #0", format[i])) ++i;
    int width = 0, precision = 0;
    // Reading stops once the width reaches 1000, so a long row of digits can't overflow the int;
    // the test below then refuses it.
    while (i < format.size() && std::isdigit((unsigned char)format[i]) && width < 1000)
      width = 10 * width + format[i++] - '0';
    if (i < format.size() && format[i] == '.')
      for (++i; i < format.size() && std::isdigit((unsigned char)format[i]) && precision < 1000; ++i)
        precision = 10 * precision + format[i] - '0';
    if (i >= format.size() || width >= 1000 || precision >= 1000 || letters.find(format[i]) == letters.npos)
      return false;
    ++conversions;
  }
  return conversions == 1;
}

// Takes 12 bytes a round, four each into a, b and c, then the rest. A text of 14 bytes makes one
// full round and leaves 2 bytes for a. The steps of mix build on each other, so changing their
// order or shifts changes the hash values.
unsigned hash_string(std::string_view text) {
  const auto* bytes = reinterpret_cast<const unsigned char*>(text.data());
  std::uint32_t a = 0x9e3779b9, b = a, c = 0;
  auto mix = [&] {
    constexpr int kShifts[][3] = {{13, 8, 13}, {12, 16, 5}, {3, 10, 15}};
    for (const auto& [for_a, for_b, for_c] : kShifts) {
      a = (a - b - c) ^ c >> for_a;
      b = (b - c - a) ^ a << for_b;
      c = (c - a - b) ^ b >> for_c;
    }
  };
  auto word = [&](std::size_t at, std::size_t n) {
    // Put together by shifts, lowest byte first, so the result doesn't depend on the machine's
    // byte order.
    std::uint32_t v = 0;
    for (std::size_t i = 0; i < n; ++i) v += std::uint32_t(bytes[at + i]) << 8 * i;
    return v;
  };
  std::size_t at = 0, left = text.size();
  for (; left >= 12; at += 12, left -= 12) {
    a += word(at, 4);
    b += word(at + 4, 4);
    c += word(at + 8, 4);
    mix();
  }
  // The lowest byte of c holds the length.
  c += std::uint32_t(text.size());
  a += word(at, std::min<std::size_t>(left, 4));
  if (left > 4) b += word(at + 4, std::min<std::size_t>(left - 4, 4));
  // At most 3 bytes are left for c, and the shift by 8 keeps them off its lowest byte.
  if (left > 8) c += word(at + 8, left - 8) << 8;
  mix();
  return c;
}
// "a" gives 5381 * 33 + 97 = 177670. The unsigned char keeps bytes above 127 from being
// subtracted.
unsigned hash_djb2(std::string_view text) {
  std::uint32_t hash = 5381;
  for (unsigned char c : text) hash = hash * 33 + c;
  return hash;
}
unsigned hash_65599(std::string_view text) {
  std::uint32_t hash = 0;
  for (unsigned char c : text) hash = hash * 65599 + c;
  return hash;
}

// MD5 as in RFC 1321, in 32 lowercase hex digits. The whole text is copied for padding, so memory
// use grows with it.
std::string md5_hex_string(std::string_view text) {
  static constexpr int kShift[4][4] = {{7, 12, 17, 22}, {5, 9, 14, 20}, {4, 11, 16, 23}, {6, 10, 15, 21}};
  std::uint32_t table[64];
  for (int i = 0; i < 64; ++i) table[i] = std::uint32_t(std::floor(std::fabs(std::sin(i + 1.0)) * 4294967296.0));
  std::string data(text);
  // One bit is set, then zeros follow up to 8 bytes short of a full block. A text of 3 bytes fills
  // one block of 64; one of 56 has no room left for the length and takes two.
  data.push_back(char(0x80));
  while (data.size() % 64 != 56) data.push_back(0);
  const std::uint64_t bits = std::uint64_t(text.size()) * 8;
  for (int i = 0; i < 8; ++i) data.push_back(char(bits >> 8 * i));
  std::array<std::uint32_t, 4> state{0x67452301, 0xefcdab89, 0x98badcfe, 0x10325476};
  for (ByteReader blocks(data); blocks.left() > 0;) {
    std::uint32_t words[16];
    for (std::uint32_t& word : words) word = blocks.read_int_le();
    // A copy, since the state from before the block is added back after the 64 steps.
    auto [a, b, c, d] = state;
    for (int i = 0; i < 64; ++i) {
      std::uint32_t f;
      int g;
      switch (i / 16) {
        case 0:
          f = (b & c) | (~b & d), g = i;
          break;
        case 1:
          f = (d & b) | (~d & c), g = (5 * i + 1) % 16;
          break;
        case 2:
          f = b ^ c ^ d, g = (3 * i + 5) % 16;
          break;
        default:
          f = c ^ (b | ~d), g = 7 * i % 16;
      }
      f += a + table[i] + words[g];
      // `f` has already taken in the old a, so the values can move on; b still holds its old value
      // when the rotated sum is added.
      a = d, d = c, c = b;
      b += std::rotl(f, kShift[i / 16][i % 4]);
    }
    state[0] += a, state[1] += b, state[2] += c, state[3] += d;
  }
  std::string out;
  for (std::uint32_t word : state)
    for (int i = 0; i < 4; ++i) out += text_printf("%02x", word >> 8 * i & 255);
  return out;
}

}  // namespace vortikal
