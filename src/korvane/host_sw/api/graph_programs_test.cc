/*
 * Saves programs to a temporary folder, loads them again and checks names, bytes and refusals. The
 * fixture makes one program from 16 known bytes in the form for DMA, and a new process covers the
 * other form, as one process has just one.
 */
#include "korvane/host_sw/api/graph_programs.h"

#include <cstdlib>
#include <fstream>
#include <numeric>
#include <thread>
#include <vector>

#include "gtest/gtest.h"
#include "korvane/base/new_process.h"
#include "korvane/base/temp_folder.h"
#include "korvane/simulator/simulated_ion.h"

namespace imx_internal {
namespace {

// One machine word with the bytes 1 to 16. They all differ, so a wrong byte order shows.
std::string MakeWords() {
  std::string words(16, '\0');
  std::iota(words.begin(), words.end(), 1);
  return words;
}

class GraphProgramsTest : public testing::Test {
 protected:
  GraphProgramsTest() {
    EXPECT_EQ(MakeProgram("blur", MakeWords(), &program_), IMX_SUCCESS);
  }

  // Ends in a slash, which the tests need where they append a file name directly.
  std::string FolderPath() const { return folder_.PathOf(""); }

  // Members are set up before the constructor's body runs, so this instance is fetched before
  // MakeProgram is called.
  korvane::SimulatedIon& ion_ = korvane::SimulatedIon::GetInstance();
  const base::TempFolder folder_;
  ImxCompiledGraph::Program program_;
};

TEST_F(GraphProgramsTest, ComeBackFromFilesNamedAfterTheirBytes) {
  const auto stored = SaveProgram(program_, 3, FolderPath());
  ASSERT_TRUE(stored.ok()) << stored.status();
  EXPECT_EQ(stored->filename(), "4260342275.bpisa");
  EXPECT_EQ(stored->size_bytes(), 32);
  const std::string word = MakeWords();
  // The file has the word twice, each time as 16, 15, down to 1. GetWords turns both round, hence
  // two words below where one went in.
  const std::string backwards(word.rbegin(), word.rend());
  EXPECT_EQ(base::ReadFile(folder_.PathOf(stored->filename())),
            backwards + backwards);

  const auto loaded = LoadProgram(*stored, FolderPath());
  ASSERT_TRUE(loaded.ok()) << loaded.status();
  EXPECT_EQ(loaded->name, "blur");
  EXPECT_EQ(GetWords(*loaded).value(), word + word);
}

// The form of upload belongs to the process, so this is another one.
TEST(GraphProgramsDeathTest, AreStoredAsTheyAreForUploadsWordByWord) {
  base::RunInNewProcess([] {
    // Set before the first call that asks for the form of upload.
    setenv("KORVANE_USE_CSR_FOR_UPLOAD", "true", 1);
    const base::TempFolder folder;
    const std::string path = folder.PathOf("");
    ImxCompiledGraph::Program program;
    MakeProgram("blur", MakeWords(), &program);
    const auto stored = SaveProgram(program, 3, path).value();
    EXPECT_EQ(stored.filename(), "3002573403.bpisa");
    EXPECT_EQ(base::ReadFile(path + stored.filename()), MakeWords());
    EXPECT_EQ(LoadProgram(stored, path)->words, MakeWords());
  });
}

TEST_F(GraphProgramsTest, ShareFilesOnlyWithTheSameProgram) {
  const std::string path = folder_.PathOf("4260342275.bpisa");
  // Plays a program with the same hash. SaveProgram must keep these bytes and move on to the name
  // with "-1". The second save finds its own bytes there and returns that name again, though the
  // stp_id is another.
  std::ofstream(path) << "half a prog";
  const auto stored = SaveProgram(program_, 3, FolderPath());
  ASSERT_TRUE(stored.ok()) << stored.status();
  EXPECT_EQ(base::ReadFile(path), "half a prog");
  EXPECT_TRUE(LoadProgram(*stored, FolderPath()).ok());
  EXPECT_EQ(SaveProgram(program_, 4, FolderPath())->filename(),
            stored->filename());
}

TEST_F(GraphProgramsTest, MayBeSavedByAllThreadsAtOnce) {
  std::vector<std::thread> threads;
  for (int i = 0; i < 4; ++i) {
    // With one shared temporary name, a thread could rename the file away under another, whose own
    // rename would then fail.
    threads.emplace_back([this] {
      for (int j = 0; j < 50; ++j) {
        const util::Status status =
            WriteWholeFile(folder_.PathOf("program"), MakeWords());
        EXPECT_TRUE(status.ok()) << status;
      }
    });
  }
  for (std::thread& thread : threads) thread.join();
  EXPECT_EQ(base::ReadFile(folder_.PathOf("program")), MakeWords());
}

TEST_F(GraphProgramsTest, SaysWhenAFileCannotBeWritten) {
  EXPECT_FALSE(SaveProgram(program_, 3, folder_.PathOf("nowhere")).ok());
}

TEST_F(GraphProgramsTest, DoesNotLeaveTheFolder) {
  auto stored = SaveProgram(program_, 3, FolderPath()).value();
  const std::string name = stored.filename();
  // "./" before the right name still leads to the existing file, so it is the slash that gets it
  // refused.
  for (const std::string& bad_name :
       {std::string(), std::string(".."), "./" + name, FolderPath() + name}) {
    stored.set_filename(bad_name);
    EXPECT_FALSE(LoadProgram(stored, FolderPath()).ok()) << bad_name;
  }
}

TEST_F(GraphProgramsTest, MustHaveAllTheirBytes) {
  auto stored = SaveProgram(program_, 3, FolderPath()).value();
  // The right size is 32. 31 and 33 are in the allowed range and fail against the file's real
  // size; the others are out of range.
  for (const int32_t size : {-1, 0, 31, 33, INT32_MAX}) {
    stored.set_size_bytes(size);
    EXPECT_FALSE(LoadProgram(stored, FolderPath()).ok()) << size;
  }
}

}  // namespace
}  // namespace imx_internal
