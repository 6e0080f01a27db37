#include "korvane/host_sw/command/queue/command_recorder.h"

#include <string>

#include "base/log_capture.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "korvane/base/temp_folder.h"

namespace ipu {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;

TEST(CommandRecorderTest, WritesOneFileAndThoseOfBuffers) {
  const base::TempFolder folder;
  const std::string path = folder.PathOf("run.rec");
  {
    CommandRecorder recorder(path);
    ASSERT_TRUE(recorder.IsEnabled());
    CommandMessages commands;
    commands.set_q_id(3);
    recorder.RecordCommands(commands);
    recorder.RecordBufferAlloc(4, 64, 9);
    recorder.RecordBufferRead(9, 0, 4, "read");
    recorder.RecordBufferWrite(9, 0, 0, nullptr);
    recorder.RecordBufferFree(9);
  }
  CommandRecordFile file;
  ASSERT_TRUE(file.ParseFromString(base::ReadFile(path)));
  ASSERT_EQ(file.record_size(), 5);
  EXPECT_EQ(file.record(0).commands().q_id(), 3u);
  EXPECT_EQ(file.record(1).buffer_alloc().align(), 64u);
  EXPECT_EQ(file.record(2).buffer_read().file(), path + "_files/read_0");
  EXPECT_EQ(base::ReadFile(path + "_files/read_0"), "read");
  EXPECT_EQ(file.record(3).buffer_write().file(), path + "_files/write_1");
  EXPECT_EQ(base::ReadFile(path + "_files/write_1"), "");
  EXPECT_EQ(file.record(4).buffer_free().handle(), 9);
}

// Nobody closes it before the process ends, which may be killed.
TEST(CommandRecorderTest, HasWrittenWhatItWasTold) {
  const base::TempFolder folder;
  const std::string path = folder.PathOf("run.rec");
  CommandRecorder recorder(path);
  CommandRecordFile file;
  for (const int num_records : {1, 2}) {
    recorder.RecordBufferFree(9);
    ASSERT_TRUE(file.ParseFromString(base::ReadFile(path)));
    EXPECT_EQ(file.record_size(), num_records);
  }
}

TEST(CommandRecorderTest, GoesWithoutAFile) {
  EXPECT_FALSE(CommandRecorder().IsEnabled());
  base::LogCapture log;
  CommandRecorder recorder("/nowhere/run.rec");
  EXPECT_THAT(log.Errors(),
              ElementsAre(HasSubstr("Failed to create a command recording file "
                                    "at /nowhere/run.rec")));
  recorder.RecordBufferRead(1, 0, 4, "read");
}

}  // namespace
}  // namespace ipu
