/*
 * Runs hooked work as soon as the series it waits for are ready. HookInvokeFunction lists each
 * event under its series, MarkReady raises a series' ready id and queues it, and ProcessEvents
 * empties the queue, which running work may refill. Only then are frames released.
 */
#include "wireless/android/camera/quillrun/lib_quillnode/node_event_manager.h"

#include <algorithm>
#include <unordered_set>
#include <utility>

#include "base/log.h"

namespace wireless_android_camera {
namespace quillrun {
namespace {

using common::DataInterface;

bool WaitsForFrames(const std::vector<EventCondition>& group) {
  // An empty group gives false and is therefore refused as well.
  return std::any_of(group.begin(), group.end(), [](const auto& condition) {
    return condition.id_range_end != EventCondition::kMin;
  });
}

bool IsValid(const EventConditions& conditions) {
  for (const auto& group : conditions) {
    if (!WaitsForFrames(group)) {
      LOG(ERROR) << "Event contains empty condition!";
      return false;
    }
    for (const EventCondition& condition : group) {
      if (condition.data_series == nullptr) {
        LOG(ERROR) << "Event contains null data_series!";
        return false;
      }
    }
  }
  return true;
}

}  // namespace

void NodeEventManager::HookInvokeFunction(
    EventConditions conditions, Event::InvokeFunction invoke_function) {
  if (invoke_function == nullptr) {
    LOG(ERROR) << "HookInvokeFunction receives empty invoke_function!";
    return;
  }
  if (!IsValid(conditions)) return;
  // A deque does not move its elements when it grows at the end, so the pointers stored below stay
  // valid.
  Event* const event =
      &events_.emplace_back(conditions, std::move(invoke_function));
  for (const auto& group : conditions) {
    for (const EventCondition& condition : group) {
      events_by_series_[condition.data_series].push_back(event);
    }
  }
}

void NodeEventManager::MarkReady(const common::DataSeriesBase* series,
                                 int64_t id) {
  DataInterface* const interface = series->GetDataInterface();
  const int64_t last_id = interface->get_ready_id(interface);
  if (id <= last_id) {
    LOG(ERROR) << "Frame id " << id << " is not new. The last one was "
               << last_id << ".";
    return;
  }
  // Events must follow the series while it still has its old ready id.
  for (Event* const event : events_by_series_[interface]) event->FollowSeries();
  interface->set_ready_id(interface, id);
  pending_.push_back(interface);
}

void NodeEventManager::ProcessEvents() {
  for (const auto& [series, id] : results_) {
    // Else it has begun anew.
    if (series->get_ready_id(series) == id) series->release_before(series, id);
  }
  results_.clear();

  std::unordered_set<DataInterface*> touched;
  while (!pending_.empty()) {
    DataInterface* const series = pending_.front();
    pending_.pop_front();
    touched.insert(series);
    // Work may mark series here, but must not hook more work: that could move the vector being
    // walked.
    for (Event* const event : events_by_series_[series]) {
      while (event->InvokeNext()) {
      }
    }
  }
  // Waits for the queue to empty, as later work may still need these frames.
  for (DataInterface* const series : touched) Release(series);
}

void NodeEventManager::Release(DataInterface* series) {
  int64_t last_unneeded_id = EventCondition::kMax;
  for (const Event* const event : events_by_series_[series]) {
    // The most demanding event decides: with 2 and 4 as last unneeded ids, 3 must stay.
    last_unneeded_id =
        std::min(last_unneeded_id, event->LastUnneededId(series));
  }
  if (last_unneeded_id != EventCondition::kMax) {
    series->release_before(series, last_unneeded_id);
  } else {
    // No event sets a limit, so the next ProcessEvents releases these.
    results_[series] = series->get_ready_id(series);
  }
}

}  // namespace quillrun
}  // namespace wireless_android_camera
