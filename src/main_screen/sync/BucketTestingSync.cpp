/*
 * Measures the metrics of the bucket test that the player takes part in and reports changes to the
 * server. One static Tracker belongs to one player; it reads its metrics once, scans them at once
 * and then by a timer. start() sets it up, and after each GetMe it is replaced if Game::Me has
 * become another user.
 */
#include "main_screen/sync/BucketTestingSync.h"

#include "core/machines/TickingTimer.h"
#include "core/root/Game.h"
#include "core/root/User.h"
#include "data/expressions/OstrandML.h"
#include "data/tables/TypeSelect.h"
#include "engine/names/Class.h"
#include "server/commands/ServerBase.h"

static Enumeration<BucketTestingSync::MetricType> metricTypes{
    {"Progress", BucketTestingSync::MetricType::Progress},
    {"Goal", BucketTestingSync::MetricType::Goal}};

// Of one player. The server keeps the value of the n-th metric in "bt_m" + n of the personal row.
class BucketTestingSync::Tracker : public Object {
 public:
  // Kept from the time of construction, so that onMeChanged() can compare it with the current
  // player.
  const Held<User> me = Game::Me;

  Tracker() {
    if (inTest()) trackMetrics();
  }

 private:
  struct Metric {
    int id;
    MetricType type;
    Held<OstrandML> ml;
  };

  bool inTest() const {
    auto personal = me->personal();
    return personal->getInt("bucket_test") > 0 &&
           TypeSelect::Select("bucket_test_buckets", personal->getInt("bucket_id"));
  }

  void trackMetrics() {
    const int test = me->personal()->getInt("bucket_test");
    for (TypeRow& row : TypeSelect::Select("bucket_test_metrics")->where("bucket_test", "=", test))
      _metrics.push_back({row.id(), row.getEnum<MetricType>("type"), row.getOML("ml")});
    scan();
    _timer = TickingTimer(30, [this] { scan(); });
  }

  // Only metrics whose value differs from the server's are reported, all in one command.
  void scan() {
    // Until the answer is in, the stored values may be old, and a scan would report the same
    // metrics again.
    if (_busy) return;
    std::vector<std::string> dirty;
    for (size_t i = 0; i < _metrics.size(); ++i) {
      const auto& [id, type, ml] = _metrics[i];
      const double stored = me->personal()->getDouble("bt_m" + std::to_string(i));
      // A goal is compared as yes or no: stored 0 with a goal now met is reported, stored 1 with
      // it still met is not. Progress is compared as a number.
      if (type == MetricType::Goal ? (stored == 1) != ml->canAfford() : stored != ml->progress())
        dirty.push_back(std::to_string(i) + "." + std::to_string(id));
    }
    if (dirty.empty()) return;
    _busy = true;
    ServerBase::BucketTestingUpdate(dirty, later(this, [this](const auto&) { _busy = false; }));
  }

  std::vector<Metric> _metrics;
  TickingTimer _timer;
  bool _busy = false;
};

void BucketTestingSync::describe(Class<BucketTestingSync>&) {}

void BucketTestingSync::start() {
  // Later calls stop here, so the listener, which has no owner, is added only once.
  if (_Tracker) return;
  _Tracker = std::make_shared<Tracker>();
  ServerBase::OnAfterGetMe->listen(nullptr, onMeChanged);
}

// Another player is measured anew.
void BucketTestingSync::onMeChanged() {
  if (_Tracker->me != Game::Me.get()) _Tracker = std::make_shared<Tracker>();
}
