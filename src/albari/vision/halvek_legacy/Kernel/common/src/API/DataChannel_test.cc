/*
 * Sends numbered carriers through a channel and looks at which come out, in what order and with
 * which flag. Further tests compare the addresses of entries to tell sharing from copying, and
 * write, read, clone and assign a filled channel.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/API/DataChannel.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/API/test_util.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ValueObj.h"

FACE_NAMESPACE_BEGIN

namespace {

epi_CommonDCR carrier(int32 imageIdA) {
  epi_CommonDCR carrier;
  carrier.imageID(imageIdA);
  // Without the flag, a channel with processApprovedOnly set would not queue the carrier.
  carrier.setTopFlag(true);
  return carrier;
}

TEST(DataChannelTest, HandsOutTheOldestUpToItsSize) {
  epi_DataChannel channel;
  channel.in(carrier(0));
  EXPECT_FALSE(channel.out().topFlag());  // A new one has no room.

  channel.maxBufferSize(2);
  // There is room for two, so 3 is dropped and never comes out.
  for (const int32 id : {1, 2, 3}) channel.in(carrier(id));
  EXPECT_TRUE(channel.isFull());
  EXPECT_TRUE(channel.approved());
  for (const int32 id : {1, 2}) {
    const epi_CommonDCR result = channel.out();
    EXPECT_TRUE(result.topFlag());
    EXPECT_EQ(result.imageID(), id);
  }
  const epi_CommonDCR last = channel.out();
  EXPECT_FALSE(last.topFlag());
  // The result of the call before is still there, only its flag is gone.
  EXPECT_EQ(last.imageID(), 2);
  // An empty channel has the range [0,-1], so even 0 is outside.
  EXPECT_THAT(errorOf([&] { channel[0]; }),
              testing::HasSubstr("indexA = '0' is out of range [0,-1]"));
  EXPECT_NE(errorOf([&] { channel.maxBufferSize(-1); }), "");
}

TEST(DataChannelTest, CopiesUnlessToldNotTo) {
  epi_DataChannel channel;
  channel.maxBufferSize(2);
  const epi_CommonDCR first = carrier(1);
  channel.in(first);
  channel.suppressCopy = true;
  const epi_CommonDCR second = carrier(2);
  channel.in(second);
  EXPECT_NE(&channel[0].entries(), &first.entries());
  EXPECT_EQ(&channel[1].entries(), &second.entries());
}

TEST(DataChannelTest, IsStoredAndCopiedWithItsQueue) {
  epi_DataChannel channel;
  channel.maxBufferSize(1000000000);  // Takes no memory.
  channel.suppressCopy = true;
  for (const int32 id : {1, 2}) channel.in(carrier(id));
  for (const esm_IOType ioType : {esm_IO_TEXT, esm_IO_BINARY}) {
    epi_DataChannel other;
    readFrom(written(channel, ioType), other, ioType);
    EXPECT_EQ(written(other), written(channel));
    EXPECT_EQ(other[1].imageID(), 2);
  }
  // Also what would not come in any more.
  channel.suppressCopy = false;
  channel.processApprovedOnly = false;
  // The new carrier is not approved, so it gets in as the third only while processApprovedOnly is
  // off.
  channel.in(epi_CommonDCR());
  channel.processApprovedOnly = true;
  const ebs_ObjectPtr copy = channel.clone();
  EXPECT_EQ(ebs_cast<epi_DataChannel>(*copy)->bufferSize(), 3);
  const auto read = readFrom<epi_DataChannel>(written(channel));
  EXPECT_EQ(read.bufferSize(), 3);
  const epi_DataChannel& self = channel;
  // Without the check for self-assignment, the queue would be cleared before it is copied, and 0
  // carriers would be left.
  channel = self;
  EXPECT_EQ(channel.bufferSize(), 3);
}

}  // namespace

FACE_NAMESPACE_END
