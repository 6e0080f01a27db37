// Cameras that come and go for a while, on an image processor that fails now
// and then. A process for each way to reach it, as that is chosen once.

#include <algorithm>
#include <atomic>
#include <cerrno>
#include <cstdint>
#include <cstdlib>
#include <memory>
#include <optional>
#include <random>
#include <string>
#include <thread>
#include <utility>
#include <vector>

#include "absl/flags/declare.h"
#include "absl/flags/flag.h"
#include "absl/time/clock.h"
#include "absl/time/time.h"
#include "gtest/gtest.h"
#include "ipu_runtime/ipu_hardware.h"
#include "korvane/apps/halide/stand_in_kernels.h"
#include "korvane/base/new_process.h"
#include "korvane/host_sw/command/hal/simulated_command_processor.h"
#include "korvane/host_sw/command/transport/simulated_mirlox_chip.h"
#include "korvane/host_sw/hal/driver_interface.h"
#include "korvane/simulator/simulated_ion.h"
#include "korvane/simulator/simulated_ipu.h"
#include "korvane/simulator/simulated_ipu_driver.h"
#include "platform/simulated_device_node.h"
#include "wireless/android/camera/llv/lib_llv/llv_engine.h"

ABSL_DECLARE_FLAG(bool, force_ipu_path);

namespace wireless_android_camera {
namespace quillrun {
namespace {

using korvane::SimulatedIpu;
using llv::LlvEngine;

constexpr int32_t kWidth = 640, kHeight = 520;
constexpr int kNumCameras = 3;

// A few waits of a second, on a machine that has other work. Lost answers would
// take a minute.
constexpr absl::Duration kPatience = absl::Seconds(30);

// Half of each result is the frame, half the result before it.
constexpr char kTuning[] = R"({
    "align": {"ipu_align_flag": true},
    "denoise": {"ipu_denoise_flag": true, "chroma_denoise": true,
                "min_current_weight": [0.5], "min_current_weight_uv": 0.5,
                "contrast_boost_region": [1, 1, 1, 1, 1, 1, 1],
                "contrast_boost_scale": [1, 1, 1]}})";

// Its image processor is no emulator: hosts wait minutes for those.
class Machine {
 public:
  explicit Machine(korvane::Chip chip) : ipu_(chip) {
    ipu_.SetProgramRunner([this, run = korvane::MakeProgramRunner(
                                     korvane::halide::GetStandInKernels())](
                              int32_t stp_id, korvane::SimulatedUnits* units) {
      ++num_runs_;
      return ends_early_.exchange(false) ? korvane::SimulatedProgramState::kEnds
                                         : run(stp_id, units);
    });
  }
  virtual ~Machine() = default;

  SimulatedIpu& ipu() { return ipu_; }
  int num_runs() const { return num_runs_; }  // Of programs.

  // One thing goes wrong, now or soon.
  void Fail(uint32_t random) {
    if (random % 4 == 0) {
      ends_early_ = true;
    } else {
      FailOnTheWay(random / 4);
    }
  }
  virtual void FailOnTheWay(uint32_t random) = 0;
  virtual void Repair() { ends_early_ = false; }

 private:
  korvane::SimulatedIon& ion_ = korvane::SimulatedIon::GetInstance();
  SimulatedIpu ipu_;
  std::atomic<bool> ends_early_ = false;
  std::atomic<int> num_runs_ = 0;
};

class MachineWithDriver : public Machine {
 public:
  MachineWithDriver() : Machine(korvane::kTavik) {
    driver_.SetPlatform(false, false);
  }

  void FailOnTheWay(uint32_t random) override {
    driver_.Fail(kWait, EINTR, 5);
    const auto& [request, error] = kFaults[random % std::size(kFaults)];
    driver_.Fail(request, error);
  }
  void Repair() override {
    Machine::Repair();
    for (const auto& [request, error] : kFaults) driver_.Fail(request, 0, 0);
  }

 private:
  static constexpr auto kWait = imx_hal::driver::kWaitForInterrupts;
  static constexpr std::pair<imx_hal::driver::Request, int> kFaults[] = {
      {kWait, ETIMEDOUT},
      {kWait, EIO},
      {kWait, ECANCELED},
      {imx_hal::driver::kSetUpDmaChannel, EIO},
      {imx_hal::driver::kStartProcessor, EIO}};

  korvane::SimulatedIpuDriver driver_{&ipu(), "/dev/korvane"};
};

// Its signals come all the time.
class LinkedMachine : public MachineWithDriver {
 public:
  LinkedMachine() {
    processor_.Listen();
    processor_.link().SetSignals([this] { return ++num_waits_ % 3 != 0; });
  }

  void FailOnTheWay(uint32_t random) override {
    if (random % 4 == 0) {
      LoseAnswerToJob();
    } else {
      MachineWithDriver::FailOnTheWay(random / 4);
    }
  }

 private:
  // Others are waited for much longer.
  void LoseAnswerToJob() {
    processor_.SpoilAnswer(1, [this](auto* answer) {
      const auto& statuses = answer->statuses.statuses();
      if (std::any_of(statuses.begin(), statuses.end(), [](const auto& status) {
            return status.has_irq_wait();
          })) {
        answer->num_times = 0;
      } else {
        LoseAnswerToJob();
      }
    });
  }

  ipu::SimulatedCommandProcessor processor_;
  std::atomic<int> num_waits_ = 0;
};

class MachineWithSecondChip : public Machine {
 public:
  MachineWithSecondChip() : Machine(korvane::kMirlox) {
    chip_.SetIsEmulator(false);
    chip_.SetSignals([this] { return ++num_waits_ % 3 != 0; });
  }

  void FailOnTheWay(uint32_t) override {
    chip_.SpoilNextStatus([](std::string* status) { *status += *status; });
  }
  void Repair() override {
    Machine::Repair();
    chip_.SpoilNextStatus(nullptr);
  }

 private:
  ipu::SimulatedMirloxChip chip_{&ipu()};
  std::atomic<int> num_waits_ = 0;
};

// A camera's frames of one value, and what comes of them.
class Camera {
 public:
  Camera()
      : engine_(LlvEngine::Create(kWidth, kHeight, kTuning, llv::k845Device)) {}

  // Whether it was denoised there. Else it must be as it came.
  bool Film(uint8_t value) {
    frame_.y.Fill(value);
    frame_.uv.Fill(value);
    const absl::Time start = absl::Now();
    EXPECT_TRUE(engine_->Process(frame_, &output_, nullptr));
    EXPECT_LT(absl::Now() - start, kPatience);
    const int denoised = previous_ < 0 ? value : (value + previous_) / 2;
    const int result = output_.y.At(0, 0);
    EXPECT_TRUE(HasOneValue()) << result;
    EXPECT_TRUE(result == denoised || result == value)
        << result << " instead of " << denoised << " or " << int{value};
    previous_ = denoised;
    return result == denoised;
  }

 private:
  bool HasOneValue() const {
    const uint8_t value = output_.y.At(0, 0);
    for (int32_t y = 0; y < kHeight; ++y) {
      for (int32_t x = 0; x < kWidth; ++x) {
        if (output_.y.At(x, y) != value ||
            output_.uv.At(x / 2, y / 2)[x % 2] != value) {
          return false;
        }
      }
    }
    return true;
  }

  const std::unique_ptr<LlvEngine> engine_;
  common::Frame420 frame_ = {{kWidth, kHeight}, {kWidth / 2, kHeight / 2}};
  common::Frame420 output_ = frame_;
  int previous_ = -1;
};

bool DenoisesThere(const Machine& machine) {
  const int num_runs = machine.num_runs();
  Camera camera;
  return camera.Film(100) && camera.Film(200) && machine.num_runs() > num_runs;
}

// It takes a moment after the machine was switched on or repaired, and some
// tries if the machine has much other work.
void AwaitDenoisingThere(const Machine& machine) {
  const absl::Time end = absl::Now() + 5 * kPatience;
  while (!DenoisesThere(machine)) {
    ASSERT_LT(absl::Now(), end);
  }
}

// Cameras have at most 20 frames each, and end when they have fallen back. Now
// and then, something fails.
void FilmMany(int num_frames, uint32_t seed, Machine* machine) {
  std::minstd_rand random(seed);
  std::optional<Camera> camera;
  for (int i = 0; i < num_frames; ++i) {
    if (i % 20 == 0) camera.reset();
    if (!camera.has_value()) camera.emplace();
    if (i % 10 == 5) machine->Fail(random() >> 8);
    if (!camera->Film(static_cast<uint8_t>(100 + i * 50 % 151))) camera.reset();
  }
}

// Of all cameras. DENOISING_SESSION_FRAMES asks for more.
int GetNumFrames() {
  const char* const text = std::getenv("DENOISING_SESSION_FRAMES");
  return text != nullptr ? std::atoi(text) : 60;
}

// Those that stay open when the device has been given back, with what is in the
// memory of a second chip.
int CountFilesWithoutDevice() {
  auto& hardware = ipu_runtime::IpuHardware::GetInstance();
  EXPECT_EQ(hardware.AcquireCounted(), 0);
  EXPECT_EQ(hardware.ReleaseCounted(), 0);
  return platform::CountOpenSimulatedFiles();
}

template <typename SomeMachine>
void RunSession() {
  // On machines with a second chip, too.
  absl::SetFlag(&FLAGS_force_ipu_path, true);
  korvane::halide::RegisterStandInGraphs();
  {
    SomeMachine machine;
    AwaitDenoisingThere(machine);
    const int num_files = CountFilesWithoutDevice();

    std::vector<std::thread> cameras;
    for (int i = 0; i < kNumCameras; ++i) {
      cameras.emplace_back(&FilmMany, GetNumFrames() / kNumCameras, i + 1,
                           &machine);
    }
    for (std::thread& camera : cameras) camera.join();

    machine.Repair();
    AwaitDenoisingThere(machine);
    EXPECT_EQ(CountFilesWithoutDevice(), num_files);
    EXPECT_EQ(machine.ipu().Allocate(&machine,
                                     {{SimulatedIpu::kProcessor, 0x1fe},
                                      {SimulatedIpu::kLineBufferPool, 0x1ff},
                                      {SimulatedIpu::kDmaChannel, 0xffff}},
                                     absl::ZeroDuration()),
              0);
  }
}

struct Session {
  const char* name;
  void (*run)();
};

class DenoisingSessionTest : public testing::TestWithParam<Session> {};

TEST_P(DenoisingSessionTest, SurvivesWhateverFails) {
  base::RunInNewProcess(GetParam().run);
}

INSTANTIATE_TEST_SUITE_P(
    Machines, DenoisingSessionTest,
    testing::Values(Session{"Driver", &RunSession<MachineWithDriver>},
                    Session{"Link", &RunSession<LinkedMachine>},
                    Session{"SecondChip", &RunSession<MachineWithSecondChip>}),
    [](const auto& info) { return std::string(info.param.name); });

}  // namespace
}  // namespace quillrun
}  // namespace wireless_android_camera
