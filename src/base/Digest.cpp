#include "base/Digest.h"

#include <openssl/evp.h>
#include <zlib.h>

#include <stdexcept>

static constexpr int GzipWindow = 15 + 16;  // zlib's number for "with a gzip header"

static Bytef* bytesOf(std::string_view text) { return reinterpret_cast<Bytef*>(const_cast<char*>(text.data())); }

std::string Digest::Md5(std::string_view bytes) {
  unsigned char digest[EVP_MAX_MD_SIZE];
  unsigned length = 0;
  if (!EVP_Digest(bytes.data(), bytes.size(), digest, &length, EVP_md5(), nullptr)) {
    throw std::runtime_error("MD5 is not available");
  }
  std::string text;
  for (unsigned i = 0; i < length; ++i) {
    text += "0123456789abcdef"[digest[i] >> 4];
    text += "0123456789abcdef"[digest[i] & 15];
  }
  return text;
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

std::string Digest::Gzip(std::string_view bytes) {
  z_stream stream{};
  deflateInit2(&stream, Z_DEFAULT_COMPRESSION, Z_DEFLATED, GzipWindow, 8, Z_DEFAULT_STRATEGY);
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
