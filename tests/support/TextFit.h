#pragma once
#include <map>
#include <string>

class Text;

// How well a text fits its place: its size as a share of the one that it should have, or 0 when it
// leaves the place.
float fitOf(const Text& text);
