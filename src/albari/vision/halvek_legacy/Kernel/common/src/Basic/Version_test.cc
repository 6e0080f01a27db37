/*
 * Checks the exact text and bytes of both ways, how each reads short numbers, and that both refuse
 * newer data. Memory streams stand in for files, and small functions of one signature let the same
 * helpers run either way.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Version.h"

#include <gmock/gmock.h>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Error.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/MemStream.h"

FACE_NAMESPACE_BEGIN

namespace {

const ebs_ClassId kClassId(7, "ebs_FloatArr", "ebs_Object");

using Write = void (*)(esm_OutStream&);
using Read = int32 (*)(esm_InStream&);

std::string write(Write writeA, esm_IOType ioTypeA = esm_IO_TEXT) {
  esm_OutMemStream out(ioTypeA);
  writeA(out);
  // The length is passed because binary data contains zero bytes, which would end a C string.
  return std::string(static_cast<const char*>(out.data()), out.length());
}

int32 read(Read readA, const std::string& textA) {
  esm_InMemStream in(textA.data(), textA.size(), esm_IO_TEXT);
  return readA(in);
}

// This reader and the next two act for a class at version 2.50, so 250 is the highest number they
// take.
int32 readBare(esm_InStream& inA) {
  return ebs_version(inA, kClassId, 250, true);
}
int32 readLong(esm_InStream& inA) {
  return ebs_version(inA, kClassId, 250, false);
}
int32 readLine(esm_InStream& inA) {
  return ebs_readVersionLine(inA, kClassId, 250);
}

TEST(VersionTest, WritesInTwoWays) {
  EXPECT_EQ(write([](esm_OutStream& out) {
              ebs_writeVersion(out, kClassId, 103, false);
            }),
            "ebs_FloatArr version = 1.03\n");
  EXPECT_EQ(write([](esm_OutStream& out) {
              ebs_writeVersion(out, kClassId, 5, true);
            }),
            "0.05\n");
  EXPECT_EQ(write([](esm_OutStream& out) {
              ebs_writeVersionLine(out, kClassId, 210);
            }),
            "ebs_FloatArr version = 2.10 \n");
  // 100 is 0x64, with the lowest byte first. The length 4 keeps the zero bytes in the expected
  // string.
  EXPECT_EQ(
      write(
          [](esm_OutStream& out) { ebs_writeVersionLine(out, kClassId, 100); },
          esm_IO_BINARY),
      std::string("\x64\0\0\0", 4));
}

TEST(VersionTest, TheTwoWaysReadShortNumbersDifferently) {
  EXPECT_EQ(read(&readBare, "1.5"), 150);
  // 102.9 rounds to 103.
  EXPECT_EQ(read(&readBare, "1.029"), 103);
  // Equal to the version of the class, so just accepted.
  EXPECT_EQ(read(&readLong, "ebs_FloatArr version = 2.50"), 250);
  EXPECT_EQ(read(&readLine, "ebs_FloatArr version = 1.5 "), 105);
  // Way two needs a point.
  EXPECT_THROW(read(&readLine, "ebs_FloatArr version = 3"), ert_Error);
}

TEST(VersionTest, RefusesNewerData) {
  for (const Read reader : {&readLong, &readLine}) {
    try {
      // One hundredth above the limit. The blank at the end suits both ways.
      read(reader, "ebs_FloatArr version = 2.51 ");
      FAIL();
    } catch (const ert_Error& error) {
      // Way one says "newer", way two "higher".
      EXPECT_THAT(error.text(), testing::ContainsRegex("newer|higher"));
      EXPECT_THAT(error.text(), testing::HasSubstr("ebs_FloatArr"));
    }
  }
}

}  // namespace

FACE_NAMESPACE_END
