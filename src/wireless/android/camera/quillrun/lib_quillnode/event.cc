/*
 * Decides when the function of an Event may run for a frame, and runs it for one frame number
 * after another. The conditions form groups: a frame is ready when all conditions of at least one
 * group hold. InvokeNext skips frames that the series have left behind, then tests and runs the
 * next one. LastUnneededId tells from the same counter what a series no longer has to keep.
 */
#include "wireless/android/camera/quillrun/lib_quillnode/event.h"

#include <algorithm>
#include <utility>

#include "base/log.h"

namespace wireless_android_camera {
namespace quillrun {
namespace {

bool Holds(const EventCondition& condition, int64_t frame_id) {
  if (condition.timestamp_range_end != EventCondition::kMin) {
    LOG(ERROR) << "The timestamp range check is not implemented yet. Please "
                  "discuss the usecase.";
  }
  // Without an end, the condition holds for each frame and the series is not asked.
  if (condition.id_range_end == EventCondition::kMin) return true;
  common::DataInterface* const series = condition.data_series;
  // An end of 2 makes frame 10 wait until 12 is ready. With -1, 9 is enough.
  return series->get_ready_id(series) >= frame_id + condition.id_range_end;
}

}  // namespace

EventConditions SingleSeriesConditions(const common::DataSeriesBase* series,
                                       int64_t begin, int64_t end,
                                       bool is_timestamp) {
  EventCondition condition;
  condition.data_series = series->GetDataInterface();
  if (is_timestamp) {
    condition.timestamp_range_begin = begin;
    condition.timestamp_range_end = end;
  } else {
    condition.id_range_begin = begin;
    condition.id_range_end = end;
  }
  return {{condition}};
}

Event::Event(EventConditions conditions, InvokeFunction invoke_function)
    : conditions_(std::move(conditions)),
      invoke_function_(std::move(invoke_function)) {}

void Event::FollowSeries() {
  // If even the frame before the next one is not ready, the series have started over, and so does
  // the count. InvokeNext then moves up from 0 to what they hold.
  if (!IsReady(next_id_ - 1)) next_id_ = 0;
}

// Runs at most one frame per call, so catching up takes calls until it returns false.
bool Event::InvokeNext() {
  next_id_ = std::max(next_id_, FirstPossibleId());
  if (!IsReady(next_id_)) return false;
  // The counter moves on before the function's body runs, so code called from there already sees
  // the following frame as next.
  invoke_function_(next_id_++);
  return true;
}

// The smallest begin over all groups counts, as any group may be the one that fires. With frame 10
// next and a begin of -2, 8 is still needed and the result is 7. A series that no condition names
// gives kMax.
int64_t Event::LastUnneededId(const common::DataInterface* series) const {
  int64_t offset = EventCondition::kMax;
  for (const auto& group : conditions_) {
    for (const EventCondition& condition : group) {
      if (condition.data_series == series) {
        offset = std::min(offset, condition.id_range_begin);
      }
    }
  }
  return offset == EventCondition::kMax ? offset : next_id_ - 1 + offset;
}

// Series that have moved on, as hosts may count in steps of a million, have
// nothing for the frames before.
int64_t Event::FirstPossibleId() const {
  // A group needs all its series, so its latest start counts. One group is enough, so the earliest
  // of those wins. A base of 1000000 and an end of 2 give 999998.
  int64_t first_id = EventCondition::kMax;
  for (const auto& group : conditions_) {
    // Stays kMin if no condition in the group has an end, and then InvokeNext skips nothing.
    int64_t first_of_group = EventCondition::kMin;
    for (const EventCondition& condition : group) {
      if (condition.id_range_end == EventCondition::kMin) continue;
      common::DataInterface* const series = condition.data_series;
      first_of_group = std::max(
          first_of_group, series->get_base_id(series) - condition.id_range_end);
    }
    first_id = std::min(first_id, first_of_group);
  }
  return first_id;
}

// A group without conditions is ready at once. Without any groups, no frame ever is.
bool Event::IsReady(int64_t frame_id) const {
  return std::any_of(
      conditions_.begin(), conditions_.end(), [&](const auto& group) {
        return std::all_of(group.begin(), group.end(),
                           [&](const auto& c) { return Holds(c, frame_id); });
      });
}

}  // namespace quillrun
}  // namespace wireless_android_camera
