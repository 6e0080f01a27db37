/*
 * Tests Node through small subclasses that register ports, tags and properties. A table of refused
 * calls checks that each returns false and logs exactly one reason; the other tests cover type
 * conversion, metadata that comes early, late or after the ids begin again, warnings about missing
 * metadata, and how long frames are kept. Metadata goes in by two ways: HALSendDataToQuillNode
 * stores it at once, whereas SendMetadata can hold it until ProcessFrame reaches its id. Tests
 * about the order of ids therefore use SendMetadata together with ProcessFrame.
 */
#include "wireless/android/camera/quillrun/lib_quillnode/node.h"

#include <functional>
#include <iterator>
#include <limits>
#include <string>
#include <vector>

#include "base/log_capture.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "wireless/android/camera/quillrun/lib_quillnode/frame_ids.h"

namespace wireless_android_camera {
namespace quillrun {
namespace {

using common::DataSeries;
using common::kFloatCode;
using common::kInt32Code;
using common::QuillFrame;
using testing::Each;
using testing::ElementsAre;
using testing::IsEmpty;

constexpr uint32_t kCropTag = TagId("sensor_crop_info");
constexpr uint32_t kLuxTag = TagId("lux_index");
constexpr uint32_t kTransformTag = TagId("eis_compensation_transform");

// Registers pointers to its own members, which are already constructed when the body of the
// constructor runs. They are public so that tests can read what was stored without the conversions
// of the HAL methods. The lux tag is left out here; RingNode adds it.
class TestNode : public Node {
 public:
  TestNode() {
    RegisterFramePort("frame_in", &frame_in);
    RegisterFramePort("frame_out", &frame_out);
    RegisterMetadata(kCropTag, &crop);
    RegisterMetadata(kTransformTag, &transform);
    RegisterProperty("strength", &strength);
  }
  void HALCallProcessFrame(int64_t) override {}

  FrameSeries frame_in;
  FrameSeries frame_out;
  DataSeries<int32_t[4]> crop;
  DataSeries<std::vector<float>> transform;
  DataSeries<int32_t> strength;
};

// A call that a new TestNode must refuse, with the one error that it must log.
struct RefusalCase {
  const char* name;
  std::function<bool(Node&)> call;
  std::string error;
};

class RefusalTest : public testing::TestWithParam<RefusalCase> {};

TEST_P(RefusalTest, NamesTheReason) {
  TestNode node;
  const base::LogCapture log;
  EXPECT_FALSE(GetParam().call(node));
  EXPECT_THAT(log.Errors(), ElementsAre(GetParam().error));
}

// Shared by the lambdas of the table, which capture nothing. A later test sends 9 values from it,
// so it must not get shorter than that.
float value[10] = {};
QuillFrame frame;

INSTANTIATE_TEST_SUITE_P(
    Node, RefusalTest,
    testing::Values(
        RefusalCase{"SendNothing",
                    [](Node& node) {
                      return node.HALSendDataToQuillNode(99, kFloatCode, 1, 0,
                                                         0, nullptr);
                    },
                    "HALSendDataToQuillNode has received nullptr data!"},
        RefusalCase{"SendUnexpectedTag",
                    [](Node& node) {
                      // The library knows tag 5 by name but TestNode has not registered it, which
                      // is a different error from an id that is out of range.
                      return node.HALSendDataToQuillNode(5, kFloatCode, 1, 0, 0,
                                                         value);
                    },
                    "HALSendDataToQuillNode received unexpected metadata: "
                    "noise_profile"},
        RefusalCase{"SendUnknownTag",
                    [](Node& node) {
                      // Ids count from 0, so this is the first one past the known tags.
                      return node.HALSendDataToQuillNode(
                          kNumMetadataTags, kFloatCode, 1, 0, 0, value);
                    },
                    "HALSendDataToQuillNode received unknown tag_id " +
                        std::to_string(kNumMetadataTags) + "!"},
        RefusalCase{"SendUnknownType",
                    [](Node& node) {
                      // The crop is stored as int32, the 1 in the message; 12 is no type that can
                      // be converted to it.
                      return node.HALSendDataToQuillNode(kCropTag, 12, 1, 0, 1,
                                                         value);
                    },
                    "Call ArrayStaticCastCopy with imcompatible types: 12 vs. "
                    "1"},
        RefusalCase{"SendTooLongList",
                    [](Node& node) {
                      // The last position plus one value makes 4294967296. A 32-bit sum would wrap
                      // to 0 and seem to fit.
                      return node.HALSendDataToQuillNode(
                          kTransformTag, kFloatCode, 1,
                          std::numeric_limits<uint32_t>::max(), 0, value);
                    },
                    "No list has 4294967296 values."},
        RefusalCase{"ReceiveNothing",
                    [](Node& node) {
                      return node.HALReceiveDataFromQuillNode(
                          kCropTag, kFloatCode, 1, 0, 0, nullptr);
                    },
                    "HALReceiveDataFromQuillNode has received nullptr data!"},
        RefusalCase{"ReceiveUnknownTag",
                    [](Node& node) {
                      // Too large for int32_t, so an id treated as signed would appear as a
                      // negative number in the message.
                      return node.HALReceiveDataFromQuillNode(
                          4000000000, kFloatCode, 1, 0, 0, value);
                    },
                    "HALReceiveDataFromQuillNode received unknown tag_id "
                    "4000000000!"},
        RefusalCase{"SetNothing",
                    [](Node& node) {
                      return node.HALSetProperty("strength", kFloatCode, 1, 0,
                                                 nullptr);
                    },
                    "HALSetProperty has received nullptr data!"},
        RefusalCase{"SetNameless",
                    [](Node& node) {
                      // An empty name is what the C functions make of a null one, hence the
                      // nullptr in the message.
                      return node.HALSetProperty("", kFloatCode, 1, 0, value);
                    },
                    "HALSetProperty has received nullptr property_name!"},
        RefusalCase{"SetUnknownProperty",
                    [](Node& node) {
                      // Differs from the registered name only in its capital, so names are matched
                      // by case.
                      return node.HALSetProperty("Strength", kFloatCode, 1, 0,
                                                 value);
                    },
                    "HALSetProperty received unknown property_name = "
                    "Strength!"},
        RefusalCase{"GetNameless",
                    [](Node& node) {
                      return node.HALGetProperty("", kFloatCode, 1, 0, value);
                    },
                    "HALGetProperty has received nullptr property_name!"},
        RefusalCase{"GetPropertyThatWasNeverSet",
                    [](Node& node) {
                      // A property is kept at position 0 of its series, and nothing has been
                      // written there yet.
                      return node.HALGetProperty("strength", kInt32Code, 1, 0,
                                                 value);
                    },
                    "DataSeries::ReadData failed at position 0."},
        RefusalCase{"BindToNamelessPort",
                    [](Node& node) { return node.HALBindFrame("", 0, &frame); },
                    "HALBindFrame has received nullptr port_name!"},
        RefusalCase{
            "BindToUnknownPort",
            [](Node& node) { return node.HALBindFrame("strength", 0, &frame); },
            "HALBindFrame received unknown port_name = strength!"},
        RefusalCase{"BindNothing",
                    [](Node& node) {
                      return node.HALBindFrame("frame_in", 0, nullptr);
                    },
                    "HALBindFrame has received nullptr frame!"},
        RefusalCase{"BindToIdBeforeTheFirst",
                    [](Node& node) {
                      // Ids begin at 0.
                      return node.HALBindFrame("frame_in", -1, &frame);
                    },
                    "No frame has the id -1."},
        RefusalCase{
            "GetFrameOfUnknownPort",
            [](Node& node) { return node.HALGetFrame("frame", 0, &frame); },
            "HALGetFrame received unknown port_name = frame!"},
        RefusalCase{
            "GetFrameIntoNothing",
            [](Node& node) { return node.HALGetFrame("frame_in", 0, nullptr); },
            "HALGetFrame has received nullptr frame!"}),
    [](const auto& info) { return std::string(info.param.name); });

TEST(NodeMetadataTest, ConvertsTypesAndSaysSoOnlyForTheFirstFrame) {
  TestNode node;
  // 1.5 becomes 1 when it is stored as int32, as in a static_cast.
  const float sent[] = {1.5f, -2, 3, 4};
  const base::LogCapture log;
  for (const int64_t id : {0, 1}) {
    EXPECT_TRUE(
        node.HALSendDataToQuillNode(kCropTag, kFloatCode, 4, 0, id, sent));
    int32_t received[4];
    // Asks for the type that is stored, so receiving adds nothing to the log. Frame 1 is converted
    // like frame 0, but without a second message.
    EXPECT_TRUE(node.HALReceiveDataFromQuillNode(kCropTag, kInt32Code, 4, 0, id,
                                                 received));
    EXPECT_THAT(received, ElementsAre(1, -2, 3, 4));
  }
  EXPECT_THAT(log.Infos(),
              ElementsAre("HALSendDataToQuillNode(sensor_crop_info) receives "
                          "mismatched type (2 vs 1). Type conversion is "
                          "enforced."));
}

TEST(NodeMetadataTest, ListTakesAllThatIsSent) {
  const std::vector<float> sent = {0, 1, 2, 3, 4, 5, 6, 7, 8, 9};
  TestNode node;
  for (const int64_t id : {3, 500}) {  // The second waits for its frame.
    EXPECT_TRUE(
        node.SendMetadata(kTransformTag, kFloatCode, 10, 0, id, sent.data()));
    // Makes the waiting values of frame 500 readable; they have to be stored before the frame
    // itself is processed.
    node.ProcessFrame(id);
    EXPECT_EQ(*node.transform.Read(id), sent);
  }
}

// Sends lux through SendMetadata, so that tests can see which of several values for one id the
// node ends up with.
class RingNode : public TestNode {
 public:
  RingNode() { RegisterMetadata(kLuxTag, &lux); }

  bool SendLux(int64_t frame_id, float value) {
    // The address is that of a parameter and is valid only during this call, so a value that has
    // to wait must be copied.
    return SendMetadata(kLuxTag, kFloatCode, 1, 0, frame_id, &value);
  }

  DataSeries<float> lux{FrameIds::kNumKept};
};

TEST(NodeMetadataTest, OfTheNextFrameCountAtOnce) {
  RingNode node;
  node.ProcessFrame(0);
  EXPECT_TRUE(node.SendLux(0, 1));  // Late.
  EXPECT_TRUE(node.SendLux(1, 2));
  // Frame 1 has not been processed. Values for the id right after the last processed one can be
  // read without waiting.
  ASSERT_NE(node.lux.Read(1), nullptr);
  EXPECT_EQ(*node.lux.Read(1), 2);
}

TEST(NodeMetadataTest, AStrayIdKeepsNoOthersOut) {
  RingNode node;
  // This id is far beyond all others here. Its value is accepted but must not block the lower ids
  // that follow.
  EXPECT_TRUE(node.SendLux(int64_t{1} << 40, 1));
  for (int id = 0; id < 200; ++id) {
    // Announces a wrong value 100 frames early. Id 150 gets -1 in round 50 and 150 in round 150,
    // and the later value must win.
    EXPECT_TRUE(node.SendLux(id + 100, -1));
    EXPECT_TRUE(node.SendLux(id, id));
    node.ProcessFrame(id);
    ASSERT_NE(node.lux.Read(id), nullptr) << id;
    EXPECT_EQ(*node.lux.Read(id), id);
  }
}

TEST(NodeMetadataTest, CountWhereTheHostBeginsAgain) {
  for (const int num_frames : {1, 12, 1000}) {
    RingNode node;
    for (int id = 0; id < num_frames; ++id) {
      node.SendLux(id, -1);
      // Leaves values for frames that the first run does not reach. After a run of one frame, -1
      // has been sent for id 8, and the second run must put 8 in its place.
      node.SendLux(id + 8, -1);
      node.ProcessFrame(id);
    }
    // The first frame tells most. Others are announced early.
    for (int id = 0; id < 9; id += 2) EXPECT_TRUE(node.SendLux(id, id));
    for (int id = 0; id < 4; ++id) node.ProcessFrame(id);
    for (int id = 0; id < 9; ++id) {
      const float* const lux = node.lux.Read(id);
      // Even ids were sent again and hold their own number. Odd ones were not, so they must be
      // empty, shown as -2, and not hold a -1 from the first run. Ids 5 to 8 are checked although
      // processing stops at 3, so values this near must not wait for their frame.
      EXPECT_EQ(lux == nullptr ? -2 : *lux, id % 2 == 0 ? id : -2)
          << id << " after " << num_frames;
    }
  }
}

TEST(NodeMetadataTest, OfFramesThatTheHostGaveUpDoNotCountWhenItBeginsAgain) {
  RingNode node;
  for (int id = 0; id < 20; ++id) {
    // The first run sends values up to id 27 but processes only up to 19, so those for 20 to 27
    // are given up.
    node.SendLux(id + 8, -1);
    node.ProcessFrame(id);
  }
  // Going back from 19 to 0 is what tells the node that the ids begin again.
  for (int id = 0; id < 20; ++id) {
    node.SendLux(id, id);
    node.ProcessFrame(id);
  }
  EXPECT_EQ(*node.lux.Read(19), 19);
  // The first run sent -1 for this id and the second sent nothing, so a value here would be a
  // leftover.
  EXPECT_EQ(node.lux.Read(20), nullptr);
}

TEST(NodePropertyTest, ConvertsTypesAndSaysSoEveryTime) {
  TestNode node;
  const base::LogCapture log;
  const float strong = 7;
  float strength = 0;
  EXPECT_TRUE(node.HALSetProperty("strength", kFloatCode, 1, 0, &strong));
  // The value is stored as int32, so it is converted once on setting and once more on getting.
  // Each gives a message, and a fraction would be lost.
  EXPECT_TRUE(node.HALGetProperty("strength", kFloatCode, 1, 0, &strength));
  EXPECT_EQ(strength, 7);
  EXPECT_THAT(log.Infos(),
              ElementsAre("HALSetProperty(strength) receives mismatched type "
                          "(2 vs 1). Type conversion is enforced.",
                          "HALGetProperty(strength) receives mismatched type "
                          "(2 vs 1). Type conversion is enforced."));
}

TEST(NodePropertyTest, TagIsAPropertyWithTheValueOfFrame0) {
  TestNode node;
  const int32_t right = 640;
  // One value at offset 2 sets the third of the four numbers, so offsets count elements and not
  // bytes.
  EXPECT_TRUE(
      node.HALSetProperty("sensor_crop_info", kInt32Code, 1, 2, &right));
  EXPECT_EQ((*node.crop.Read(0))[2], 640);
}

TEST(NodeMetadataTest, IsMissedOncePerVideo) {
  class NeedyNode : public TestNode {
   public:
    void HALCallProcessFrame(int64_t frame_id) override {
      ReportMissing(frame_id, &need_);
    }

   private:
    MetadataNeed need_{{"sensor_crop_info", "eis_compensation_transform"},
                       "All is seen."};
  };
  NeedyNode node;
  const base::LogCapture log;
  // Frame 0 has both tags. Frame 1 lacks both and gets the warning, while 2 and 3 lack them in
  // silence. After the gap in the ids, frame 30 is warned about again, with only the transform
  // named, as the crop was sent.
  for (const int64_t id : {0, 1, 2, 3, 30}) {
    if (id == 0 || id == 30) {
      node.HALSendDataToQuillNode(kCropTag, kFloatCode, 4, 0, id, value);
    }
    if (id == 0) {
      node.HALSendDataToQuillNode(kTransformTag, kFloatCode, 9, 0, id, value);
    }
    // Calls the method directly and not through ProcessFrame, which works because the data above
    // was stored at once.
    node.HALCallProcessFrame(id);
  }
  EXPECT_THAT(log.Warnings(),
              ElementsAre("Frame 1 comes without sensor_crop_info, "
                          "eis_compensation_transform. All is seen.",
                          "Frame 30 comes without eis_compensation_transform. "
                          "All is seen."));
}

TEST(NodeFrameTest, DimensionsReachEveryKnownPort) {
  TestNode node;
  // Names come with a length and are cut to it: 8 characters leave "frame_in". The two bad entries
  // in the middle are logged but do not keep frame_out from getting its size.
  const FrameDimension dims[] = {{{"frame_in, to be cut", 8}, 1920, 1080},
                                 {{"strength", 8}, 1, 1},
                                 {{nullptr, 8}, 2, 2},
                                 {{"frame_out", 9}, 640, 480}};
  const base::LogCapture log;
  node.HALSetupFrameDimension(dims, std::size(dims));
  node.HALSetupFrameDimension(nullptr, 1);
  EXPECT_EQ(node.frame_in.GetSideInfo("width"), 1920u);
  EXPECT_EQ(node.frame_in.GetSideInfo("height"), 1080u);
  EXPECT_EQ(node.frame_out.GetSideInfo("width"), 640u);
  EXPECT_EQ(node.frame_out.GetSideInfo("height"), 480u);
  EXPECT_THAT(log.Errors(),
              ElementsAre("HALSetupFrameDimension received unknown port_name = "
                          "strength!",
                          "HALSetupFrameDimension has received nullptr "
                          "port_name!",
                          "HALSetupFrameDimension has received nullptr dims!"));
}

TEST(NodeFrameTest, HostGetsTheRecordThatItBound) {
  TestNode node;
  QuillFrame bound, got;
  // A mark by which the record can be recognised; the test needs no pixels.
  bound.hal_format = 35;
  EXPECT_TRUE(node.HALBindFrame("frame_out", 7, &bound));
  EXPECT_TRUE(node.HALGetFrame("frame_out", 7, &got));
  EXPECT_EQ(got.hal_format, 35u);
}

TEST(NodeFrameTest, GetsFramesThatTheHostNeverBoundFromTheNode) {
  TestNode node;
  const FrameDimension dims = {{"frame_out", 9}, 64, 48};
  node.HALSetupFrameDimension(&dims, 1);
  for (const int64_t id : {0, 5000}) {
    QuillFrame got;
    // Nothing was bound, so the node supplies a frame with a buffer, in the size set above and
    // before the frame is processed. This also holds for an id far ahead of the last one.
    EXPECT_TRUE(node.HALGetFrame("frame_out", id, &got));
    EXPECT_EQ(got.width[0], 64u);
    EXPECT_NE(got.buffer, nullptr);
    node.ProcessFrame(id);
  }
}

TEST(NodeFrameTest, EmptyRecordStandsForFramesThatAreNotThere) {
  TestNode node;
  QuillFrame bound;
  ASSERT_TRUE(node.HALBindFrame("frame_in", 2, &bound));
  node.ProcessFrame(2);
  // Processing frame 3 makes the node let go of frame 2.
  node.ProcessFrame(3);
  // Frame 2 is gone already, and the largest id was never bound or processed.
  for (const int64_t id : {int64_t{2}, std::numeric_limits<int64_t>::max()}) {
    QuillFrame got;
    // A leftover width shows that a failed call clears the record instead of leaving old values
    // for the host to use.
    got.width[0] = 1920;
    EXPECT_FALSE(node.HALGetFrame("frame_in", id, &got)) << id;
    EXPECT_EQ(got.width[0], 0u) << id;
  }
}

}  // namespace
}  // namespace quillrun
}  // namespace wireless_android_camera
