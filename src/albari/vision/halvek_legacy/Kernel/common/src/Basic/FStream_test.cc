/*
 * Runs the file streams against real files, a pipe and devices, and checks how opening, reading
 * and writing fail. FStreamTest makes a folder before a test and removes it afterwards with
 * whatever the test put there. OutFStreamTest adds a descriptor for a file in that folder, which
 * the streams use but leave open.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/FStream.h"

#include <fcntl.h>
#include <gmock/gmock.h>
#include <sys/stat.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Error.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::HasSubstr;
using testing::StartsWith;

class FStreamTest : public testing::Test {
 protected:
  // The process id keeps test processes that run at the same time out of each other's folders.
  FStreamTest()
      : folder(testing::TempDir() + "fstream_" + std::to_string(getpid())) {
    std::filesystem::create_directories(folder);
  }
  ~FStreamTest() override { std::filesystem::remove_all(folder); }

  std::string makeFile(const std::string& nameA, const std::string& contentA) {
    // The temporary stream is closed at the end of this statement, so the content is in the file
    // before a test opens it.
    std::ofstream(folder + "/" + nameA, std::ios::binary) << contentA;
    return folder + "/" + nameA;
  }

  const std::string folder;
};

TEST_F(FStreamTest, ReadsBackAndForthAcrossItsWindow) {
  std::string content(40000, '\0');
  for (size_t i = 0; i < content.size(); ++i)
    content[i] = static_cast<char>(i % 251);
  esm_InFStream in(makeFile("a", content), esm_IO_BINARY);
  EXPECT_EQ(in.length(), 40000);
  std::string block(20000, '\0');
  in.readBlock(&block[0], 20000);
  EXPECT_EQ(block, content.substr(0, 20000));
  // Goes back from 20000 to 1. The zeros are not what the file holds there, yet the next byte must
  // be the 1 of the file.
  for (int32 i = 0; i < 19999; ++i) in.putBack(0);
  EXPECT_EQ(in.get(), 1);
  for (int64 i = in.tellg(); i < 40000; ++i) {
    ASSERT_EQ(in.get(), i % 251);
  }
  EXPECT_TRUE(in.eof());
  EXPECT_EQ(in.get(), 0);
  EXPECT_EQ(in.seekg(-1, SEEK_END), 39999);
  EXPECT_EQ(in._peek(&block[0], 100), 1);
  // Too large a peek raises, even though it could have given the one byte that is left.
  EXPECT_THROW(in._peek(&block[0], 16385), ert_Error);
}

TEST_F(FStreamTest, KnowsItsFolderAndForm) {
  esm_InFStream in(makeFile("face.PGM", "P5"), esm_IO_DETECT);
  EXPECT_EQ(in.ioType(), esm_IO_PGM);
  EXPECT_EQ(in.directory(), folder);
  // This extension is not one of an image, so the first bytes decide: 0, then the number of the
  // form, 3. The length is given because the string would otherwise end at the zero.
  in.open(makeFile("model.emd", std::string("\0\3", 2)), esm_IO_DETECT);
  EXPECT_EQ(in.ioType(), esm_IO_BINARY);
  in.close();
  EXPECT_EQ(in.fileName(), nullptr);
}

TEST_F(FStreamTest, TellsWhyAFileCannotBeOpened) {
  try {
    esm_InFStream in(folder + "/none", esm_IO_DETECT);
    FAIL();
  } catch (const esm_NotFoundError& error) {
    EXPECT_THAT(error.text(),
                StartsWith("esm_NotFoundError void esm_InFStream::open("));
    EXPECT_THAT(error.text(), HasSubstr(folder + "/none"));
  }
  EXPECT_THROW(esm_openInStream(folder, esm_IO_TEXT), esm_AccessError);
  EXPECT_THROW(esm_openInStream("/dev/null", esm_IO_TEXT), esm_Error);
}

TEST_F(FStreamTest, DoesNotWaitForPipes) {
  const std::string pipe = folder + "/pipe";
  // Nobody writes to this pipe, so a plain blocking open for reading would hang the test.
  ASSERT_EQ(mkfifo(pipe.c_str(), 0600), 0);
  EXPECT_THROW(esm_openInStream(pipe, esm_IO_TEXT), esm_Error);
}

TEST_F(FStreamTest, NoticesFilesThatShrink) {
  const std::string file = makeFile("a", "text");
  esm_InFStream in(file, esm_IO_TEXT);
  // The file had four bytes when it was opened. Their loss must raise and not pass for the end of
  // the data.
  std::filesystem::resize_file(file, 0);
  EXPECT_THROW(in.get(), ert_Error);
}

class OutFStreamTest : public FStreamTest {
 protected:
  // The base class has made the folder by now. The descriptor can read, too, since a test reads
  // its output back through it.
  OutFStreamTest()
      : descriptor(open((folder + "/out").c_str(), O_CREAT | O_RDWR, 0600)) {}
  ~OutFStreamTest() override { close(descriptor); }

  const int descriptor;
};

TEST_F(OutFStreamTest, OverwritesWhatWasWritten) {
  {
    // The inner block ends this stream before the file is read, so nothing is left waiting in its
    // buffer.
    esm_OutFStream out(descriptor, esm_IO_BINARY);
    const std::string block(20000, 'a');
    out.writeBlock(block.data(), 20000);
    EXPECT_EQ(out.seekp(-2, SEEK_END), 19998);
    out << 'b';
    EXPECT_EQ(out.length(), 20000);
    EXPECT_THROW(out.seekp(20001, SEEK_SET), esm_BoundsError);
  }
  esm_InFStream in(descriptor, esm_IO_TEXT);
  EXPECT_EQ(in.length(), 20000);
  // The b went to 19998, between the a at 19997 and the one at 19999. The symbol ends after three
  // characters because the file does.
  in.seekg(19997, SEEK_SET);
  EXPECT_EQ(in.readSymbol(10, ""), "aba");
}

TEST_F(OutFStreamTest, HasNoPositionsInText) {
  esm_OutFStream out(descriptor, esm_IO_TEXT);
  EXPECT_THROW(out.seekp(0, SEEK_SET), ert_NotImplementedError);
}

TEST(FullDiskTest, FailedWritesRaise) {
  // Writes to this device fail as on a full disk. The text may wait in the buffer, so the error is
  // due only in sync().
  const int descriptor = open("/dev/full", O_WRONLY);
  ASSERT_GE(descriptor, 0);
  esm_OutFStream out(descriptor, esm_IO_TEXT);
  out << "lost";
  EXPECT_THROW(out.sync(), esm_Error);
  close(descriptor);
}

}  // namespace

FACE_NAMESPACE_END
