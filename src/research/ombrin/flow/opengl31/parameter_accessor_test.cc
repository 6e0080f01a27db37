/*
 * Runs the same references through two accessors with equal parameters, one that keeps names and
 * one that inlines values, and compares the text that comes out. The fixture fills both accessors,
 * and its Rewrite folds status and output into one string, so that a table can hold successes and
 * failures alike. The declarations and the refusal of a second parameter with the same name are
 * checked apart from that.
 */
#include "research/ombrin/flow/opengl31/parameter_accessor.h"

#include "gmock/gmock.h"
#include "gtest/gtest.h"

namespace research::ombrin::flow::opengl {
namespace {

class ParameterAccessorTest : public testing::Test {
 protected:
  ParameterAccessorTest() {
    const Variable parameters[] = {
        {"count", 3},
        {"limit", 7u},
        {"size", int2{64, -48}},
        {"box", int4{1, 2, 3, 4}},
        {"mask", uint4{1, 2, 3, 4}},
        {"factor", 0.5f},
        {"small", 1e-10f},
        {"scale", float2{0.25f, 2}},
        {"color", float4{0, 0.1f, 1, 1e10f}},
        {"offsets", std::vector<int2>{{-1, 0}, {1, 2}}}};
    // Both accessors get their own copy, so a difference in the results can only come from the
    // mode.
    for (const Variable& parameter : parameters) {
      EXPECT_TRUE(uniforms_.AddParameter(parameter).ok());
      EXPECT_TRUE(inlined_.AddParameter(parameter).ok());
    }
  }

  // Gives the rewritten text, "unknown" for a name that is not a parameter, or "error " and the
  // message that the accessor left in the output.
  static std::string Rewrite(const ParameterAccessor& accessor,
                             const std::string& reference) {
    std::string output;
    switch (accessor.Rewrite(reference, &output)) {
      case RewriteStatus::kSuccess:
        return output;
      case RewriteStatus::kNotRecognized:
        return "unknown";
      default:
        return "error " + output;
    }
  }

  ParameterAccessor uniforms_{false};
  ParameterAccessor inlined_{true};
};

// Float literals keep nine digits and their trailing zeros, so that 1 becomes "1.00000000f" and
// not "1f". Lists read the same in both modes. "weights[i, j]" is unknown rather than wrong, since
// the name is looked up before the index is judged.
TEST_F(ParameterAccessorTest, GivesNameOrValue) {
  const struct {
    const char* reference;
    const char* uniform;
    const char* inlined;
  } cases[] = {{"count", "count", "3"},
               {"limit", "limit", "7u"},
               {"size", "size", "ivec2(64,-48)"},
               {"size.y", "size.y", "-48"},
               {"box.w", "box.w", "4"},
               {"mask", "mask", "uvec4(1u,2u,3u,4u)"},
               {"factor", "factor", "0.500000000f"},
               {"small", "small", "1.00000001e-10f"},
               {"scale.x", "scale.x", "0.250000000f"},
               {"color.z", "color.z", "1.00000000f"},
               {"offsets[i + 1]", "offsets[i + 1]", "offsets[i + 1]"},
               {"offsets[i].y", "offsets[i].y", "offsets[i].y"},
               {"other", "unknown", "unknown"},
               {"weights[i, j]", "unknown", "unknown"},
               {"", "error INVALID_SYNTAX", "error INVALID_SYNTAX"},
               {"offsets[i", "error INVALID_SYNTAX", "error INVALID_SYNTAX"},
               {"size[0]", "error INVALID_ACCESS_BY_INDEX",
                "error INVALID_ACCESS_BY_INDEX"},
               {"size.z", "error INVALID_ACCESS_BY_FIELD",
                "error INVALID_ACCESS_BY_FIELD"},
               {"size.xy", "error INVALID_ACCESS_BY_FIELD",
                "error INVALID_ACCESS_BY_FIELD"},
               {"count.x", "error INVALID_ACCESS_BY_FIELD",
                "error INVALID_ACCESS_BY_FIELD"}};
  for (const auto& c : cases) {
    EXPECT_EQ(Rewrite(uniforms_, c.reference), c.uniform);
    EXPECT_EQ(Rewrite(inlined_, c.reference), c.inlined);
  }
}

TEST_F(ParameterAccessorTest, DeclaresWhatIsNotInlined) {
  // Counts the list as one parameter, whatever its length.
  EXPECT_EQ(uniforms_.GetUniformParameters().size(), 10);
  EXPECT_THAT(
      uniforms_.GetUniformParameterDeclarations(),
      testing::AllOf(testing::HasSubstr("uniform uint limit;\n"),
                     testing::HasSubstr("uniform vec2 scale;\n"),
                     testing::HasSubstr("uniform ivec2 offsets[2];\n")));
  EXPECT_TRUE(inlined_.GetUniformParameters().empty());
  EXPECT_EQ(inlined_.GetUniformParameterDeclarations(), "");
  // Of the ten parameters only the list is declared here; the other nine appear as literals where
  // they are used.
  EXPECT_EQ(inlined_.GetConstDeclarations(),
            "const ivec2 offsets[] = ivec2[2](ivec2(-1,0),ivec2(1,2));\n");
}

TEST_F(ParameterAccessorTest, NamesAreUnique) {
  // The value differs from the first "count", but the name alone decides.
  EXPECT_EQ(uniforms_.AddParameter({"count", 4}).message(),
            "There is a parameter with the same name");
}

}  // namespace
}  // namespace research::ombrin::flow::opengl
