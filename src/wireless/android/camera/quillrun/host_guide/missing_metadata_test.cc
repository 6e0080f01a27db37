// A camera host that leaves out one kind of metadata gets the same result, or a
// line in the log that names it. Uses the finished library only.

#include <algorithm>
#include <cstdint>
#include <fstream>
#include <memory>
#include <mutex>
#include <regex>
#include <string>
#include <vector>

#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "wireless/android/camera/quillrun/careless_host/camera_metadata.h"
#include "wireless/android/camera/quillrun/lib_quillnode/test_host.h"

namespace {

std::mutex log_mutex;
// The vector is made at first use and not destroyed, so that lines logged before main or during
// exit still have a place to go.
std::vector<std::string>& Log() {
  static auto& lines = *new std::vector<std::string>;
  return lines;
}

}  // namespace

// Stands in for the phone's log.
extern "C" int __android_log_write(int priority, const char* /*tag*/,
                                   const char* text) {
  const std::lock_guard<std::mutex> lock(log_mutex);
  // The priority comes first, as the tests tell complaints by the first character: "5 ..." is a
  // warning on Android.
  Log().push_back(std::to_string(priority) + " " + text);
  return 1;
}

namespace wireless_android_camera {
namespace quillrun {
namespace {

constexpr int kWidth = 640, kHeight = 512;
// Samples of the first frames come after them.
constexpr int kFirstFrame = 3, kEndFrame = 12;

struct Video {
  const char* name;
  QuillNodeType node_type;
  double camera_id;
  int frames_ahead;  // How early metadata comes.
};

// Values of all frames in a row, and the log of the same run. Two runs count as equal only if
// every value is.
struct Result {
  std::vector<float> values;
  std::vector<std::string> log;
};

// One past the last tag, so it equals none of them and nothing is left out.
constexpr uint32_t kNothing = kNumMetadataTags;

// What the host tells the node, and nothing that the node tells the host.
std::vector<uint32_t> InputTags(QuillNodeType node_type) {
  // Finds the tags by sending zeros and keeping those that the node accepts. This host is used for
  // nothing else, so the zeros don't reach the nodes that are filmed.
  TestHost host(node_type);
  std::vector<uint32_t> tags;
  for (uint32_t tag = 0; tag < kNumMetadataTags; ++tag) {
    // Film reads these two transforms back from the other nodes as results, whereas the low light
    // node is given them.
    const bool is_result = node_type != QUILL_LOW_LIGHT_NODE &&
                           (tag == TagId("realtime_grid_transform") ||
                            tag == TagId("eis_compensation_transform"));
    const std::vector<double> values(kMetadataTags[tag].count);
    if (!is_result && host.Send(kMetadataTags[tag].name, 0, values)) {
      tags.push_back(tag);
    }
  }
  // The camera comes first: its place in the phone gives samples a meaning.
  std::stable_partition(tags.begin(), tags.end(),
                        [](uint32_t tag) { return tag == TagId("camera_id"); });
  return tags;
}

void SendFrame(const Video& video, int frame, uint32_t left_out,
               const std::vector<uint32_t>& tags, TestHost* host) {
  for (const uint32_t tag : tags) {
    // The tag is missing from all frames, not just from one, so no earlier value can make up for
    // it.
    if (tag == left_out) continue;
    std::vector<double> values = CameraMetadata(tag, frame);
    if (tag == TagId("camera_id")) values = {video.camera_id};
    EXPECT_TRUE(host->Send(kMetadataTags[tag].name, frame, values));
  }
}

// A grey picture with the same noise in all runs.
void Draw(int frame, HostFrame* picture) {
  uint32_t random = frame;
  for (uint8_t& pixel : picture->pixels) {
    // Unsigned overflow wraps, and the upper four bits give a noise of 0 to 15. For frame 0 the
    // first number is 1013904223, whose upper bits are 3, so the pixel is 103.
    random = random * 1664525 + 1013904223;
    pixel = 100 + (random >> 28);
  }
}

// Runs a new node through the short video and gathers what it puts out and logs. All runs get the
// same pictures, so that a difference between two of them comes from the metadata.
Result Film(const Video& video, const std::vector<uint32_t>& tags,
            uint32_t left_out) {
  Result result;
  // Before the host is made, so that what the node logs at its creation belongs to this run.
  Log().clear();
  TestHost host(video.node_type);
  if (video.node_type == QUILL_WARPING_NODE) {
    host.SetProperty("persist.camera.warping.timeout", 0);
    host.SetProperty("persist.camera.warping.extfd", 1u);
    host.SetProperty("persist.camera.warping.liverf", uint8_t{1});
  }
  if (video.node_type == QUILL_LOW_LIGHT_NODE) {
    host.SetFrameSize(kWidth, kHeight, {"frame_in", "frame_out"});
  } else {
    host.SetFrameSize(kWidth, kHeight);
  }
  std::vector<std::unique_ptr<HostFrame>> pictures;
  // Metadata runs ahead of the pictures by frames_ahead. With 8, metadata goes out for frames 0 to
  // 19, and picture 3 is processed right after the metadata of frame 11. The last picture is 11 in
  // each case.
  for (int sent = 0; sent < kEndFrame + video.frames_ahead; ++sent) {
    SendFrame(video, sent, left_out, tags, &host);
    const int frame = sent - video.frames_ahead;
    if (frame < kFirstFrame) continue;
    for (const char* const port : {"frame_in", "frame_out"}) {
      // The character at 6 tells "frame_out" from "frame_in". Nodes other than the low light node
      // get just the input.
      if (video.node_type != QUILL_LOW_LIGHT_NODE && port[6] == 'o') continue;
      // The host is given plain pointers. Pictures are allocated one by one, so they stay where
      // they are when the vector grows, and they are kept until the end of the run.
      pictures.push_back(std::make_unique<HostFrame>(kWidth, kHeight));
      // The output is drawn on as well, so that pixels which the node leaves alone are the same in
      // all runs.
      Draw(frame, pictures.back().get());
      host.BindFrame(port, frame, pictures.back().get());
    }
    host.Process(frame);
    const auto keep = [&result](const auto& values) {
      result.values.insert(result.values.end(), values.begin(), values.end());
    };
    if (video.node_type == QUILL_LOW_LIGHT_NODE) {
      // The output was added last, so it is at the back.
      keep(pictures.back()->pixels);
    } else {
      keep(host.Get<float>("realtime_grid_transform", frame));
      keep(host.Get<float>("eis_compensation_transform", frame));
    }
  }
  // Copied while the host still exists, so lines from the node's destruction are left out.
  result.log = Log();
  return result;
}

bool Names(const std::string& line, std::string_view tag) {
  static const std::regex missing(" comes without ([a-z0-9_, ]+)\\.");
  std::smatch match;
  if (!std::regex_search(line, match, missing)) return false;
  // Separators around both the list and the tag make whole names match: "a, bc" becomes ", a,
  // bc,", in which ", bc," is found but ", b," is not.
  return (", " + match[1].str() + ",").find(", " + std::string(tag) + ",") !=
         std::string::npos;
}

// The beginnings of lines that the page quotes.
std::vector<std::string> QuotedLines() {
  std::ifstream file(QUILL_PAGE);
  std::vector<std::string> quotes;
  for (std::string line; std::getline(file, line);) {
    if (line.rfind("| `", 0) == 0) {
      // Takes what stands between the first two backquotes: for "| `abc` |" the second is at 6,
      // which gives 6 - 3 = 3 characters from position 3 on.
      quotes.push_back(line.substr(3, line.find('`', 3) - 3));
    }
  }
  return quotes;
}

class MissingMetadataTest : public testing::TestWithParam<Video> {};

TEST_P(MissingMetadataTest, LeavesOnlyKnownComplaintsIfNothingIsMissing) {
  const std::vector<std::string> quotes = QuotedLines();
  // The loop binds directly to a member of the temporary result, which keeps that alive until the
  // loop ends. Going through a function that returns a reference to the log might not.
  for (const std::string& line :
       Film(GetParam(), InputTags(GetParam().node_type), kNothing).log) {
    // Android's priorities rise with severity, and 5 is a warning. Lines below that may say
    // anything.
    const bool is_complaint = line[0] >= '5';
    EXPECT_TRUE(!is_complaint || std::any_of(quotes.begin(), quotes.end(),
                                             [&line](const std::string& quote) {
                                               // The quote may be anywhere in the line, because the
                                               // priority stands before the text.
                                               return line.find(quote) !=
                                                      line.npos;
                                             }))
        << line;
  }
}

// Films once with everything and once more for each tag that is left out. A changed result needs
// exactly one line that names the tag; an unchanged one may have such a line, but not one for each
// frame.
TEST_P(MissingMetadataTest, ChangesNothingOrIsNamedOnce) {
  const Video& video = GetParam();
  const std::vector<uint32_t> tags = InputTags(video.node_type);
  const Result complete = Film(video, tags, kNothing);
  for (const uint32_t tag : tags) {
    const std::string_view name = kMetadataTags[tag].name;
    const Result result = Film(video, tags, tag);
    const auto lines = std::count_if(
        result.log.begin(), result.log.end(),
        [name](const std::string& line) { return Names(line, name); });
    const bool same = result.values == complete.values;
    EXPECT_LE(lines, 1) << name;
    EXPECT_TRUE(same || lines == 1) << name;
  }
}

INSTANTIATE_TEST_SUITE_P(
    Video, MissingMetadataTest,
    testing::Values(Video{"LowLight", QUILL_LOW_LIGHT_NODE, 0, 0},
                    Video{"Stabilizer", QUILL_STABILIZER_NODE, 0, 8},
                    Video{"Selfie", QUILL_WARPING_NODE, 1, 1},
                    Video{"WideAngle", QUILL_WARPING_NODE, 2, 0}),
    [](const auto& info) { return std::string(info.param.name); });

}  // namespace
}  // namespace quillrun
}  // namespace wireless_android_camera
