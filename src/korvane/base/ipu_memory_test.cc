/*
 * Pins the text that the stream operators give for nodes and memories, and checks that equality of
 * locations looks at each nested part.
 */
#include "korvane/base/ipu_memory.h"

#include <sstream>
#include <string>

#include "gtest/gtest.h"

namespace common::hardware {
namespace {

std::string ToText(const IpuMemoryIdentifier& memory) {
  std::ostringstream text;
  text << memory;
  return text.str();
}

TEST(IpuMemoryTest, PrintsNodeAndMemory) {
  EXPECT_EQ(ToText({{STP_NODE, 3}, STP_VECTOR_MEMORY}),
            "stp3[stp_vector_memory]");
  EXPECT_EQ(ToText({{LBP_NODE, 0}, LBP_MEMORY}), "lbp0[lbp_mem]");
  // Values outside both enums print no name, but the id and the brackets stay.
  EXPECT_EQ(ToText({{static_cast<IpuNodeType>(7), 2},
                    static_cast<IpuMemoryType>(11)}),
            "2[]");
}

TEST(IpuMemoryTest, LocationsDifferInEveryPart) {
  const IpuMemoryLocation here = {{{STP_NODE, 3}, STP_SPILL_MEMORY}, 64};
  EXPECT_EQ(here, here);
  // Each case starts from an equal copy, so that a single changed part has to make the difference.
  IpuMemoryLocation there = here;
  there.offset = 0;
  EXPECT_NE(here, there);
  there = here;
  there.memory_identifier.type = STP_SHEET_MEMORY;
  EXPECT_NE(here, there);
  there = here;
  there.memory_identifier.node.id = 4;
  EXPECT_NE(here, there);
  there = here;
  there.memory_identifier.node.type = LBP_NODE;
  EXPECT_NE(here, there);
}

}  // namespace
}  // namespace common::hardware
