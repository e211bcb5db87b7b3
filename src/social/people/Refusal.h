#pragma once
#include <functional>
#include <map>
#include <string>

#include "data/Forward.h"
#include "server/transport/ServerRequest.h"

// Shows what came of a command: at once, but to a player whom a match has begun for meanwhile only
// when he is back. Until then the counters leave out the gift that it reveals.
void showOutcome(const ServerRequest& reply, Action show, const Held<OstrandML>& gift = {});

// For commands of whose refusal there is no more to say: true, and the player has been told, unless
// it succeeded. The rows that come with a refusal tell of a gift that he has collected on another
// device.
bool toldOfRefusal(const Held<ServerRequest>& reply, bool alreadyCollected = false,
                   std::string otherwise = "");
// The same where the code says why: each has its sentence.
bool toldOfRefusal(const Held<ServerRequest>& reply, const std::map<int, std::string>& reasons);
std::map<int, std::string> whyGiftsStay();
// For commands that send somebody a letter: his app hears of it, and the player reads that it went.
std::function<void(const Held<ServerRequest>&)> afterLetter(const std::string& to,
                                                            const std::string& outcome);
