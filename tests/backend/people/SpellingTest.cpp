/*
 * Holds lists of names against the likeness by which two names count as one, the part of a name
 * that can be seen and the judgement that it misleads, then lists of texts against the search for
 * unwanted words.
 */
#include "backend/people/Spelling.h"

#include <gtest/gtest.h>

#include "backend/people/Profanity.h"

using backend::Profanity;
using namespace backend;

TEST(Spelling, NamesThatLookAlikeAreTheSame) {
  for (auto name : {"NIGHT OWLS", "Night\u200BOwls", "Night  Owls!", "\u039Dight \u039Fwls",
                    "Ｎｉｇｈｔ Ｏｗｌｓ", "N\u00EFght\u00ADOwls"})
    EXPECT_EQ(Spelling::Likeness(name), "NIGHTOWLS") << name;
  for (auto name : {"Night Owls 2", "Night Owls 🦉", "Nightowl"})
    EXPECT_NE(Spelling::Likeness(name), "NIGHTOWLS") << name;
  // These differ in one vowel sign, so marks cannot all be dropped the way the dots of "ï" are.
  EXPECT_NE(Spelling::Likeness("किताब"), Spelling::Likeness("कताब"));
  EXPECT_NE(Spelling::Likeness("!!!!"), Spelling::Likeness("????"));
  for (auto name : {"\u200B\u200B\u200B\u200B", "\u2800\u2800\u2800\u2800", "\u3164 \u3164\uFE0F"})
    EXPECT_EQ(Spelling::Visible(name), "");
}

TEST(Spelling, SomeNamesMislead) {
  for (auto name :
       {"\u202Eatnas", "Pellorin", "The P.e.l.l.o.r.i.n Team", "PeIIorin support", "Pe110rin"})
    EXPECT_TRUE(Spelling::Misleads(name)) << name;
  for (auto name : {"Pelloni", "Mira Moon", "\u200Fשלום", "👨\u200D👩\u200D👧"})
    EXPECT_FALSE(Spelling::Misleads(name)) << name;
}

TEST(Spelling, UnwantedWordsAreFoundInEveryDisguise) {
  const Profanity profanity;
  for (auto text : {"shit", "Sh1t happens", "s.h.i.t", "s h i t", "\u0455hit", "SH\u200BIT", "$hït",
                    "Mr.Shit.II"})
    EXPECT_TRUE(profanity.in(text)) << text;
  // "Bass Hit" has the letters in a row across a gap, so leaving out the spaces would find too
  // much.
  for (auto text : {"Bass Hit", "Scunthorpe", "As it was", "J. R. Smith", "Hello. It is me"})
    EXPECT_FALSE(profanity.in(text)) << text;
}
