#include <benchmark/benchmark.h>

#include "engine/draw/Renderer.h"
#include "engine/draw/Sprite.h"
#include "engine/draw/Texture.h"
#include "engine/draw/Window.h"
#include "engine/text/GlyphAtlas.h"
#include "engine/text/TextLayout.h"

namespace {

// What a frame at rest costs for 1,000 buttons with their labels. What the graphics card does is
// left out, since here it may be software.
void drawTwoThousandElements(benchmark::State& state) {
  Window window("bench", 16, 16, true);
  Renderer renderer;
  Sprite sprite =
      *Sprite::Make(Texture::Pixels(128, 128, std::vector<uint8_t>(128 * 128 * 4, 255)));
  sprite.border = {40, 40, 40, 40};
  TextForm form;
  form.alignment = Alignment::Centre;
  Geometry image;
  image.image(sprite, {0, 0, 236, 104}, {ImageForm::Sliced});
  TextLayout label("Play again", form, {0, 0, 236, 104});
  label.geometry();
  GlyphAtlas::App().finish();
  Texture::Finish();
  for (auto _ : state) {
    renderer.begin(16, 16, {});
    renderer.camera(Matrix::Orthographic(0, 1080, 0, 1920, -1, 1));
    for (int i = 0; i < 1000; i++) {
      Matrix place = Matrix::Translation({float(i % 40) * 20, float(i / 40) * 60, 0});
      renderer.draw(image, place);
      renderer.draw(label.geometry(), place);
    }
    state.PauseTiming();
    renderer.end();
    state.ResumeTiming();
  }
}
BENCHMARK(drawTwoThousandElements)->Unit(benchmark::kMillisecond);

void layOutTwoHundredLetters(benchmark::State& state) {
  std::string text;
  while (text.size() < 200) text += "Words travel here as post, ";
  text.resize(200);
  for (auto _ : state) TextLayout(text, {}, {0, 0, 800, 0}).geometry();
}
BENCHMARK(layOutTwoHundredLetters)->Unit(benchmark::kMillisecond);

}  // namespace
