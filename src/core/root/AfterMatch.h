#pragma once
#include <functional>

bool inMatch();

// Nothing from outside disturbs a match: what would reload the screen or cover it waits until the
// player has left. Runs the action at once when he is in none.
void afterMatch(std::function<void()> action);
