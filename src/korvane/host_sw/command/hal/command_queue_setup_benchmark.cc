/*
 * Measures how fast commands pass through a queue, first to a simulated chip and back, then with a
 * fake transport that merely records what is sent. Every iteration handles kNumCommands commands,
 * and the reported rate counts these and not the iterations.
 */
#include <utility>

#include "benchmark/benchmark.h"
#include "korvane/host_sw/command/hal/command_queue_hal.h"
#include "korvane/host_sw/command/hal/command_queue_setup.h"
#include "korvane/host_sw/command/hal/simulated_command_processor.h"
#include "korvane/host_sw/command/queue/fake_command_transport.h"
#include "korvane/host_sw/command/transport/tavik_command_transport.h"
#include "korvane/simulator/simulated_ipu.h"
#include "korvane/simulator/simulated_ipu_driver.h"

namespace ipu {
namespace {

constexpr int kNumCommands = 1000;
constexpr absl::Duration kTimeout = absl::Seconds(60);

// To a chip and back. The line buffers are small, so that setting them up there
// takes little time.
void BM_SetUpLineBuffers(benchmark::State& state) {
  korvane::SimulatedIpu ipu(korvane::kMirlox);
  korvane::SimulatedIpuDriver driver(&ipu, "/dev/korvane");
  SimulatedCommandProcessor processor;
  // Has to come before the issuer starts, which opens its link to this processor.
  processor.Listen();
  CommandRecorder recorder("");
  CommandTimeouts timeouts;
  timeouts.open_link = kTimeout;
  const auto issuer = CommandIssuer::Start(
      std::make_unique<TavikCommandTransport>(timeouts), &recorder);
  CommandQueueSetup setup(issuer.get());
  if (setup.ConfigureHardwareFromDevPath("") != 0) {
    return state.SkipWithError("no image processor");
  }
  const auto hal = setup.CreateHal();
  auto* const queue_hal = static_cast<CommandQueueHal*>(hal.get());
  // Stays pending until the first wait in the loop, which therefore covers 1001 commands, and the
  // later ones 1000 each.
  hal->AllocateLineBufferPool(0);
  common::hardware::LineBufferConfig config;
  config.image_width = config.image_height = 4;
  config.num_components = config.num_consumers = 1;
  config.fb_rows = 4;
  for (auto _ : state) {
    for (int i = 0; i < kNumCommands; ++i) hal->SetupLineBuffer(0, 0, config);
    if (!queue_hal->WaitForPendingCommands(kTimeout)) {
      return state.SkipWithError("failed");
    }
  }
  state.SetItemsProcessed(state.iterations() * kNumCommands);
}
// Much of an iteration is waiting for the chip, which the CPU time of this thread would not show.
BENCHMARK(BM_SetUpLineBuffers)->UseRealTime()->Unit(benchmark::kMillisecond);

// Without a chip, and with a status for each command.
void BM_MatchStatuses(benchmark::State& state) {
  CommandRecorder recorder("");
  auto transport = std::make_unique<FakeCommandTransport>();
  // The issuer takes over the transport, so this pointer is good only as long as the issuer lives.
  FakeCommandTransport* const chip = transport.get();
  const auto issuer = CommandIssuer::Start(std::move(transport), &recorder);
  const auto queue = CommandQueue::Create(issuer.get());
  for (auto _ : state) {
    state.PauseTiming();
    CommandStatusMessages statuses;
    for (int i = 0; i < kNumCommands; ++i) queue->CreateStpReset(1)->Send();
    queue->Flush();
    // Each round has new ids, so the statuses are built from the commands just recorded, while the
    // clock stands still.
    for (const CommandMessage& command : chip->sent.back().commands.cmds()) {
      CommandStatusMessage* const status = statuses.add_statuses();
      status->set_cmd_id(command.cmd_id());
      status->set_error(CommandStatusMessage::ERROR_NONE);
    }
    // Otherwise the record would grow with every iteration.
    chip->sent.clear();
    state.ResumeTiming();
    // The only call that is timed: one message with the statuses of all 1000 commands.
    chip->handler()->OnReceive(statuses);
  }
  state.SetItemsProcessed(state.iterations() * kNumCommands);
}
BENCHMARK(BM_MatchStatuses)->Unit(benchmark::kMicrosecond);

}  // namespace
}  // namespace ipu
