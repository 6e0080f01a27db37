/*
 * Checks GlProgram against a real driver, mostly by running a small compute shader and reading
 * back what it wrote. The sources sit in an embedded repository that also holds entries made to
 * fail, and the error texts are compared through a log capture. A replacement for
 * glGetProgramBinary can shorten the reported length, which imitates a driver that returns too
 * little. The description tests and the one without a repository make no GL calls and so do
 * without the EGL host.
 */
#include "wireless/android/camera/common/gl/gl_program.h"

#include <dlfcn.h>
#include <sys/stat.h>
#include <unistd.h>

#include <string>
#include <vector>

#include "absl/strings/str_cat.h"
#include "base/file_path.h"
#include "base/log_capture.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "platform/camera_data_dir.h"
#include "platform/egl_test_host.h"
#include "wireless/android/camera/common/gl/egl_context.h"
#include "wireless/android/camera/common/gl/gl_buffer.h"

// What the driver keeps back of a binary.
static GLsizei missing_bytes = 0;

// Stands in front of the driver's own function.
extern "C" void glGetProgramBinary(GLuint program, GLsizei size,
                                   GLsizei* length, GLenum* format,
                                   void* binary) {
  // RTLD_NEXT finds the next definition behind this one; a plain call by name would end up here
  // again. Being static, the pointer is looked up once.
  static const auto get_binary = reinterpret_cast<PFNGLGETPROGRAMBINARYPROC>(
      dlsym(RTLD_NEXT, "glGetProgramBinary"));
  // With missing_bytes at 0 the caller sees the driver's answer unchanged. Otherwise only the
  // reported length shrinks, not the data written.
  get_binary(program, size, length, format, binary);
  *length -= missing_bytes;
}

namespace wireless_android_camera {
namespace common {
namespace gl {
namespace {

using testing::Contains;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::StartsWith;

// The entry points at the contents without copying them, so they must outlive it. String literals
// do; for local data the array must not be used longer than the data.
EmbeddedFile File(const char* name, absl::string_view contents) {
  return {name,
          reinterpret_cast<const uint8_t*>(contents.data()),
          static_cast<uint32_t>(contents.size()),
          {}};
}

// Each invocation writes its own index. The text starts right behind the opening parenthesis
// because GLSL wants the version directive ahead of everything but blanks and comments.
constexpr char kCount[] = R"(#version 310 es
    layout(local_size_x = 4) in;
    layout(std430, binding = 0) buffer Numbers { highp uint numbers[]; };
    void main() { numbers[gl_GlobalInvocationID.x] = gl_GlobalInvocationID.x; }
)";

// "other.geom" and "comp" hold a valid source, so nothing but their names can make them fail.
// GlProgram receives a bare pointer without a count, hence the empty entry at the end.
const EmbeddedFile kSources[] = {
    File("repository.json",
         R"({"name" : "lib_test", "is_binary_repository" : false})"),
    File("count.comp", kCount),
    File("broken.comp", "#version 310 es\nnonsense"),
    File("plain.vert",
         "#version 310 es\nvoid main() { gl_Position = vec4(0); }"),
    File("plain.frag", "#version 310 es\nvoid main() {}"),
    File("other.geom", kCount),
    File("comp", kCount),
    {}};

class GlProgramTest : public testing::Test {
 protected:
  // What the compute program of kCount leaves in a buffer of eight numbers.
  static std::vector<uint32_t> Run(const GlProgram& program) {
    // The shader writes 0 to 7, so a 9 that is left over reveals a number it did not reach.
    const std::vector<uint32_t> nines(8, 9);
    ShaderStorageBuffer buffer;
    EXPECT_TRUE(buffer.Create(32, GL_STREAM_READ, nines.data()));
    buffer.BindBase(0);
    glUseProgram(program.program());
    // Two groups of four invocations cover the eight numbers, which take up 8 * 4 = 32 bytes.
    glDispatchCompute(2, 1, 1);
    // Without this barrier the mapping below might not show what the shader wrote.
    glMemoryBarrier(GL_BUFFER_UPDATE_BARRIER_BIT);
    glBindBuffer(GL_SHADER_STORAGE_BUFFER, buffer.buffer());
    const auto* const numbers = static_cast<const uint32_t*>(
        glMapBufferRange(GL_SHADER_STORAGE_BUFFER, 0, 32, GL_MAP_READ_BIT));
    // Copies the numbers while the buffer still exists; the mapped memory goes away with it.
    return std::vector<uint32_t>(numbers, numbers + 8);
  }

  // As a fixture member it is built before the test's body and destroyed after it, so it outlasts
  // the programs made there.
  const platform::EglTestHost host_;
};

TEST_F(GlProgramTest, ComputesInAContextOfItsOwn) {
  EglContext context;
  ASSERT_TRUE(context.Initialize());
  {
    // Declared before the program and therefore destroyed after it, so the program is deleted
    // while its own context is still current.
    const EglContextScope scope(&context, /*timed=*/false);
    GlProgram program(kSources);
    ASSERT_TRUE(program.Create("count", {"count.comp"}));
    EXPECT_THAT(Run(program), ElementsAre(0, 1, 2, 3, 4, 5, 6, 7));
  }
  EXPECT_TRUE(host_.Works());
}

TEST_F(GlProgramTest, LinksShadersOfBothKindsForDrawing) {
  GlProgram program(kSources);
  EXPECT_TRUE(program.Create("plain", {"plain.vert", "plain.frag"}));
}

TEST_F(GlProgramTest, JoinsTheSourcesPieces) {
  const absl::string_view source = kCount;
  GlProgram program;
  ASSERT_TRUE(
      program.InitFromSource({source.substr(0, 40), source.substr(40)}));
  EXPECT_THAT(Run(program), Contains(7));
}

// The first error must match in full, the last one only by its beginning, because the driver's own
// words may follow.
struct FailureCase {
  const char* name;
  std::vector<std::string> files;
  const char* first_error;
  const char* last_error;
};

class GlProgramFailureTest : public GlProgramTest,
                             public testing::WithParamInterface<FailureCase> {};

TEST_P(GlProgramFailureTest, IsLoggedAndLeavesNoProgram) {
  const FailureCase& c = GetParam();
  GlProgram program(kSources);
  // Starts from a working program, so that the test also shows that a failed Create drops the
  // previous one.
  ASSERT_TRUE(program.Create("count", {"count.comp"}));
  base::LogCapture log;
  EXPECT_FALSE(program.Create("name", c.files));
  EXPECT_EQ(program.program(), 0);
  ASSERT_FALSE(log.Errors().empty());
  EXPECT_EQ(log.Errors().front(), c.first_error);
  EXPECT_THAT(log.Errors().back(), StartsWith(c.last_error));
}

// "MissingFile" names a good shader first, so one is already compiled when the failure comes. In
// "MixedKinds" both shaders compile and only linking fails, as a compute shader cannot be combined
// with other stages. The function at the end supplies the test names, which may not contain blanks
// or punctuation.
INSTANTIATE_TEST_SUITE_P(
    GlProgram, GlProgramFailureTest,
    testing::Values(FailureCase{"MissingFile",
                                {"plain.vert", "none.frag"},
                                "Cannot find shader source for none.frag",
                                "Cannot find shader source for none.frag"},
                    FailureCase{"GeometryShader",
                                {"other.geom"},
                                "Unsupported shader type: other.geom",
                                "Unsupported shader type: other.geom"},
                    FailureCase{"ShortName",
                                {"comp"},
                                "Unsupported shader type: comp",
                                "Unsupported shader type: comp"},
                    FailureCase{"BrokenShader",
                                {"broken.comp"},
                                "Shader cannot compile: \n",
                                "CreateShader failed: broken.comp"},
                    FailureCase{"MixedKinds",
                                {"count.comp", "plain.vert"},
                                "Program linked from source failed: name",
                                "Shader program link error : "}),
    [](const auto& info) { return std::string(info.param.name); });

TEST_F(GlProgramTest, BrokenSourceIsLoggedPieceByPiece) {
  GlProgram program;
  base::LogCapture log;
  EXPECT_FALSE(program.InitFromSource({"#version 310 es\n", "nonsense"}));
  // The pieces appear twice: CreateShader logs them before the driver's message, and
  // InitFromSource logs them again after its own.
  EXPECT_THAT(log.Errors(),
              ElementsAre("Shader cannot compile: \n", "#version 310 es\n",
                          "nonsense", StartsWith("Shader compilation error : "),
                          "CreateShader failed from source:",
                          "#version 310 es\n", "nonsense"));
}

TEST_F(GlProgramTest, BinaryBuildsTheSameProgram) {
  GlProgram compiled(kSources);
  ASSERT_TRUE(compiled.Create("count", {"count.comp"}));
  const std::vector<uint8_t> binary = compiled.GetBinary();
  GLint length = 0;
  glGetProgramiv(compiled.program(), GL_PROGRAM_BINARY_LENGTH, &length);
  // The four extra bytes are the format code in front of the driver's data.
  ASSERT_EQ(binary.size(), length + 4);

  GlProgram loaded;
  ASSERT_TRUE(loaded.InitFromBinary(binary.data(), binary.size()));
  EXPECT_THAT(Run(loaded), Contains(7));

  // The binary is passed with its size because it may contain zeros, at which a plain C string
  // would end. "short.bin" has three bytes, one fewer than the format code needs.
  const EmbeddedFile binaries[] = {
      File("repository.json",
           R"({"name" : "ready", "is_binary_repository" : true})"),
      File("count.bin",
           {reinterpret_cast<const char*>(binary.data()), binary.size()}),
      File("short.bin", "abc"),
      {}};
  GlProgram ready(binaries);
  // No such source exists, which shows that a binary repository ignores the file names.
  ASSERT_TRUE(ready.Create("count", {"not there.comp"}));
  EXPECT_THAT(Run(ready), Contains(7));
  base::LogCapture log;
  EXPECT_FALSE(ready.Create("none", {}));
  EXPECT_FALSE(ready.Create("short", {}));
  EXPECT_THAT(log.Errors(), ElementsAre("Cannot find shader binary for none",
                                        "shader_binary is invalid!"));
}

TEST_F(GlProgramTest, HasNoBinaryIfTheDriverKeepsSomeBack) {
  GlProgram program(kSources);
  ASSERT_TRUE(program.Create("count", {"count.comp"}));
  base::LogCapture log;
  missing_bytes = 1;
  EXPECT_THAT(program.GetBinary(), IsEmpty());
  // The variable is shared by the whole process, so it must be reset for later tests. The check
  // above is an EXPECT, which lets the test go on to this line even when it fails.
  missing_bytes = 0;
  EXPECT_THAT(log.Errors(),
              ElementsAre(StartsWith("Shader binary size mismatch (")));
}

TEST_F(GlProgramTest, RefusesWhatIsNoBinary) {
  // Sizes 0 and 3 are refused before the driver is asked. With all five bytes the format is 1 + 2
  // * 256 = 513 and one byte of data remains.
  const uint8_t junk[] = {1, 2, 0, 0, 5};
  GlProgram program;
  base::LogCapture log;
  EXPECT_FALSE(program.InitFromBinary(junk, 0));
  EXPECT_FALSE(program.InitFromBinary(junk, 3));
  EXPECT_FALSE(program.InitFromBinary(junk, 5));
  EXPECT_EQ(program.program(), 0);
  // Not an exact count, since the driver may add a message of its own after the third error.
  ASSERT_GE(log.Errors().size(), 3);
  EXPECT_EQ(log.Errors()[0], "shader_binary is invalid!");
  EXPECT_EQ(log.Errors()[1], "shader_binary is invalid!");
  EXPECT_EQ(log.Errors()[2],
            "Initialize shader binary failed. format = 513 length = 1.");
}

struct DescriptionCase {
  const char* name;
  const char* text;
  std::vector<std::string> errors;
  const char* repository_name;
};

// Needs no GL context: the constructor only reads the description, and releasing a program of 0
// makes no GL call.
class DescriptionTest : public testing::TestWithParam<DescriptionCase> {};

TEST_P(DescriptionTest, IsReadWithCare) {
  const DescriptionCase& c = GetParam();
  const EmbeddedFile files[] = {File("repository.json", c.text), {}};
  base::LogCapture log;
  // The temporary program lives until the comparison is done, so the reference to its name stays
  // valid that long.
  EXPECT_EQ(GlProgram(files).repository_name(), c.repository_name);
  EXPECT_EQ(log.Errors(), c.errors);
}

const char kNoName[] = "Program repository property name should be set.";
const char kNoKind[] = "Program repository property use_binary should be set.";

// "[1]" is valid JSON but no object and is reported like broken text. "NameOnly" shows that a good
// name is kept even though the other property is missing.
INSTANTIATE_TEST_SUITE_P(
    GlProgram, DescriptionTest,
    testing::Values(
        DescriptionCase{"NoJson",
                        "{oh",
                        {"repository.json is not a valid json string:{oh"},
                        ""},
        DescriptionCase{"NoObject",
                        "[1]",
                        {"repository.json is not a valid json string:[1]"},
                        ""},
        DescriptionCase{"Empty", "{}", {kNoName, kNoKind}, ""},
        DescriptionCase{"NameOnly", R"({"name": "a"})", {kNoKind}, "a"},
        DescriptionCase{"WrongTypes",
                        R"({"name": {}, "is_binary_repository": []})",
                        {kNoName, kNoKind},
                        ""}),
    [](const auto& info) { return std::string(info.param.name); });

// Create stops at the missing repository and DumpBinary at the empty name, both before the first
// GL call.
TEST(GlProgramWithoutRepositoryTest, CannotCreateByName) {
  GlProgram program;
  base::LogCapture log;
  EXPECT_FALSE(program.Create("count", {"count.comp"}));
  EXPECT_FALSE(program.DumpBinary("count"));
  EXPECT_THAT(log.Errors(), ElementsAre("Shader resource file not set.",
                                        "DumpBinary with no repository name!"));
}

// Gives each test a camera data folder of its own. The process number in its name keeps test
// processes that run side by side apart. The repository's folder is left for the tests to make, as
// some need it to be absent.
class DumpBinaryTest : public GlProgramTest {
 protected:
  DumpBinaryTest()
      : data_dir_(absl::StrCat(testing::TempDir(), "gl_program_", getpid())) {
    mkdir(data_dir_.c_str(), 0700);
    platform::SetCameraDataDir(data_dir_);
  }
  ~DumpBinaryTest() override {
    platform::SetCameraDataDir("");
    // Goes from the inside out, because rmdir removes only empty folders. Where a test made no
    // file or folder, the call fails without consequence.
    unlink(path_.c_str());
    rmdir(repository_dir_.c_str());
    rmdir(data_dir_.c_str());
  }

  // The order of these fields matters: each path is built from the one before it.
  const std::string data_dir_;
  const std::string repository_dir_ = data_dir_ + "/lib_test";
  const std::string path_ = repository_dir_ + "/count.bin";
  // Destroyed before the base class's host_, so the program goes while the host still exists.
  GlProgram program_{kSources};
};

TEST_F(DumpBinaryTest, CreateWritesTheBinaryOnRequest) {
  mkdir(repository_dir_.c_str(), 0700);
  ASSERT_TRUE(program_.Create("count", {"count.comp"}));
  // Without the request, Create must not leave a file.
  EXPECT_NE(access(path_.c_str(), F_OK), 0);
  program_.set_dump_binaries(true);
  ASSERT_TRUE(program_.Create("count", {"count.comp"}));
  EXPECT_EQ(pellux::ReadFileToVector(path_), program_.GetBinary());
}

TEST_F(DumpBinaryTest, ReportsWhatCannotBeWritten) {
  ASSERT_TRUE(program_.Create("count", {"count.comp"}));
  base::LogCapture log;
  EXPECT_FALSE(program_.DumpBinary("count"));  // No folder.
  mkdir(repository_dir_.c_str(), 0700);
  // /dev/full can be opened but refuses what is written, like a full disk. The second failure thus
  // comes from writing, where the first came from opening.
  ASSERT_EQ(symlink("/dev/full", path_.c_str()), 0);
  EXPECT_FALSE(program_.DumpBinary("count"));
  const std::string error = "Cannot write to " + path_ + ", please check.";
  EXPECT_THAT(log.Errors(), ElementsAre(error, error));
  EXPECT_THAT(log.Infos(), IsEmpty());
}

TEST_F(DumpBinaryTest, NeedsAProgram) {
  // The folder exists, so only the missing program can stop the dump. It does so before the file
  // is opened, hence no empty file either.
  mkdir(repository_dir_.c_str(), 0700);
  base::LogCapture log;
  EXPECT_FALSE(program_.DumpBinary("count"));
  EXPECT_THAT(log.Errors(), ElementsAre("Incorrect program binary length:0"));
  EXPECT_NE(access(path_.c_str(), F_OK), 0);
}

TEST_F(DumpBinaryTest, FailureDuringCreateIsFatal) {
  // The driver's threads do not survive a fork.
  testing::FLAGS_gtest_death_test_style = "threadsafe";
  // The repository's folder was not made, so the dump cannot open its file and Create ends the
  // process.
  program_.set_dump_binaries(true);
  EXPECT_DEATH((void)program_.Create("count", {"count.comp"}),
               "Failed to dump binary!!");
}

}  // namespace
}  // namespace gl
}  // namespace common
}  // namespace wireless_android_camera
