#ifndef KORVANE_HOST_SW_COMMAND_HAL_SIMULATED_COMMAND_PROCESSOR_H_
#define KORVANE_HOST_SW_COMMAND_HAL_SIMULATED_COMMAND_PROCESSOR_H_

#include <cstdint>
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <thread>
#include <vector>

#include "absl/base/thread_annotations.h"
#include "absl/synchronization/mutex.h"
#include "korvane/host_sw/command/proto/command.pb.h"
#include "korvane/host_sw/hal/ipu_hardware_setup.h"
#include "korvane/simulator/simulated_link.h"
#include "korvane/system/comm/comm.h"

namespace ipu {

// What a companion chip does with commands, for tests: it drives its image
// processor through the kernel driver, whose node is simulated as well.
//
//   korvane::SimulatedIpu ipu(korvane::kMirlox);
//   korvane::SimulatedIpuDriver driver(&ipu, "/dev/korvane");
//   SimulatedCommandProcessor processor;
//   processor.Listen();
//
// It sends only the statuses that it must send. Handles of buffers count
// from 1.
class SimulatedCommandProcessor : private tavik::MessageHandler {
 public:
  struct Answer {
    CommandStatusMessages statuses;
    std::string payload;

    // How it is sent, if not properly.
    int num_times = 1;
    std::string garbage;           // Instead of the statuses.
    uint32_t missing_payload = 0;  // Announced, but it never comes.
  };
  using Fault = std::function<void(Answer*)>;

  SimulatedCommandProcessor();
  ~SimulatedCommandProcessor() override;

  // Serves the hosts that come over a simulated link.
  void Listen();
  korvane::SimulatedLink& link() { return *link_; }
  // Changes an answer; the next one is number 1.
  void SpoilAnswer(int number, Fault fault);
  // Leaves the bytes for BUFFER_WRITE where they are.
  void IgnorePayloads() { ignores_payloads_ = true; }

  // Performs commands whose payload is at hand.
  std::vector<Answer> Perform(const CommandMessages& commands,
                              const std::string& payload);

 private:
  struct Buffer {
    int fd;
    uint32_t size;
  };

  void OnReceive(std::unique_ptr<tavik::Message> message) override;
  void Send(Answer answer);

  // Returns 0, a negative errno, or kHasStatus if the status must be sent.
  int Perform(const CommandMessage& command, const std::string& payload,
              CommandStatusMessage* status, std::string* read);
  int Initialize(const std::string& path);
  int PerformBufferCommand(const CommandMessage& command,
                           const std::string& payload,
                           CommandStatusMessage* status, std::string* read);
  int PerformStpCommand(const CommandMessage& command,
                        CommandStatusMessage* status);
  int PerformPmonCommand(const CommandMessage& command,
                         CommandStatusMessage* status);
  int SetUpTransfer(const CommandMessage::DmaSetup& setup);
  int WaitForInterrupts(const CommandMessage::IrqWait& wait,
                        CommandStatusMessage* status);
  int WriteMemory(common::hardware::IpuMemoryLocation location,
                  const std::string& data);
  int ReadMemory(common::hardware::IpuMemoryLocation location, int32_t size,
                 std::string* data);

  std::unique_ptr<imx_hal::IpuHardwareSetup> setup_;
  std::unique_ptr<imx_hal::HalInterface> hal_;
  std::map<int32_t, Buffer> buffers_;
  int32_t last_handle_ = 0;
  bool ignores_payloads_ = false;

  absl::Mutex mutex_;
  std::map<int, Fault> faults_ ABSL_GUARDED_BY(mutex_);  // By answer.
  int next_answer_ ABSL_GUARDED_BY(mutex_) = 1;

  std::optional<korvane::SimulatedLink> link_;
  tavik::Comm comm_{tavik::LinkDevice::Side::kServer};
  std::thread listener_;
};

}  // namespace ipu

#endif  // KORVANE_HOST_SW_COMMAND_HAL_SIMULATED_COMMAND_PROCESSOR_H_
