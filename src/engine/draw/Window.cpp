/*
 * Opens an SDL window with an OpenGL ES 3 context and keeps the size at which the scene is drawn.
 * width(), height() and margin() first call followWindow(), which takes over a changed window size
 * and binds the framebuffer to match: the window's own, or a target in memory when there are
 * margins. show() then swaps the window, after copying the target between the margins if there are
 * any. Offscreen, the target is what is drawn into, the size changes through resize() alone, and
 * picture() reads the result.
 */
#include "engine/draw/Window.h"

#include <SDL.h>

#include <algorithm>
#include <stdexcept>
#include <utility>

#include "engine/draw/Gl.h"
#include "engine/draw/Texture.h"

struct Window::Data {
  SDL_Window* window = nullptr;
  SDL_GLContext context = nullptr;
  std::string title;
  // SDL's offscreen windows cannot change their size, so what is drawn there goes into buffers of
  // our own. So does what is shown between margins.
  bool offscreen = false;
  int width = 0, height = 0, margin = 0;
  GLuint target = 0, colours = 0, depth = 0;

  // The context goes before the window it was made for. Either can still be null, since the
  // constructor may throw halfway and Data is destroyed then too.
  ~Data() {
    if (context) SDL_GL_DeleteContext(context);
    if (window) SDL_DestroyWindow(window);
  }

  // The three names are made once; later calls only give them new storage, so width and height
  // must be set before. The old contents are lost, and the target stays bound for drawing.
  void makeTarget() {
    if (!target) {
      glGenFramebuffers(1, &target);
      glGenRenderbuffers(1, &colours);
      glGenRenderbuffers(1, &depth);
    }
    glBindFramebuffer(GL_FRAMEBUFFER, target);
    glBindRenderbuffer(GL_RENDERBUFFER, colours);
    glRenderbufferStorage(GL_RENDERBUFFER, GL_RGBA8, width, height);
    glFramebufferRenderbuffer(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_RENDERBUFFER, colours);
    glBindRenderbuffer(GL_RENDERBUFFER, depth);
    glRenderbufferStorage(GL_RENDERBUFFER, GL_DEPTH_COMPONENT24, width, height);
    glFramebufferRenderbuffer(GL_FRAMEBUFFER, GL_DEPTH_ATTACHMENT, GL_RENDERBUFFER, depth);
  }

  void followWindow() {
    if (offscreen) return;
    int whole = 0, high = 0;
    SDL_GL_GetDrawableSize(window, &whole, &high);
    // A drawable of 2000 by 1000 may show 750 across, which leaves 1250 and a margin of 625 on
    // each side. An odd pixel goes to the scene: 2001 gives margins of 625 and a width of 751. A
    // narrow window gets no margin.
    const int beside = std::max(0, whole - int(float(high) * Widest)) / 2,
              wide = whole - 2 * beside;
    // The size is asked for often, so storage and binding are touched only when something has
    // changed.
    if (wide == width && high == height && beside == margin) return;
    width = wide;
    height = high;
    margin = beside;
    if (margin)
      makeTarget();
    else
      glBindFramebuffer(GL_FRAMEBUFFER, 0);
  }

  // Where nobody draws them, the margins take the colour that the frame began with.
  void showBetweenMargins(const std::function<void()>& drawsMargins) {
    // The scene is complete in the target by now, so the window itself is bound to receive margins
    // and scene. Clearing and blitting both obey the scissor, which would cut them off if it were
    // left on.
    glBindFramebuffer(GL_FRAMEBUFFER, 0);
    glDisable(GL_SCISSOR_TEST);
    if (drawsMargins)
      drawsMargins();
    else
      glClear(GL_COLOR_BUFFER_BIT);
    // Drawing the margins may have turned the scissor on again.
    glDisable(GL_SCISSOR_TEST);
    // Only the reading side changes here, so the blit still writes to the window. Source and
    // destination have the same size, so no pixel is scaled.
    glBindFramebuffer(GL_READ_FRAMEBUFFER, target);
    glBlitFramebuffer(0, 0, width, height, margin, 0, margin + width, height, GL_COLOR_BUFFER_BIT,
                      GL_NEAREST);
    SDL_GL_SwapWindow(window);
    // Binds the target for reading and drawing again, because followWindow() binds nothing while
    // the size stays the same.
    glBindFramebuffer(GL_FRAMEBUFFER, target);
  }
};

static void shrinkToScreen(int& width, int& height) {
  constexpr int decoration = 64;  // the title bar, which is not known before there is a window
  SDL_Rect room;
  if (SDL_GetDisplayUsableBounds(0, &room) != 0) return;
  // The smallest ratio wins, and 1 keeps the window from growing. For 900 by 1200 in a room of
  // 1600 by 964, the height gives (964 - 64) / 1200 = 0.75, so the window becomes 675 by 900.
  const float scale =
      std::min({1.0f, float(room.w) / float(width), float(room.h - decoration) / float(height)});
  width = std::max(1, int(float(width) * scale));
  height = std::max(1, int(float(height) * scale));
}

Window::Window(const std::string& title, int width, int height, bool offscreen)
    : _data(std::make_unique<Data>()) {
  Data& d = *_data;
  auto need = [](bool works, const char* what) {
    if (!works) throw std::runtime_error(std::string(what) + ": " + SDL_GetError());
  };
  // SDL chooses its video driver during SDL_InitSubSystem(), so this hint must come before it.
  if (offscreen) SDL_SetHint(SDL_HINT_VIDEODRIVER, "offscreen");
  SDL_SetHint(SDL_HINT_OPENGL_ES_DRIVER, "1");
  SDL_SetHint(SDL_HINT_VIDEO_ALLOW_SCREENSAVER, "1");
  SDL_SetHint(SDL_HINT_TOUCH_MOUSE_EVENTS, "0");  // a finger would count twice
  SDL_SetHint(SDL_HINT_MOUSE_FOCUS_CLICKTHROUGH, "1");
  SDL_SetHint(SDL_HINT_IME_SUPPORT_EXTENDED_TEXT, "1");  // else long words come in pieces
  need(SDL_InitSubSystem(SDL_INIT_VIDEO) == 0, "No screen");
  if (!offscreen) {
    // Without a screen SDL takes its offscreen driver, unless that was asked for by name.
    const bool unseen = SDL_GetCurrentVideoDriver() == std::string_view("offscreen") &&
                        !SDL_GetHint(SDL_HINT_VIDEODRIVER);
    if (unseen) throw std::runtime_error("No screen. Without one: --offscreen --png FILE");
    shrinkToScreen(width, height);
  }
  // SDL reads these attributes when it creates the window and the context; set later, they would
  // have no effect on them.
  SDL_GL_SetAttribute(SDL_GL_CONTEXT_PROFILE_MASK, SDL_GL_CONTEXT_PROFILE_ES);
  SDL_GL_SetAttribute(SDL_GL_CONTEXT_MAJOR_VERSION, 3);
  SDL_GL_SetAttribute(SDL_GL_CONTEXT_MINOR_VERSION, 0);
  SDL_GL_SetAttribute(SDL_GL_DEPTH_SIZE, 24);
  d.offscreen = offscreen;
  d.width = width;
  d.height = height;
  Uint32 flags =
      SDL_WINDOW_OPENGL | (offscreen ? 0 : SDL_WINDOW_RESIZABLE | SDL_WINDOW_ALLOW_HIGHDPI);
  d.window = SDL_CreateWindow(title.c_str(), SDL_WINDOWPOS_CENTERED, SDL_WINDOWPOS_CENTERED, width,
                              height, flags);
  need(d.window, "No window");
  d.context = SDL_GL_CreateContext(d.window);
  need(d.context, "No OpenGL ES 3");
  Gl::Context++;
  // Needs the width and height from above and the context, which SDL makes current when it creates
  // it.
  if (offscreen) d.makeTarget();
  SDL_GL_SetSwapInterval(offscreen ? 0 : 1);
}

// It stands here because unique_ptr can delete Data only where that type is complete.
Window::~Window() = default;

int Window::width() const {
  _data->followWindow();
  return _data->width;
}

int Window::height() const {
  _data->followWindow();
  return _data->height;
}

int Window::margin() const {
  _data->followWindow();
  return _data->margin;
}

bool Window::minimised() const {
  return !_data->offscreen &&
         (SDL_GetWindowFlags(_data->window) & (SDL_WINDOW_MINIMIZED | SDL_WINDOW_HIDDEN));
}

void Window::setIcon(const Texture& icon) {
  const std::vector<uint8_t> pixels = icon.pixels();
  const int w = icon.width(), h = icon.height();
  SDL_Surface* surface = SDL_CreateRGBSurfaceWithFormat(0, w, h, 32, SDL_PIXELFORMAT_RGBA32);
  if (!surface) return;
  auto* rows = static_cast<uint8_t*>(surface->pixels);
  // Texture gives the lower row first and SDL wants the upper one first, so with h = 3 the first
  // surface row comes from row 2. Surface rows may be longer than w * 4 bytes, hence the pitch.
  for (int y = 0; y < h; ++y)
    std::copy_n(&pixels[size_t(h - 1 - y) * w * 4], w * 4, rows + y * surface->pitch);
  SDL_SetWindowIcon(_data->window, surface);
  SDL_FreeSurface(surface);
}

void Window::setTitle(const std::string& title) {
  // The exchange stores the new title and hands back the old one, so repeating a title does not
  // reach SDL.
  if (title != std::exchange(_data->title, title)) SDL_SetWindowTitle(_data->window, title.c_str());
}

void Window::standAside(int place) {
  SDL_Rect room;
  int left = 0, top = 0, wide = 0;
  SDL_GetWindowPosition(_data->window, &left, &top);
  SDL_GetWindowSize(_data->window, &wide, nullptr);
  if (place == 0 || SDL_GetDisplayUsableBounds(0, &room) != 0) return;
  constexpr int gap = 16;
  // Places 1, 2, 3 and 4 give 1, -1, 2 and -2 steps.
  const int steps = (place + 1) / 2 * (place % 2 ? 1 : -1);  // right, left, farther right ...
  // The inner max keeps the upper bound from falling below the lower one when the window is wider
  // than the room, as clamp requires.
  left = std::clamp(left + steps * (wide + gap), room.x, std::max(room.x, room.x + room.w - wide));
  SDL_SetWindowPosition(_data->window, left, top);
}

float Window::density() const {
  int points = 0;
  SDL_GetWindowSize(_data->window, &points, nullptr);
  // The margins are added because width() leaves them out while SDL's points cover the whole
  // window: (1500 + 2 * 250) / 1000 = 2.
  return _data->offscreen || !points ? 1 : float(width() + 2 * margin()) / float(points);
}

float Window::dotsPerInch() const {
  constexpr float usual = 160;
  float dots = 0;
  const int display = SDL_GetWindowDisplayIndex(_data->window);
  if (_data->offscreen || SDL_GetDisplayDPI(display, &dots, nullptr, nullptr) != 0) return usual;
  return dots > 0 ? dots * density() : usual;
}

void Window::resize(int width, int height) {
  // The arguments are pixels but SDL takes points, so at density 2 a width of 1500 asks for 750.
  // The stored size follows when it is next queried.
  if (!_data->offscreen)
    return SDL_SetWindowSize(_data->window, int(float(width) / density()),
                             int(float(height) / density()));
  _data->width = width;
  _data->height = height;
  _data->makeTarget();
}

void Window::show() {
  if (_data->offscreen || minimised()) return;
  // Uses the stored margin, since margin() could meet a new window size and replace the target
  // under the finished frame.
  if (_data->margin)
    _data->showBetweenMargins(drawsMargins);
  else
    SDL_GL_SwapWindow(_data->window);
}

std::shared_ptr<Texture> Window::picture() const {
  int w = width(), h = height();
  std::vector<uint8_t> pixels(size_t(w) * size_t(h) * 4);
  glPixelStorei(GL_PACK_ALIGNMENT, 1);
  // OpenGL also delivers the lower row first, so nothing is flipped here, unlike in setIcon().
  glReadPixels(0, 0, w, h, GL_RGBA, GL_UNSIGNED_BYTE, pixels.data());
  return Texture::Pixels(w, h, std::move(pixels));
}
