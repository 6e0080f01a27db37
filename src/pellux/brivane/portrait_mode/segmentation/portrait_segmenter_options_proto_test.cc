/*
 * Pins the bytes that the options are written as, so that a changed field number or type shows up
 * as a failure. The expected bytes are put together by hand, with Nested for strings and
 * submessages, and compared with SerializeAsString(). Known fields are written by ascending
 * number, whatever the order of the setters. Defaults and an unknown enum value are checked as
 * well.
 */
#include <string>

#include "gtest/gtest.h"
#include "pellux/brivane/portrait_mode/segmentation/portrait_segmenter_options.pb.h"

namespace brivane {
namespace {

using Options = PortraitSegmenterOptions;

// Writes a message or a text inside a message.
std::string Nested(char tag, const std::string& content) {
  // The length takes one byte, which as a varint holds for content of up to 127 bytes: Nested(10,
  // "in") gives the bytes 10 and 2, then "in".
  return std::string{tag, static_cast<char>(content.size())} + content;
}

// The length is given because the bytes include zeros, at which a C string would end.
const std::string kOne("\x00\x00\x80\x3f", 4);
const std::string kTwo("\x00\x00\x00\x40", 4);

TEST(PortraitSegmenterOptionsProtoTest, NestedMessagesKeepTheirFormat) {
  Options::InputTensor input;
  input.set_name("in");
  input.set_width(1);
  input.set_height(2);
  input.mutable_padding_color()->set_r(1);
  input.mutable_padding_color()->set_g(2);
  input.mutable_padding_color()->set_b(3);
  input.mutable_padding_color()->set_a(4);
  input.set_type(Options::NON_FLOAT);
  input.set_channels(4);
  input.set_batch_size(5);
  input.set_min_value(1);
  input.set_max_value(2);
  input.set_resize_type(Options::STRETCH);
  EXPECT_EQ(input.SerializeAsString(),
            Nested(10, "in") + "\x10\x01\x18\x02" +
                Nested(34, "\x08\x01\x10\x02\x18\x03\x20\x04") +
                "\x28\x01\x30\x04\x38\x05\x45" + kOne + "\x4d" + kTwo +
                "\x50\x03");
  EXPECT_EQ(input.GetTypeName(),
            "brivane.PortraitSegmenterOptions.InputTensor");
}

TEST(PortraitSegmenterOptionsProtoTest, OptionsKeepTheirFormat) {
  Options options;
  // Fields that were never set are not written, even if they have defaults.
  EXPECT_EQ(options.SerializeAsString(), "");
  options.set_model_path("path");
  options.mutable_input_tensor()->set_width(1);
  options.mutable_output_tensor()->set_name("out");
  // As a varint, a negative number takes ten bytes.
  options.set_option_5(-1);
  options.set_output_inference_image(true);
  options.mutable_face_input_tensor()->set_name("face");
  options.set_zero_faces_behavior(Options::ASSUME_ALL_FOREGROUND);
  options.set_mask_combination_operator(Options::MAX);
  options.set_gaussian_sigma(1);
  options.set_subjects_per_pass(4);
  options.set_use_gpu(true);
  options.set_gpu_delegate_flag(true);
  EXPECT_EQ(options.SerializeAsString(),
            Nested(10, "path") + Nested(18, "\x10\x01") +
                Nested(26, Nested(10, "out")) +
                "\x28\xff\xff\xff\xff\xff\xff\xff\xff\xff\x01\x30\x01" +
                Nested(58, Nested(10, "face")) + "\x50\x01\x58\x01\x65" + kOne +
                "\x70\x04\x80\x01\x01\x88\x01\x01");

  // Cleared fields read as their defaults. PortraitSegmenterOptionsForModel sets no combination
  // operator, so SUM is what its callers get.
  options.Clear();
  EXPECT_EQ(options.zero_faces_behavior(), Options::ASSUME_ALL_FOREGROUND);
  EXPECT_EQ(options.mask_combination_operator(), Options::SUM);
  EXPECT_EQ(options.input_tensor().resize_type(), Options::FIT_CENTERED);
}

TEST(PortraitSegmenterOptionsProtoTest, UnknownResizeTypeIsPassedOn) {
  Options::InputTensor input;
  // No resize type has the number 7, so the parser keeps that field among the unknown ones. These
  // are written after the known ones, which is why the two fields change places below.
  ASSERT_TRUE(input.ParseFromString("\x50\x07\x10\x01"));
  EXPECT_FALSE(input.has_resize_type());
  EXPECT_EQ(input.resize_type(), Options::FIT_CENTERED);
  EXPECT_EQ(input.SerializeAsString(), "\x10\x01\x50\x07");
}

}  // namespace
}  // namespace brivane
