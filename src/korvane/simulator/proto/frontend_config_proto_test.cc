
/*
 * Tests which defaults a FrontendConfig has for what a text file leaves out, and which incomplete
 * files the parser refuses.
 */
#include "google/protobuf/text_format.h"
#include "gtest/gtest.h"
#include "korvane/simulator/proto/frontend_config.pb.h"

namespace proto {
namespace {

using google::protobuf::TextFormat;

TEST(FrontendConfigProtoTest, KnowsWhatFilesLeaveOut) {
  FrontendConfig config;
  EXPECT_EQ(config.hardware_config_file(), "ipu_default.hwcfg");
  // Asking for a default doesn't store it, so the message is still empty.
  EXPECT_EQ(config.SerializeAsString(), "");
  ASSERT_TRUE(TextFormat::ParseFromString(R"(
      test {
        name: "blur"
        pipeline { input_parameter { name: "__in" } }
      })",
                                          &config));
  const ImageParameter& image = config.test(0).pipeline().input_parameter(0);
  EXPECT_EQ(image.width(), 1);
  EXPECT_EQ(image.bits_per_component(), 16);
  EXPECT_EQ(image.numeric_type(), UNorm);
  EXPECT_EQ(image.preferred_file_type(), ImageParameter::TMP);
}

// Parsing fails when a required field is missing, also deep inside. The first text has no pipeline
// at all; the others have one, but with a nested message that is incomplete. Unknown names fail as
// well, so the texts must use the names in the proto file, or they fail for another reason.
TEST(FrontendConfigProtoTest, RefusesIncompleteTests) {
  for (const char* text :
       {"test { name: 'blur' }",
        "test { name: 'blur' pipeline { image_border_padding_config {"
        "  location: PAD_IN_INPUT_BUFFER_ONLY global_parameter {} } } }",
        "test { name: 'blur' pipeline {}"
        "  debug_config { image_dump_config { buffer_name: 'x' } } }"}) {
    FrontendConfig config;
    EXPECT_FALSE(TextFormat::ParseFromString(text, &config)) << text;
  }
}

}  // namespace
}  // namespace proto
