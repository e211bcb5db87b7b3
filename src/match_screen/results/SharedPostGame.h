#pragma once
#include <deque>
#include <optional>

#include "base/Global.h"
#include "core/machines/Hook.h"
#include "data/Forward.h"
#include "data/rows/Held.h"
#include "engine/scene/Node.h"
#include "match/flow/MatchState.h"

class Button;
class Image;
class MLDisplay;
class PolishingTextTween;
class ServerRequest;
class SharedAnimatedLeaderboard;
class Text;

enum class GameResult { Win, Loss, Tie };

// The results of a match, as one chain: the banner and the report to the server, the winner's
// payout, the trophies, the winner's bonus, the offer to double the points, the standings, the win
// gifts, the way to the next tier. Whatever the server answers, the chain ends in one of the two
// actions.
class SharedPostGame : public Component {
  DESCRIBED(SharedPostGame, Component)
 public:
  static inline Global<bool> ShowTournament{true};

  static Ref<SharedPostGame> Make(Action toLobby, Action toPlayAgain,
                                  MatchState::PostGameReason reason);
  void tapWatchAd();
  void tapCancelAd();
  void doLeaderboard();                // lets the standings slide in
  void dismiss() { destroy(node()); }  // for a tutorial, which goes on in its own way
  void start() override;
  void destroyed() override { releaseReplies(); }

 private:
  // One of the two avatars with all that belongs to it.
  struct Side {
    Held<User> who;
    int trophies = 0;  // before the match
    Ref<Node> trophy;
    Ref<PolishingTextTween> trophyCounter;
  };

  // The match itself.
  void play();
  void showResult();
  void celebrate();
  void report();
  void afterReport(const Held<ServerRequest>& reply);
  void afterBadChallenge();
  void doNext();
  void doPayout();
  void onlyAvatars(Action then);
  void doAvatars(Action then);
  void doTrophies();
  void lift(Node& area);  // over the other avatar
  void shakeTrophy(Ref<Node> item, int delta);
  void showMyTrophies(int delta);
  void showTheirTrophies();
  void releaseReplies();

  // What it does for the tournament.
  void centerWinner();
  void centerMyArea();
  void burst(int i);
  void tweenPoints(Ref<Node> item);
  void doneAvatars(Action then);
  bool offersAd() const;
  void doCenterForAd();
  void watchedAd(bool watched);
  void animDoublePoints();
  void doneAdStep();
  void withLeaderboard(int points, void (SharedPostGame::*then)());
  void leaderboardCreated(SharedAnimatedLeaderboard& board);
  void doPointsIn(Hook hook);
  void finishAvatars();
  void next();
  void doWinGifts();
  void winGift();
  void doNextTier();
  void done(const Action& chosen, bool offersDice = true);

  Action step(void (SharedPostGame::*which)());  // to be run later
  float offScreen() const;  // how far from the middle an avatar is out of sight

  Ref<Node> _resultArea, _meArea, _mePopup, _mePopupIcon, _meBurst, _mePointsIcon, _themArea,
      _themBurst;
  Ref<Node> _postGameAdArea, _currencyDisplay, _adPointsSprite, _burst;
  Ref<Image> _backdrop;
  Ref<Text> _resultText, _popupText;
  std::vector<Ref<Node>> _winEffects;  // the first plays at once, the others are fireworks
  Ref<PolishingTextTween> _polishMePoints, _polishThemPoints;
  Ref<Button> _buttonWatchAd;
  Ref<MLDisplay> _payout;

  Action _lobbyCallback, _playAgainCallback;
  Action _doneCallback;  // when the avatars have left
  Action _pause;         // lets the server's replies change the rows again
  MatchState::PostGameReason _reason{};
  GameResult _result = GameResult::Tie;
  Side _me, _them;
  int _myPoints = 0, _theirPoints = 0;
  int _pointsTemp = 0;  // what each star of the winner's bonus adds
  int _thread = 2;      // the banner and the server's reply
  Held<ServerRequest> _req;
  bool _counted = false;  // the server has taken the report
  bool _trophiesSet = false, _adChosen = false, _finishedAdStep = false;
  bool _resultIsTold = false;  // points and trophies have been shown; a tutorial waits for it
  Ref<SharedAnimatedLeaderboard> _leaderboard;
  std::optional<Hook> _leaderboardReady;
  std::deque<Held<OstrandRow>> _winGifts;  // still to be shown
};
