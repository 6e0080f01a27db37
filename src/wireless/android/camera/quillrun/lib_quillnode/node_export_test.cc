/*
 * Tests the C functions from the side of the host. A strict mock, registered as a node type like
 * any other, shows that arguments and results pass through unchanged. A small node with a real
 * frame port shows how long a bound frame can be fetched, and captured logs show what is said
 * about null pointers and unknown types.
 */
#include "wireless/android/camera/quillrun/lib_quillnode/node_export.h"

#include "base/log_capture.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "wireless/android/camera/quillrun/lib_quillnode/node_factory.h"

namespace wireless_android_camera {
namespace quillrun {
namespace {

using common::QuillFrame;
using testing::_;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::Return;
using testing::StrictMock;

// Replaces the virtual methods at the end of each call. ProcessFrame and SendMetadata are not
// mocked, so calls that go through them also run the code of Node.
class MockNode : public Node {
 public:
  MOCK_METHOD(void, HALSetupFrameDimension, (const FrameDimension*, uint32_t),
              (override));
  MOCK_METHOD(void, HALCallProcessFrame, (int64_t), (override));
  MOCK_METHOD(bool, HALSendDataToQuillNode,
              (uint32_t, int32_t, uint32_t, uint32_t, int64_t, const void*),
              (override));
  MOCK_METHOD(bool, HALReceiveDataFromQuillNode,
              (uint32_t, int32_t, uint32_t, uint32_t, int64_t, void*),
              (override));
  MOCK_METHOD(bool, HALSetProperty,
              (std::string_view, int32_t, uint32_t, uint32_t, const void*),
              (override));
  MOCK_METHOD(bool, HALGetProperty,
              (std::string_view, int32_t, uint32_t, uint32_t, void*),
              (override));
  MOCK_METHOD(bool, HALBindFrame, (std::string_view, int64_t, QuillFrame*),
              (override));
  MOCK_METHOD(bool, HALGetFrame, (std::string_view, int64_t, QuillFrame*),
              (override));
};

// Runs before main, so the type can be found in each test. StrictMock makes a call that no test
// expects a failure. The 7 is there to be recognised when QuillNodeInitStatic returns it.
const NodeRegistration<StrictMock<MockNode>> registration(QUILL_WARPING_NODE,
                                                          [] { return 7; });

TEST(NodeExportTest, PassesEveryArgumentOn) {
  Node* const node = QuillNodeCreate(QUILL_WARPING_NODE);
  ASSERT_NE(node, nullptr);
  // The cast holds because the factory above makes a StrictMock<MockNode> for this type.
  auto& mock = static_cast<MockNode&>(*node);
  const FrameDimension dims[2];
  QuillFrame frame;
  float data = 0;

  // The matcher compares pointers, so the node must get the array of the host and not a copy.
  EXPECT_CALL(mock, HALSetupFrameDimension(dims, 2));
  QuillNodeHALSetupFrameDimension(node, dims, 2);
  // 2^40 does not fit into 32 bits, so an id that is narrowed on its way would not match.
  constexpr int64_t kId = int64_t{1} << 40;
  EXPECT_CALL(mock, HALCallProcessFrame(kId));
  QuillNodeHALCallProcessFrame(node, kId);

  // Different values for the four numbers reveal swapped arguments. The id follows the frame just
  // processed, so SendMetadata passes the data on at once; for an id far ahead it could wait for
  // its frame, and the expectation would not be met here.
  EXPECT_CALL(mock, HALSendDataToQuillNode(1, 2, 3, 4, kId + 1, &data))
      .WillOnce(Return(true));
  EXPECT_EQ(SendDataToQuillNode(node, 1, 2, 3, 4, kId + 1, &data), 1);
  EXPECT_CALL(mock, HALReceiveDataFromQuillNode(1, 2, 3, 4, 5, &data))
      .WillOnce(Return(false));
  EXPECT_EQ(ReceiveDataFromQuillNode(node, 1, 2, 3, 4, 5, &data), 0);

  EXPECT_CALL(mock, HALSetProperty("gain", 1, 2, 3, &data))
      .WillOnce(Return(true));
  EXPECT_EQ(QuillNodeSetProperty(node, "gain", 1, 2, 3, &data), 1);
  // The null name of the call below reaches the node as an empty one.
  EXPECT_CALL(mock, HALGetProperty("", 1, 2, 3, &data)).WillOnce(Return(false));
  EXPECT_EQ(QuillNodeGetProperty(node, nullptr, 1, 2, 3, &data), 0);

  EXPECT_CALL(mock, HALBindFrame("in", 6, &frame)).WillOnce(Return(true));
  EXPECT_EQ(QuillNodeBindFrame(node, "in", 6, &frame), 1);
  // A null frame is not stopped on the way, unlike null data.
  EXPECT_CALL(mock, HALGetFrame("out", 6, nullptr)).WillOnce(Return(false));
  EXPECT_EQ(QuillNodeGetFrame(node, "out", 6, nullptr), 0);
  QuillNodeDestroy(node);
}

// Leaves binding and getting frames to Node itself, which the mock replaces.
class PortNode : public Node {
 public:
  PortNode() { RegisterFramePort("frame_in", &frame_in_); }
  void HALCallProcessFrame(int64_t) override {}

 private:
  FrameSeries frame_in_;
};

TEST(NodeExportTest, KeepsNoFrameOfTheHostOnceALaterOneIsProcessed) {
  PortNode node;
  QuillFrame frames[2], got;
  for (int id : {0, 1}) {
    ASSERT_EQ(QuillNodeBindFrame(&node, "frame_in", id, &frames[id]), 1);
  }
  // Frame 0 can still be fetched after its own processing. Once frame 1 is processed, 0 is gone
  // and 1 remains, although both were bound before either was processed.
  QuillNodeHALCallProcessFrame(&node, 0);
  EXPECT_EQ(QuillNodeGetFrame(&node, "frame_in", 0, &got), 1);
  QuillNodeHALCallProcessFrame(&node, 1);
  EXPECT_EQ(QuillNodeGetFrame(&node, "frame_in", 0, &got), 0);
  EXPECT_EQ(QuillNodeGetFrame(&node, "frame_in", 1, &got), 1);
}

TEST(NodeExportTest, MakesOnlyKnownNodes) {
  const base::LogCapture log;
  EXPECT_EQ(QuillNodeCreate(0), nullptr);
  EXPECT_EQ(QuillNodeCreate(-1), nullptr);
  EXPECT_THAT(log.Errors(),
              ElementsAre("Unrecognized node_type in QuillNodeCreate!",
                          "Unrecognized node_type in QuillNodeCreate!"));
}

TEST(NodeExportTest, PreparesOnlyTypesThatNeedIt) {
  const base::LogCapture log;
  EXPECT_EQ(QuillNodeInitStatic(QUILL_WARPING_NODE), 7);
  // An unknown type is no error here, unlike in QuillNodeCreate, so the log stays empty.
  EXPECT_EQ(QuillNodeInitStatic(99), 0);
  EXPECT_THAT(log.Errors(), IsEmpty());
}

TEST(NodeExportTest, NamesTheFunctionThatGotNoNode) {
  QuillFrame frame;
  const base::LogCapture log;
  QuillNodeDestroy(nullptr);
  QuillNodeHALSetupFrameDimension(nullptr, nullptr, 1);
  QuillNodeHALCallProcessFrame(nullptr, 0);
  // The data is null as well, yet the list below has a single line for this call, because the
  // check of the node comes first.
  EXPECT_EQ(SendDataToQuillNode(nullptr, 0, 0, 1, 0, 0, nullptr), 0);
  EXPECT_EQ(ReceiveDataFromQuillNode(nullptr, 0, 0, 1, 0, 0, nullptr), 0);
  EXPECT_EQ(QuillNodeSetProperty(nullptr, "gain", 0, 1, 0, nullptr), 0);
  EXPECT_EQ(QuillNodeGetProperty(nullptr, "gain", 0, 1, 0, nullptr), 0);
  EXPECT_EQ(QuillNodeBindFrame(nullptr, "in", 0, &frame), 0);
  EXPECT_EQ(QuillNodeGetFrame(nullptr, "in", 0, &frame), 0);
  EXPECT_THAT(
      log.Errors(),
      ElementsAre("QuillNodeDestroy called with a null node ptr!",
                  "QuillNodeHALSetupFrameDimension called with a null node "
                  "ptr!",
                  "QuillNodeHALCallProcessFrame called with a null node ptr!",
                  "SendDataToQuillNode called with a null node ptr!",
                  "ReceiveDataFromQuillNode called with a null node ptr!",
                  "QuillNodeSetProperty called with a null node ptr!",
                  "QuillNodeGetProperty called with a null node ptr!",
                  "QuillNodeBindFrame called with a null node ptr!",
                  "QuillNodeGetFrame called with a null node ptr!"));
}

TEST(NodeExportTest, NamesTheFunctionThatGotNoData) {
  // No calls are expected of the mock, so the test also fails if null data gets as far as the
  // mocked methods.
  StrictMock<MockNode> node;
  const base::LogCapture log;
  EXPECT_EQ(SendDataToQuillNode(&node, 0, 0, 1, 0, 0, nullptr), 0);
  EXPECT_EQ(ReceiveDataFromQuillNode(&node, 0, 0, 1, 0, 0, nullptr), 0);
  EXPECT_EQ(QuillNodeSetProperty(&node, "gain", 0, 1, 0, nullptr), 0);
  EXPECT_EQ(QuillNodeGetProperty(&node, "gain", 0, 1, 0, nullptr), 0);
  EXPECT_THAT(
      log.Errors(),
      ElementsAre("SendDataToQuillNode called with a null data ptr!",
                  "ReceiveDataFromQuillNode called with a null data ptr!",
                  "QuillNodeSetProperty called with a null data ptr!",
                  "QuillNodeGetProperty called with a null data ptr!"));
}

}  // namespace
}  // namespace quillrun
}  // namespace wireless_android_camera
