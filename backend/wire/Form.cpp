#include "backend/wire/Form.h"

#include <algorithm>
#include <charconv>

namespace backend {
namespace {
std::optional<std::string> decoded(std::string_view text) {
  std::string plain;
  for (size_t i = 0; i < text.size(); ++i) {
    if (text[i] != '%') {
      plain += text[i] == '+' ? ' ' : text[i];
      continue;
    }
    unsigned char byte = 0;
    std::string_view digits = text.substr(std::min(i + 1, text.size()), 2);
    auto [end, error] = std::from_chars(digits.data(), digits.data() + digits.size(), byte, 16);
    if (digits.size() != 2 || error != std::errc() || end != digits.data() + 2) return {};
    plain += char(byte);
    i += 2;
  }
  return plain;
}

std::string_view takeUntil(std::string_view& rest, std::string_view mark) {
  std::string_view taken = rest.substr(0, rest.find(mark));
  rest.remove_prefix(std::min(taken.size() + mark.size(), rest.size()));
  return taken;
}

std::optional<Form> readEncoded(std::string_view body) {
  Form form;
  while (!body.empty()) {
    std::string_view pair = takeUntil(body, "&");
    auto name = decoded(takeUntil(pair, "=")), value = decoded(pair);
    if (!name || !value || form.fields.size() == Form::MostFields) return {};
    form.fields.set(*name, *value);
  }
  return form;
}

// What stands between quotes behind name= in the header of a part.
std::string_view parameter(std::string_view header, std::string_view name) {
  std::string start = " " + std::string(name) + "=\"";
  size_t at = header.find(start);
  if (at == std::string_view::npos) return {};
  header.remove_prefix(at + start.size());
  return takeUntil(header, "\"");
}

std::optional<Form> readParts(std::string_view boundary, std::string_view body) {
  constexpr size_t longest = 70;
  std::string mark = "--" + std::string(boundary);
  if (boundary.empty() || boundary.size() > longest || !body.starts_with(mark)) return {};
  body.remove_prefix(mark.size());
  mark = "\r\n" + mark;
  Form form;
  while (body.starts_with("\r\n")) {
    body.remove_prefix(2);
    if (body.find(mark) == std::string_view::npos || form.fields.size() == Form::MostFields)
      return {};
    std::string_view part = takeUntil(body, mark);
    std::string_view header = takeUntil(part, "\r\n\r\n");
    std::string_view name = parameter(header, "name");
    bool binary = header.find(" filename=") != std::string_view::npos || name == "avatar";
    if (binary)
      form.file = part;
    else
      form.fields.set(name, part);
  }
  return form;
}
}  // namespace

std::optional<Form> Form::Read(std::string_view contentType, std::string_view body) {
  constexpr std::string_view parts = "multipart/form-data", mark = "boundary=";
  if (!contentType.starts_with(parts)) return readEncoded(body);
  size_t at = contentType.find(mark);
  if (at == std::string_view::npos) return {};
  std::string_view boundary = contentType.substr(at + mark.size());
  boundary = boundary.substr(0, boundary.find(';'));
  if (boundary.starts_with('"') && boundary.size() > 1)
    boundary = boundary.substr(1, boundary.size() - 2);
  return readParts(boundary, body);
}
}  // namespace backend
