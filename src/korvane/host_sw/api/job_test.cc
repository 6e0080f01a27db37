/*
 * Runs jobs from end to end on simulated hardware and checks results, errors, time limits and what
 * is logged or recorded. The usual path is to fill the input, make a job, set its parameters,
 * execute it directly or through the device's queue, and compare the output with the input. To
 * cause trouble, tests replace the simulated program or spoil answers of the driver or the linked
 * chip. Command line options outlast a run, so tests that set one set it once more at the end, and
 * some tests run in a process of their own.
 */
#include "korvane/host_sw/api/job.h"

#include <atomic>
#include <cstdio>
#include <cstring>
#include <iterator>
#include <random>
#include <set>
#include <string>
#include <utility>
#include <vector>

#include "absl/strings/str_join.h"
#include "absl/time/clock.h"
#include "absl/time/time.h"
#include "base/log_capture.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "korvane/base/message_damage.h"
#include "korvane/base/new_process.h"
#include "korvane/base/temp_folder.h"
#include "korvane/host_sw/api/adding_graph.h"
#include "korvane/host_sw/api/execution_platform.h"
#include "korvane/host_sw/api/imx.h"
#include "korvane/host_sw/api/node.h"
#include "korvane/host_sw/api/pending_commands.h"
#include "korvane/host_sw/api/summing_graph.h"
#include "korvane/host_sw/command/hal/simulated_command_processor.h"
#include "korvane/host_sw/hal/driver_interface.h"
#include "korvane/host_sw/profile/profile_reader.h"
#include "korvane/host_sw/profile/profiler.h"
#include "korvane/simulator/simulated_ipu.h"
#include "korvane/simulator/simulated_program.h"
#include "platform/simulated_device_node.h"

namespace imx_internal {
namespace {

using testing::Each;
using testing::ElementsAre;

TEST(JobTest, RunsWideImagesInStripesDirectlyAndQueued) {
  AddingGraph adding(AddingGraph::Place::kHere, /*height=*/480);
  EXPECT_EQ(adding.graph()->stripes->size(), 2u);
  adding.FillInput();
  ImxJob* const job = adding.MakeJob();
  // amount has not been set yet, and the output then equals the input. Setting it to 1 makes each
  // pixel differ by 1, and the queued run of the same job must give the same.
  EXPECT_EQ(ImxExecuteJob(job), IMX_SUCCESS);
  EXPECT_THAT(adding.TakeDifference(), Each(0));
  ASSERT_EQ(AddingGraph::Set("amount", 1, job), IMX_SUCCESS);
  EXPECT_EQ(ImxExecuteJob(job), IMX_SUCCESS);
  EXPECT_THAT(adding.TakeDifference(), Each(1));
  EXPECT_EQ(ImxExecuteJobAsync(job), IMX_SUCCESS);
  EXPECT_EQ(ImxWaitForQueueEmpty(adding.device()), IMX_SUCCESS);
  EXPECT_THAT(adding.TakeDifference(), Each(1));
  EXPECT_EQ(ImxDeleteJob(job), IMX_SUCCESS);
}

class OtherChipTest : public testing::TestWithParam<AddingGraph::Place> {
 protected:
  // This machine may be busy.
  static void AllowMinutes() {
    // Takes no device, so it holds beyond the one under test; the test that calls it runs in a new
    // process.
    SetExecutionPlatform(common::hardware::ExecutionPlatform::EMULATION);
  }
};

TEST_P(OtherChipTest, RunsJobs) {
  base::RunInNewProcess([] {
    AddingGraph adding(GetParam());
    AllowMinutes();
    adding.FillInput();
    ImxJob* const job = adding.MakeJob();
    EXPECT_EQ(AddingGraph::Set("amount", 1, job), IMX_SUCCESS);
    EXPECT_EQ(ImxExecuteJob(job), IMX_SUCCESS);
    EXPECT_THAT(adding.TakeDifference(), Each(1));
    EXPECT_EQ(ImxExecuteJobAsync(job), IMX_SUCCESS);
    EXPECT_EQ(ImxWaitForQueueEmpty(adding.device()), IMX_SUCCESS);
    EXPECT_THAT(adding.TakeDifference(), Each(1));
    ImxDeleteJob(job);
  });
}

INSTANTIATE_TEST_SUITE_P(Job, OtherChipTest,
                         testing::Values(AddingGraph::Place::kLinkedChip,
                                         AddingGraph::Place::kOtherChip),
                         [](const auto& info) {
                           return info.param == AddingGraph::Place::kOtherChip
                                      ? "JobQueues"
                                      : "Link";
                         });

TEST(JobTest, LeavesTheProcessorsOfOtherDevicesAlone) {
  base::RunInNewProcess([] {
    int32_t ids[] = {0, 1, 2, 3, 4, 5, 6, 7};
    ImxDeviceDescription units;
    units.core_resource_description_mode = IMX_SPECIFIC_RESOURCES_DESCRIPTION;
    // Each entry is a pointer and a count. This device gets ids 1 and 2, then 0, then 0 to 3; the
    // other one gets 3, then 1, then 4 to 7. No list overlaps its counterpart, so both devices can
    // exist at once.
    units.core_ids = {{&ids[1], 2}, {ids, 1}, {ids, 4}};
    SummingGraph summing(korvane::kMirlox, SimulatedDevice::Place::kOtherChip,
                         units);
    units.core_ids = {{&ids[3], 1}, {&ids[1], 1}, {&ids[4], 4}};
    ImxDevice* other = nullptr;
    ASSERT_EQ(ImxGetDeviceWithOptions(&units, 0, nullptr, &other), IMX_SUCCESS);

    summing.ipu().SetProgramRunner(
        [run = korvane::MakeProgramRunner({})](int32_t stp_id,
                                               korvane::SimulatedUnits* all) {
          return stp_id == 3 ? korvane::SimulatedProgramState::kWaits
                             : run(stp_id, all);
        });
    other->hal()->StartProcessor(3);
    // Processor 3 has to be on before the summing job starts, or the check of enabled at the end
    // would not show that the job left it alone.
    EXPECT_TRUE(CompletePendingCommands(other->hal()));
    const SummingGraph::Images images(64, 16);
    EXPECT_EQ(summing.Run(summing.Compile(images).get(), images),
              images.ExpectedOutput());
    EXPECT_TRUE(summing.ipu().units().processor(3).enabled);
    EXPECT_EQ(ImxReleaseDevice(other), IMX_SUCCESS);
  });
}

// The first answers are those to its copies.
TEST(LinkedChipTest, ALostAnswerCostsAJobNoMoreThanItsTime) {
  base::RunInNewProcess([] {
    AddingGraph adding(AddingGraph::Place::kLinkedChip);
    for (const int answer : {1, 2, 3}) {
      adding.FillInput();
      ImxJob* const job = adding.MakeJob();
      // Setting num_times to 0 loses the answer. Whether the job then fails or recovers is left
      // open, so its result goes unchecked and only the time counts.
      adding.processor().SpoilAnswer(answer,
                                     [](auto* lost) { lost->num_times = 0; });
      const absl::Time start = absl::Now();
      ImxExecuteJob(job);
      EXPECT_LT(absl::Now() - start, absl::Seconds(10));
      adding.processor().SpoilAnswer(answer, nullptr);
      ImxDeleteJob(job);
    }
  });
}

// Each kind of event once, as "type: log info (description)".
std::set<std::string> DescribeEvents(const std::string& profile) {
  using profiler::KorvaneTimeslice;
  // The set drops repeats and sorts, so the expected list must be in byte order: "Async" comes
  // before "One". Without log info two spaces meet, as in "AP_WRITE:  (phase)".
  std::set<std::string> events;
  for (const auto& event : korvane::ReadProfile(profile)) {
    const auto& details = event.GetExtension(KorvaneTimeslice::korvane);
    events.insert(KorvaneTimeslice::EventType_Name(details.type()) + ": " +
                  details.log_info() + " (" + event.description() + ")");
  }
  return events;
}

TEST(JobTest, TellsTheProfileWhatTakesTime) {
  base::RunInNewProcess([] {
    const base::TempFolder folder;
    korvane::Profiler& profiler = korvane::Profiler::GetInstance();
    profiler.SetOutput(folder.PathOf("profile"));
    profiler.SetPhaseName("phase");
    {
      // The block ends the graph and its device before Close, which in turn comes before the file
      // is read.
      AddingGraph adding(AddingGraph::Place::kOtherChip);
      ImxJob* const job = adding.MakeJob();
      // A job that is over when the wait begins takes no time there.
      adding.device()->job_queue().EnqueueCleanUp([] {
        // Holds up the job behind it. On a queue already empty, WaitForQueueEmpty has no item to
        // wait for and records no "One job queue item" event.
        absl::SleepFor(absl::Seconds(1));
        return IMX_SUCCESS;
      });
      ImxExecuteJobAsync(job);
      ImxWaitForQueueEmpty(adding.device());
      ImxDeleteJob(job);
    }
    profiler.Close();
    EXPECT_THAT(
        DescribeEvents(folder.PathOf("profile")),
        ElementsAre(
            "AP_JOB_SETUP:  (phase)", "AP_JOB_WAIT:  (phase)",
            "AP_JOB_WRITE:  (phase)", "AP_WRITE:  (phase)",
            "ASYNC_TASK: Async wait completed (JobQueue)",
            "ASYNC_TASK: One job queue item async wait completed (JobQueue: )",
            "BUFFER_MALLOC: malloc (phase)",
            "CONFIG_TASK: AP IPU configuration (phase)",
            "CONFIG_TASK: IPU initialization (phase)",
            "GRAPH_COMPILE: Compile graph (graph0_adding)",
            "GRAPH_CREATE: Create graph (graph0_adding)",
            "IMXB_H2D: Imx Buffer Copy Host-to-Device; size: 32 (phase)",
            "IMXB_H2D: Imx Buffer Copy Host-to-Device; size: 65536 (phase)",
            "IPU_TASK: AP IPU execution (phase)",
            "STRIPE_TASK: Patch Job for Stripe: 0 (phase)",
            "STRIPE_TASK: Patch Job for Stripe: 1 (phase)",
            "TAVIK_CONFIG: IPU configuration (phase)",
            "TAVIK_EXECUTE: IPU execution (phase)"));
  });
}

TEST(JobTest, KeepsItsParametersWhileOthersRun) {
  AddingGraph adding;
  adding.FillInput();
  ImxJob* const jobs[] = {adding.MakeJob(), adding.MakeJob()};
  ASSERT_EQ(AddingGraph::Set("amount", 1, jobs[0]), IMX_SUCCESS);
  ASSERT_EQ(AddingGraph::Set("amount", 2, jobs[1]), IMX_SUCCESS);
  // Job 0 runs again after job 1, so the expected differences are 1, 2 and 1. A parameter left
  // over from job 1 would show as a 2 in the last run.
  for (const int i : {0, 1, 0}) {
    EXPECT_EQ(ImxExecuteJob(jobs[i]), IMX_SUCCESS);
    EXPECT_THAT(adding.TakeDifference(), Each(i + 1));
  }
  for (ImxJob* job : jobs) ImxDeleteJob(job);
}

TEST(JobTest, WaitsForWhatIsQueued) {
  AddingGraph adding;
  // Written on the queue's thread and read where the program runs. The 50 ms make it likely that
  // the direct run is asked for while the queued item is still busy.
  std::atomic<bool> is_busy = true;
  adding.ipu().SetProgramRunner(
      [&, run = AddingGraph::MakeProgramRunner()](
          int32_t stp_id, korvane::SimulatedUnits* units) {
        EXPECT_FALSE(is_busy);
        return run(stp_id, units);
      });
  adding.device()->job_queue().Enqueue([&] {
    absl::SleepFor(absl::Milliseconds(50));
    is_busy = false;
    return IMX_SUCCESS;
  });
  ImxJob* const job = adding.MakeJob();
  EXPECT_EQ(ImxExecuteJob(job), IMX_SUCCESS);
  ImxDeleteJob(job);
}

TEST(JobTest, NeedsALargeEnoughBufferForEachImage) {
  AddingGraph adding;
  ImxJob* job = nullptr;
  ASSERT_EQ(ImxCreateJob(adding.graph(), &job), IMX_SUCCESS);
  EXPECT_EQ(ImxExecuteJob(job), IMX_FAILURE);
  // While a node lacks a buffer, binding none or only one of the two fails. Once both have one,
  // the same empty call succeeds further down, as the earlier bindings stay.
  EXPECT_EQ(ImxSetJobBuffers(job, nullptr, 0), IMX_FAILURE);
  auto bindings = adding.MakeBindings();
  EXPECT_EQ(ImxSetJobBuffers(job, bindings.data(), 1), IMX_FAILURE);
  bindings[1].buffer_config.offset_in_bytes = 2;
  EXPECT_EQ(ImxSetJobBuffers(job, bindings.data(), 2), IMX_INVALID_ARGUMENT);
  bindings[1].buffer_config.offset_in_bytes = 0;
  // Tight rows take 2 * kWidth bytes. With 2 more between row starts, the last of h rows ends 2 *
  // (h - 1) bytes later, which the buffer has no room for.
  bindings[1].buffer_config.host_strides_in_bytes[1] =
      2 * AddingGraph::kWidth + 2;
  EXPECT_EQ(ImxSetJobBuffers(job, bindings.data(), 2), IMX_INVALID_ARGUMENT);
  bindings[1].buffer_config.host_strides_in_bytes[1] = 2 * AddingGraph::kWidth;
  EXPECT_EQ(ImxSetJobBuffers(job, bindings.data(), 2), IMX_SUCCESS);
  EXPECT_EQ(ImxSetJobBuffers(job, nullptr, 0), IMX_SUCCESS);
  bindings[0].node = nullptr;
  EXPECT_EQ(ImxSetJobBuffers(job, bindings.data(), 1), IMX_FAILURE);
  ImxDeleteJob(job);
}

TEST(JobTest, RefusesImpossibleScalesAndGoesOnWithTheOldOnes) {
  AddingGraph adding;
  adding.FillInput();
  ImxJob* const job = adding.MakeJob();
  ASSERT_EQ(AddingGraph::Set("amount", 3, job), IMX_SUCCESS);
  // scale_x has not been set yet, and the update refuses what it holds. The job must keep the
  // stripes it had and go on adding its amount, here 3.
  EXPECT_EQ(ImxStaticUpdateImageDimensionsIfNecessary(job), IMX_FAILURE);
  EXPECT_EQ(ImxExecuteJob(job), IMX_SUCCESS);
  EXPECT_THAT(adding.TakeDifference(), Each(3));
  ASSERT_EQ(AddingGraph::Set("scale_x", 1, job), IMX_SUCCESS);
  EXPECT_EQ(ImxStaticUpdateImageDimensionsIfNecessary(job), IMX_SUCCESS);
  EXPECT_EQ(ImxExecuteJob(job), IMX_SUCCESS);
  EXPECT_THAT(adding.TakeDifference(), Each(3));
  ImxDeleteJob(job);
}

// Callers ask for them with each frame.
TEST(JobTest, RecordsNewStripesOnly) {
  const base::TempFolder folder;
  AddingGraph adding;
  ImxJob* const job = adding.MakeJob();
  ASSERT_EQ(AddingGraph::Set("scale_x", 2, job), IMX_SUCCESS);
  auto& profiler = korvane::Profiler::GetInstance();
  // Only the first round meets a new scale; the second asks again with scale_x still 2 and must
  // record nothing. A file for each round keeps the two apart.
  for (const char* const file : {"new", "the same"}) {
    ASSERT_TRUE(profiler.SetOutput(folder.PathOf(file)));
    EXPECT_EQ(ImxStaticUpdateImageDimensionsIfNecessary(job), IMX_SUCCESS);
    profiler.Close();
  }
  EXPECT_NE(base::ReadFile(folder.PathOf("new")), "");
  EXPECT_EQ(base::ReadFile(folder.PathOf("the same")), "");
  ImxDeleteJob(job);
}

TEST(JobTest, ReportsHowLongEachUnitTakes) {
  AddingGraph adding;
  ImxJob* const job = adding.MakeJob();
  std::vector<std::string> lines;
  // Level 0 comes second to show that it silences the timing, and it also leaves the option off
  // for the tests that follow.
  for (const char* const level : {"2", "0"}) {
    const std::string option =
        std::string("--runtime_timing_info_log_level=") + level;
    const char* const options[] = {"", option.c_str()};
    ASSERT_EQ(ImxSetCommandLineOptions(options, 2), IMX_SUCCESS);
    const base::LogCapture log;
    EXPECT_EQ(ImxExecuteJob(job), IMX_SUCCESS);
    lines.push_back(absl::StrJoin(log.Infos(), "\n"));
  }
  // A leading newline pins a name to the start of a line, which works because the messages were
  // joined with newlines. The first and last name may stand anywhere.
  for (const char* const unit :
       {"Overall Interrupt Configuration", "\nDma Channel Id: 0 Configuration",
        "\nStp Id: 1 Interrupt Configuration", "WaitForInterrupts"}) {
    EXPECT_THAT(lines[0], testing::HasSubstr(std::string(unit) + " time"));
  }
  EXPECT_THAT(lines[0], testing::HasSubstr("No mipi streams were configured!"));
  EXPECT_EQ(lines[1], "");
  ImxDeleteJob(job);
}

TEST(JobTest, RunsAsOftenAsDevelopersWant) {
  AddingGraph adding;
  int num_runs = 0;
  adding.ipu().SetProgramRunner(
      [&, run = AddingGraph::MakeProgramRunner()](
          int32_t stp_id, korvane::SimulatedUnits* units) {
        const auto state = run(stp_id, units);
        // A program may be called several times before it ends, so only the ends count as runs.
        if (state == korvane::SimulatedProgramState::kEnds) ++num_runs;
        return state;
      });
  ImxJob* const job = adding.MakeJob();
  // Sets the loop count, clears num_runs and then runs the job, so each count stands for that call
  // alone.
  const auto execute = [&](const char* count, auto* run) {
    const std::string option = std::string("--job_execute_loop_count=") + count;
    const char* const options[] = {"", option.c_str()};
    EXPECT_EQ(ImxSetCommandLineOptions(options, 2), IMX_SUCCESS);
    num_runs = 0;
    return run(job);
  };
  EXPECT_EQ(execute("3", &ImxExecuteJob), IMX_SUCCESS);
  EXPECT_EQ(num_runs, 3 * 2);  // There are two stripes.
  EXPECT_EQ(execute("3", &ImxExecuteJobAsync), IMX_INVALID_ARGUMENT);
  EXPECT_EQ(execute("-1", &ImxExecuteJob), IMX_INVALID_ARGUMENT);
  // Moved to the host first, so that IsOnDevice shows what zero rounds do: no program runs, yet
  // the output counts as on the device.
  adding.output()->MarkOnHost();
  EXPECT_EQ(execute("0", &ImxExecuteJob), IMX_SUCCESS);
  EXPECT_EQ(num_runs, 0);
  EXPECT_TRUE(adding.output()->IsOnDevice());
  // Leaves the loop count at 1 for the tests that follow.
  EXPECT_EQ(execute("1", &ImxExecuteJob), IMX_SUCCESS);
  ImxDeleteJob(job);
}

TEST(JobTest, EndsInTimeIfAProgramHangs) {
  AddingGraph adding;
  adding.ipu().SetProgramRunner([](int32_t, korvane::SimulatedUnits*) {
    return korvane::SimulatedProgramState::kWaits;
  });
  ImxJob* const job = adding.MakeJob();
  EXPECT_EQ(ImxExecuteJobWithTimeout(job, 1000000), IMX_TIMEOUT);
  EXPECT_FALSE(adding.output()->IsOnDevice());
  // The queue ends with it, but buffers can still be deleted there.
  EXPECT_EQ(ImxExecuteJobAsyncWithTimeout(job, 1000000), IMX_SUCCESS);
  EXPECT_EQ(ImxWaitForQueueEmpty(adding.device()), IMX_TIMEOUT);
  ImxDeviceBuffer* buffer = nullptr;
  ASSERT_EQ(ImxCreateDeviceBuffer(5000, 0, &buffer), IMX_SUCCESS);
  // The deletion is accepted although the job before it failed. The wait after it gives
  // IMX_TIMEOUT again, since the queue keeps its first error and no later success replaces it.
  EXPECT_EQ(ImxDeleteDeviceBufferAsync(buffer, adding.device()), IMX_SUCCESS);
  EXPECT_EQ(ImxWaitForQueueEmpty(adding.device()), IMX_TIMEOUT);
  ImxDeleteJob(job);
}

TEST(JobTest, CannotBeDeletedWhileItRuns) {
  AddingGraph adding;
  std::atomic<bool> has_ended = false;
  adding.ipu().SetProgramRunner(
      [&, run = AddingGraph::MakeProgramRunner()](
          int32_t stp_id, korvane::SimulatedUnits* units) {
        const auto state = run(stp_id, units);
        // The pause comes before has_ended is set, so a deletion that did not wait for the queued
        // run would return while it is still false.
        absl::SleepFor(absl::Milliseconds(20));
        has_ended = state == korvane::SimulatedProgramState::kEnds;
        return state;
      });
  ImxJob* const job = adding.MakeJob();
  EXPECT_EQ(ImxExecuteJobAsync(job), IMX_SUCCESS);
  EXPECT_EQ(ImxDeleteJob(job), IMX_SUCCESS);
  EXPECT_TRUE(has_ended);
}

TEST(JobTest, RunsInTheQueueWithWhatItHadThen) {
  AddingGraph adding;
  adding.FillInput();
  ImxJob* const job = adding.MakeJob();
  ASSERT_EQ(AddingGraph::Set("amount", 1, job), IMX_SUCCESS);
  // Keeps the job waiting while amount goes from 1 to 2. The result must be 1, so the values are
  // taken when the job is queued, not when it runs.
  adding.device()->job_queue().Enqueue([] {
    absl::SleepFor(absl::Milliseconds(50));
    return IMX_SUCCESS;
  });
  EXPECT_EQ(ImxExecuteJobAsync(job), IMX_SUCCESS);
  ASSERT_EQ(AddingGraph::Set("amount", 2, job), IMX_SUCCESS);
  EXPECT_EQ(ImxWaitForQueueEmpty(adding.device()), IMX_SUCCESS);
  EXPECT_THAT(adding.TakeDifference(), Each(1));
  ImxDeleteJob(job);
}

TEST(JobTest, LeavesNoWorkToTheNextOneWhenItFails) {
  AddingGraph adding;
  ImxJob* const job = adding.MakeJob();
  adding.FillInput();
  const auto run = AddingGraph::MakeProgramRunner();
  bool has_ended = false;  // The first stripe's.
  adding.ipu().SetProgramRunner(
      [&](int32_t stp_id, korvane::SimulatedUnits* units) {
        // Once the first stripe has ended, this returns before has_ended can be written again, so
        // the second stripe hangs for good.
        if (has_ended) return korvane::SimulatedProgramState::kWaits;
        const auto state = run(stp_id, units);
        has_ended = state == korvane::SimulatedProgramState::kEnds;
        return state;
      });
  EXPECT_EQ(ImxExecuteJobWithTimeout(job, 1000000), IMX_TIMEOUT);
  EXPECT_TRUE(has_ended);
  // Asked while the hanging program is still in place, so the processors are not idle merely
  // because a program came to its end.
  EXPECT_TRUE(adding.device()->hal()->WaitForAllProcessorsIdle());
  adding.ipu().SetProgramRunner(run);
  EXPECT_EQ(ImxExecuteJob(job), IMX_SUCCESS);
  EXPECT_THAT(adding.TakeDifference(), Each(0));
  ImxDeleteJob(job);
}

// The numbers of one answer in a few are wrong.
TEST(JobTest, SurvivesWrongAnswersOfTheDriver) {
  namespace driver = imx_hal::driver;
  AddingGraph adding;
  ImxJob* const job = adding.MakeJob();
  std::mt19937 random = base::DamageSeed();
  {
    // Damages answers only while this block lasts, so the run after it shows whether the job and
    // its device can still be used.
    const platform::SpoiledAnswers spoiled([&](uint32_t request,
                                               uintptr_t argument) {
      constexpr uint32_t kAnswers = 0x80000000;  // Those that fill a record.
      // Bits 8 to 15 say which driver a request is for, bits 16 to 29 how many bytes its record
      // has. The random draw comes last in the test below, so requests that are passed over use up
      // no numbers.
      const bool is_of_ipu =
          (request >> 8 & 0xff) == (driver::kGetCapabilities >> 8 & 0xff);
      if (!is_of_ipu || (request & kAnswers) == 0 || random() % 4 != 0) return;
      size_t size = request >> 16 & 0x3fff;
      // The entries are not in the size that the request gives; two are added so that they can be
      // hit, too.
      if (request == driver::kWaitForInterrupts) {
        size += 2 * sizeof(driver::InterruptWait::Entry);
      }
      // Small counts, and the upper ends of the signed and unsigned ranges. 0xffffffff is -1 where
      // it is read as signed.
      constexpr uint32_t kNumbers[] = {0, 1, 2, 100, 0x7fffffff, 0xffffffff};
      const uint32_t number = kNumbers[random() % std::size(kNumbers)];
      // Overwrites a whole 4-byte word. For 24 bytes it is one of the words 0 to 5, so the offset
      // is at most 20 and the write ends inside the record.
      std::memcpy(
          reinterpret_cast<uint8_t*>(argument) + random() % (size / 4) * 4,
          &number, sizeof(number));
    });
    // Any result will do here; the timeout bounds a run that was misled.
    for (int i = 0; i < 30; ++i) ImxExecuteJobWithTimeout(job, 1000000);
  }
  adding.FillInput();
  EXPECT_EQ(ImxExecuteJob(job), IMX_SUCCESS);
  EXPECT_THAT(adding.TakeDifference(), Each(0));
  ImxDeleteJob(job);
}

// A program stalls to say something, and then goes on.
TEST(JobTest, LetsProgramsPrint) {
  AddingGraph adding;
  // The 5 in the key is the payload that the runner below leaves in the processor. The text is a
  // literal with its quotes and escapes, which do not appear in print: a real newline comes out.
  adding.graph()->debug_statements[{1, 5}] = {16, {"\"here I am\\n\""}};
  bool has_printed = false;
  const auto add = AddingGraph::MakeProgramRunner();
  adding.ipu().SetProgramRunner(
      [&](int32_t stp_id, korvane::SimulatedUnits* units) {
        // std::exchange returns the old value, so the first call stalls with the payload and later
        // ones run the adding program.
        if (!std::exchange(has_printed, true)) {
          units->processor(stp_id).interrupt_payload = 5;
          return korvane::SimulatedProgramState::kStalls;
        }
        return add(stp_id, units);
      });
  adding.FillInput();
  ImxJob* const job = adding.MakeJob();
  testing::internal::CaptureStdout();
  EXPECT_EQ(ImxExecuteJob(job), IMX_SUCCESS);
  std::fflush(stdout);
  EXPECT_EQ(testing::internal::GetCapturedStdout(), "here I am\n");
  EXPECT_THAT(adding.TakeDifference(), Each(0));
  ImxDeleteJob(job);
}

// Fetches what the host has elsewhere when the job begins.
TEST(JobTest, FinishesDeferredCopies) {
  AddingGraph adding;
  adding.FillInput();
  const std::vector<uint16_t> pixels(adding.TakeDifference().size(), 41);
  ImxCopyDeviceBufferInfo copy_info;
  // The pixels are read when the job begins, so they must live until then. As amount is not set,
  // the 41s come out unchanged.
  ASSERT_EQ(ImxCopyDeviceBufferFromHostVaddrDeferred(
                adding.device(), &copy_info, pixels.data(), adding.input()),
            IMX_SUCCESS);
  ImxJob* const job = adding.MakeJob();
  EXPECT_EQ(ImxExecuteJob(job), IMX_SUCCESS);
  std::vector<uint16_t> result(pixels.size());
  EXPECT_EQ(ImxCopyDeviceBufferToHostVaddr(adding.device(), &copy_info,
                                           adding.output(), result.data()),
            IMX_SUCCESS);
  EXPECT_EQ(result, pixels);
  ImxDeleteJob(job);
}

TEST(JobTest, ShowsDevelopersItsInput) {
  const base::TempFolder folder;
  AddingGraph adding;
  adding.FillInput();
  ImxJob* const job = adding.MakeJob();
  const std::string option = "--dump_path=" + folder.PathOf("");
  // The second round clears the path, so that later tests dump nothing.
  for (const char* const text : {option.c_str(), "--dump_path="}) {
    const char* const options[] = {"", text};
    ASSERT_EQ(ImxSetCommandLineOptions(options, 2), IMX_SUCCESS);
    EXPECT_EQ(ImxExecuteJob(job), IMX_SUCCESS);
  }
  const std::string bytes =
      base::ReadFile(folder.PathOf(adding.graph()->name + "/__in.tmp"));
  // 20 bytes on top of 2 for each pixel: 100 pixels would make 220.
  EXPECT_EQ(bytes.size(), 20 + 2 * adding.TakeDifference().size());
  ImxDeleteJob(job);
}

// No camera is there, so nothing ever comes.
TEST(JobTest, WaitsForCameras) {
  AddingGraph adding;
  ImxCompiledGraph::TransferNode& input = adding.graph()->transfer_nodes[0];
  // A copy, so that changing the storage and conversion leaves the original node as it is. The
  // graph and the binding below must both point to it.
  ImxNode link = *input.node;
  link.storage = {IMX_UINT10, IMX_LAYOUT_PACKED_UINT10};
  link.conversion = IMX_CONVERT_LOWBITS;
  input.node = &link;
  input.source = common::hardware::DMA_CHANNEL_TERMINAL_MIPI;
  input.mipi = ImxCompiledGraph::MipiStream{/*id=*/5, {}};
  input.mipi->config.stripe_height = 4;
  ImxJob* job = nullptr;
  ASSERT_EQ(ImxCreateJob(adding.graph(), &job), IMX_SUCCESS);
  auto bindings = adding.MakeBindings();
  bindings[0].node = &link;
  bindings[0].buffer_config = {IMX_MIPI_BUFFER};
  ASSERT_EQ(ImxSetJobBuffers(job, bindings.data(), 2), IMX_SUCCESS);
  EXPECT_EQ(ImxExecuteJob(job), IMX_FAILURE);  // The device has no streams.

  imx_hal::HalInterface* const hal = adding.device()->hal();
  // Once stream 5 and its interrupt are allocated, the job can start. As no pixels come, it now
  // ends with IMX_TIMEOUT and not IMX_FAILURE.
  ASSERT_EQ(hal->AllocateMipiInputStream(5), 0);
  ASSERT_EQ(hal->AllocateInterrupt(
                adding.device()
                    ->ipu_description()
                    .interrupt_desc.GetInterruptForMipiInputStream(5)),
            0);
  EXPECT_EQ(ImxExecuteJobWithTimeout(job, 1000000), IMX_TIMEOUT);
  ImxDeleteJob(job);
}

// The last pixels leave when the wait for them is over.
TEST(JobTest, KeepsLinksOpenUntilItsImagesAreSent) {
  int32_t one[] = {1};
  ImxDeviceDescription units;
  units.core_resource_description_mode = IMX_NUMBER_OF_RESOURCES_DESCRIPTION;
  units.core_counts = {1, 2, 2};
  units.io_resource_description_mode = IMX_NUMBER_OF_RESOURCES_DESCRIPTION;
  units.mipi_outputs = {one, 1};
  const SummingGraph summing(korvane::kTavik, SimulatedDevice::Place::kHere,
                             units);
  const HostImage input(IMX_DMA_INPUT_NODE, 64, 48, {});
  ImxCreateTransferNodeInfo info;
  ImxDefaultCreateTransferNodeInfo(&info);
  info.type = IMX_MIPI_OUTPUT_NODE;
  info.parameter_type = input.node()->parameter_type;
  info.storage = {IMX_UINT10, IMX_LAYOUT_PACKED_UINT10};
  info.conversion = IMX_CONVERT_LOWBITS;
  ImxNode* link = nullptr;
  ASSERT_EQ(ImxCreateTransferNode(&info, &link), IMX_SUCCESS);
  // Names and nodes match by position: __in is the host image, __out the link.
  const CompiledGraphPtr graph = summing.Compile(
      CreateGraph({"[copy]\n!visa\ninput t0 <- __in[x][y][0];\n"
                   "output __out[x][y][0] <- t0;\nterminate;\n"},
                  {"__in", "__out"}, {input.node(), link}));
  ASSERT_NE(graph, nullptr);
  ImxJob* job = nullptr;
  ASSERT_EQ(ImxCreateJob(graph.get(), &job), IMX_SUCCESS);
  const ImxTransferNodeBinding bindings[] = {input.binding(),
                                             {link, {IMX_MIPI_BUFFER}}};
  ASSERT_EQ(ImxSetJobBuffers(job, bindings, 2), IMX_SUCCESS);
  std::string requests;
  {
    namespace driver = imx_hal::driver;
    // Only listens; the answers stay as they are. Enabling assigns and the others append, so the
    // text starts at the last enabling and shows each wait and disabling after it.
    const platform::SpoiledAnswers seen([&](uint32_t request, uintptr_t) {
      if (request == driver::kEnableMipiOutputs) requests = "on";
      if (request == driver::kWaitForInterrupts) requests += " wait";
      if (request == driver::kDisableMipiOutputs) requests += " off";
    });
    // Nobody takes them here.
    EXPECT_EQ(ImxExecuteJobWithTimeout(job, 1000000), IMX_TIMEOUT);
  }
  // The link closes after the wait, even though that timed out. "on off wait" would mean that it
  // closed while pixels were still to be sent.
  EXPECT_EQ(requests, "on wait off");
  ImxDeleteJob(job);
  ImxDeleteNode(link);
}

}  // namespace
}  // namespace imx_internal
