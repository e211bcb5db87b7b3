/*
 * Groups the nodes of a theme so that they can be shown or hidden together, and lets the group be
 * a component's field. Convert writes it as a map with "themeId" and "_themeObjects" and reads it
 * back.
 */
#pragma once
#include "engine/names/Convert.h"

// Nodes that belong to one theme, kept in fields of other components.
struct ThemeObjects {
  int themeId = 0;
  std::vector<Ref<Node>> _themeObjects;

  void setActive(bool active) const {
    for (const Ref<Node>& object : _themeObjects)
      if (object) object->show(active);
  }
};

template <>
struct Convert<ThemeObjects> {
  static std::string name() { return "ThemeObjects"; }
  static std::optional<ThemeObjects> from(const Value& value) {
    auto id = value["themeId"].toInt();
    auto objects = Convert<std::vector<Ref<Node>>>::from(value["_themeObjects"]);
    // Both parts must be readable; an id without its list gives none.
    return id && objects ? std::optional(ThemeObjects{*id, std::move(*objects)}) : std::nullopt;
  }
  static Value to(const ThemeObjects& theme) {
    return Map{{"themeId", theme.themeId},
               {"_themeObjects", Convert<std::vector<Ref<Node>>>::to(theme._themeObjects)}};
  }
};
template <>
inline constexpr bool refers<ThemeObjects> = true;
inline void followCopy(ThemeObjects& theme) {
  for (Ref<Node>& object : theme._themeObjects) object.followCopy();
}
