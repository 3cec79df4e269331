/*
 * Packs bytes into LZW codes, unpacks them, and wraps the packed form in an LZWE file behind a
 * short header. The encoder and the decoder each build the dictionary for themselves from the
 * data, so their steps must stay matched: a new entry, a wider code or a restart on one side needs
 * the same at the same code on the other. The exact bit count travels with the stream, since its
 * last byte may be only partly filled.
 */
#include "knotio/objects/lzw.h"

#include <algorithm>
#include <cstdio>
#include <unordered_map>
#include <vector>

#include "core/bytes.h"
#include "core/files.h"
#include "core/output.h"

namespace vortikal {

namespace {

constexpr int kRoots = 256, kNarrowest = 9, MaxDictBits = 12;
constexpr int kNone = -1;
constexpr std::size_t kHeaderSize = 12;

std::nullopt_t failure(const char* what) {
  std::fprintf(stderr, "LZW encoder/decoder error: %s\n", what);
  return std::nullopt;
}

/// The width of the next code once so many entries are in use. Both sides widen when 2^width of them are.
int wider(int width, int entries) {
  // With 256 roots and 256 entries more, 512 is 1 << 9 and the width becomes 10. At 4096 it
  // becomes 13, beyond MaxDictBits, which both sides take as the sign to start over.
  return entries == 1 << width ? width + 1 : width;
}

class Encoder {
 public:
  lzw::Stream encode(std::string_view input) {
    int code = kNone;
    for (const unsigned char byte : input) {
      if (code == kNone) {
        code = byte;
        continue;
      }
      // Codes stay below 4096, so the shift leaves the byte its own 8 bits and no two pairs share
      // a key.
      const int pair = code << 8 | byte;
      if (const auto known = entries_.find(pair); known != entries_.end()) {
        code = known->second;
        continue;
      }
      put(code);
      // The width is settled before the new pair is added, because the decoder learns that pair
      // only with the next code. On a restart the pair is dropped altogether.
      width_ = wider(width_, count());
      if (width_ > MaxDictBits)
        entries_.clear(), width_ = kNarrowest;
      else
        entries_.emplace(pair, count());
      code = byte;
    }
    // The loop leaves its last sequence unwritten. An empty input would put kNone here, so
    // easyEncode refuses it first.
    put(code);
    return std::move(out_);
  }

 private:
  int count() const { return kRoots + int(entries_.size()); }
  void put(int code) {
    // The input "aaa" gives the codes 97 and 256, which are 18 bits in the hexadecimal bytes 61 00
    // 02.
    for (int i = 0; i < width_; ++i, ++out_.bits) {
      if (out_.bits % 8 == 0) out_.bytes.push_back(0);
      out_.bytes.back() |= char((code >> i & 1) << out_.bits % 8);
    }
  }

  std::unordered_map<int, int> entries_;  // code of (prefix, byte), beyond the roots
  int width_ = kNarrowest;
  lzw::Stream out_;
};

}  // namespace

std::optional<lzw::Stream> lzw::easyEncode(std::string_view input) {
  if (input.empty()) return failure("lzw::easyEncode(): Bad in/out sizes!");
  return Encoder().encode(input);
}

std::optional<std::string> lzw::easyDecode(std::string_view bytes, std::size_t bits, std::size_t capacity) {
  if (bytes.empty() || bits == 0 || capacity == 0) return failure("lzw::easyDecode(): Bad in/out sizes!");
  constexpr const char* kEnded = "Failed to read bits from stream! Unexpected end.";
  if (bits > 8 * bytes.size()) return failure(kEnded);

  // Every entry but the roots repeats a piece of the output: the previous sequence and one byte more.
  struct Piece {
    std::size_t start, size;
  };
  std::vector<Piece> pieces;
  std::string out;
  // The capacity can come from a file's header, so no more than 16 MiB is reserved ahead; longer
  // output still grows as needed.
  out.reserve(std::min(capacity, std::size_t(1) << 24));
  int width = kNarrowest;
  std::optional<Piece> previous;
  for (std::size_t at = 0; at < bits;) {
    if (bits - at < std::size_t(width)) return failure(kEnded);
    int code = 0;
    for (int i = 0; i < width; ++i, ++at) code |= ((unsigned char)bytes[at / 8] >> at % 8 & 1) << i;

    // The piece of a new entry ends with the first byte of the sequence that comes now.
    if (previous) pieces.push_back({previous->start, previous->size + 1});
    // Checked once the new entry is in, since a code may name that very entry: for "aaa", 256
    // arrives just as the piece {0, 2} is added.
    if (code >= kRoots + int(pieces.size())) return failure("Damaged data: unknown code!");
    const Piece piece = code < kRoots ? Piece{0, 1} : pieces[code - kRoots];
    // This check keeps out.size() within the capacity, so the subtraction can't wrap.
    if (capacity - out.size() < piece.size) return failure("Decoder output buffer too small!");
    const Piece written{out.size(), piece.size};
    // A piece may reach into the bytes being written now, so it is copied byte by byte: {0, 2}
    // after one "a" reads its second byte just after that was appended.
    if (code < kRoots)
      out.push_back(char(code));
    else
      for (std::size_t i = 0; i < piece.size; ++i) out.push_back(out[piece.start + i]);

    previous = written;
    width = wider(width, kRoots + int(pieces.size()));
    // Without a previous sequence the next code adds no entry, which matches the pair that the
    // encoder dropped.
    if (width > MaxDictBits) pieces.clear(), width = kNarrowest, previous.reset();
  }
  return out;
}

bool lzw_decode_and_compare(std::string& data, std::size_t expected, std::string_view bytes, std::size_t bits) {
  std::optional<std::string> decoded = lzw::easyDecode(bytes, bits, expected);
  if (!decoded) return false;
  // The data are replaced even when the size then differs; only a failed decoding leaves them as
  // they were.
  data = std::move(*decoded);
  const bool match = data.size() == expected;
  output_text(match ? "sizes match!\n"
                    : "size mismatch " + std::to_string(data.size()) + " != " + std::to_string(expected) + "\n");
  return match;
}

std::optional<std::string> lzwe_content(std::string_view data) {
  const std::optional<lzw::Stream> stream = lzw::easyEncode(data);
  if (!stream) return {};
  ByteWriter out;
  out.text("LZWE");
  out.write_int_le(std::uint32_t(data.size()));
  out.write_int_le(std::uint32_t(stream->bits));
  out.text(stream->bytes);
  return out.release();
}

std::optional<std::string> lzwe_read(const std::string& path, bool verbose) {
  const File file(std::fopen(path.c_str(), "rb"));
  if (!file) {
    output_text("couldn't open `" + path + "'\n");
    return std::nullopt;
  }
  if (verbose) output_text("opened `" + path + "'\n");
  const std::optional<std::string> content = read_whole_file(path);
  if (!content) return {};
  if (verbose) output_text("got " + std::to_string(content->size()) + " bytes (yay!!)\n");
  if (!content->starts_with("LZWE") || content->size() < kHeaderSize) {
    output_text(path + " is not an LZWE file\n");
    return std::nullopt;
  }
  ByteReader header(std::string_view(*content).substr(4));
  const std::size_t size = header.read_int_le(), bits = header.read_int_le();
  const std::string_view stream = std::string_view(*content).substr(kHeaderSize);
  if (verbose)
    output_text("uncompressedSizeBytes is " + std::to_string(size) + "\ncompressedSizeBytes is " +
                std::to_string(stream.size()) + ", compressedSizeBits is " + std::to_string(bits) + "\n");
  std::optional<std::string> data = lzw::easyDecode(stream, bits, size);
  // Only a shorter result gets here, as a longer one has already failed on the capacity.
  if (data && data->size() != size) {
    output_text("size mismatch!\n");
    return std::nullopt;
  }
  return data;
}

}  // namespace vortikal
