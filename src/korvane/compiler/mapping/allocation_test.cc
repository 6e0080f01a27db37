/*
 * Checks how a storage node hands out line buffers and base addresses in its pool, and how a DMA
 * node hands out channels. The fixtures own the stages and buffers, and the nodes get plain
 * pointers to them. A test maps slices or stages to a node, asks it to allocate, and compares the
 * places given or the message of the failed status. Several tests then change a buffer or stage
 * that is already mapped and ask again, since a node is expected to go by what it finds at the
 * time of the call.
 */
#include <memory>
#include <string>
#include <vector>

#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "korvane/compiler/mapping/dma_node.h"
#include "korvane/compiler/mapping/storage_node.h"
#include "korvane/compiler/representation/pipeline_buffer.h"
#include "korvane/compiler/representation/pipeline_stage.h"

// How the nodes of a target give out what they have.
namespace korvane::mapping {
namespace {

using common::hardware::DmaDescription;
using common::hardware::LineBufferPoolDescription;
using testing::ElementsAre;
using testing::HasSubstr;

// Buffers of 4 KiB, or so many times that.
class StorageNodeTest : public testing::Test {
 protected:
  StorageNodeTest() { testing::FLAGS_gtest_death_test_style = "threadsafe"; }

  // The id is also the index in buffers_, by which tests find a buffer and expect names such as
  // b0. Its size comes from 512 pixels by 4 rows by 2 bytes, which is 4096; a size of 2 doubles
  // the rows and gives 8192.
  PipelineBuffer* AddBuffer(int num_readers = 1, int size = 1) {
    const auto id = static_cast<int32_t>(buffers_.size());
    buffers_.push_back(std::make_unique<PipelineBuffer>(
        id, "b" + std::to_string(id), PipelineBuffer::INPUT_OUTPUT));
    PipelineBuffer* const buffer = buffers_.back().get();
    // The same stage is entered each time, because what counts here is the number of readers.
    for (int i = 0; i < num_readers; ++i) buffer->AddReader(&stage_);
    buffer->set_image_region({0, 511, 0, 63});
    buffer->set_component_range({0, 0});
    buffer->set_preferred_size({common::hardware::MAPPING_FULLWIDTH,
                                /*fb_rows=*/4 * size, /*reuse_rows=*/0});
    return buffer;
  }

  // 128 KiB are 131072 bytes. Even 31 buffers of the usual size take just 126976, so tests that
  // count line buffers are not stopped by the bytes.
  static LineBufferPoolDescription Pool(int size_kbytes = 128) {
    LineBufferPoolDescription pool;
    pool.size_kbytes = size_kbytes;
    return pool;
  }

  // Asks for a place and keeps the rest of the preferred mapping. kNone leaves that part for the
  // node to choose.
  static void Place(int32_t pool_id, int32_t lb_id, int32_t base_address,
                    PipelineBuffer* buffer) {
    LineBufferMapping mapping = buffer->preferred_mapping();
    mapping.address.pool_id = pool_id;
    mapping.address.lb_id = lb_id;
    mapping.base_address = base_address;
    buffer->set_preferred_mapping(mapping);
  }

  // Declared before buffers_, so it is destroyed after the buffers that have it as a reader.
  PipelineStage stage_ = {0, std::make_unique<DmaOperation>()};
  std::vector<std::unique_ptr<PipelineBuffer>> buffers_;
};

// Buffers lie in the order in which they were added: 8192 bytes for a, then b from there on, 12288
// in all.
TEST_F(StorageNodeTest, LaysBuffersSideBySide) {
  StorageNode node(3, Pool());
  PipelineBuffer* const a = AddBuffer(1, 2);
  PipelineBuffer* const b = AddBuffer();
  node.AddMappedSlice(a, 0);
  node.AddMappedSlice(b, 0);
  EXPECT_TRUE(node.AllocateLineBuffers().ok());
  EXPECT_TRUE(node.VerifyAllocation().ok());
  EXPECT_EQ(node.LineBufferOf(*b, 0), 1);
  EXPECT_EQ(node.GetBaseAddress(*b, 0), 8192);
  EXPECT_THAT(
      node.AllocationToString(),
      HasSubstr("Total used buffer size (bytes): 12288 Total available"));
}

TEST_F(StorageNodeTest, GivesTwoLineBuffersForManyReaders) {
  StorageNode node(3, Pool());
  PipelineBuffer* const given = AddBuffer();
  PipelineBuffer* const first = AddBuffer();
  PipelineBuffer* const chained = AddBuffer(/*num_readers=*/9);
  // The wish for line buffer 0 holds although it names no pool. The others share what is left in
  // their order, so first gets 1 and chained gets 2.
  Place(LineBufferMapping::kNone, 0, LineBufferMapping::kNone, given);
  for (PipelineBuffer* buffer : {given, first, chained}) {
    node.AddMappedSlice(buffer, 0);
  }
  EXPECT_TRUE(node.AllocateLineBuffers().ok());
  EXPECT_EQ(node.LineBufferOf(*given, 0), 0);
  EXPECT_EQ(node.LineBufferOf(*chained, 0), 2);
  EXPECT_EQ(node.LineBufferOf(*first, 0), 1);
}

TEST_F(StorageNodeTest, KeepsGivenPlaces) {
  StorageNode node(3, Pool());
  // Each buffer asks for the line buffer of its own id, but the middle one names no address. It is
  // put right behind the first, at 0 + 4096.
  for (const int32_t base : {0, LineBufferMapping::kNone, 16384}) {
    PipelineBuffer* const buffer = AddBuffer();
    Place(3, buffer->buffer_id(), base, buffer);
    node.AddMappedSlice(buffer, 0);
  }
  EXPECT_TRUE(node.AllocateLineBuffers().ok());
  EXPECT_EQ(node.GetBaseAddress(*buffers_[1], 0), 4096);
  EXPECT_EQ(node.GetBaseAddress(*buffers_[2], 0), 16384);
  // Address 512 lies inside buffer 0, although line buffer 2 comes after it. Addresses have to
  // rise with the numbers of the line buffers.
  Place(3, 2, 512, buffers_[2].get());
  EXPECT_THAT(node.AllocateLineBuffers().message(),
              HasSubstr("organized in the same order"));
  // 127 KiB is address 130048, and 4096 bytes more end at 134144, beyond the 131072 of the pool.
  // The order is right, so allocation succeeds and VerifyAllocation has to notice.
  Place(3, 2, 127 * 1024, buffers_[2].get());
  EXPECT_TRUE(node.AllocateLineBuffers().ok());
  EXPECT_THAT(node.VerifyAllocation().message(), HasSubstr("exceeds"));
  // Line buffer 1 belongs to buffer 1 already, so a second wish for it fails even with the address
  // left open.
  Place(3, 1, LineBufferMapping::kNone, buffers_[2].get());
  EXPECT_THAT(node.AllocateLineBuffers().message(),
              HasSubstr("Line buffer taken: buffer2"));
}

TEST_F(StorageNodeTest, TakesNoMoreThanItHolds) {
  StorageNode node(3, Pool(/*size_kbytes=*/12));
  node.AddMappedSlice(AddBuffer(1, 2), 0);
  // 8192 and 4096 bytes fill the 12288 exactly, which still fits.
  EXPECT_TRUE(node.CanMapSlice(*AddBuffer(), 0));
  PipelineBuffer* const large = AddBuffer(1, 2);
  EXPECT_FALSE(node.CanMapSlice(*large, 0));
  // Mapping does not ask whether the slice fits, so a pool may be overfull until it is verified.
  // Both mapped buffers are equally large, and the message names the earlier one.
  node.AddMappedSlice(large, 0);
  EXPECT_THAT(
      node.VerifyAllocation().message(),
      HasSubstr(
          "exceeds linebuffer pool size: allocated 16384, LBP3 size 12288. "
          "b0 takes most"));
  node.RemoveMappedSlice(*large, 0);
  EXPECT_TRUE(node.VerifyAllocation().ok());
  buffers_[0]->set_component_range({0, 255});
  EXPECT_THAT(node.VerifyAllocation().message(),
              HasSubstr("256 components of 16 bits"));
}

TEST_F(StorageNodeTest, HasOnlySoManyLineBuffers) {
  StorageNode node(3, Pool());
  // With 14 line buffers taken, a plain buffer makes 15 and is welcome, but a chained one needs
  // two and would make 16.
  for (int i = 0; i < 14; ++i) node.AddMappedSlice(AddBuffer(), 0);
  EXPECT_TRUE(node.CanMapSlice(*AddBuffer(), 0));
  PipelineBuffer* const chained = AddBuffer(/*num_readers=*/9);
  EXPECT_FALSE(node.CanMapSlice(*chained, 0));
  // The other way round: two for the chained buffer and 13 plain ones make 15, so not even a plain
  // one fits.
  StorageNode other(4, Pool());
  other.AddMappedSlice(chained, 0);
  for (int i = 0; i < 13; ++i) other.AddMappedSlice(AddBuffer(), 0);
  EXPECT_FALSE(other.CanMapSlice(*AddBuffer(), 0));
  // Two for each number, so that some can be chained.
  for (int i = 14; i < 31; ++i) node.AddMappedSlice(AddBuffer(), 0);
  // Asking CanMapSlice maps nothing, so the node holds 14 + 17 = 31 buffers.
  EXPECT_THAT(node.AllocateLineBuffers().message(), HasSubstr("31 in lbp3"));
}

class DmaNodeTest : public testing::Test {
 protected:
  // In this style a death test starts the program anew and runs the test again up to EXPECT_DEATH
  // in the child process.
  DmaNodeTest() { testing::FLAGS_gtest_death_test_style = "threadsafe"; }

  // A transfer into the pipeline with that many images.
  PipelineStage* AddStage(int num_buffers = 1) {
    const auto id = static_cast<int32_t>(stages_.size());
    stages_.push_back(
        std::make_unique<PipelineStage>(id, std::make_unique<DmaOperation>()));
    for (int i = 0; i < num_buffers; ++i) {
      buffers_.push_back(std::make_unique<PipelineBuffer>(
          static_cast<int32_t>(buffers_.size()), "b",
          PipelineBuffer::INPUT_OUTPUT));
      // The stage becomes the writer of its buffers, and their number decides how many channels it
      // needs.
      buffers_.back()->ConnectWriter(stages_.back().get());
    }
    return stages_.back().get();
  }

  PipelineStage* AddGatherStage(GatherChannelInfo::Type type) {
    PipelineStage* const stage = AddStage();
    stage->dma_operation()->gather_mode = true;
    stage->dma_operation()->gather_channel_info.type = type;
    return stage;
  }

  std::vector<std::unique_ptr<PipelineStage>> stages_;
  std::vector<std::unique_ptr<PipelineBuffer>> buffers_;
};

TEST_F(DmaNodeTest, GathersTakePairsAgainAndAgain) {
  DmaNode node({}, {}, {1, 2, 3, 4, 6, 7}, {});
  PipelineStage* const plain = AddStage();
  PipelineStage* const data = AddGatherStage(GatherChannelInfo::kGatherData);
  PipelineStage* const places =
      AddGatherStage(GatherChannelInfo::kGatherCoordinate);
  // Each round takes three of the six channels. If ClearMapping didn't give them back, the third
  // round would find none.
  for (int i = 0; i < 5; ++i) {
    for (const auto& stage : stages_) node.AddMappedStage(stage.get());
    ASSERT_TRUE(node.AllocateChannels().ok());
    // The coordinates get the lower channel of the pair, although their stage was mapped after the
    // data.
    EXPECT_THAT(node.GetChannelIds(*places), ElementsAre(2));
    EXPECT_THAT(node.GetChannelIds(*data), ElementsAre(3));
    EXPECT_THAT(node.GetChannelIds(*plain), ElementsAre(1));
    EXPECT_TRUE(node.VerifyAllocation().ok());
    node.ClearMapping();
  }
  // The node is empty again, so this is half a pair. AllocateChannels then ends the process
  // instead of returning a status.
  node.AddMappedStage(data);
  EXPECT_DEATH(EXPECT_FALSE(node.AllocateChannels().ok()),
               "Gather Stages must be paired");
}

TEST_F(DmaNodeTest, EveryImageTakesAChannelUnlessOneServesAll) {
  PipelineStage* const stage = AddStage(/*num_buffers=*/3);
  DmaNode node({}, {}, {0, 1, 2}, {});
  node.AddMappedStage(stage);
  ASSERT_TRUE(node.AllocateChannels().ok());
  EXPECT_THAT(node.GetChannelIds(*stage), ElementsAre(0, 1, 2));
  // The first stage holds all three channels, so nothing is left for this one.
  node.AddMappedStage(AddStage());
  EXPECT_THAT(node.AllocateChannels().message(),
              HasSubstr("out of allocated general channels. Stage stage1"));

  DmaDescription dma;
  // One channel now serves all three buffers. The stage is still mapped to the first node, but
  // channels are looked up by node.
  dma.supports_multiple_linebuffers = true;
  DmaNode newer_node(dma, {}, {0, 1, 2}, {});
  newer_node.AddMappedStage(stage);
  ASSERT_TRUE(newer_node.AllocateChannels().ok());
  EXPECT_THAT(newer_node.GetChannelIds(*stage), ElementsAre(0));
}

TEST_F(DmaNodeTest, CamerasUseTheChannelsOfTheirInterface) {
  common::hardware::MipiDescription mipi;
  mipi.input_interfaces = {{0, 2, 0, 16}, {1, 2, 2, 18}};
  // Channel 18 is not among those given, so interface 1 has just 19 to offer, while interface 0
  // has 16 and 17.
  DmaNode node({}, mipi, {0}, {16, 17, 19});
  std::vector<PipelineStage*> stages = {AddStage(), AddStage(), AddStage()};
  for (PipelineStage* stage : stages) node.AddMappedStage(stage);
  // Set after mapping, as the interface is read when channels are allocated.
  stages[0]->set_mipi_interface(0);
  stages[1]->set_mipi_interface(1);
  stages[2]->set_mipi_interface(0);
  ASSERT_TRUE(node.AllocateChannels().ok());
  EXPECT_THAT(node.GetChannelIds(*stages[0]), ElementsAre(16));
  EXPECT_THAT(node.GetChannelIds(*stages[1]), ElementsAre(19));
  EXPECT_THAT(node.GetChannelIds(*stages[2]), ElementsAre(17));
  EXPECT_EQ(MipiInputStreamForChannel(mipi.input_interfaces[1], 19), 3);
  // The only channel of interface 1 is taken by stages[1], interface 2 is not described, and -1
  // names none. All three fail alike.
  for (const int32_t interface : {1, 2, -1}) {
    stages[2]->set_mipi_interface(interface);
    EXPECT_THAT(node.AllocateChannels().message(),
                HasSubstr("No channel left on its interface"));
  }
}

}  // namespace
}  // namespace korvane::mapping
