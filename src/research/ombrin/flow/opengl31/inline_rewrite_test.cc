/*
 * Runs RewriteReferences() over a table of texts with three simple rewrites and compares the code,
 * the message and the output of each case. The cases cover texts without references, neighbouring
 * references, a missing end sign, an unknown name and a rewrite that fails.
 */
#include "research/ombrin/flow/opengl31/inline_rewrite.h"

#include "gmock/gmock.h"
#include "gtest/gtest.h"

namespace research::ombrin::flow::opengl {
namespace {

// Puts "$text$" in the place of one name and finds another one wrong.
class TestRewrite : public InlineRewrite {
 public:
  TestRewrite(const std::string& name, const std::string& text)
      : name_(name), text_(text) {}

  RewriteStatus Rewrite(const std::string& reference,
                        std::string* output) const override {
    // Comes before the comparison of names, so whichever rewrite is asked first ends the search
    // with an error.
    if (reference == "bad") {
      *output += "BAD";
      return RewriteStatus::kError;
    }
    if (reference != name_) return RewriteStatus::kNotRecognized;
    *output += text_;
    return RewriteStatus::kSuccess;
  }

 private:
  const std::string name_, text_;
};

struct RewriteCase {
  const char* text;
  int code;
  const char* result;  // Or the message.
};

TEST(RewriteReferencesTest, AsksOneAfterTheOther) {
  // The second "x" would put "never" into the output if the search went on after a success. The
  // signs in "$X$" show that replacements are not read as references again.
  const TestRewrite x("x", "$X$"), y("y", "Y"), second_x("x", "never");
  const RewriteCase cases[] = {
      {"", util::error::OK, ""},
      {"no references", util::error::OK, "no references"},
      {"a $x$ b $y$$x$", util::error::OK, "a $X$ b Y$X$"},
      {"a $x b", util::error::NOT_FOUND, "Unable to find end of inline block"},
      {"a $z$ b", util::error::NOT_FOUND,
       "Didn't find inline rewrite for '$z$'"},
      {"a $bad$ b", util::error::INTERNAL,
       "Error while rewriting '$bad$': a BAD"}};
  for (const RewriteCase& c : cases) {
    // Must survive a failure, and must be replaced rather than extended by a success.
    std::string output = "kept";
    const util::Status status =
        RewriteReferences(c.text, {&x, &y, &second_x}, &output);
    EXPECT_EQ(status.CanonicalCode(), c.code) << c.text;
    EXPECT_EQ(status.message(), status.ok() ? "" : c.result);
    EXPECT_EQ(output, status.ok() ? c.result : "kept");
  }
}

}  // namespace
}  // namespace research::ombrin::flow::opengl
