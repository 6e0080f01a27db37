#ifndef WIRELESS_ANDROID_CAMERA_QUILLRUN_LIB_QUILLNODE_EVENT_H_
#define WIRELESS_ANDROID_CAMERA_QUILLRUN_LIB_QUILLNODE_EVENT_H_

#include <cstdint>
#include <functional>
#include <limits>
#include <vector>

#include "wireless/android/camera/common/data_series_base.h"

namespace wireless_android_camera {
namespace quillrun {

// What the work for frame n needs of one series: everything from id
// n + id_range_begin to id n + id_range_end. By default it needs nothing.
struct EventCondition {
  static constexpr int64_t kMin = std::numeric_limits<int64_t>::min();
  static constexpr int64_t kMax = std::numeric_limits<int64_t>::max();

  common::DataInterface* data_series = nullptr;
  int64_t id_range_begin = kMax;
  int64_t id_range_end = kMin;
  // Reserved. A range of time has no effect yet, except an error in the log.
  int64_t timestamp_range_begin = kMax;
  int64_t timestamp_range_end = kMin;
};

// The work can start when all conditions of any one group hold.
using EventConditions = std::vector<std::vector<EventCondition>>;

// One group of one condition.
EventConditions SingleSeriesConditions(const common::DataSeriesBase* series,
                                       int64_t begin, int64_t end,
                                       bool is_timestamp = false);

// Work to do once for every frame, in order, as soon as its data is there.
// Frames whose data was given up are left out. A NodeEventManager drives it.
class Event {
 public:
  using InvokeFunction = std::function<void(int64_t frame_id)>;

  Event(EventConditions conditions, InvokeFunction invoke_function);

  // Begins anew if its series have, which then lack what it has worked on.
  void FollowSeries();

  // Does the work for the next frame. False if its data is not there yet.
  bool InvokeNext();

  // The newest id of a series that no later frame needs; the highest number if
  // none ever needs the series.
  int64_t LastUnneededId(const common::DataInterface* series) const;

 private:
  int64_t FirstPossibleId() const;
  bool IsReady(int64_t frame_id) const;

  const EventConditions conditions_;
  const InvokeFunction invoke_function_;
  int64_t next_id_ = 0;
};

}  // namespace quillrun
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_QUILLRUN_LIB_QUILLNODE_EVENT_H_
