#ifndef WIRELESS_ANDROID_CAMERA_QUILLRUN_LIB_QUILLNODE_NODE_EVENT_MANAGER_H_
#define WIRELESS_ANDROID_CAMERA_QUILLRUN_LIB_QUILLNODE_NODE_EVENT_MANAGER_H_

#include <cstdint>
#include <deque>
#include <unordered_map>
#include <vector>

#include "wireless/android/camera/common/data_series_base.h"
#include "wireless/android/camera/quillrun/lib_quillnode/event.h"

namespace wireless_android_camera {
namespace quillrun {

// Lets a node wait for its data and do its work frame by frame, without gaps:
//
//   NodeEventManager events_;
//   ...
//   events_.HookInvokeFunction(
//       SingleSeriesConditions(&frame_in_, 0, 0),
//       [this](int64_t frame_id) { Process(frame_id); });
//   ...
//   events_.MarkReady(&frame_in_, 3);
//   events_.ProcessEvents();  // Calls Process for all new ids up to 3.
//
// Work that marks its results ready starts the work that waits for them in the
// same call. Afterwards, series give up what no work needs any more; results
// that none waits for stay until the next call, so that the host can get them.
//
// Work begins, also anew, where the series do, which must outlive the manager.
// One thread at a time.
class NodeEventManager {
 public:
  // Refuses, with an error in the log, work that would never have to wait.
  void HookInvokeFunction(EventConditions conditions,
                          Event::InvokeFunction invoke_function);

  // The series is complete up to this id.
  void MarkReady(const common::DataSeriesBase* series, int64_t id);

  void ProcessEvents();

 private:
  void Release(common::DataInterface* series);

  std::deque<Event> events_;
  std::unordered_map<common::DataInterface*, std::vector<Event*>>
      events_by_series_;
  std::deque<common::DataInterface*> pending_;  // Marked, not yet looked at.
  // Up to which id the host has had the time to get results.
  std::unordered_map<common::DataInterface*, int64_t> results_;
};

}  // namespace quillrun
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_QUILLRUN_LIB_QUILLNODE_NODE_EVENT_MANAGER_H_
