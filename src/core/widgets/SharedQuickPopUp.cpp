/*
 * Puts a picture, a text or both at a world position, moves them vertically while they fade in and
 * scale, and calls back at the end. Make creates the view and passes everything to make, which
 * settles the parent or layer, then the content, then the animation. updateDisplayValue works
 * apart from that, on the counter alone.
 */
#include "core/widgets/SharedQuickPopUp.h"

#include "core/assets/FactoryHelpers.h"
#include "core/assets/ImageHelpers.h"
#include "core/canvas/TransformExtensions.h"
#include "core/helpers/ConversionHelpers.h"
#include "engine/names/Class.h"
#include "engine/tween/Tween.h"
#include "engine/ui/Group.h"
#include "engine/ui/Image.h"
#include "engine/ui/Text.h"
#include "presentation/counters/PolishingTextTween.h"

void SharedQuickPopUp::describe(Class<SharedQuickPopUp>& c) {
  c.field("_displayImage", &SharedQuickPopUp::_displayImage)
      .field("_displayText", &SharedQuickPopUp::_displayText);
  c.field("_canvasGroup", &SharedQuickPopUp::_canvasGroup)
      .field("_xpTween", &SharedQuickPopUp::_xpTween);
  c.field("_Mats", &SharedQuickPopUp::_Mats);
}

Ref<SharedQuickPopUp> SharedQuickPopUp::Make(Vector worldPos, float yOffset, float duration,
                                             float scale, bool kill, const std::string& displayText,
                                             const std::string& displayImagePath,
                                             ColoredText textColor, std::function<void()> callback,
                                             Ref<Node> parent) {
  auto popup = FactoryHelpers::create<SharedQuickPopUp>("shared/sharedQuickPopUp");
  popup->make(worldPos, yOffset, duration, scale, kill, displayText, displayImagePath, textColor,
              std::move(callback), std::move(parent));
  return popup;
}

void SharedQuickPopUp::make(Vector worldPos, float yOffset, float duration, float scale, bool kill,
                            const std::string& displayText, const std::string& displayImagePath,
                            ColoredText textColor, std::function<void()> callback,
                            Ref<Node> parent) {
  if (parent)
    node().setParent(parent.get());
  else
    TransformExtensions::SetCanvasLayer(node(), CanvasManager::Layer::TopMost);
  node().setWorldPosition(worldPos);

  _displayImage->node().show(!displayImagePath.empty());
  if (!displayImagePath.empty()) ImageHelpers::SetImage(*_displayImage, displayImagePath);
  _displayText->node().show(!displayText.empty());
  // The enum's number is the index: Red takes entry 0, Green entry 1. at() throws when the
  // template lists too few colours, even for a popup without text.
  _displayText->setColour(_Mats.at(size_t(textColor)));
  if (!displayText.empty()) _displayText->setText(displayText);

  // Under a parent the offset is measured in the parent's space, otherwise in the world's.
  Tween rise = parent ? Tween::LocalMoveY(node(), yOffset, duration)
                      : Tween::MoveY(node(), yOffset, duration);
  Sequence life;
  life.append(rise.by());
  // Both run alongside the move: with a duration of 1.5 they are done after 0.5, while the move
  // goes on for another second.
  life.join(Tween::Fade(_canvasGroup, 1, duration / 3))
      .join(Tween::Scale(node(), scale, duration / 3));
  // Appended, so it starts when the move is over and adds to the duration: 1.5 becomes 1.9
  // seconds.
  if (kill) life.append(Tween::Fade(_canvasGroup, 0, 0.4f));
  // The callback runs with or without kill. Without it the node stays, and removing it is left to
  // the code that asked for the popup.
  life.then([popup = Ref<Node>(node()), kill, callback = std::move(callback)] {
    if (kill) destroy(popup);
    if (callback) callback();
  });
}

void SharedQuickPopUp::updateDisplayValue(const Value& originalscore, const Value& score,
                                          std::function<void()> callback) {
  using Mode = PolishingTextTween::AnimationMode;
  // Sets the start without animation, so that the count begins there and not at the number shown
  // before.
  _xpTween->setValue(ConversionHelpers::ToInt32(originalscore), Mode::Never);
  _xpTween->setValue(ConversionHelpers::ToInt32(score), Mode::Default, std::move(callback));
}
