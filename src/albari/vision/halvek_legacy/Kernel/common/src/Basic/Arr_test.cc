/*
 * Checks the array classes as a family: their text and binary forms, conversions, comparisons,
 * statistics, sorting and selection. The parameterised test writes each sample, reads it into an
 * emptied clone and compares the texts. The other tests build their arrays with make() and look at
 * single rules, among them what happens with empty arrays, bad data and arrays that are their own
 * source.
 */
#include <gmock/gmock.h>

#include <initializer_list>
#include <memory>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/BoolArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ByteArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ComplexArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/DoubleArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/FloatArrArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Int64Arr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/IntArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectRef.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ShortArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/test_library.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::ElementsAre;
using testing::HasSubstr;

// Appends one by one, so it needs no more of an array class than a default constructor, value_type
// and append().
template <typename Arr>
Arr make(std::initializer_list<typename Arr::value_type> elementsA) {
  Arr arr;
  for (const auto& element : elementsA) arr.append(element);
  return arr;
}

// The array is held by a pointer to the base class so that one list of cases can mix array
// classes. The binary size includes the header.
struct FormCase {
  const char* name;
  std::shared_ptr<const ebs_Object> arr;
  std::string text;
  size_t binarySize;
};

// Puts the array on the heap, where the copies of a FormCase share it.
template <typename Arr>
std::shared_ptr<const ebs_Object> keep(
    std::initializer_list<typename Arr::value_type> elementsA) {
  return std::make_shared<Arr>(make<Arr>(elementsA));
}

class ArrFormTest : public testing::TestWithParam<FormCase> {};

TEST_P(ArrFormTest, ReadsWhatItWrote) {
  const FormCase& c = GetParam();
  EXPECT_EQ(written(*c.arr), c.text);
  EXPECT_EQ(written(*c.arr, esm_IO_BINARY).size(), c.binarySize);
  for (const esm_IOType ioType : {esm_IO_TEXT, esm_IO_BINARY}) {
    const ebs_ObjectPtr copy = c.arr->clone();
    // Emptied first, so that the elements found afterwards must come from the stream and not from
    // the clone.
    copy->free();
    readFrom(written(*c.arr, ioType), *copy, ioType);
    EXPECT_EQ(written(*copy), c.text);
  }
}

// An empty array takes 10 bytes in binary form: 6 for the class header and 4 for the size. Two
// floats add 8, which makes 18. Nested arrays carry their own headers: the outer 10, an empty
// inner array of 10 and one with a float of 14 make 34.
INSTANTIATE_TEST_SUITE_P(
    Arr, ArrFormTest,
    testing::Values(
        FormCase{"Empty", keep<ebs_FloatArr>({}), "ebs_FloatArr size = 0 (  )",
                 10},
        FormCase{"Float", keep<ebs_FloatArr>({1.5, 2}),
                 "ebs_FloatArr size = 2 ( 1.5, 2 )", 18},
        FormCase{"Double", keep<ebs_DoubleArr>({0.1}),
                 "ebs_DoubleArr size = 1 ( 0.1 )", 18},
        FormCase{"Int", keep<ebs_IntArr>({1, -2}),
                 "ebs_IntArr size = 2 ( 1, -2 )", 18},
        FormCase{"Int64", keep<ebs_Int64Arr>({-(int64{1} << 40)}),
                 "ebs_Int64Arr size = 1 ( -1099511627776 )", 18},
        FormCase{"Short", keep<ebs_ShortArr>({-3}),
                 "ebs_ShortArr size = 1 ( -3 )", 12},
        FormCase{"Byte", keep<ebs_ByteArr>({0, 255}),
                 "ebs_ByteArr size = 2 ( 0, 255 )", 12},
        FormCase{"Bool", keep<ebs_BoolArr>({true, false}),
                 "ebs_BoolArr size = 2 ( true, false )", 12},
        FormCase{"Complex", keep<ebs_ComplexArr>({{3, 4}}),
                 "ebs_ComplexArr size = 1 ( ( 3 + i4 ) )", 18},
        FormCase{"AbsPhase",
                 keep<ebs_AbsPhaseArr>({{2, ebs_Phase(int16{16384})}}),
                 "ebs_AbsPhaseArr size = 1 ( 2 exp( 0.5PI i )  )", 16},
        FormCase{"FloatArr",
                 keep<ebs_FloatArrArr>({{}, make<ebs_FloatArr>({1.5})}),
                 "ebs_FloatArrArr size = 2 (\nebs_FloatArr size = 0 (  ), \n"
                 "ebs_FloatArr size = 1 ( 1.5 ) )",
                 34},
        FormCase{
            "FloatArrArr", keep<ebs_FloatArrArrArr>({{}}),
            "ebs_FloatArrArrArr size = 1 ( ebs_FloatArrArr size = 0 (\n ) )",
            20}),
    [](const auto& info) { return std::string(info.param.name); });

TEST(ArrTest, SomeReadListsWithoutASize) {
  // Commas between the elements may be left out.
  EXPECT_THAT(readFrom<ebs_IntArr>("ebs_IntArr ( 1, 2 3 )"),
              ElementsAre(1, 2, 3));
  EXPECT_THAT(readFrom<ebs_FloatArr>("ebs_FloatArr ()"), ElementsAre());
  EXPECT_THAT(readFrom<ebs_BoolArr>("ebs_BoolArr ( 1 false )"),
              ElementsAre(true, false));
  // ebs_ShortArr is not among the classes that take lists, so it insists on "size =".
  EXPECT_THROW(readFrom<ebs_ShortArr>("ebs_ShortArr ( 1, 2 )"), ert_Error);
}

TEST(ArrTest, BadDataRaises) {
  // The faults are a missing end, an element that is no number, a boolean other than 0 and 1, a
  // negative size, a size far beyond the data, and fewer elements than announced.
  for (const char* text :
       {"ebs_IntArr ( 1, 2", "ebs_IntArr ( 1, x )", "ebs_FloatArr ( 1 2",
        "ebs_BoolArr ( 1 2 )", "ebs_IntArr size = -1 ( )",
        "ebs_IntArr size = 2000000000 ( 1 )", "ebs_IntArr size = 2 ( 1 )"}) {
    // Reading through ebs_ObjectRef lets the name in the text choose the class.
    EXPECT_THROW(readFrom<ebs_ObjectRef>(text), ert_Error) << text;
  }
}

TEST(ArrTest, OldHeadersAreRead) {
  // The first byte is not 0, which selects the older header of four 16-bit numbers: 9 bytes in
  // place of 6. With the size and one float that makes 17. The length is passed because the zero
  // bytes would otherwise end the string.
  const std::string data("\1\0\0\x9\0\0\0\7\0\1\0\0\0\0\0\xC0\x3F", 17);
  EXPECT_THAT(readFrom<ebs_FloatArr>(data, esm_IO_DETECT), ElementsAre(1.5));
}

TEST(ArrTest, BytesOfBooleansAreMadeBooleans) {
  // Booleans are read one at a time and not as a block, so a byte such as 0x7F becomes a proper
  // true.
  const std::string data("\0\3\2\0\0\0\2\0\0\0\0\x7F", 12);
  EXPECT_EQ(written(readFrom<ebs_BoolArr>(data, esm_IO_BINARY)),
            "ebs_BoolArr size = 2 ( false, true )");
}

template <typename Target>
Target converted(const ebs_Object& objectA) {
  Target target;
  // The cast selects the operator= that takes an ebs_Object, which finds out the class at run
  // time, instead of an overload for the static type.
  static_cast<ebs_Object&>(target) = objectA;
  return target;
}

TEST(ArrTest, ConvertsOtherArrays) {
  const auto floats = make<ebs_FloatArr>({-2.7f, 3.9e10f});
  const auto complexes = make<ebs_ComplexArr>({{3, 4}});
  const auto absPhases = make<ebs_AbsPhaseArr>({{2.5, ebs_Phase()}});
  // Floats lose their fraction, -2.7 becoming -2, and stop at the largest int32 when they are too
  // big.
  EXPECT_THAT(converted<ebs_IntArr>(floats), ElementsAre(-2, 2147483647));
  // Integers, unlike floats, are not limited: the low 32 bits stay, so 5 * 2^32 + 7 gives 7.
  EXPECT_THAT(converted<ebs_IntArr>(make<ebs_Int64Arr>({(int64{5} << 32) + 7})),
              ElementsAre(7));
  EXPECT_THAT(converted<ebs_IntArr>(make<ebs_ByteArr>({200})),
              ElementsAre(200));
  // Complex kinds convert by magnitude: here 2.5, cut to 2; below, 3 + 4i gives 5.
  EXPECT_THAT(converted<ebs_IntArr>(absPhases), ElementsAre(2));
  EXPECT_THAT(converted<ebs_Int64Arr>(make<ebs_IntArr>({-1})), ElementsAre(-1));
  EXPECT_THAT(converted<ebs_DoubleArr>(complexes), ElementsAre(5));
  EXPECT_THAT(converted<ebs_DoubleArr>(absPhases), ElementsAre(2.5));
  ebs_FloatArr magnitudes;
  magnitudes = complexes;
  EXPECT_THAT(magnitudes, ElementsAre(5));
}

TEST(ArrTest, RefusesOtherClasses) {
  auto floats = make<ebs_FloatArr>({1});
  ebs_Object& object = floats;
  EXPECT_EQ(errorOf([&] { object = make<ebs_IntArr>({2}); }),
            "ert_Error ebs_Object& ebs_FloatArr::operator=( const ebs_Object& "
            "objectA ) : cannot "
            "convert class 'ebs_IntArr&' into 'ebs_FloatArr&'");
  // A refused assignment leaves the target as it was.
  EXPECT_THAT(floats, ElementsAre(1));
}

TEST(ArrTest, ComparesWithToleranceOrExactly) {
  // Floats are equal within a tolerance that lets 0.00005 pass but not 0.001. Arrays of different
  // sizes are never equal.
  EXPECT_TRUE(make<ebs_FloatArr>({1, 0}) == make<ebs_FloatArr>({1.00005f, 0}));
  EXPECT_FALSE(make<ebs_FloatArr>({1}) == make<ebs_FloatArr>({1.001f}));
  EXPECT_FALSE(make<ebs_FloatArr>({1}) == make<ebs_FloatArr>({1, 1}));
  EXPECT_TRUE(make<ebs_DoubleArr>({0}) == make<ebs_DoubleArr>({0}));
  // Seen as ebs_Object, two ebs_FloatArr are equal whatever they hold, whereas ebs_IntArr also
  // compares its elements.
  const auto floats = keep<ebs_FloatArr>({1});
  const auto ints = keep<ebs_IntArr>({1});
  EXPECT_TRUE(*floats == *keep<ebs_FloatArr>({2}));  // The class counts.
  EXPECT_FALSE(*ints == *keep<ebs_IntArr>({2}));
  EXPECT_FALSE(*ints == *floats);
}

TEST(ArrTest, ComputesStatistics) {
  const auto floats = make<ebs_FloatArr>({3, 1, 2, 4, 4});
  EXPECT_EQ(floats.min(), 1);
  EXPECT_EQ(floats.max(), 4);
  // The largest value stands at 3 and 4, and the first place counts.
  EXPECT_EQ(floats.maxIndex(), 3);
  EXPECT_EQ(floats.sum(), 14);
  // The sum of the squares, without a root: 9 + 1 + 4 + 16 + 16.
  EXPECT_EQ(floats.norm2(), 46);
  EXPECT_FLOAT_EQ(floats.mean(), 2.8f);
  EXPECT_EQ(floats.countGreater(2), 3);
  // Sorted, the elements are 1, 2, 3, 4. Half of the size is 2, and index 2 holds 3; nothing is
  // averaged between neighbours.
  EXPECT_EQ(make<ebs_FloatArr>({3, 1, 2, 4}).percentile(0.5), 3);
  EXPECT_THROW(floats.percentile(1.5), ert_RangeError);
  EXPECT_THROW(ebs_FloatArr().percentile(0), ert_Error);
  EXPECT_EQ(make<ebs_DoubleArr>({2, 1, 1}).minIndex(), 1);
  EXPECT_EQ(make<ebs_BoolArr>({true, false, true}).count(true), 2);
}

TEST(ArrTest, EmptyArraysWarnAndGiveZero) {
  const ebs_FloatArr floats;
  EXPECT_EQ(warningsOf([&] {
              EXPECT_EQ(floats.min() + floats.max() + floats.mean(), 0);
            }),
            "float ebs_FloatArr::min() const: array is empty\n"
            "float ebs_FloatArr::max() const: array is empty\n"
            "float ebs_FloatArr::mean() const: array is empty\n");
  // The sum of no elements is properly 0, so unlike the mean it needs no warning.
  EXPECT_EQ(warningsOf([&] { EXPECT_EQ(floats.sum(), 0); }), "");
  EXPECT_EQ(warningsOf([] { EXPECT_EQ(ebs_IntArr().maxIndex(), 0); }),
            "int32 ebs_IntArr::maxIndex() const: array is empty\n");
}

TEST(ArrTest, SortsCopiesAndTellsThePlaces) {
  ebs_IntArr sorted, indexes;
  sorted.sort(make<ebs_IntArr>({30, 10, 20}), 0, indexes);
  EXPECT_THAT(sorted, ElementsAre(10, 20, 30));
  // Each index tells where the sorted element stood in the source: 10 at 1, 20 at 2, 30 at 0.
  EXPECT_THAT(indexes, ElementsAre(1, 2, 0));
  EXPECT_THAT(ebs_FloatArr().sort(make<ebs_FloatArr>({1, 3, 2}), 1),
              ElementsAre(3, 2, 1));
  // An unknown order still copies the source, but leaves it unsorted.
  EXPECT_THAT(ebs_FloatArr().sort(make<ebs_FloatArr>({1, 3, 2}), 7),
              ElementsAre(1, 3, 2));
}

TEST(ArrTest, FindsAndSelectsElements) {
  const auto src = make<ebs_IntArr>({5, 1, 7});
  EXPECT_EQ(src.find(7), 2);
  // What is not found gives the size, one past the last index.
  EXPECT_EQ(src.find(8), 3);
  EXPECT_FALSE(src.contains(8));
  EXPECT_EQ(src.countLess(5), 1);
  EXPECT_THAT(ebs_IntArr().indexesGreater(src, 4), ElementsAre(0, 2));
  EXPECT_THAT(ebs_IntArr().indexesNotLess(src, 7), ElementsAre(2));
  ebs_IntArr self = src;
  // The array is its own source here, so select() must not overwrite elements that it still has to
  // read. Places may repeat.
  EXPECT_THAT(self.select(self, make<ebs_IntArr>({2, 2, 0})),
              ElementsAre(7, 7, 5));
  // The first array decides the order and keeps its duplicates; the second only says what may
  // stay.
  EXPECT_THAT(ebs_IntArr().intersect(make<ebs_IntArr>({3, 1, 3, 9}),
                                     make<ebs_IntArr>({9, 3})),
              ElementsAre(3, 3, 9));
  self = src;
  // A count that reaches past the end is cut to what is there. Starting right at the end gives an
  // empty array, while a negative start raises.
  EXPECT_THAT(self.subArr(self, 1, 10), ElementsAre(1, 7));
  EXPECT_THAT(self.subArr(src, 3, 1), ElementsAre());
  EXPECT_THROW(self.subArr(src, -1, 1), ert_Error);
}

TEST(ArrTest, FillsRanges) {
  // A range runs downwards if its start is the larger number; both ends belong to it.
  EXPECT_THAT(ebs_IntArr().setRange(3, 1), ElementsAre(3, 2, 1));
  EXPECT_THAT(ebs_IntArr().setRange(-1, 1), ElementsAre(-1, 0, 1));
  // Keeps the size and numbers the places, backwards for order 1.
  EXPECT_THAT(make<ebs_IntArr>({9, 9, 9}).setIndexes(1), ElementsAre(2, 1, 0));
}

TEST(ArrTest, AppendsItself) {
  auto floats = make<ebs_FloatArr>({1, 2});
  // Growing may move the elements while they are being copied, and the source grows along with the
  // target. Just the two original elements must be added.
  floats.append(floats);
  EXPECT_THAT(floats, ElementsAre(1, 2, 1, 2));
}

TEST(ArrTest, HoldsTheBytesOfObjects) {
  ebs_ByteArr bytes;
  make<ebs_ShortArr>({1}).writeBytes(bytes, esm_IO_BINARY);
  // In order: a zero byte, the stream type, the class number in four bytes, the size in four and
  // the element in two, low bytes first.
  EXPECT_THAT(bytes, ElementsAre(0, 3, 13, 0, 0, 0, 1, 0, 0, 0, 1, 0));
}

}  // namespace

FACE_NAMESPACE_END
