#include "korvane/compiler/analysis/buffer_access_order.h"

#include <string>
#include <vector>

#include "gtest/gtest.h"
#include "korvane/compiler/representation/test_programs.h"

namespace korvane::translation {
namespace {

std::string ToText(const std::vector<BufferAccess>& accesses) {
  constexpr const char* kTypes[] = {"read start", "read end", "write start",
                                    "write end"};
  std::string text;
  for (const BufferAccess& access : accesses) {
    text += access.buffer_name + " " + kTypes[access.type] + "\n";
  }
  return text;
}

TEST(BufferAccessOrderTest, StepsAndRowsEndAtTransfersOfTheirOwn) {
  const auto program = ReadCode(R"(
.buffer __a IN[0].b16 1/1:1/1 [0..0][0..0][0..0][0..-1][0..-1] 0 1 16
.buffer __b OUT[0].b16 1/1:1/1 [0..0][0..0][0..0][0..0][0..0] 0 1 16
ldsheet interlock5, s2 <- __a, sx, sy, 0, spt, spf, spf, spf, 0, 0, 16, 16, 0, 0;
stsheet interlock6 <- __b, sx, sy, 0, spt, spf, spf, spf, 0, 0, 16, 16, 0, 0, s2;
consume <- __a, sx, sy, 0, spt, spt, spf, spf;
commit <- __b, sx, sy, 0, spt, spt, spt, spf;
)");
  const BufferAccessLists lists = FindBufferAccesses(program.get());
  EXPECT_EQ(ToText(lists.along_row),
            "__a read start\n__b write start\n__b write end\n__a read end\n");
  EXPECT_EQ(ToText(lists.next_row),
            "__a read start\n__a read end\n__b write start\n__b write end\n");
}

}  // namespace
}  // namespace korvane::translation
