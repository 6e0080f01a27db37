/*
 * Checks arrays of 2D and 3D points through their streams, copies and comparisons. Most cases
 * start from text, because reread() takes an array from text to binary and back, so one comparison
 * covers both forms. The older integer form, conversions between point classes and counts that the
 * data can't fill have cases of their own.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/VecArr.h"

#include <string>

#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

constexpr char kTwoPoints[] = "ets_Int2DVecArr size = 2 ( ( 1, 2 ), ( 3, 4 ) )";

// The array is reset before the binary read, so nothing of the text read can show up in the
// result. Input with other blanks comes back in the written form.
template <typename Arr>
std::string reread(const std::string& textA) {
  Arr arr;
  readFrom(textA, arr);
  const std::string binary = written(arr, esm_IO_BINARY);
  readFrom(binary, arr = Arr(), esm_IO_BINARY);
  return written(arr);
}

TEST(VecArrTest, ReadsWhatItWrote) {
  for (const char* text : {kTwoPoints, "ets_Int2DVecArr size = 0 (  )"}) {
    EXPECT_EQ(reread<ets_Int2DVecArr>(text), text);
  }
  constexpr char kTriples[] = "ets_Int3DVecArr size = 1 ( ( 1, -2, 3 ) )";
  EXPECT_EQ(reread<ets_Int3DVecArr>(kTriples), kTriples);
  EXPECT_EQ(
      reread<ets_Float2DVecArr>("ets_Float2DVecArr size =2((1,2),(3,4.5))"),
      "ets_Float2DVecArr size = 2 ( ( 1, 2 ), ( 3, 4.5 ) )");
  constexpr char kSpatial[] = "ets_Float3DVecArr size = 1 ( ( 1, 2, 3 ) )\n";
  EXPECT_EQ(reread<ets_Float3DVecArr>(kSpatial), kSpatial);
  // The matrix is read without its class name but written with it.
  EXPECT_EQ(reread<ets_Float3DMatArr>(
                "ets_Float3DMatArr size = 1 ((1,2,3),(4,5,6),(7,8,9))"),
            "ets_Float3DMatArr size = 1\nets_Float3DMat ( ( 1, 2, 3 ), ( 4, 5, "
            "6 ), ( 7, 8, 9 ) )\n");
}

TEST(VecArrTest, ReadsOldIntegerArrays) {
  ets_Int2DVecArr arr;
  readFrom("Int2DVec array size = 2 ( ( 1, 2 ), ( 3, 4 ) )", arr);
  EXPECT_EQ(written(arr), kTwoPoints);
  // The length is given because the bytes contain zeros, which would end a C string. The count 1
  // and the elements 5 and 6 take four bytes each, lowest first.
  readFrom(std::string("\0\0\0\0\1\0\0\0\5\0\0\0\6\0\0\0", 16), arr,
           esm_IO_BINARY);
  EXPECT_EQ(written(arr), "ets_Int2DVecArr size = 1 ( ( 5, 6 ) )");
  // Their blanks are part of the form.
  EXPECT_THAT(
      errorOf([&] { readFrom("ets_Int2DVecArr size = 1 (( 1, 2 ))", arr); }),
      testing::HasSubstr("expected '( '"));
}

TEST(VecArrTest, FlattensPoints) {
  ets_Float3DVecArr points;
  points.append({1, 2, 3});
  ets_Float2DVecArr flat;
  // Drops z, so (1, 2, 3) becomes (1, 2).
  flat.copy(points);
  EXPECT_EQ(flat[0], ets_Float2DVec(1, 2));
  ets_Int2DVecArr ints;
  ints.append({3, 4});
  flat.copy(ints);
  EXPECT_EQ(flat[0], ets_Float2DVec(3, 4));
  // Integer points go into a float array, but not the other way round.
  EXPECT_THAT(
      errorOf([&] { ints.copy(flat); }),
      testing::HasSubstr(
          "cannot convert class 'ets_Float2DVecArr&' into 'ets_Int2DVecArr&'"));
}

TEST(VecArrTest, ComparesPoints) {
  ets_Float2DVecArr points;
  points.append({1, 2});
  ets_Float2DVecArr other(points);
  EXPECT_EQ(points, other);
  // Also shows that the copy has elements of its own; with shared ones both arrays would change
  // and stay equal.
  other[0].y = 3;
  EXPECT_NE(points, other);
  EXPECT_NE(points, ets_Float2DVecArr());
}

TEST(VecArrTest, RefusesCountsBeyondTheData) {
  ets_Float2DVecArr arr;
  // One point follows a count of two billion, so the read has to raise rather than deliver an
  // array of that size.
  EXPECT_NE(errorOf([&] {
              readFrom("ets_Float2DVecArr size = 2000000000 ( ( 1, 2 ) )", arr);
            }),
            "");
  EXPECT_NE(errorOf([&] { readFrom("ets_Float2DVecArr size = -1 ( )", arr); }),
            "");
}

}  // namespace

FACE_NAMESPACE_END
