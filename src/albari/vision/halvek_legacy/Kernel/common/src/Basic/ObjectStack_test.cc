#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectStack.h"

#include <gmock/gmock.h>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ValueObj.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/test_library.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::HasSubstr;

class ObjectStackTest : public testing::Test {
 protected:
  ~ObjectStackTest() override { stack.free(); }

  ebs_Object* pushInt() { return &stack.push(ebs_IntObj::staticClassId()); }
  ebs_Object* pushFloat() { return &stack.push(ebs_FloatObj::staticClassId()); }

  ebs_ObjectStack stack;
};

TEST_F(ObjectStackTest, HandsPoppedObjectsOutAgain) {
  const ebs_Object* const first = pushInt();
  const ebs_Object* const second = pushFloat();
  stack.pop(2);
  EXPECT_EQ(pushFloat(), second);
  EXPECT_EQ(pushInt(), first);
}

TEST_F(ObjectStackTest, LooksOnlyEightStepsAhead) {
  for (int32 i = 0; i < 9; ++i) pushInt();
  const ebs_Object* const ninth = pushFloat();
  stack.pop(10);
  EXPECT_NE(pushFloat(), ninth);
  EXPECT_EQ(pushFloat(), ninth);
}

TEST_F(ObjectStackTest, ChecksItsSize) {
  pushInt();
  pushInt();
  EXPECT_THAT(errorOf([&] { stack.pop(3); }),
              HasSubstr("Stack size (2) is smaller than sizeA (3)."));
  stack.pop(2);
  EXPECT_THAT(errorOf([&] { stack.pop(); }), HasSubstr("Stack is empty."));
}

TEST_F(ObjectStackTest, WarnsOfLeaks) {
  EXPECT_THAT(warningsOf([] {
                ebs_ObjectStack leaking;
                leaking.push();
              }),
              HasSubstr("Stack is not empty at destruction."));
}

TEST_F(ObjectStackTest, HasTheFormOfStoredFiles) {
  pushInt();
  pushFloat();
  stack.pop();
  EXPECT_EQ(written(stack),
            "ebs_ObjectStack 1.00\n{\n\tarr =  ebs_ObjectArr size = 2\n"
            "\tebs_ObjectRef to ebs_IntObj 0 \n"
            "\tebs_ObjectRef to ebs_FloatObj 0 \n\n"
            "\tsize = 1\n\tlook ahead steps = 8\n}\n");
  for (const esm_IOType ioType : {esm_IO_TEXT, esm_IO_BINARY}) {
    auto read = readFrom<ebs_ObjectStack>(written(stack, ioType), ioType);
    EXPECT_EQ(written(read), written(stack));
    read.free();
  }
  for (const char* text : {"{ size = 1 }", "{ size = -1 }", "{ depth = 1 }",
                           "{ size = 0 ", "size = 0"}) {
    EXPECT_THROW(
        readFrom<ebs_ObjectStack>("ebs_ObjectStack 1.00 " + std::string(text)),
        ert_Error)
        << text;
  }
}

}  // namespace

FACE_NAMESPACE_END
