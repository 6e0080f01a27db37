/*
 * Pins the serialized bytes of the live_orthane messages, so that a changed field number, type or
 * default makes a test fail. Messages filled through their setters are compared with bytes put
 * together by hand, and some of those bytes are parsed back. Nested builds the length-prefixed
 * parts; kSize, kHalf and kTwo are payloads that the tests share, and SetSize fills the Vec2i that
 * kSize describes.
 */
#include <string>

#include "gtest/gtest.h"
#include "wireless/android/camera/orthane/live_orthane/live_orthane.pb.h"

namespace wireless_android_camera {
namespace orthane {
namespace {

// Writes a message inside another one.
std::string Nested(char tag, const std::string& message) {
  // The size takes one byte, which as a varint holds at most 127; a longer message would need a
  // second one. A tag is the field number times 8 plus wire type 2, so 10 is field 1, 18 is field
  // 2 and 42 is field 5.
  return std::string{tag, static_cast<char>(message.size())} + message;
}

template <typename Message>
Message Parsed(const std::string& wire) {
  Message message;
  EXPECT_TRUE(message.ParseFromString(wire));
  return message;
}

const std::string kSize("\x08\x03\x10\x04", 4);
// Doubles are written with the lowest byte first. The explicit length is needed because a C string
// would end at the first zero byte.
const std::string kHalf("\x00\x00\x00\x00\x00\x00\xe0\x3f", 8);
const std::string kTwo("\x00\x00\x00\x00\x00\x00\x00\x40", 8);

void SetSize(Vec2i* size) {
  size->set_x(3);
  size->set_y(4);
}

TEST(LiveOrthaneMessagesTest, KeepTheFormatOfNumbers) {
  Vec2i size;
  SetSize(&size);
  EXPECT_EQ(size.SerializeAsString(), kSize);
  EXPECT_EQ(size.GetTypeName(), "wireless_android_camera.orthane.Vec2i");
  size.Clear();
  size.set_x(-1);
  // An int32 below zero is extended to 64 bits before it is written, so -1 takes ten bytes after
  // its tag.
  EXPECT_EQ(size.SerializeAsString(),
            "\x08\xff\xff\xff\xff\xff\xff\xff\xff\xff\x01");

  Vec2d point;
  point.set_x(0.5);
  point.set_y(2);
  EXPECT_EQ(point.SerializeAsString(), "\x09" + kHalf + "\x11" + kTwo);

  Rect rect;
  // Asking for the mutable origin is enough to make it present, so it is written although none of
  // its fields is set.
  rect.mutable_origin();
  SetSize(rect.mutable_size());
  EXPECT_EQ(rect.SerializeAsString(), Nested(10, "") + Nested(18, kSize));
}

TEST(LiveOrthaneMessagesTest, KeepTheFormatOfCameras) {
  CameraInfo camera;
  EXPECT_EQ(camera.field_of_view(), -1);
  camera.set_field_of_view(2);
  SetSize(camera.mutable_sensor_rect()->mutable_size());
  SetSize(camera.mutable_unused_3());
  SetSize(camera.mutable_unused_4());
  SetSize(camera.mutable_image_size());
  const std::string wire = "\x09" + kTwo + Nested(18, Nested(18, kSize)) +
                           Nested(26, kSize) + Nested(34, kSize) +
                           Nested(42, kSize);
  EXPECT_EQ(camera.SerializeAsString(), wire);
  EXPECT_EQ(Parsed<CameraInfo>(wire).image_size().y(), 4);

  FrameRequest request;
  SetSize(request.mutable_crop_rect()->mutable_size());
  request.mutable_unused_2();
  EXPECT_EQ(request.SerializeAsString(),
            Nested(10, Nested(18, kSize)) + Nested(18, ""));
}

TEST(LiveOrthaneMessagesTest, KeepTheFormatOfUseCases) {
  UseCaseOptions options;
  EXPECT_EQ(options.modulator_option().center_radius(), 4);
  EXPECT_EQ(options.modulator_option().softness(), 4);
  options.set_unused_1("a");
  PipelineOptions* const pipeline = options.mutable_pipeline_options();
  pipeline->mutable_face_tracker_options();
  pipeline->set_segmenter_type(PORTRAIT_SEGMENTER);
  pipeline->set_mask_sampler_type(NEAREST_FACE_WEIGHT_SAMPLER);
  pipeline->set_optimizer_type(SPARSE_OPTIMIZER);
  pipeline->mutable_mesh_optimizer_options();
  SetSize(options.mutable_grid_size());
  options.mutable_modulator_option()->set_center_radius(0.5);
  options.mutable_modulator_option()->set_softness(2);
  options.mutable_face_box_padding()->set_x(2);
  // In the pipeline, 0x10 0x02 is field 2 with value 2, 0x18 0x16 is field 3 with 22 and 0x20 0x0c
  // is field 4 with 12: the three module types set above.
  const std::string wire =
      Nested(10, "a") +
      Nested(18, Nested(10, "") + "\x10\x02\x18\x16\x20\x0c" + Nested(42, "")) +
      Nested(26, kSize) + Nested(34, "\x09" + kHalf + "\x11" + kTwo) +
      Nested(42, "\x09" + kTwo);
  EXPECT_EQ(options.SerializeAsString(), wire);
  EXPECT_EQ(Parsed<UseCaseOptions>(wire).pipeline_options().optimizer_type(),
            SPARSE_OPTIMIZER);

  UseCaseProfiles profiles;
  (*profiles.mutable_profiles())["b"].set_unused_1("a");
  // A map is written as repeated entries, each a message with the key in field 1 and the value in
  // field 2. With one entry the bytes do not depend on the map's order.
  const std::string profiles_wire =
      Nested(10, Nested(10, "b") + Nested(18, Nested(10, "a")));
  EXPECT_EQ(profiles.SerializeAsString(), profiles_wire);
  EXPECT_EQ(
      Parsed<UseCaseProfiles>(profiles_wire).profiles().at("b").unused_1(),
      "a");

  LiveOrthaneProcessorOptions processor;
  processor.mutable_camera_info();
  SetSize(processor.mutable_use_case_options()->mutable_grid_size());
  EXPECT_EQ(processor.SerializeAsString(),
            Nested(10, "") + Nested(18, Nested(26, kSize)));
}

TEST(LiveOrthaneMessagesTest, PassOnUnknownModules) {
  const std::string wire = "\x10\x05\x18\x5b";  // 5 is none, 91 is one.
  const auto options = Parsed<PipelineOptions>(wire);
  // The enum has no value 5, so the parser keeps it as an unknown field and leaves segmenter_type
  // unset, which reads as its default.
  EXPECT_FALSE(options.has_segmenter_type());
  EXPECT_EQ(options.segmenter_type(), NO_MODULE);
  EXPECT_EQ(options.mask_sampler_type(), 91);
  // Unknown fields come last.
  EXPECT_EQ(options.SerializeAsString(), "\x18\x5b\x10\x05");
}

TEST(LiveOrthaneMessagesTest, KeepTheFormatOfLogs) {
  LiveOrthaneLog log;
  EXPECT_EQ(log.unused_2(), -1);
  EXPECT_TRUE(log.IsInitialized());
  log.set_unused_1(true);
  log.set_unused_2(7);
  log.mutable_optimizer_output();
  EXPECT_EQ(log.SerializeAsString(), "\x08\x01\x10\x07" + Nested(26, ""));
}

}  // namespace
}  // namespace orthane
}  // namespace wireless_android_camera
