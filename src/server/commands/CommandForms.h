#pragma once
#include <algorithm>
#include <string>
#include <vector>

#include "data/Forward.h"
#include "server/transport/ServerRequest.h"

// The words in which ServerBase and Server declare their commands. A declaration names the command
// and its fields:
//
//   using SetName = Queued<"SetName", Text<"name">, Int<"method">>;
//
// and making one sends it. The arguments are those of the fields, then the callback, which may be
// left out:
//
//   ServerBase::SetName("Ann", 2, [](const auto& request) { if (request->code() == 1) ... });
//
// A single argument that is a plain name stands in braces, or C++ would declare it:
// Server::ClubInfo{callback};
class CommandForms {
 public:
  using Callback = ServerRequest::Callback;

  // Helps a player who cannot pay a cost. The shop says how.
  static inline void (*HelpToPay)(Held<OstrandML> cost, Action success, Action fail) = nullptr;

 protected:
  enum class Mode {
    Queued,     // may travel with others once there is a session
    Batchable,  // may travel with others from the start
    Alone,
    Immediate  // beside the queue
  };

 public:
  class ServerCommand {
   protected:
    // Values become texts: true is "1", lists and maps are JSON.
    static void send(const char* method, const Map& fields, Callback callback,
                     Mode mode = Mode::Queued);
    static void send(const char* method, const Map& fields, Callback callback,
                     ServerRequest::Options options);
    static void upload(const char* method, std::string bytes, Callback callback);
    // Sends once the player can pay, which the player may first be asked to see to.
    static void sendWhenAffordable(const Held<OstrandML>& cost, bool checkAfford,
                                   std::function<void()> send, std::function<void()> fail = {});
  };

 protected:
  template <size_t size>
  struct Name {
    char text[size];
    consteval Name(const char (&name)[size]) { std::copy_n(name, size, text); }
  };

  // What a field takes, and the value that travels.
  template <Name name, class T>
  struct One {
    using Argument = T;
    static std::pair<std::string_view, Value> field(T value) { return {name.text, value}; }
  };
  template <Name name, class T>
  struct Many {
    using Argument = const std::vector<T>&;
    static std::pair<std::string_view, Value> field(Argument items) {
      return {name.text, List(items.begin(), items.end())};
    }
  };
  template <Name name>
  struct Joined {  // with commas
    using Argument = const std::vector<std::string>&;
    static std::pair<std::string_view, Value> field(Argument items) {
      return {name.text, join(items)};
    }
  };
  template <Name name>
  using Text = One<name, const std::string&>;
  template <Name name>
  using Int = One<name, int>;
  template <Name name>
  using Float = One<name, float>;
  template <Name name>
  using Bool = One<name, bool>;
  template <Name name>
  using Json = One<name, const Map&>;
  template <Name name>
  using Texts = Many<name, std::string>;
  template <Name name>
  using Ints = Many<name, int>;

  template <Mode mode, Name name, class... Fields>
  struct Command : ServerCommand {
    static constexpr const char* Method = name.text;
    explicit Command(typename Fields::Argument... values, Callback callback = {}) {
      send(Method, {Fields::field(values)...}, std::move(callback), mode);
    }
  };
  template <Name name, class... Fields>
  using Queued = Command<Mode::Queued, name, Fields...>;
  template <Name name, class... Fields>
  using Batchable = Command<Mode::Batchable, name, Fields...>;
  template <Name name, class... Fields>
  using Alone = Command<Mode::Alone, name, Fields...>;
  template <Name name, class... Fields>
  using Immediate = Command<Mode::Immediate, name, Fields...>;

  template <Name name>
  struct Upload : ServerCommand {  // of a picture, beside the queue
    explicit Upload(std::string bytes, Callback callback = {}) {
      upload(name.text, std::move(bytes), std::move(callback));
    }
  };

  static std::string join(const std::vector<std::string>& texts);
};
