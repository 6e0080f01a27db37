/*
 * Prints a config with some fields set and the others at their defaults, and compares the whole
 * text, so that no label, blank or change of order goes unnoticed.
 */
#include "korvane/interfaces/hardware/line_buffer_config.h"

#include <sstream>

#include "gtest/gtest.h"

namespace common::hardware {
namespace {

TEST(LineBufferConfigTest, PrintsEveryField) {
  LineBufferConfig config;
  config.image_width = 640;
  config.image_height = 480;
  config.image_offset = {4, -8, 1};
  config.sb_enable = true;
  // The padding region is inclusive: 0 to 639 and 0 to 479 are the whole image.
  config.padding = {PaddingMethod::CONSTANT, 7, {0, 639, 0, 479}};
  config.address_mode = LineBufferAddressMode::PHYSICAL;
  std::ostringstream text;
  text << config;
  EXPECT_EQ(text.str(),
            " w: 640 h: 480 z: 0 offset: 4:-8:1 consumers: 0 fb_rows: 0 "
            "reuse_rows: 0 fb_base: 0 sb_enable: 1 sb_rows: 0 sb_cols: 0 "
            "fb_offset: 0 sb_base: 0 padding: constant(7) padding_region "
            "(0,639:0,479) chained: 0 mode: physical");
}

}  // namespace
}  // namespace common::hardware
