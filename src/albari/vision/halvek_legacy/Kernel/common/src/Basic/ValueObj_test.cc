/*
 * Checks the value objects through their streams, comparisons and assignments, including the exact
 * messages of refused assignments. The expected texts fix the data format, down to the blank after
 * numbers.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ValueObj.h"

#include <gtest/gtest.h>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/test_library.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

TEST(ValueObjTest, ReadsWhatItWrote) {
  EXPECT_EQ(written(ebs_makeObj<ebs_BoolObj>(true)), "ebs_BoolObj true");
  EXPECT_EQ(written(ebs_makeObj<ebs_IntObj>(7)), "ebs_IntObj 7 ");
  EXPECT_EQ(written(ebs_makeObj<ebs_DoubleObj>(0.5)), "ebs_DoubleObj 0.5 ");
  EXPECT_EQ(written(ebs_makeObj<ebs_StringObj>("a b")),
            "ebs_StringObj \"a b\"");
  for (const esm_IOType ioType : {esm_IO_TEXT, esm_IO_BINARY}) {
    // Needs more than 32 bits, so a loss of the upper half would show.
    const auto big = ebs_makeObj<ebs_Int64Obj>(int64{1} << 40);
    EXPECT_TRUE(readFrom<ebs_Int64Obj>(written(big, ioType), ioType) == big);
    // The blank inside shows that text reading takes the whole quoted string, not just a word.
    const auto text = ebs_makeObj<ebs_StringObj>("a b");
    EXPECT_TRUE(readFrom<ebs_StringObj>(written(text, ioType), ioType) == text);
  }
}

TEST(ValueObjTest, EqualsOnlyItsOwnClass) {
  const auto seven = ebs_makeObj<ebs_IntObj>(7);
  EXPECT_TRUE(seven == ebs_makeObj<ebs_IntObj>(7));
  EXPECT_FALSE(seven == ebs_makeObj<ebs_IntObj>(8));
  // The numbers are equal, 7 and 7.0f; the class alone makes the difference.
  EXPECT_FALSE(seven == ebs_makeObj<ebs_FloatObj>(7));
}

TEST(ValueObjTest, WideIntegersTakeOthers) {
  ebs_Int64Obj wide;
  // Assigning through the base class shows that the virtual operator finds the version that takes
  // other classes.
  ebs_Object& object = wide;
  object = ebs_makeObj<ebs_IntObj>(-5);
  EXPECT_EQ(wide.value, -5);
  object = ebs_makeObj<ebs_FloatObj>(2.9f);
  EXPECT_EQ(wide.value, 2);
  // Only the 32-bit integer and the float are taken besides the own class, so a double raises even
  // if it is whole.
  EXPECT_THROW(object = ebs_makeObj<ebs_DoubleObj>(1), ert_Error);
}

// Who searches logs needs the exact text.
TEST(ValueObjTest, QuotesTheOperatorThatRefuses) {
  // The rvalue reference lets a temporary of either class be the target.
  const auto refusalOf = [](ebs_Object&& objectA) {
    return errorOf([&] { objectA = ebs_BoolObj(); });
  };
  EXPECT_EQ(refusalOf(ebs_IntObj()),
            "ert_Error ebs_Object& ebs_IntObj::operator=( const ebs_Object& "
            "objectA ): cannot convert class 'ebs_BoolObj&' into "
            "'ebs_IntObj&'");
  // This message has a blank before the colon, the one above has none.
  EXPECT_EQ(refusalOf(ebs_StringObj()),
            "ert_Error ebs_Object& ebs_StringObj::operator=( const ebs_Object& "
            "objectA ) : cannot convert class 'ebs_BoolObj&' into "
            "'ebs_StringObj&'");
}

}  // namespace

FACE_NAMESPACE_END
