#pragma once
#include <map>
#include <memory>
#include <string>

class AnimationClip;

// The named animations of a state.
using StringAnimationDictionary = std::map<std::string, std::shared_ptr<AnimationClip>>;
