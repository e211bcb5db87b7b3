/*
 * Runs a bird's visits from a single clock. Each frame adds its time to _time, and the phase
 * (away, flying in, landing, sitting, flying off) is worked out afresh from that sum, so nothing
 * has to be switched between phases. When the bird is gone, nextVisit() sets the clock back and
 * draws a new length of stay.
 */
#include "presentation/scenery/VisitingBird.h"

#include "base/Clock.h"
#include "base/Random.h"
#include "core/dialogs/MonoModal.h"
#include "engine/draw/Sprite.h"
#include "engine/names/Class.h"
#include "engine/scene/Node.h"
#include "engine/tween/Ease.h"
#include "engine/ui/Image.h"

static constexpr float away = 5, flight = 2.4f, landing = 0.25f, wingBeat = 0.09f;

void VisitingBird::describe(Class<VisitingBird>& c) {
  using T = VisitingBird;
  c.field("_flying", &T::_flying).field("_landing", &T::_landing).field("_sitting", &T::_sitting);
  c.field("_looking", &T::_looking)
      .field("_picking", &T::_picking)
      .field("_from", &T::_from)
      .field("_to", &T::_to);
}

void VisitingBird::start() {
  _image = node().get<Image>();
  _home = node().anchored();
  nextVisit();
  _time = away;  // the first one is on its way already
  frame();
}

void VisitingBird::nextVisit() {
  _time = 0;
  _stay = Random::App().real(8, 20);
}

void VisitingBird::frame() {
  if (!_image || !MonoModal::OpenModals().empty()) return;
  _time += Clock::App().frame;
  // Each value counts from the start of its phase and is negative before it. With _stay 10 the
  // bird appears at _time 5, touches down at 7.4, sits from 7.65, takes off at 17.65 and is gone
  // at 20.05.
  const double coming = _time - away, sitting = coming - flight - landing,
               leaving = sitting - _stay;
  _image->setAlpha(coming < 0 || leaving >= flight ? 0 : 1);
  if (coming < 0) return;
  if (leaving >= flight) return nextVisit();

  Vector place = _home;
  if (coming < flight) {
    place += _from * float(1 - eased(Ease::OutQuad, coming / flight));
    show(_flying, coming, wingBeat);
  } else if (sitting < 0) {
    _image->setSprite(_landing);
  } else if (leaving < 0) {
    sit(sitting);
  } else {
    place += _to * float(eased(Ease::InQuad, leaving / flight));
    show(_flying, leaving, wingBeat);
  }
  node().setAnchored(place);
}

// Looks round after a while, and later picks twice.
void VisitingBird::sit(double time) {
  const bool looks = time >= 2.4 && time < 4;
  const bool picks = (time >= 5.6 && time < 6.1) || (time >= 6.6 && time < 7.1);
  _image->setSprite(looks ? _looking : picks ? _picking : _sitting);
}

void VisitingBird::show(const Pictures& pictures, double time, float secondsEach) {
  // With three pictures at 0.09 seconds each, time 0.2 shows picture 2 and time 0.3 shows picture
  // 0 again.
  if (!pictures.empty()) _image->setSprite(pictures[size_t(time / secondsEach) % pictures.size()]);
}
