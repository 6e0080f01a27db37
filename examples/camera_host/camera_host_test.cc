// The example must show what the library can do: these are the claims that its
// table makes. And a clip of the user's own must come to no harm.

#include <cmath>
#include <fstream>
#include <iterator>
#include <new>
#include <string>

#include "gtest/gtest.h"
#include "low_light_video.h"
#include "phone.h"
#include "picture.h"
#include "quill_node.h"
#include "room.h"
#include "show.h"
#include "video_frame.h"
#include "y4m.h"

namespace camera_host {
namespace {

// Opened at the first call and then shared by the tests of this process.
const QuillLibrary& Library() {
  static const QuillLibrary library(QUILL_LIBRARY);
  return library;
}

TEST(ShowTest, CopiesAsItIs) {
  const Result result = ShowCopy(Library());
  // Makes sure that there was noise to keep; otherwise the equality below would prove little.
  EXPECT_GT(result.before, 4);
  EXPECT_EQ(result.after, result.before);
}

TEST(ShowTest, LosesNoise) {
  const auto gain_db = [](double shake) {
    const Result result = ShowLowLightVideo(Library(), shake);
    // Noise is an amplitude, hence 20 and not 10: 4 dB mean that it falls by a factor of 1.58, as
    // from 10 to 6.3 levels, and 2.5 dB by 1.33.
    return 20 * std::log10(result.before / result.after);
  };
  EXPECT_GT(gain_db(0), 4);
  // The node follows what moves, but only by whole pixels.
  EXPECT_GT(gain_db(1), 2.5);
}

TEST(ShowTest, LosesShake) {
  const Result video = ShowSteadyVideo(Library(), Phone::kBack);
  // Of 1 pixel of shake, at most 0.02 may remain here, and 0.3 for the selfie below.
  EXPECT_LT(video.after, 0.02 * video.before);
  const Result selfie = ShowSteadyVideo(Library(), Phone::kSelfie);
  EXPECT_LT(selfie.after, 0.3 * selfie.before);
}

TEST(ShowTest, GivesFacesTheirShape) {
  const Result result = ShowWideAnglePicture(Library());
  EXPECT_GT(result.before, 20);
  // Bounded on both sides, since a correction that goes too far makes the face too narrow and the
  // result negative.
  EXPECT_NEAR(result.after, 0, 8.5);
}

TEST(VideoFrameTest, LeavesToTheLibraryWhatOnlyThatKnows) {
  VideoFrame frame(16, 8);
  // Whatever the record leaves out would keep these bytes.
  alignas(QuillFrame) unsigned char memory[sizeof(QuillFrame)];
  // Without volatile, the compiler could drop these writes, because a new object begins its life
  // in the same memory.
  for (volatile unsigned char& byte : memory) byte = 0xAA;
  const QuillFrame& record = *new (memory) QuillFrame(frame.Record());
  EXPECT_EQ(record.initialized, 0);
  EXPECT_EQ(record.hal_format, 0u);
  EXPECT_EQ(record.texture_id, 0u);
  EXPECT_EQ(record.buffer, nullptr);
  // A frame has two planes, brightness and colour, so the third pointer has nothing to point to.
  EXPECT_EQ(record.base_ptr[2], nullptr);
}

TEST(EstimateNoiseTest, FindsTheNoiseInADetailedPicture) {
  const Picture picture = Phone(Phone::kBack).Film(Room(20), 0);
  for (const double noise : {2.0, 5.0, 12.0}) {
    VideoFrame frame(picture);
    AddNoise(noise, /*seed=*/1, &frame);
    // The tolerance grows with the noise: 1.6 to 2.4 for 2, but 9.6 to 14.4 for 12.
    EXPECT_NEAR(EstimateNoise(frame), noise, 0.2 * noise);
  }
}

// A file that cannot be opened gives an empty string, not an error.
std::string Content(const std::string& path) {
  std::ifstream file(path, std::ios::binary);
  return {std::istreambuf_iterator<char>(file), {}};
}

class Y4mTest : public testing::Test {
 protected:
  void Write(const std::string& content) {
    // The stream lives only for this statement, so the file is complete and closed before a reader
    // opens it.
    std::ofstream(input_, std::ios::binary) << content;
  }

  const std::string input_ = testing::TempDir() + "camera_host_input.y4m";
  const std::string output_ = testing::TempDir() + "camera_host_output.y4m";
};

// 5 x 3 pixels, so 3 x 2 of each colour value.
const char kHeader[] = "YUV4MPEG2 W5 H3 F25:1 C420jpeg\n";
// 15 letters of brightness, row by row, then 6 of one colour value and 6 of the other, each in a
// plane of its own.
const char kFrame[] = "FRAME\nabcdefghijklmnoABCDEFuvwxyz";

TEST_F(Y4mTest, WritesWhatItReadEvenAtOddSizes) {
  const std::string clip = std::string(kHeader) + kFrame + kFrame;
  Write(clip);
  Y4mReader reader(input_);
  VideoFrame frame(6, 4);
  {
    // The block ends the writer's life before the output is read back.
    Y4mWriter writer(output_, reader);
    while (reader.Read(&frame)) writer.Write(frame);
  }
  EXPECT_EQ(Content(output_), clip);
  // The last column and the last row are repeated to fill 6 x 4: "abcde" becomes "abcdee", and
  // "klmnoo" comes twice.
  EXPECT_EQ(std::string(frame.luma.begin(), frame.luma.end()),
            "abcdeefghijjklmnooklmnoo");
  // In memory the two colour values alternate, unlike in the clip.
  EXPECT_EQ(std::string(frame.chroma.begin(), frame.chroma.end()),
            "AuBvCwDxEyFz");
}

TEST_F(Y4mTest, SaysWhatIsWrongWithAClip) {
  // The library has threads, which a fork would lose.
  GTEST_FLAG_SET(death_test_style, "threadsafe");
  const struct {
    std::string content, message;
  } cases[] = {
      {"", "cannot read"},
      {"RIFF W5 H3\n", "is not a Y4M video"},
      {"YUV4MPEG2 W5 H3 C444\n", "format 444"},
      {"YUV4MPEG2 W5 H3 C420p10\n", "format 420p10"},
      {"YUV4MPEG2 W5 F25:1\n", "no size"},
      {"YUV4MPEG2 W99999 H3\n", "no size"},
      {kHeader + std::string("FRAME\nabc"), "ends in the middle of a frame"},
      {kHeader + std::string("frame\nabc"), "is damaged"},
  };
  for (const auto& c : cases) {
    Write(c.content);
    const auto read = [this] {
      Y4mReader reader(input_);
      VideoFrame frame(6, 4);
      reader.Read(&frame);
    };
    // In this style the child starts the program anew and runs the test up to its own case,
    // writing the input again on the way. Fail gives the code 1, and its message still reaches
    // standard error, as no test calls LogToFile.
    EXPECT_EXIT(read(), testing::ExitedWithCode(1), c.message) << c.content;
  }
}

}  // namespace
}  // namespace camera_host
