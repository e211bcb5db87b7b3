#pragma once
#include <functional>
#include <string>

#include "base/Global.h"

// The older way to ask for a rating, with prompts that the game provides: stars first, then the
// store.
class PublishingRatings {
 public:
  enum class ExternalPromptResponse { NoThanks, Later, Okay };
  using InternalPrompt = std::function<void(std::function<void(int stars)> answer)>;
  using ExternalPrompt = std::function<void(std::function<void(ExternalPromptResponse)> answer)>;
  using RatingMade = std::function<void(int stars)>;

  static void Start(InternalPrompt internalPromptMethod, ExternalPrompt externalPromptMethod,
                    RatingMade ratingMade, const std::string& appStoreURL,
                    const std::string& googlePlayURL);
  static bool getRatings();  // true when a prompt was shown

 private:
  static bool promptInternal();
  static bool promptExternal();
  static void rated(int stars);
  static void answered(ExternalPromptResponse response);

  static inline Global<InternalPrompt> _internalPromptMethod;
  static inline Global<ExternalPrompt> _externalPromptMethod;
  static inline Global<RatingMade> _ratingMade;
  static inline Global<std::string> _url;
};
