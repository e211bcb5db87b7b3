#include "match/duel/Link.h"

#include "base/Clock.h"
#include "engine/net/Web.h"
#include "server/transport/RequestMaker.h"

static double linkTime() { return Clock::App().utc; }

void Link::post(std::deque<Letter>& mail, Value content, double delay) {
  // None overtakes another.
  double due = std::max(linkTime() + delay, mail.empty() ? 0 : mail.back().due);
  if (content["socket"].isNumber()) _busyUntil = std::max(_busyUntil, due);
  mail.push_back({due, std::move(content)});
}

void Link::take(const List& mail) {
  for (const Value& letter : mail) post(_up, letter, _random.real(0, slowest));
}

void Link::tellDevice(int socket, SocketEvent::Kind kind, const std::string& bytes) {
  post(_down, Map{{"socket", socket}, {"kind", int(kind)}, {"bytes", bytes}},
       _random.real(0, slowest));
}

void Link::serve() {
  for (; !_up.empty() && _up.front().due <= linkTime(); _up.pop_front())
    deliver(_up.front().content);
  std::erase_if(_lines, [](const auto& line) {
    return line.second.dropAt && line.second.dropAt <= linkTime();
  });
}

void Link::deliver(const Value& letter) {
  if (Value form = letter["form"]; form.isNumber()) {
    auto answer = [this, form](const WebReply& reply) {
      post(_down, Map{{"form", form}, {"bytes", reply.bytes}}, 0);
    };
    return RequestMaker::Carrier(std::string(letter["url"].text()), letter["fields"].map(),
                                 RequestMaker::Files(), std::string(letter["id"].text()), answer);
  }
  int number = *letter["socket"].toInt();
  if (letter["dial"].isText()) {
    if (linkTime() < _offlineUntil) return tellDevice(number, SocketEvent::Kind::Closed);
    _lines[number] = {std::make_unique<WebSocket>(std::string(letter["dial"].text()))};
  } else if (auto line = _lines.find(number); line != _lines.end() && !line->second.dropAt) {
    letter["close"] == true ? line->second.socket->close()
                            : line->second.socket->send(letter["text"].text());
  }
}

List Link::due() {
  for (auto& [number, line] : _lines)
    while (auto event = line.dropAt ? std::nullopt : line.socket->next())
      tellDevice(number, event->kind, event->bytes);
  List mail;
  for (; !_down.empty() && _down.front().due <= linkTime(); _down.pop_front())
    mail.push_back(_down.front().content);
  return mail;
}

void Link::cut(double deviceLearns, double serverLearns, double offline) {
  std::erase_if(_down, [](const Letter& letter) { return letter.content["socket"].isNumber(); });
  for (auto& [number, line] : _lines) {
    if (line.dropAt) continue;
    line.dropAt = linkTime() + serverLearns;
    post(_down, Map{{"socket", number}, {"kind", int(SocketEvent::Kind::Closed)}}, deviceLearns);
  }
  _offlineUntil = linkTime() + deviceLearns + offline;
  _busyUntil = _offlineUntil + 4;  // the longest pause between two attempts
}

double Link::quietFor() const { return linkTime() - _busyUntil; }
