/*
 * Checks the values of curves between, at and beyond their keys, and the reading of both text
 * forms and of binary data. Curves come from text through curve(). The reading test also makes
 * sure that rejected data never leaves a curve with unequal arrays.
 */
#include "albari/vision/halvek_legacy/VisualSensing/Operators/LinInterpSclOp.h"

#include <gmock/gmock.h>

#include <cmath>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/test_damage.h"
#include "albari/vision/halvek_legacy/VisualSensing/Operators/test_library.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::HasSubstr;

vop_LinInterpSclOp curve(const std::string& pairsA) {
  return readFrom<vop_LinInterpSclOp>("vop_LinInterpSclOp 1.00 " + pairsA);
}

TEST(LinInterpSclOpTest, InterpolatesBetweenKeys) {
  // Covers no key, one key, x outside the ends and, with key 0 given twice, a jump: at 0 the later
  // value 2 counts, and at 0.5 the line runs from 2 to 3.
  const struct {
    const char* pairs;
    float x, expected;
  } kCases[] = {
      {"{}", 5, 0},
      {"{ 3 --> 7 }", 5, 7},
      {"{ 0 --> 10 1 --> 20 }", -1, 10},
      {"{ 0 --> 10 1 --> 20 }", 0.25f, 12.5f},
      {"size = 2 0 --> 10 1 --> 20", 2, 20},
      {"{ 0 --> 1 0 --> 2 1 --> 3 }", 0, 2},
      {"{ 0 --> 1 0 --> 2 1 --> 3 }", 0.5f, 2.5f},
  };
  for (const auto& c : kCases) {
    EXPECT_FLOAT_EQ(curve(c.pairs).map(c.x), c.expected) << c.pairs << c.x;
  }
  EXPECT_TRUE(std::isnan(curve("{ 0 --> 10 1 --> 20 }").map(std::nanf(""))));
}

TEST(LinInterpSclOpTest, ReadsOnlyCurves) {
  const auto op = curve("{ 0 --> 10 1 --> 20 }");
  EXPECT_EQ(written(op),
            "vop_LinInterpSclOp 1.00\nsize = 2\n0 --> 10\n1 --> 20\n");
  EXPECT_THAT(errorOf([] { curve("{ 1 --> 10 0 --> 20 }"); }),
              HasSubstr("keys must be sorted in ascending manner"));
  vop_LinInterpSclOp other = op;
  // Damaged data may still be readable, so errors are ignored; only the pairing of keys and values
  // must hold, whether the read succeeds or raises.
  forDamagedData(op, [&](const std::string& dataA, esm_IOType ioTypeA) {
    errorOf([&] { readFrom(dataA, other, ioTypeA); });
    EXPECT_EQ(other.keys.size(), other.values.size());
  });
  vop_LinInterpSclOp uneven = op;
  uneven.values.append(30);
  // Binary, because text is written by the number of keys and would drop the third value.
  const std::string data = written(uneven, esm_IO_BINARY);
  EXPECT_THAT(errorOf([&] { readFrom(data, other, esm_IO_BINARY); }),
              HasSubstr("void vop_LinInterpSclOp::checkConsistency() "
                        "const:\nsize mismatch (2 vs. 3)"));
}

}  // namespace

FACE_NAMESPACE_END
