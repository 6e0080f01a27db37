/*
 * Uploads small programs and blobs to a simulated device and reads the memories of one processor
 * back. AddBlob collects data in the application, Upload sends everything collected so far, and
 * the tests compare single values with positions worked out by hand. Together they cover runs of
 * scalars, tables, separate values for lanes, the return of pooled images after errors and the
 * byte order of programs.
 */
#include "korvane/host_sw/api/processor_upload.h"

#include <cstring>
#include <map>
#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "base/flags.h"
#include "base/log_capture.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "korvane/host_sw/api/image_description.h"
#include "korvane/host_sw/api/memory_allocator.h"
#include "korvane/host_sw/api/simulated_device.h"

namespace imx_internal {
namespace {

using common::hardware::IpuMemoryType;
using korvane::mapping::CompiledApplication;
using korvane::mapping::DataBlob;

// Each test gets its own device and an empty application, and all of its data goes to processor
// kStp.
class ProcessorUploadTest : public testing::Test {
 protected:
  static constexpr int32_t kStp = 3;

  // Offsets are in bytes, extents in values. The application owns the blob; the returned pointer
  // lets a test change it between uploads.
  DataBlob* AddBlob(std::vector<int32_t> extents, IpuMemoryType memory,
                    int32_t offset, std::vector<int16_t> values) {
    auto blob = std::make_unique<DataBlob>("data", "buffer");
    blob->set_data_type(common::software::DATA_TYPE_INT16);
    EXPECT_TRUE(blob->SetExtents(std::move(extents)).ok());
    EXPECT_TRUE(blob->AddIpuLocation(
                        {{{common::hardware::STP_NODE, kStp}, memory}, offset})
                    .ok());
    const auto* const bytes = reinterpret_cast<const uint8_t*>(values.data());
    blob->SetHostBuffer({bytes, bytes + 2 * values.size()});
    return application_.AddDataBlob(std::move(blob));
  }

  ImxError Upload() {
    DeviceConfigurationTimers timers;
    return UploadParameters(/*with_vector_data=*/true, &application_,
                            device_.get(), &timers);
  }

  // The offset counts bytes, hence the copy instead of a cast to a pointer to 16-bit values.
  int16_t ReadScalar(IpuMemoryType memory, size_t offset) {
    int16_t value;
    std::memcpy(&value, &processor().memories[memory][offset], sizeof(value));
    return value;
  }

  korvane::SimulatedProcessor& processor() {
    return device_.ipu().units().processor(kStp);
  }

  SimulatedDevice device_{korvane::kTavik, SimulatedDevice::Place::kHere};
  CompiledApplication application_{korvane::PROGRAM_PISA};
};

// Neighbours by their offsets may be in different memories.
TEST_F(ProcessorUploadTest, PutsScalarsIntoTheirMemories) {
  constexpr auto kData = common::hardware::STP_SCALAR_DATA_MEMORY;
  constexpr auto kConstants = common::hardware::STP_SCALAR_CONSTANT_MEMORY;
  AddBlob({1}, kData, 0, {11});
  // Offset 2 is just where the blob before ends, but in the other memory. Joined by offset alone,
  // 22 would land in the data memory, where a 0 is expected below.
  AddBlob({1}, kConstants, 2, {22});
  // Continues the constants at 2, so both blobs can go out as one run of 6 bytes that puts 22, 33
  // and 44 at 2, 4 and 6.
  AddBlob({2}, kConstants, 4, {33, 44});
  AddBlob({2}, kData, 2046, {55, 66});
  ASSERT_EQ(Upload(), IMX_SUCCESS);
  EXPECT_EQ(ReadScalar(kData, 0), 11);
  EXPECT_EQ(ReadScalar(kData, 2), 0);
  EXPECT_EQ(ReadScalar(kConstants, 2), 22);
  EXPECT_EQ(ReadScalar(kConstants, 6), 44);
  // One may begin in the first and end in the second.
  EXPECT_EQ(ReadScalar(kData, 2046), 55);
  EXPECT_EQ(ReadScalar(kConstants, 0), 66);
  // Far behind the end of the memory. The earlier blobs are sent again as well, but the upload as
  // a whole has to fail.
  AddBlob({1}, kData, 1 << 20, {1});
  EXPECT_EQ(Upload(), IMX_FAILURE);
}

// Groups of 4 x 2 lanes share a table: with four partitions, rows of groups
// have every fourth value each, in turn.
TEST_F(ProcessorUploadTest, DealsTablesOutAmongTheLanes) {
  std::vector<int16_t> values(40);
  for (size_t i = 0; i < values.size(); ++i) values[i] = 100 + i;
  // Offset 512 is entry 1, since 256 lanes of 2 bytes make up an entry.
  DataBlob* const table =
      AddBlob({40}, common::hardware::STP_VECTOR_BROADCAST_MEMORY, 512, values);
  const auto at = [this](int32_t x, int32_t y, int32_t entry) {
    return processor().lane_memory.At(x, y, entry);
  };
  // Undivided, each entry takes 8 values, so 40 values fill entries 1 to 5 and every group has the
  // same copy. Lane (4, 2) is the first of its group, and its fifth entry holds value 4 * 8 = 32.
  ASSERT_EQ(Upload(), IMX_SUCCESS);
  EXPECT_EQ(at(0, 0, 1), 100);
  EXPECT_EQ(at(3, 1, 1), 107);
  EXPECT_EQ(at(15, 15, 1), 107);
  EXPECT_EQ(at(4, 2, 5), 132);

  // Now an entry takes 4 * 8 = 32 values. Lane (15, 15) is lane 7 of its group in part 3 and gets
  // value 3 + 7 * 4 = 31. Row 8 begins with part 0 again, so its second entry starts at value 32.
  table->SetPartitioning({4, 1}, /*minimum_size=*/32);
  ASSERT_EQ(Upload(), IMX_SUCCESS);
  EXPECT_EQ(at(0, 0, 1), 100);
  EXPECT_EQ(at(1, 0, 1), 104);
  EXPECT_EQ(at(0, 2, 1), 101);
  EXPECT_EQ(at(15, 15, 1), 131);
  EXPECT_EQ(at(0, 8, 2), 132);
  // This would be value 32 + 3 * 4 = 44 of 40. The first upload put 111 here, so the 0 also shows
  // that nothing of it remains.
  EXPECT_EQ(at(3, 0, 2), 0);  // Behind the end.
  // 40 values are fewer than 64, so the table is undivided again in spite of its four partitions.
  table->SetPartitioning({4, 1}, /*minimum_size=*/64);
  ASSERT_EQ(Upload(), IMX_SUCCESS);
  EXPECT_EQ(at(1, 0, 1), 101);
}

TEST_F(ProcessorUploadTest, GivesEachLaneItsOwnValues) {
  std::vector<int16_t> values(2 * 256);
  for (size_t i = 0; i < values.size(); ++i) values[i] = i;
  AddBlob({16, 16, 2}, common::hardware::STP_VECTOR_MEMORY, 0, values);
  ASSERT_EQ(Upload(), IMX_SUCCESS);
  korvane::SimulatedImage& lanes = processor().lane_memory;
  // Row 1, column 5 is value 1 * 16 + 5; the next entry starts 256 values later.
  EXPECT_EQ(lanes.At(5, 1, 0), 21);
  EXPECT_EQ(lanes.At(5, 1, 1), 256 + 21);
}

// Otherwise the pool would be empty after a while.
TEST_F(ProcessorUploadTest, GivesItsImagesBackAfterFailures) {
  // A multiple of 512 bytes, so the alignment is right and the blob is refused for lack of room,
  // at entry 128. By then an image has already been taken from the pool.
  AddBlob({16, 16, 1}, common::hardware::STP_VECTOR_MEMORY, 64 << 10,
          std::vector<int16_t>(256));
  for (int i = 0; i < 40; ++i) EXPECT_EQ(Upload(), IMX_FAILURE);
  // Without any time to wait, this succeeds only if an image is free right now.
  EXPECT_NE(device_.get()->vector_ram()->Acquire(absl::ZeroDuration()),
            nullptr);
}

TEST_F(ProcessorUploadTest, TurnsTheWordsOfPrograms) {
  std::string words(40, '\0');
  for (size_t i = 0; i < words.size(); ++i) words[i] = static_cast<char>(i);
  std::map<int32_t, ImxCompiledGraph::Program> programs;
  programs[kStp].name = "count";
  // Having an image sends the program by DMA. Its 40 bytes are padded to 64, two units of 32.
  programs[kStp].ram = RamImage::CreateForProgram(
      *MemoryAllocator::GetInstance(),
      {reinterpret_cast<const uint8_t*>(words.data()), words.size()});
  DeviceConfigurationTimers timers;
  const base::LogCapture log;
  // The flag belongs to the process, so it is set back for the tests that follow.
  SetFlagFromText("debug_dump_stp_config", "true", kSetFlag);
  ASSERT_EQ(UploadPrograms(programs, device_.get(), &timers), IMX_SUCCESS);
  SetFlagFromText("debug_dump_stp_config", "false", kSetFlag);
  // Tools look for these lines.
  EXPECT_THAT(log.Infos(), testing::Contains(testing::StartsWith(
                               "Configuring STP at location stp3[")));
  EXPECT_THAT(log.Infos(),
              testing::Contains(testing::EndsWith(
                  " information after dma configuration, before upload:")));
  const auto& memory =
      processor().memories[common::hardware::STP_INSTRUCTION_MEMORY];
  EXPECT_EQ(timers.program.count(kStp), 1u);
  // In the image byte 0 is program byte 15, as each word of 16 bytes is reversed. Finding the
  // original order here means that the transfer turns the words back.
  EXPECT_EQ(memory[0], 0);
  EXPECT_EQ(memory[17], 17);
}

}  // namespace
}  // namespace imx_internal
