/*
 * Covers the way of pixels from bytes to a texture and back: encoding, decoding at once or on a
 * worker, resizing, and letting go of pixels that can be read again from their file. The held
 * bytes and the screen density belong to the whole process, so the tests that measure memory first
 * call `forgetAll`.
 */
#include "engine/draw/Texture.h"

#include <gtest/gtest.h>

#include "base/Files.h"

namespace {

using Bytes = std::vector<uint8_t>;

TEST(Texture, KeepsPixelsThroughPng) {
  Bytes pixels{255, 0, 0, 255, 0, 255, 0, 128, 0, 0, 255, 255, 9, 8, 7, 0};  // the lower row first
  auto texture = Texture::Pixels(2, 2, pixels);
  auto read = Texture::Decode(texture->toPng());
  ASSERT_TRUE(read);
  // Even the fully transparent pixel must keep its colour 9, 8, 7.
  EXPECT_EQ(read->pixels(), pixels);
}

TEST(Texture, RefusesWhatIsNoPicture) {
  std::string png = Texture::Pixels(1, 1, {1, 2, 3, 4})->toPng();
  // A header that claims 60,000 x 60,000 pixels must not make anyone ask for 14 GB.
  std::string bomb = png;
  // In a PNG, width and height are two big-endian numbers of four bytes from offset 16; EA60 is
  // 60,000. The length is passed because the bytes contain zeros.
  bomb.replace(16, 8, std::string("\0\0\xEA\x60\0\0\xEA\x60", 8));
  // A part that claims two gigabytes, and a picture that lacks its end.
  std::string endless = png;
  // Offset 33 is just behind the header part: 8 bytes of signature and 25 of header.
  endless.insert(33, std::string("\x7F\xFF\xFF\xF0tEXt", 8));
  // 16,384 x 16,384 in the least that WebP needs for it.
  std::string webp("RIFF\x1A\0\0\0WEBPVP8L\x0D\0\0\0\x2F\xFF\xFF\xFF\x0F\0\0\0\0\0\0\0\0", 33);
  // The closing IEND part of a PNG is 12 bytes long.
  const std::string cut = png.substr(0, png.size() - 12);
  for (const std::string& bytes :
       {std::string(), std::string("hello"), std::string("RIFF"), png.substr(0, 30), bomb, endless,
        cut, webp, std::string("\xFF\xD8\xFF\xE0")})
    EXPECT_FALSE(Texture::Decode(bytes)) << bytes.size();
  EXPECT_FALSE(Texture::Pixels(2, 2, {1, 2, 3}));
}

TEST(Texture, ScalesSmoothlyWithoutColourFromTransparentPixels) {
  // White beside transparent black: the mix stays white and only its alpha falls.
  auto small = Texture::Pixels(2, 1, {255, 255, 255, 255, 0, 0, 0, 0})->resized(1, 1);
  EXPECT_EQ(small->pixels(), (Bytes{255, 255, 255, 128}));
  // Decoding shrinks the longer side to 4096; the other follows: 10 x 4096 / 5000 = 8.19, so 8.
  auto large = Texture::Decode(Texture::Pixels(5000, 10, Bytes(200000, 255))->toPng());
  EXPECT_EQ(large->width(), 4096);
  EXPECT_EQ(large->height(), 8);
}

TEST(Texture, DecodesOnAWorkerAndHandsOverThroughThePoster) {
  std::mutex lock;
  std::vector<std::function<void()>> posted;
  int size = 0;
  std::string png = Texture::Pixels(3, 1, Bytes(12, 1))->toPng();
  auto post = [&](std::function<void()> f) {
    // The poster may be called from a worker, hence the lock. After `Finish` the list is read
    // without it.
    std::lock_guard guard(lock);
    posted.push_back(std::move(f));
  };
  Texture::Decode(png, post, [&](auto texture) { size = texture->width(); });
  Texture::Decode("no picture", post, [&](auto texture) { EXPECT_FALSE(texture); });
  std::string large = Texture::Pixels(2100, 1024, Bytes(2100 * 1024 * 4))->toPng();
  Texture::Decode(large, post, [&](auto texture) { EXPECT_FALSE(texture); });
  Texture::Finish();
  ASSERT_EQ(posted.size(), 3u);
  // Decoding has finished, but callbacks wait until the posted functions are run.
  EXPECT_EQ(size, 0);
  for (auto& f : posted) f();
  EXPECT_EQ(size, 3);
}

// What other tests have left. The first time spares what the last frame has used.
static void forgetAll() {
  Texture::Trim(0);
  Texture::Trim(0);
}

TEST(Texture, LetsGoOfWhatWasUsedLongestAgoAndReadsItAgain) {
  auto read = [](const char* name) {
    auto texture = Texture::File(Files::App() / "resources/pictures" / name);
    EXPECT_GT(texture->width(), 0);
    return texture;
  };
  forgetAll();
  auto old = read("halo.png");
  const size_t one = Texture::HeldBytes();
  // This ends the frame in which `old` was used. The next trim therefore drops `old` but spares
  // `fresh`, which has been used since.
  Texture::Trim();
  auto fresh = read("halo.png");
  Texture::Trim(0);
  EXPECT_EQ(Texture::HeldBytes(), one);
  EXPECT_TRUE(fresh->ready()) << "it was in use";
  EXPECT_EQ(old->width(), fresh->width());
  old->preload();
  Texture::Finish();
  EXPECT_TRUE(old->ready());
  // Both textures come from one file, yet each holds its own pixels.
  EXPECT_EQ(Texture::HeldBytes(), 2 * one);
}

TEST(Texture, HoldsNoMorePixelsThanTheScreenShows) {
  auto heldOn =
      [texture = Texture::File(Files::App() / "resources/pictures/halo.png")](float screenDensity) {
        texture->setDensity(2);
        Texture::SetScreenDensity(screenDensity);
        texture->preload();
        Texture::Finish();
        EXPECT_TRUE(texture->ready());
        return Texture::HeldBytes();
      };
  forgetAll();
  const size_t small = heldOn(1);
  // Twice the pixels each way make four times the bytes. Had the smaller pixels been kept as well,
  // the result would be 5.
  EXPECT_EQ(heldOn(1.5f) / small, 4u);
}
}  // namespace
