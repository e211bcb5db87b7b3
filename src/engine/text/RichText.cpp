#include "engine/text/RichText.h"

#include <charconv>

#include "base/Files.h"
#include "base/Json.h"

namespace {

// After an escaped "<", where it can neither be seen nor break a line.
constexpr std::string_view Guard = "\u2060";

struct Tag {
  std::string name;  // lower case; "#" for a colour without a name
  std::string value;
  bool closing = false;
};

constexpr const char* Names[] = {"color", "size", "b", "i", "u", "br", "link", "sprite"};

std::string lower(std::string_view text) {
  std::string result(text);
  for (char& c : result) c = c >= 'A' && c <= 'Z' ? char(c + 32) : c;
  return result;
}

// What stands between "<" and ">".
Tag split(std::string_view inside) {
  Tag tag;
  tag.closing = inside.starts_with('/');
  if (tag.closing) inside.remove_prefix(1);
  if (inside.starts_with('#')) return {"#", std::string(inside), tag.closing};
  size_t equals = std::min(inside.find('='), inside.size());
  tag.name = lower(inside.substr(0, equals));
  std::string_view value = inside.substr(std::min(equals + 1, inside.size()));
  if (value.size() > 1 && (value.front() == '"' || value.front() == '\'') &&
      value.front() == value.back())
    value = value.substr(1, value.size() - 2);
  tag.value = value;
  return tag;
}

// Whether a tag that the end of the text cuts off could have become a known one.
bool begins(std::string_view inside) {
  if (inside.starts_with('/')) inside.remove_prefix(1);
  if (inside.empty() || inside.starts_with('#')) return true;
  size_t equals = inside.find('=');
  std::string name = lower(inside.substr(0, equals));
  return std::any_of(std::begin(Names), std::end(Names), [&](std::string_view known) {
    return equals == std::string_view::npos ? known.starts_with(name) : known == name;
  });
}

class Reader {
 public:
  RichText read(std::string_view text) {
    while (!text.empty()) {
      size_t open = std::min(text.find('<'), text.size());
      _result.text += text.substr(0, open);
      text.remove_prefix(open);
      if (text.empty()) break;
      size_t close = text.find('>');
      if (text.substr(1).starts_with(Guard)) {
        _result.text += '<';
        text.remove_prefix(1 + Guard.size());
      } else if (close == std::string_view::npos && begins(text.substr(1))) {
        break;
      } else if (close != std::string_view::npos && apply(split(text.substr(1, close - 1)))) {
        text.remove_prefix(close + 1);
      } else {
        _result.text += '<';
        text.remove_prefix(1);
      }
    }
    endSpan();
    return std::move(_result);
  }

 private:
  // Every tag with a value is a layer over those that are still open; closing one takes the last of
  // its kind away.
  struct Layer {
    std::string name;
    RichText::Span before;
  };

  void endSpan() {
    _now.to = _result.text.size();
    if (_now.to > _now.from) _result.spans.push_back(_now);
    _now.from = _now.to;
  }

  bool apply(const Tag& tag) {
    std::string name = tag.name == "#" ? "color" : tag.name;
    if (tag.closing) return close(name);
    if (name == "br") {
      _result.text += '\n';
      return true;
    }
    RichText::Span next = _now;
    if (name == "color") {
      next.colour = tag.value.starts_with('#') ? Colour::Hex(tag.value) : std::nullopt;
      if (!next.colour) return false;
    } else if (name == "size") {
      const char *from = tag.value.data(), *to = from + tag.value.size();
      const auto [end, error] = std::from_chars(from, to, next.size);
      if (error != std::errc() || end != to || !(next.size > 0 && next.size < 1000)) return false;
    } else if (name == "link") {
      next.link = tag.value;
    } else if (name == "sprite") {
      return sprite(tag.value);
    } else if (bool* flag = flagOf(next, name); flag && tag.value.empty()) {
      *flag = true;
    } else {
      return false;
    }
    endSpan();
    next.from = _now.from;
    _open.push_back({std::move(name), std::exchange(_now, std::move(next))});
    return true;
  }

  bool sprite(const std::string& name) {
    if (name.empty()) return false;
    endSpan();
    _result.text += RichText::SpriteLetter;
    _now.sprite = name;
    endSpan();
    _now.sprite.clear();
    return true;
  }

  static bool* flagOf(RichText::Span& span, std::string_view name) {
    return name == "b"   ? &span.bold
           : name == "i" ? &span.italic
           : name == "u" ? &span.underlined
                         : nullptr;
  }

  bool close(const std::string& name) {
    if (std::find(std::begin(Names), std::end(Names), name) == std::end(Names)) return false;
    auto open = std::find_if(_open.rbegin(), _open.rend(),
                             [&](const Layer& layer) { return layer.name == name; });
    if (open == _open.rend()) return true;  // closes nothing, and is not text either
    endSpan();
    // The value returns to what it was below this layer; those above keep their own.
    RichText::Span before = open->before;
    if (name == "color") _now.colour = before.colour;
    if (name == "size") _now.size = before.size;
    if (name == "link") _now.link = before.link;
    if (bool* flag = flagOf(_now, name)) *flag = *flagOf(before, name);
    _open.erase(std::next(open).base());
    return true;
  }

  RichText _result;
  RichText::Span _now;
  std::vector<Layer> _open;
};

}  // namespace

RichText RichText::Parse(std::string_view text) { return Reader().read(text); }

RichText RichText::Plain(std::string_view text) {
  RichText result;
  result.text = text;
  if (!text.empty()) {
    result.spans.emplace_back();
    result.spans[0].to = text.size();
  }
  return result;
}

std::string RichText::Escape(std::string_view text) {
  std::string result;
  for (char c : text) {
    result += c;
    if (c == '<') result += Guard;
  }
  return result;
}

const RichText::Span& RichText::at(size_t place) const {
  static const Span None;
  auto after = std::upper_bound(spans.begin(), spans.end(), place,
                                [](size_t p, const Span& span) { return p < span.to; });
  return after == spans.end() ? None : *after;
}

const std::vector<std::string>& RichText::SpriteNames() {
  static const std::vector<std::string>& names = *new std::vector<std::string>([] {
    std::vector<std::string> all;
    const auto file = Files::Read(Files::App() / "resources/sprites/text.json");
    const Value list = Json::ReadOrNone(file.value_or(""));
    for (const Value& name : list.list()) all.emplace_back(name.text());
    return all;
  }());
  return names;
}
