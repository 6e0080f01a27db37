/*
 * Checks that stream references pass reads and writes on to the stream in their ptr, that they
 * raise when it holds none, and that the standard references are connected. The last test sends
 * the messages of a test object to a memory stream and checks its stored form.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/StreamRef.h"

#include <gmock/gmock.h>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Test.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/test_library.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

TEST(StreamRefTest, PassesEverythingOn) {
  auto* const memory = new esm_OutMemStream(esm_IO_TEXT);
  esm_OutStreamRef out, copy;
  out.ptr.adopt(memory);
  // Both references now use one memory stream, so 1 and 2 land in the same buffer as "12".
  copy = out;
  out << 1;
  copy << 2;
  EXPECT_EQ(
      std::string(static_cast<const char*>(memory->data()), memory->length()),
      "12");

  esm_InStreamRef in;
  in.ptr.adopt(new esm_InMemStream("12 x", 4, esm_IO_TEXT));
  int32 value;
  in >> value;
  EXPECT_EQ(value, 12);
  in.expect("x");
  EXPECT_TRUE(in.eof());
}

TEST(StreamRefTest, RaisesWithoutAStream) {
  EXPECT_THAT(errorOf([] { esm_OutStreamRef().sync(); }),
              testing::HasSubstr(
                  "void esm_OutStreamRef::sync(): no output stream attached"));
  EXPECT_THROW(esm_InStreamRef().get(), esm_Error);
}

TEST(StreamRefTest, TheLibraryConnectsTheStandardStreams) {
  EXPECT_EQ(esm_out.fileDescriptor(), 1);
  EXPECT_EQ(esm_err.fileDescriptor(), 2);
  EXPECT_EQ(esm_log.ptr.objectPtr, esm_out.ptr.objectPtr);
  EXPECT_EQ(esm_in.fileDescriptor(), 0);
}

class QuietTest : public ebs_Test {
 public:
  void run() override { printf("%i of %i", 1, 2); }
};

TEST(TestTest, WritesItsMessages) {
  QuietTest test;
  esm_OutMemStream out(esm_IO_TEXT);
  // out is a plain pointer, so the stream must live as long as the test writes to it.
  test.out = &out;
  test.run();
  EXPECT_EQ(std::string(static_cast<const char*>(out.data()), out.length()),
            "1 of 2");
  EXPECT_EQ(written(test), "ebs_Test 1.00\n");
  readFrom("ebs_Test 1.00\n", test);
  // 1.01 is above the 1.00 that the class writes, so reading raises.
  EXPECT_THROW(readFrom("ebs_Test 1.01\n", test), ert_Error);
}

}  // namespace

FACE_NAMESPACE_END
