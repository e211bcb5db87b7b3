#include "engine/draw/Texture.h"

#include <SDL_image.h>

#include <algorithm>

#include "base/Workers.h"
#include "engine/draw/Gl.h"
#include "engine/draw/PictureFile.h"

namespace {

using Bytes = std::vector<uint8_t>;

// Textures may go at any time, also without their context; the names are
// freed with the next upload.
std::vector<std::pair<GLuint, int>> Unused;  // with their contexts

void freeUnused() {
  for (auto& [name, context] : Unused)
    if (context == Gl::Context) glDeleteTextures(1, &name);
  Unused.clear();
}

uint64_t FramesTrimmed = 0;
bool Lacks = false, LastFrameLacked = false;  // a picture that is still being read
float ScreenDensity = 1;

}  // namespace

struct Texture::Data {
  Picture picture;  // of a file: nothing
  Levels levels;    // prepared by a worker, until they are uploaded
  std::unique_ptr<PictureFile> file;
  bool page = false;
  int bytes = 4;                       // per pixel
  int changedFrom = 0, changedTo = 0;  // rows of a page that are not uploaded yet
  GLuint name = 0;
  int context = 0;
  bool isRead = false;  // of a file: its pixels are here or on the graphics card
  uint64_t usedIn = 0;  // the frame
  float density = 0;

  // Files that are read, and can be read again.
  static inline std::vector<Data*>& Held = *new std::vector<Data*>;
  // In bytes: four for a pixel, and a third more for the smaller copies.
  size_t size() const { return sizeOf(file->size(), file->isHalved()); }
  static size_t sizeOf(Vector sides, bool isHalved) {
    return size_t(sides.x) * size_t(sides.y) * (isHalved ? 1 : 4) * 4 / 3;
  }
  // Many phones are a little wider than 1080 pixels, and nobody sees so small a loss.
  bool halfWillDo() const { return density >= 1.8f * ScreenDensity; }
  void letGo();

  void preload();
  bool ready();
  Vector whole();  // waits for a file that does not tell
  Picture pixels() const { return file ? file->read() : picture; }
  void uploadPicture();
  void uploadPage(bool known);  // only the changed rows of a known one
  void setFilter(GLint smaller);
};

void Texture::Data::preload() {
  usedIn = FramesTrimmed;
  if (file && !isRead) file->preload(halfWillDo());
}

bool Texture::Data::ready() {
  preload();
  if (!file || isRead) return true;
  if (!file->ready()) return false;
  if (file->isHalved() && !halfWillDo()) {  // the screen has grown meanwhile
    file->forget();
    return false;
  }
  isRead = true;
  if (bytes == 4) Held.push_back(this);
  return true;
}

Vector Texture::Data::whole() {
  if (!file) return {float(picture.width), float(picture.height)};
  preload();
  const Vector size = file->size();
  ready();  // what was read for it counts as held
  return size;
}

void Texture::Data::letGo() {
  if (name) Unused.push_back({std::exchange(name, 0), context});
  if (file) file->forget();
  if (std::exchange(isRead, false)) std::erase(Held, this);
}

void Texture::Data::uploadPicture() {
  if (file) {
    file->upload();
  } else {
    if (levels.empty()) levels = levelsOf(picture.copied());
    upload(levels);
    levels.clear();
  }
  setFilter(bytes == 1 ? GL_LINEAR : GL_LINEAR_MIPMAP_NEAREST);
}

void Texture::Data::uploadPage(bool known) {
  glPixelStorei(GL_UNPACK_ALIGNMENT, 1);
  if (!known) {
    glTexStorage2D(GL_TEXTURE_2D, 1, bytes == 1 ? GL_R8 : GL_RGBA8, picture.width, picture.height);
    setFilter(GL_LINEAR);
    changedFrom = 0;
    changedTo = picture.height;
  }
  glTexSubImage2D(GL_TEXTURE_2D, 0, 0, changedFrom, picture.width, changedTo - changedFrom,
                  bytes == 1 ? GL_RED : GL_RGBA, GL_UNSIGNED_BYTE,
                  &picture.pixels[size_t(changedFrom) * picture.width * bytes]);
  changedFrom = changedTo = 0;
}

void Texture::Data::setFilter(GLint smaller) {
  glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, smaller);
  glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, GL_LINEAR);
  GLint wrap = picture.missing || (file && file->isMissing()) ? GL_REPEAT : GL_CLAMP_TO_EDGE;
  glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_S, wrap);
  glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_T, wrap);
}

Texture::Texture(std::unique_ptr<Data> data) : _data(std::move(data)) {}

Texture::~Texture() { _data->letGo(); }

std::shared_ptr<Texture> Texture::Decode(std::string_view bytes, int mostPixels) {
  Picture picture = Picture::Decode(bytes, mostPixels);
  if (!picture.width) return nullptr;
  auto data = std::make_unique<Data>();
  data->picture = std::move(picture);
  return std::shared_ptr<Texture>(new Texture(std::move(data)));
}

void Texture::Decode(std::string bytes, std::function<void(Action)> post,
                     std::function<void(std::shared_ptr<Texture>)> done) {
  pictureWorkers().start(
      [bytes = std::move(bytes), post = std::move(post), done = std::move(done)]() mutable {
        std::shared_ptr<Texture> texture = Decode(bytes, MostDownloaded);
        if (texture) texture->_data->levels = levelsOf(texture->_data->picture.copied());
        // Moved, so that `done` and what it holds end on the main thread.
        post([texture = std::move(texture), done = std::move(done)] { done(texture); });
      });
}

std::shared_ptr<Texture> Texture::File(std::string path) {
  auto data = std::make_unique<Data>();
  data->file = std::make_unique<PictureFile>(std::move(path), PictureFile::Kind::Colours);
  return std::shared_ptr<Texture>(new Texture(std::move(data)));
}

std::shared_ptr<Texture> Texture::DistanceFile(std::string path) {
  auto data = std::make_unique<Data>();
  data->file = std::make_unique<PictureFile>(std::move(path), PictureFile::Kind::Distances);
  data->bytes = 1;
  return std::shared_ptr<Texture>(new Texture(std::move(data)));
}

std::shared_ptr<Texture> Texture::Missing() {
  auto data = std::make_unique<Data>();
  data->picture = Picture::MakeMissing();
  return std::shared_ptr<Texture>(new Texture(std::move(data)));
}

std::shared_ptr<Texture> Texture::Pixels(int width, int height, Bytes pixels) {
  if (width < 1 || height < 1 || pixels.size() != size_t(width) * height * 4) return nullptr;
  auto data = std::make_unique<Data>();
  data->picture = Picture::Empty(width, height);
  const size_t row = size_t(width) * 4;
  for (int y = 0; y < height; y++)
    std::copy_n(&pixels[y * row], row, data->picture.row(height - 1 - y));
  return std::shared_ptr<Texture>(new Texture(std::move(data)));
}

std::shared_ptr<Texture> Texture::Blank(Page kind, int width, int height) {
  auto data = std::make_unique<Data>();
  data->page = true;
  data->bytes = kind == Page::Distances ? 1 : 4;
  data->picture = Picture::Empty(width, height, data->bytes);
  std::fill_n(data->picture.pixels.get(), size_t(width) * height * data->bytes, 0);
  return std::shared_ptr<Texture>(new Texture(std::move(data)));
}

int Texture::width() const { return int(_data->whole().x); }
int Texture::height() const { return int(_data->whole().y); }

Bytes Texture::pixels() const {
  const Picture from = _data->pixels();
  Bytes result(size_t(from.width) * from.height * 4);
  uint8_t* to = result.data();
  for (int y = from.height - 1; y >= 0; y--)
    for (int x = 0; x < from.width; x++, to += 4) {
      if (_data->bytes == 4 || _data->file) {
        std::copy_n(from.row(y) + x * 4, 4, to);
      } else {
        std::fill_n(to, 3, from.pixels[size_t(y) * from.width + x]);
        to[3] = 255;
      }
    }
  return result;
}

std::string Texture::toPng() const {
  Bytes rows = pixels();
  int w = width(), h = height();
  SDL_Surface* surface = SDL_CreateRGBSurfaceWithFormat(0, w, h, 32, SDL_PIXELFORMAT_RGBA32);
  if (!surface) return {};
  for (int y = 0; y < h; y++)
    std::copy_n(&rows[size_t(h - 1 - y) * w * 4], size_t(w) * 4,
                static_cast<uint8_t*>(surface->pixels) + y * surface->pitch);
  std::string png(size_t(w) * h * 4 + size_t(h) * 8 + 4096, '\0');
  SDL_RWops* to = SDL_RWFromMem(png.data(), int(png.size()));
  bool written = IMG_SavePNG_RW(surface, to, 0) == 0;
  png.resize(written ? size_t(SDL_RWtell(to)) : 0);
  SDL_RWclose(to);
  SDL_FreeSurface(surface);
  return png;
}

std::shared_ptr<Texture> Texture::resized(int width, int height) const {
  if (width < 1 || height < 1) return nullptr;
  auto data = std::make_unique<Data>();
  data->picture = _data->pixels().resized(std::min(width, Largest), std::min(height, Largest));
  return std::shared_ptr<Texture>(new Texture(std::move(data)));
}

void Texture::write(int x, int y, int width, int height, const uint8_t* pixels) {
  Data& d = *_data;
  size_t row = size_t(width) * d.bytes;
  for (int i = 0; i < height; i++)
    std::copy_n(pixels + i * row, row,
                &d.picture.pixels[(size_t(y + i) * d.picture.width + x) * d.bytes]);
  bool clean = d.changedFrom == d.changedTo;
  d.changedFrom = clean ? y : std::min(d.changedFrom, y);
  d.changedTo = std::max(clean ? 0 : d.changedTo, y + height);
}

void Texture::preload() { _data->preload(); }
bool Texture::ready() { return _data->ready(); }
bool Texture::Awaited() { return LastFrameLacked; }
void Texture::Finish() {
  pictureWorkers().wait([] { return false; });
}

void Texture::setDensity(float density) { _data->density = density; }

void Texture::SetScreenDensity(float density) {
  if (std::exchange(ScreenDensity, density) >= density) return;
  for (Data* data : std::vector(Data::Held))
    if (data->file->isHalved() && !data->halfWillDo()) data->letGo();
}

size_t Texture::HeldBytes() {
  size_t bytes = 0;
  for (const Data* data : Data::Held) bytes += data->size();
  return bytes;
}

uint64_t Texture::Frame() { return FramesTrimmed; }

bool Texture::fits(uint64_t since) const {
  if (!_data->file) return true;
  const size_t room = Budget / 4 * 3;  // the rest is for what nobody has foreseen
  size_t bytes = Data::sizeOf(_data->file->sizeTold(), _data->halfWillDo());
  for (const Data* data : Data::Held)
    if (data != _data.get() && data->usedIn >= since) bytes += data->size();
  return bytes <= room;
}

void Texture::Trim(size_t budget) {
  while (HeldBytes() > budget) {
    Data* oldest = std::ranges::min(Data::Held, {}, &Data::usedIn);
    if (oldest->usedIn == FramesTrimmed) break;
    oldest->letGo();
  }
  freeUnused();
  ++FramesTrimmed;
  LastFrameLacked = std::exchange(Lacks, false);
}

std::shared_ptr<Texture> Texture::Drawn(int width, int height) {
  auto data = std::make_unique<Data>();
  data->picture = {width, height};
  data->context = Gl::Context;
  glGenTextures(1, &data->name);
  glBindTexture(GL_TEXTURE_2D, data->name);
  glTexStorage2D(GL_TEXTURE_2D, 1, GL_RGBA8, width, height);
  data->setFilter(GL_LINEAR);

  GLint target = 0;
  GLuint copy = 0;
  glGetIntegerv(GL_DRAW_FRAMEBUFFER_BINDING, &target);
  glGenFramebuffers(1, &copy);
  glBindFramebuffer(GL_DRAW_FRAMEBUFFER, copy);
  glFramebufferTexture2D(GL_DRAW_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_TEXTURE_2D, data->name, 0);
  glDisable(GL_SCISSOR_TEST);
  // Turned over, since a texture begins with its upper row.
  glBlitFramebuffer(0, 0, width, height, 0, height, width, 0, GL_COLOR_BUFFER_BIT, GL_NEAREST);
  glBindFramebuffer(GL_DRAW_FRAMEBUFFER, GLuint(target));
  glDeleteFramebuffers(1, &copy);
  return std::shared_ptr<Texture>(new Texture(std::move(data)));
}

unsigned Texture::handle() {
  if (!ready()) {
    Lacks = true;
    return 0;
  }
  Data& d = *_data;
  bool known = d.name && d.context == Gl::Context;
  if (!known && !d.file && !d.picture.pixels) return 0;  // drawn in a window that has gone
  if (known && d.changedFrom == d.changedTo) return d.name;
  freeUnused();
  if (!known) glGenTextures(1, &d.name);
  d.context = Gl::Context;
  glBindTexture(GL_TEXTURE_2D, d.name);
  if (d.page)
    d.uploadPage(known);
  else
    d.uploadPicture();
  return d.name;
}
