#include "base/Digest.h"

#include <openssl/evp.h>
#include <zlib.h>

#include <stdexcept>

static constexpr int GzipWindow = 15 + 16;  // zlib's number for "with a gzip header"

static Bytef* bytesOf(std::string_view text) {
  return reinterpret_cast<Bytef*>(const_cast<char*>(text.data()));
}

std::string Digest::Hex(std::string_view bytes) {
  constexpr const char* digits = "0123456789abcdef";
  std::string text;
  for (const char c : bytes) text += {digits[uint8_t(c) >> 4], digits[uint8_t(c) & 15]};
  return text;
}

std::string Digest::Md5(std::string_view bytes) {
  unsigned char digest[EVP_MAX_MD_SIZE];
  unsigned length = 0;
  if (!EVP_Digest(bytes.data(), bytes.size(), digest, &length, EVP_md5(), nullptr)) {
    throw std::runtime_error("MD5 is not available");
  }
  return Hex({reinterpret_cast<const char*>(digest), length});
}

std::string Digest::Base64(std::string_view bytes) {
  std::string text((bytes.size() + 2) / 3 * 4 + 1, '\0');
  text.resize(size_t(EVP_EncodeBlock(bytesOf(text), bytesOf(bytes), int(bytes.size()))));
  return text;
}

std::optional<std::string> Digest::FromBase64(std::string_view text) {
  size_t padding = text.ends_with("==") ? 2 : text.ends_with("=") ? 1 : 0;
  std::string bytes(text.size() / 4 * 3 + 1, '\0');
  if (text.size() % 4 || text.substr(0, text.size() - padding).find('=') != text.npos) return {};
  int length = EVP_DecodeBlock(bytesOf(bytes), bytesOf(text), int(text.size()));
  if (length < 0) return {};
  bytes.resize(size_t(length) - padding);
  return bytes;
}

std::string Digest::Gzip(std::string_view bytes, int level) {
  z_stream stream{};
  deflateInit2(&stream, level, Z_DEFLATED, GzipWindow, 8, Z_DEFAULT_STRATEGY);
  std::string packed(deflateBound(&stream, bytes.size()), '\0');
  stream.next_in = bytesOf(bytes);
  stream.avail_in = uInt(bytes.size());
  stream.next_out = bytesOf(packed);
  stream.avail_out = uInt(packed.size());
  deflate(&stream, Z_FINISH);
  packed.resize(stream.total_out);
  deflateEnd(&stream);
  return packed;
}

std::optional<std::string> Digest::FromGzip(std::string_view bytes, size_t limit) {
  z_stream stream{};
  inflateInit2(&stream, GzipWindow);
  stream.next_in = bytesOf(bytes);
  stream.avail_in = uInt(bytes.size());
  std::string unpacked;
  char part[16384];
  int state = Z_OK;
  while (state == Z_OK && unpacked.size() <= limit) {
    stream.next_out = reinterpret_cast<Bytef*>(part);
    stream.avail_out = sizeof part;
    state = inflate(&stream, Z_NO_FLUSH);
    unpacked.append(part, sizeof part - stream.avail_out);
  }
  inflateEnd(&stream);
  if (state != Z_STREAM_END || unpacked.size() > limit) return {};
  return unpacked;
}

// Saves hold one byte per character, Latin-1 as it were, and the packed bytes once more as
// characters. What has no such byte is written as its JSON escape, in the halves of UTF-16.
static std::string toLatin(std::string_view utf8) {
  std::string bytes;
  for (size_t i = 0; i < utf8.size(); ++i) {
    auto lead = uint8_t(utf8[i]);
    if (lead < 0x80) {
      bytes += char(lead);
    } else if (lead < 0xC4 && i + 1 < utf8.size()) {
      bytes += char(lead << 6 | (utf8[++i] & 0x3F));
    } else {
      size_t length = lead < 0xE0 ? 2 : lead < 0xF0 ? 3 : 4;
      uint32_t point = lead & (0xFF >> (length + 1));
      for (size_t rest = 1; rest < length && i + 1 < utf8.size(); ++rest)
        point = point << 6 | (utf8[++i] & 0x3F);
      char escape[16];
      const uint32_t first = 0xD7C0 + (point >> 10), second = 0xDC00 + (point & 0x3FF);
      if (point < 0x10000)
        std::snprintf(escape, sizeof escape, "\\u%04x", point);
      else
        std::snprintf(escape, sizeof escape, "\\u%04x\\u%04x", first, second);
      bytes += escape;
    }
  }
  return bytes;
}

static std::string fromLatin(std::string_view bytes) {
  std::string utf8;
  for (char c : bytes) {
    auto byte = uint8_t(c);
    if (byte < 0x80)
      utf8 += c;
    else
      utf8 += {char(0xC0 | byte >> 6), char(0x80 | (byte & 0x3F))};
  }
  return utf8;
}

std::string Digest::PackText(std::string_view text) {
  return Base64(fromLatin(Gzip(toLatin(text))));
}

std::optional<std::string> Digest::UnpackText(std::string_view packed, size_t limit) {
  auto bytes = FromGzip(toLatin(FromBase64(packed).value_or("")), limit);
  return bytes ? std::optional(fromLatin(*bytes)) : std::nullopt;
}
