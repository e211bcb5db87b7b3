#pragma once

#include "core/lists/MonoChicklet.h"
#include "data/Forward.h"
#include "data/binding/TieInDataSource.h"
#include "data/binding/TieInDispatcher.h"
#include "data/rows/OstrandRow.h"

class Text;

// One letter, from a player or from the game, with what may be attached to it.
class ChickletMessage : public MonoChicklet, public IDispatchInterceptor {
  DESCRIBED(ChickletMessage, MonoChicklet)
 public:
  static std::string RenderMessageBody(const OstrandRow& row);

  Held<TieInDataSource> process(Held<TieInDataSource> source) override;

  void tapName();
  void tapReply();
  void tapReport();
  void tapDelete();
  void tapOpenAttachment();
  void tapAcceptAllianceInvite();

 private:
  struct StateNoAttachment : MonoState {};
  struct StateAttachmentReady : MonoState {};
  struct StateAttachmentOpened : MonoState {};

  bool fromPlayer() const;
  std::string attachment() const;  // "[]": none
  void determinAttachmentState();
  bool isAnother() const;
  Action doDelete();  // what deletes the letter, also when its view is gone by then

  Ref<Node> _buttonReply, _buttonReport, _buttonAcceptAllianceInvite;
  Ref<Text> _reply;
  Held<OstrandRow> _message;
  bool _opening = false;  // the server is asked for the attachment
};
