#pragma once
#include <algorithm>

class PolishingTextTween;
class SharedAvatar;

// What the results and the screen after a surrender have in common.
namespace MatchEnd {
// Whether the running match is a challenge or rematch that ended too early or too poorly to count:
// two friends shall not hand each other trophies.
bool IsBadChallenge();

// Makes the trophies of an avatar count, from that number on.
PolishingTextTween& TrophyCounter(const SharedAvatar& avatar, int trophies);

// How many pictures fly for so many trophies. The gaps in a burst grow: one for each would take
// half a minute.
constexpr int Flying(int trophies) { return std::min(trophies, 8); }
}  // namespace MatchEnd
