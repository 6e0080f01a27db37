#ifndef IPU_RUNTIME_FAKE_IMX_H_
#define IPU_RUNTIME_FAKE_IMX_H_

#include <cstdint>
#include <functional>
#include <map>
#include <memory>
#include <set>
#include <string>
#include <vector>

#include "absl/synchronization/notification.h"
#include "korvane/host_sw/api/imx.h"

namespace ipu_runtime {

// An image that a pipeline was given, wherever its bytes are.
class FakeImage {
 public:
  FakeImage(const ImxCreateTransferNodeInfo& info,
            const ImxBufferConfig& config, uint8_t* bytes);

  int64_t first_x() const { return dimension(0).min; }
  int64_t first_y() const { return dimension(1).min; }
  int64_t width() const { return dimension(0).extent; }
  int64_t height() const { return dimension(1).extent; }
  int64_t num_components() const;

  // Outside the image, the nearest pixel.
  int32_t Get(int64_t x, int64_t y, int64_t component = 0) const;
  void Set(int64_t x, int64_t y, int32_t value) { Set(x, y, 0, value); }
  void Set(int64_t x, int64_t y, int64_t component, int32_t value);

 private:
  const ImxDimension& dimension(int i) const {
    return info_.parameter_type.shape.dimension[i];
  }
  int64_t GetColumn(int64_t x) const;
  uint8_t* Find(int64_t x, int64_t y, int64_t component) const;
  // Pixels of 10 bits lie without gaps. Each has a part of two bytes.
  bool IsPacked() const { return info_.storage.element_type == IMX_UINT10; }
  int GetShift(int64_t x) const;

  ImxCreateTransferNodeInfo info_;
  int64_t strides_[IMX_DIM_MAX];
  uint8_t* bytes_;
};

// What a graph works on, by the names of the pipeline's arguments.
struct FakeRun {
  std::map<std::string, FakeImage> images;
  std::map<std::string, int64_t> values;  // Of constants, the first element.
};

// Stands in for the whole host API: a test that links this library needs
// neither a driver nor compiled graphs.
//
//   FakeImx fake;
//   fake.SetGraph("ipu_PyramidLaplaceLayer_cluster0", [](FakeRun* run) {...});
//   fake.Fail("ImxCreateJob", IMX_FAILURE);
//
// Asynchronous jobs run when somebody waits for them. One at a time exists, on
// one thread.
class FakeImx {
 public:
  using GraphFunction = std::function<void(FakeRun* run)>;

  FakeImx();
  ~FakeImx();

  // Others do nothing.
  void SetGraph(const std::string& name, GraphFunction function);
  // The next call of the function fails, or every call.
  void Fail(const std::string& function, ImxError error);
  void FailAlways(const std::string& function, ImxError error);
  void Repair();

  // Which functions were called, in this order.
  std::vector<std::string> calls;
  int Count(const std::string& function) const;
  // Nodes, graphs, jobs, devices and buffers that nobody has deleted.
  int CountObjects() const;

  // What the newest device was given.
  std::vector<std::string> device_options;

  // The kind of image processor.
  int32_t device_hash = 6;
  bool has_embedded_graphs = true;
  bool has_preloaded_graphs = true;
  // Devices are released only then, if not null.
  std::shared_ptr<absl::Notification> may_release;

  // --- For the functions of the host API

  static FakeImx& Get();
  // Notes the call. What it has to return.
  ImxError Call(const char* function);

  std::map<std::string, GraphFunction> graphs;
  std::map<std::string, int> num_objects;  // By type.
  std::set<std::string> graphs_in_use;     // Of those made in advance.
  std::set<std::string> stored_graphs;     // By folder.
  std::vector<std::function<void()>> queue;

 private:
  std::map<std::string, ImxError> next_errors_;
  std::map<std::string, ImxError> errors_;
};

}  // namespace ipu_runtime

#endif  // IPU_RUNTIME_FAKE_IMX_H_
