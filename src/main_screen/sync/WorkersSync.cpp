/*
 * Answers from the rows alone, without state of its own: the time questions build on EndTime,
 * which finds the worker through GetWorker.
 */
#include "main_screen/sync/WorkersSync.h"

#include <algorithm>

#include "core/root/Game.h"
#include "core/root/User.h"
#include "engine/names/Class.h"
#include "server/transport/ServerTime.h"

void WorkersSync::describe(Class<WorkersSync>&) {}

bool WorkersSync::IsBeingWorkedOn(const OstrandRow& row) { return row.getInt("worker") > 0; }

Held<OstrandRow> WorkersSync::GetWorker(const OstrandRow& row) {
  // Looked up among the workers of the object that the row belongs to, which need not be the
  // player.
  return row.rowSet().ostrandObject().getRowSet("workers").get(row.getInt("worker"));
}

int64_t WorkersSync::EndTime(const OstrandRow& row) {
  auto worker = GetWorker(row);
  return worker ? worker->getLong("work_start") + worker->getLong("duration") : -1;
}

int WorkersSync::TimeLeft(const OstrandRow& row) {
  return int(std::max<int64_t>(0, EndTime(row) - ServerTime::Now()));
}

float WorkersSync::TimeLeftProgress(const OstrandRow& row) {
  const int left = TimeLeft(row);
  // Time left implies a worker, as EndTime gives -1 without one. With 50 of 200 seconds left this
  // is 0.25.
  return left ? float(left) / GetWorker(row)->getFloat("duration") : 0;
}

bool WorkersSync::HasAvailableWorkerOfType(int typeId, Held<OstrandObject> target) {
  if (!target) target = Game::Me.get();
  // A "work_start" of 0 marks an idle worker.
  return target->getRowSet("workers")
             .where("type", "=", typeId)
             ->where("work_start", "=", 0)
             ->count() > 0;
}
