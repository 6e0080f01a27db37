/*
 * Checks the text and bytes of records, their versions, braces, inheritance, comparison and
 * copying. Point takes its flags as a template argument, so that the same fields can be tried in
 * each format. Pixel adds a field to a Point and so has two versions, its own and that of its
 * base. Most checks compare whole texts, since these show the header, the labels and the values at
 * once.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Record.h"

#include <gmock/gmock.h>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/String.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/test_library.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::HasSubstr;

// The records of this test borrow the names of two classes, one of which is
// derived from the other.
template <uint32 kFlags>
struct Point : ebs_TmplRecord<Point<kFlags>> {
  FACE_CLASS_ID(ebs_Processor)
  static constexpr ebs_RecordTraits kRecord{102, kFlags};
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("x =    ", selfA.x);
    // Came with version 1.01, so a plain reader skips it in data of version 1.00.
    visitA("x size = ", selfA.size, 101);
    visitA("name = ", selfA.name);
  }

  int32 x = 1;
  int32 size = 2;
  ebs_String name = "a";
  // Not visited by forFields, so it is neither stored nor compared.
  int32 unlisted = 0;
};

struct Pixel : ebs_TmplRecord<Pixel, Point<ebs_REC_COMPARE>> {
  FACE_CLASS_ID(ebs_CallbackProcessor)
  static constexpr ebs_RecordTraits kRecord{100,
                                            ebs_REC_NAME | ebs_REC_COMPARE};
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("value = ", selfA.value);
  }

  float value = 0.5f;
};

template <uint32 kFlags>
void expectVersion(const std::string& versionA) {
  Point<kFlags> point;
  const std::string fields = "x =    1\nx size = 2\nname = \"a\"\n";
  EXPECT_EQ(written(point), "ebs_Processor " + versionA + fields);
  // The flags shape only the text; in binary every Point looks the same.
  EXPECT_EQ(written(point, esm_IO_BINARY), written(Point<0>(), esm_IO_BINARY));
  for (const char* const version :
       {"1.02\n", "1.02 ", "ebs_Processor version = 1.02\n",
        "ebs_Processor version = 1.02 \n"}) {
    // Differs from the 1 in the text, so that a read that does nothing is noticed.
    point.x = 0;
    readFrom(std::string("ebs_Processor ") + version + fields, point);
    EXPECT_EQ(point.x, 1) << version;
  }
  // One step newer than the record's own 1.02, which is enough to be refused.
  EXPECT_THAT(errorOf([&] { readFrom("ebs_Processor 1.03\n", point); }),
              HasSubstr("version number"));
}

TEST(RecordTest, WritesItsVersionInOneWayAndReadsAll) {
  expectVersion<0>("1.02\n");
  expectVersion<ebs_REC_BLANK>("1.02 ");
  expectVersion<ebs_REC_NAME>("ebs_Processor version = 1.02\n");
  expectVersion<ebs_REC_NAME | ebs_REC_BLANK>(
      "ebs_Processor version = 1.02 \n");
}

TEST(RecordTest, KeepsFieldsThatOlderDataLacks) {
  Point<0> point;
  point.size = 7;
  // Version 100 is below 101, so "x size" is not expected and size keeps its 7. The labels also do
  // without the blanks that line up the values.
  readFrom("ebs_Processor 1.00\nx = 3 name = \"b\"", point);
  EXPECT_EQ(written(point),
            "ebs_Processor 1.02\nx =    3\nx size = 7\nname = \"b\"\n");

  std::string data = written(Point<0>(), esm_IO_BINARY);
  // The class name before it has no byte of value 102 ('f'), so the first one found belongs to the
  // version.
  const size_t versionStart = data.find(102);
  data[versionStart] = 100;
  // Four bytes of version and four of x come before size, which therefore starts 8 bytes on.
  data.erase(versionStart + 8, 4);
  readFrom(data, point, esm_IO_BINARY);
  EXPECT_EQ(written(point),
            "ebs_Processor 1.02\nx =    1\nx size = 7\nname = \"a\"\n");
}

TEST(RecordTest, ReadsFieldsInBracesInAnyOrder) {
  Point<ebs_REC_BRACES> point;
  const std::string text =
      "ebs_Processor 1.02\n"
      "{\n\tx =    1\n\tx size = 2\n\tname = \"a\"\n}\n";
  EXPECT_EQ(written(point), text);
  EXPECT_EQ(written(point, esm_IO_BINARY), written(Point<0>(), esm_IO_BINARY));
  // Braced fields are found by label alone: size is read although the version is older than 1.01,
  // and x, which is missing, keeps its value. A line break may stand before "=".
  readFrom("ebs_Processor 1.00 { name=\"b\" x size\n= 4 # Comment = 1\n }",
           point);
  EXPECT_EQ(point.x, 1);
  EXPECT_EQ(point.size, 4);
  EXPECT_EQ(point.name, ebs_String("b"));
  readFrom(text, point);
  EXPECT_EQ(written(point), text);

  // An unknown label, a missing end and a missing "=" all end in the same error, because no
  // visited field fits what comes next.
  for (const char* const fields : {"{ x = 1 y = 2 }", "{ x = 1", "{ x 1 }"}) {
    EXPECT_THAT(errorOf([&] {
                  readFrom("ebs_Processor 1.02 " + std::string(fields), point);
                }),
                HasSubstr("'}' expected"))
        << fields;
  }
}

TEST(RecordTest, HasTheFieldsOfItsBase) {
  Pixel pixel;
  pixel.x = 5;
  // The name of the object's class comes once at the front, followed by the version and fields of
  // Point. Then come those of Pixel, whose ebs_REC_NAME repeats the name in the version line.
  EXPECT_EQ(written(pixel),
            "ebs_CallbackProcessor 1.02\nx =    5\nx size = 2\nname = \"a\"\n"
            "ebs_CallbackProcessor version = 1.00\nvalue = 0.5\n");
  for (const esm_IOType ioType : {esm_IO_TEXT, esm_IO_BINARY}) {
    EXPECT_EQ(written(readFrom<Pixel>(written(pixel, ioType), ioType)),
              written(pixel));
  }
}

TEST(RecordTest, ComparesItsFieldsIfAsked) {
  Pixel a, b;
  a.unlisted = 1;
  EXPECT_TRUE(a == b);
  a.value = 3;
  EXPECT_FALSE(a == b);
  b.copy(a);
  EXPECT_TRUE(a == b);
  // A field of the base, which the comparison of Point finds before that of Pixel is reached.
  b.name = "b";
  EXPECT_FALSE(a == b);
  // The fields they share are equal, but a Point is no Pixel.
  EXPECT_FALSE(a == Point<ebs_REC_COMPARE>());

  Point<0> c, d;
  c.x = 3;
  // Without ebs_REC_COMPARE the base decides alone, and the different x does not count.
  EXPECT_TRUE(c == d);
}

TEST(RecordTest, CopiesOnlyItsOwnKind) {
  Point<0> point;
  // Pixel derives from Point<ebs_REC_COMPARE>, which is another type than Point<0>, though both
  // bear the name ebs_Processor.
  EXPECT_EQ(errorOf([&] { point.copy(Pixel()); }),
            "ert_Error ebs_Object& ebs_Processor::operator=( const ebs_Object& "
            "objectA ) : cannot convert class 'ebs_CallbackProcessor&' into "
            "'ebs_Processor&'");
}

}  // namespace

FACE_NAMESPACE_END
