/*
 * Records through the real Profiler into a temporary file, closes it and reads it back, so that
 * what is checked is what reached the file. The image processor is played by a fake transport
 * under a command queue: tests look at the commands that were sent and make up the answers with
 * their timestamps. Since the profiler is one object for the whole process, the fixture closes it
 * after each test. The last test checks the clock offset alone, with a host clock that it moves
 * itself.
 */
#include "korvane/host_sw/profile/profiler.h"

#include <string>
#include <utility>
#include <vector>

#include "absl/strings/str_cat.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "korvane/base/temp_folder.h"
#include "korvane/host_sw/command/queue/fake_command_transport.h"
#include "korvane/host_sw/profile/ipu_clock_offset.h"
#include "korvane/host_sw/profile/profile_reader.h"

namespace korvane {
namespace {

using profiler::KorvaneTimeslice;
using profiler::ProfilerTimeslice;

const KorvaneTimeslice& DetailsOf(const ProfilerTimeslice& event) {
  return event.GetExtension(KorvaneTimeslice::korvane);
}

class ProfilerTest : public testing::Test {
 protected:
  ProfilerTest() {
    auto transport = std::make_unique<ipu::FakeCommandTransport>();
    // The transport is handed to the issuer below, so this pointer is for use while issuer_ lives.
    transport_ = transport.get();
    issuer_ = ipu::CommandIssuer::Start(std::move(transport), &recorder_);
    queue_ = ipu::CommandQueue::Create(issuer_.get());
  }
  ~ProfilerTest() override { profiler_.Close(); }

  const base::TempFolder folder_;
  const std::string path_ = folder_.PathOf("profile");
  Profiler& profiler_ = Profiler::GetInstance();
  // Members are destroyed from the last to the first: the queue goes before the issuer that it was
  // created from, and the issuer before the recorder.
  ipu::CommandRecorder recorder_{""};
  ipu::FakeCommandTransport* transport_;
  std::unique_ptr<ipu::CommandIssuer> issuer_;
  std::unique_ptr<ipu::CommandQueue> queue_;
};

TEST_F(ProfilerTest, WritesEventsWhileItHasAnOutput) {
  { const ScopedProfileRecord before({KorvaneTimeslice::AP_READ, ""}); }
  EXPECT_FALSE(profiler_.SetOutput("/nowhere/profile"));
  EXPECT_FALSE(profiler_.IsEnabled());
  ASSERT_TRUE(profiler_.SetOutput(path_));
  profiler_.SetPhaseName("preview");
  { const ScopedProfileRecord timed({KorvaneTimeslice::AP_WRITE, "copy"}); }
  // The path is already in use, so this must not truncate the file; the count of three events
  // below depends on it.
  EXPECT_TRUE(profiler_.SetOutput(path_));
  profiler_.RecordBuffer(KorvaneTimeslice::BUFFER_MALLOC, 5904, -4096,
                         "malloc");
  proto::PerformanceMonitorConfigs configs;
  configs.add_performance_monitor_config()->set_block(
      proto::PERFORMANCE_MONITOR_STP);
  profiler_.RecordPerformanceMonitors(&configs);
  // The message was just lent to the profiler and has to come back whole.
  EXPECT_EQ(configs.performance_monitor_config_size(), 1);
  profiler_.Close();

  const auto events = ReadProfile(path_);
  ASSERT_EQ(events.size(), 3u);
  EXPECT_EQ(events[0].description(), "preview");
  EXPECT_GE(events[0].end_time(), events[0].elapsed_time());
  EXPECT_EQ(DetailsOf(events[0]).type(), KorvaneTimeslice::AP_WRITE);
  EXPECT_EQ(DetailsOf(events[0]).log_info(), "copy");
  EXPECT_EQ(DetailsOf(events[1]).device_buffer().difference(), -4096);
  EXPECT_FALSE(events[1].has_elapsed_time());
  EXPECT_EQ(DetailsOf(events[2])
                .performance_monitors()
                .performance_monitor_config_size(),
            1);
  EXPECT_FALSE(events[2].has_description());
}

// What the image processor answers for the start and the end.
struct ClockCase {
  const char* start;
  const char* end;
  size_t num_events;
};

TEST_F(ProfilerTest, TimesWorkByTheIpuClock) {
  // The first case takes 8000000 - 5000000 ns, or 3000 us. The second runs backwards and the third
  // has 0 for its start, which counts as unknown, so neither is written.
  for (const ClockCase& c : {ClockCase{"5000000", "8000000", 1},
                             {"5000000", "4000000", 0},
                             {"0", "8000000", 0}}) {
    SCOPED_TRACE(c.end);
    ASSERT_TRUE(profiler_.SetOutput(path_));
    {
      const ScopedProfileRecord record({KorvaneTimeslice::TAVIK_EXECUTE, ""},
                                       queue_.get());
      queue_->CreateStpReset(1)->Send();
    }
    queue_->Flush();
    const auto& commands = transport_->sent.back().commands;
    // Start, reset and end, in this order, which is why the answers below go to commands 0 and 2.
    ASSERT_EQ(commands.cmds_size(), 3);
    const auto answer = [&commands](int i, const char* time_ns) {
      return absl::StrCat(
          "statuses { error: ERROR_NONE cmd_id: ", commands.cmds(i).cmd_id(),
          " ctrl_get_timestamp { timestamp_ns: ", time_ns, " } }");
    };
    transport_->Answer(absl::StrCat(answer(0, c.start), answer(2, c.end)));
    profiler_.Close();
    const auto events = ReadProfile(path_);
    ASSERT_EQ(events.size(), c.num_events);
    for (const ProfilerTimeslice& event : events) {
      EXPECT_EQ(event.elapsed_time(), 3000);
    }
  }
}

TEST_F(ProfilerTest, ForgetsWorkThatIsCancelled) {
  ASSERT_TRUE(profiler_.SetOutput(path_));
  {
    const ScopedProfileRecord record({KorvaneTimeslice::TAVIK_EXECUTE, ""},
                                     queue_.get());
  }
  // The queue goes while the output is still open, so an event written on cancellation would show
  // up in the file.
  queue_.reset();
  profiler_.Close();
  EXPECT_EQ(ReadProfile(path_).size(), 0u);
}

// The host's clock goes on while a question and its answer travel.
TEST_F(ProfilerTest, TakesTheFourthSmallestClockOffset) {
  constexpr int64_t kTravelUs = 500;
  int64_t now_us = 1000;
  // Taken from the back: 30, 40, 20, 50, 10. Sorted, index 3 holds 40.
  std::vector<int64_t> offsets_us = {10, 50, 20, 40, 30};
  transport_->answer = [&](const ipu::CommandMessages& commands) {
    now_us += kTravelUs;
    // Half of the travel has passed: at 1500 with offset 30 the answer is 1470000 ns.
    const int64_t time_ns = 1000 * (now_us - offsets_us.back());
    offsets_us.pop_back();
    now_us += kTravelUs;
    return absl::StrCat(
        "statuses { error: ERROR_NONE cmd_id: ", commands.cmds(0).cmd_id(),
        " ctrl_get_timestamp { timestamp_ns: ", time_ns,
        " } } statuses { error: ERROR_NONE cmd_id: ", commands.cmds(1).cmd_id(),
        " }");
  };
  const auto get_now_us = [&now_us] { return now_us; };
  EXPECT_EQ(MeasureIpuClockOffset(queue_.get(), absl::Seconds(20), get_now_us),
            40);
  // Without answers there is no sample to choose from; the short timeout applies to each of the
  // five tries.
  transport_->answer = nullptr;
  EXPECT_EQ(
      MeasureIpuClockOffset(queue_.get(), absl::Milliseconds(1), get_now_us),
      std::nullopt);
}

}  // namespace
}  // namespace korvane
