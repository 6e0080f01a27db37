#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Command.h"

#include <gmock/gmock.h>

#include <vector>

FACE_NAMESPACE_BEGIN

namespace {

using testing::ElementsAre;

std::vector<std::string> tokensOf(const char* textA) {
  ebs_Command command(textA);
  std::vector<std::string> tokens;
  for (bool more = true; more;) {
    ebs_String token;
    more = command.next(token);
    tokens.push_back(token);
  }
  return tokens;
}

TEST(CommandTest, TakesLinesApart) {
  EXPECT_THAT(tokensOf("load  model.dat # a comment"),
              ElementsAre("load", "model", ".", "dat"));
  EXPECT_THAT(tokensOf(" set(a,b);"),
              ElementsAre("set", "(", "a", ",", "b", ")", ";"));
  EXPECT_THAT(
      tokensOf("name \"left eye\"\t1.5e3 {x_y} <= 3x"),
      ElementsAre("name", "\"left eye\"", "1.5e3", "{x_y}", "<=", "3x"));
  EXPECT_THAT(tokensOf("\"not closed"), ElementsAre("\"not closed"));
  EXPECT_THAT(tokensOf("a#b"), ElementsAre("a"));
  EXPECT_THAT(tokensOf(" "), ElementsAre(""));
}

TEST(CommandTest, LooksAhead) {
  const ebs_Command command("a b c");
  ebs_String token;
  command.token(token, 0);
  EXPECT_EQ(token, "a");
  command.token(token, 3);
  EXPECT_EQ(token, "c");
  command.token(token, 4);
  EXPECT_EQ(token, "");
}

}  // namespace

FACE_NAMESPACE_END
