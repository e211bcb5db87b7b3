#include "engine/text/Theme.h"

#include <set>

#include "base/Files.h"
#include "base/Global.h"
#include "base/Json.h"
#include "base/Log.h"
#include "engine/names/ClassInfo.h"

namespace {

// Once for each: views ask for the same name again and again.
void reportMissing(const std::string& kind, std::string_view name,
                   const std::vector<std::string>& known) {
  static Global<std::set<std::string>> reported;
  std::string missing = "No " + kind + " \"" + std::string(name) + "\" in the theme";
  if (reported->insert(missing).second)
    Log::Error(missing + "; nearest: " + Registry::nearest(name, known));
}

template <class T>
const T& known(const Theme::Names<T>& names, std::string_view name, const char* kind) {
  auto found = names.find(name);
  if (found != names.end()) return found->second;
  std::vector<std::string> all;
  for (auto& entry : names) all.push_back(entry.first);
  reportMissing(kind, name, all);
  static const T Default{};
  return Default;
}

float number(const Value& value, float otherwise = 0) {
  return value.isNone() ? otherwise : value.toFloat().value_or(otherwise);
}

}  // namespace

const Theme& Theme::App() {
  static const Theme& theme =
      *new Theme(Files::Read(Files::App() / "resources/theme.json").value_or(""));
  return theme;
}

Theme::Theme(std::string_view json) {
  std::optional<Value> read = Json::Read(json);
  if (!read) Log::Error("The theme is missing or not JSON, " + Json::Problem(json));
  const Value theme = read.value_or(Value());
  for (auto [name, value] : theme["colours"].map()) {
    std::optional<Colour> colour = Colour::Hex(value.text());
    if (!colour) Log::Error("No colour: " + std::string(name) + " in the theme");
    colours.emplace(name, colour.value_or(Colour{}));
  }
  for (auto [name, value] : theme["fonts"].map()) {
    const Value& fallback = value["fallback"];
    Font font;
    font.file = value["file"].text();
    font.family = value["family"].text();
    font.weight = value["weight"].toInt().value_or(font.weight);
    font.line = number(value["line"], font.line);
    font.fallback = fallback["font"].text();
    font.fallbackScale = number(fallback["scale"], font.fallbackScale);
    fonts.emplace(name, std::move(font));
  }
  for (auto [name, value] : theme["texts"].map()) {
    TextStyle style;
    style.font = value["font"].text();
    known(fonts, style.font, "font");
    style.size = number(value["size"], style.size);
    style.spacing = number(value["spacing"]);
    style.colour = colour(value["colour"].text());
    if (const Value& outline = value["outline"]; outline.isMap()) {
      style.outline = number(outline["width"]);
      style.outlineColour = colour(outline["colour"].text());
    }
    if (const Value& shadow = value["shadow"]; shadow.isMap()) {
      style.shadow = {number(shadow["dx"]), number(shadow["dy"])};
      style.shadowColour = colour(shadow["colour"].text());
    }
    texts.emplace(name, std::move(style));
  }
  for (auto [name, value] : theme["spaces"].map()) spaces.emplace(name, number(value));
  for (auto [name, value] : theme["times"].map()) times.emplace(name, number(value));
  for (const Value& layer : theme["sortingLayers"].list()) sortingLayers.emplace_back(layer.text());
}

Colour Theme::colour(std::string_view name) const { return known(colours, name, "colour"); }
const TextStyle& Theme::text(std::string_view name) const {
  return known(texts, name, "text style");
}
float Theme::space(std::string_view name) const { return known(spaces, name, "space"); }
float Theme::time(std::string_view name) const { return known(times, name, "time"); }

int Theme::sortingLayer(std::string_view name) const {
  auto found = std::find(sortingLayers.begin(), sortingLayers.end(), name);
  if (found != sortingLayers.end()) return int(found - sortingLayers.begin());
  reportMissing("sorting layer", name, sortingLayers);
  return 0;
}
