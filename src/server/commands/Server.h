/*
 * Adds the commands of matches, lobby, spells and the club board to those inherited from
 * ServerBase, so both sets can be reached through Server. Nearly all are aliases of the forms
 * Queued and Alone: the first template argument is the command's name, the others are its fields,
 * each with a type and the name it travels under. A command whose fields are plain arguments
 * therefore needs no code of its own. ClubTileDiscard is written by hand because its two
 * constructors turn different arguments into fields of one command.
 */
#pragma once
#include "server/commands/ServerBase.h"

// The commands around matches, spells and the club board.
class Server : public ServerBase {
 public:
  // --- Match ---

  using GameBefore = Queued<"GameBefore", Int<"opponentId">, Text<"roomName">, Text<"roomRegion">,
                            Bool<"local">, Text<"localSettings">>;
  using GameStatusUpdate = Queued<"GameStatusUpdate", Int<"round">>;
  using GameTurnReport =
      Queued<"GameTurnReport", Json<"words">, Text<"primary_word">, Int<"primary_word_points">,
             Int<"total_points">, Int<"dl">, Int<"dw">, Int<"tl">, Int<"tw">>;
  using GameSurrender = Queued<"GameSurrender", Texts<"playedWords">, Text<"roomName">>;
  using GameAfter = Queued<"GameAfter", Int<"myScore">, Int<"theirScore">, Float<"win">,
                           Int<"clubTiles">, Int<"puzzlePieces">, Int<"opponentId">,
                           Texts<"playedWords">, Bool<"isChallenge">, Text<"roomName">>;
  using GameAfterBadChallenge = Queued<"GameAfterBadChallenge", Text<"roomName">>;
  using GameInspire = Queued<"GameInspire">;
  using GameMinigameReward = Queued<"GameMinigameReward", Int<"points">>;
  using StatsReportSocketNC = Queued<"StatsReportSocketNC">;
  using StatsReportSocketDC = Queued<"StatsReportSocketDC", Text<"reason">>;
  using TournamentPointsDoubled = Queued<"TournamentPointsDoubled">;
  using WingiftOpen = Queued<"WingiftOpen", Int<"winGiftId">>;
  using WingiftTutorial = Queued<"WingiftTutorial">;

  // --- Lobby ---

  using SearchProspects = Queued<"SearchProspects">;
  using LobbyCallOnline = Queued<"LobbyCallOnline", Int<"userId">>;
  using LobbyEloTierSet = Queued<"LobbyEloTierSet", Int<"eloTierType">>;
  using LobbyPresenseUpdate = Queued<"LobbyPresenseUpdate", Text<"list">>;
  using LobbyRecentOpponents = Queued<"LobbyRecentOpponents">;
  using LobbySpellSeen = Queued<"LobbySpellSeen", Int<"spellType">>;

  // --- Spells ---

  using SpellOffered = Queued<"SpellOffered", Ints<"spells">>;
  using SpellConsume = Queued<"SpellConsume", Int<"spellType">>;
  using SpellBuy = Queued<"SpellBuy", Int<"spellType">>;
  using SpellSell = Queued<"SpellSell", Int<"spellType">>;
  using SpellUnlocked = Queued<"SpellUnlocked", Int<"spellType">>;
  using SpellFavourite = Queued<"SpellFavourite", Int<"spellType">>;
  using SpellUnfavourite = Queued<"SpellUnfavourite", Int<"spellType">>;
  using SpellReplace = Queued<"SpellReplace">;
  using SpellPackConvert = Queued<"SpellPackConvert", Int<"spellPackType">>;
  using SpellConvertAll = Queued<"SpellConvertAll">;
  using SpellCurrencyConvert = Queued<"SpellCurrencyConvert">;

  // --- Club board and rewards ---

  struct ClubTileDiscard : ServerCommand {
    // Discards one tile. The id is wrapped as a JSON list, so 42 travels as "[42]" in the same
    // clubTileIds field that the other constructor fills. The type of the first argument decides
    // more than the format: the text form also sets surplus to 1, while this one leaves that field
    // out. To discard a single tile from a hand that is too large, pass the text "[42]", not the
    // number.
    explicit ClubTileDiscard(int clubTileId, Callback callback = {});
    // A JSON list.
    explicit ClubTileDiscard(const std::string& clubTileIds, Callback callback = {});
  };
  using ClubInfo = Queued<"ClubInfo">;
  using ClubBoardSync = Queued<"ClubBoardSync", Int<"boardId">>;
  // In one batch with a sync, its own tiles would come too late for that.
  using ClubWordSubmit =
      Alone<"ClubWordSubmit", Text<"primaryWord">, Text<"words">, Text<"tiles">, Int<"points">,
            Int<"boardTilesCount">>;  // words and tiles are JSON lists
  using ClubTileConvert = Queued<"ClubTileConvert">;
  using ClubInspireUnlock = Queued<"ClubInspireUnlock">;
  using ClubLeaders = Queued<"ClubLeaders">;
  using ClubReset = Queued<"ClubReset">;
  using EventsConvertPoints = Queued<"EventsConvertPoints">;
  using FreebiesClaim = Queued<"FreebiesClaim">;
  using MissionsRefresh = Queued<"MissionsRefresh">;
};
