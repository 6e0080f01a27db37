#ifndef KORVANE_SIMULATOR_SIMULATED_LINK_H_
#define KORVANE_SIMULATOR_SIMULATED_LINK_H_

#include <array>
#include <cstdint>
#include <deque>
#include <functional>
#include <memory>
#include <optional>
#include <vector>

#include "absl/base/thread_annotations.h"
#include "absl/synchronization/mutex.h"
#include "platform/simulated_device_node.h"

namespace korvane {

// The link between two chips, with the nodes of both ends on this machine:
//
//   SimulatedLink link;
//   tavik::Comm server(tavik::LinkDevice::Side::kServer);
//   tavik::Comm client(tavik::LinkDevice::Side::kClient);
//
// One client can reach one server at a time, and waits until that is there.
// When either leaves, the link is down for both. Like the real drivers it moves
// a buffer only when the receiver asks for it, and then wakes the sender. Any
// thread may call.
class SimulatedLink {
 public:
  SimulatedLink();
  ~SimulatedLink();  // The link goes down, and the nodes vanish.
  SimulatedLink(const SimulatedLink&) = delete;
  SimulatedLink& operator=(const SimulatedLink&) = delete;

  // Until the other chip has opened its end.
  void WaitForServer();
  // The link goes down. Its ends may open it again.
  void Break();
  // Whoever is about to wait first asks whether a signal interrupts that.
  void SetSignals(std::function<bool()> is_interrupted);

 private:
  class File;

  enum class Dma { kNone, kOffered, kTaken };
  struct Message {
    uint64_t id = 0;
    std::vector<uint8_t> bytes;
    uint32_t size = 0;
    uint32_t dma_size = 0;
    bool is_written = false;
    bool is_announced = false;  // To its receiver.
    Dma dma = Dma::kNone;
    const uint8_t* dma_bytes = nullptr;
  };
  struct Connection {
    uint32_t service = 0;
    bool has_client = false;
    bool is_down = false;
    // To the client, and to the server.
    std::array<std::deque<std::shared_ptr<Message>>, 2> messages;
  };

  // Shared with descriptors that are still open.
  struct State {
    absl::Mutex mutex;
    std::shared_ptr<Connection> connection ABSL_GUARDED_BY(mutex);
    uint64_t last_id ABSL_GUARDED_BY(mutex) = 0;
    bool is_gone ABSL_GUARDED_BY(mutex) = false;
    std::function<bool()> is_interrupted ABSL_GUARDED_BY(mutex);
  };

  const std::shared_ptr<State> state_ = std::make_shared<State>();
  std::optional<platform::SimulatedDeviceNode> client_node_;
  std::optional<platform::SimulatedDeviceNode> server_node_;
};

}  // namespace korvane

#endif  // KORVANE_SIMULATOR_SIMULATED_LINK_H_
