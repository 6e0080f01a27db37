// A small camera host. It films a room that it draws itself, so that it knows
// what a perfect camera would see, plays the clips through the library and
// measures what that gained. Begin with quill_node.h, then see how a node is
// used in low_light_video.cc, steady_video.cc and wide_angle_picture.cc.

#include <algorithm>
#include <cmath>
#include <cstdarg>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <string>
#include <system_error>
#include <vector>

#include "console.h"
#include "low_light_video.h"
#include "phone.h"
#include "quill_node.h"
#include "show.h"
#include "video_frame.h"
#include "y4m.h"

namespace camera_host {
namespace {

// The 512 here and in the message of DenoiseClip is written out, so both must change together with
// LowLightVideo::kMinSize, which the check uses.
constexpr char kHelp[] =
    R"(usage: camera_host LIBRARY [--output FOLDER] [--short | --input CLIP.y4m]

Opens LIBRARY, which is libzenv_quillrun.so, and plays clips through its nodes.
Without --input, the clips show a drawn room. A table says what the library was
given, what it gave back and how long it took; pictures show it.

  --output FOLDER   Where pictures, videos and the library's log go. Made if it
                    is missing. The current folder, unless given.
  --short           Plays only the clip that takes the least time, without
                    pictures.
  --input CLIP.y4m  Takes the noise out of this clip instead and writes it to
                    denoised.y4m. It has 8 bits, 4:2:0 and at least 512 x 512
                    pixels, as from: ffmpeg -i clip.mp4 -pix_fmt yuv420p clip.y4m
  --help            Prints this.
)";

// Works like printf: the arguments must fit the format, and a std::string has to come as c_str().
// Text beyond 499 characters is cut off silently.
std::string Format(const char* format, ...) {
  char text[500];
  va_list arguments;
  va_start(arguments, format);
  std::vsnprintf(text, sizeof(text), format, arguments);
  va_end(arguments);
  return text;
}

// An empty `library` means that none was named yet, which ParseOptions does not let pass; an empty
// `input` means the drawn room.
struct Options {
  std::string library, input;
  std::filesystem::path output = ".";
  bool is_short = false;
};

Options ParseOptions(const std::vector<std::string>& arguments) {
  Options options;
  for (size_t i = 0; i < arguments.size(); ++i) {
    const std::string& argument = arguments[i];
    if (argument == "--help") {
      // Needs no library, as it ends the program before the check for one.
      Print(kHelp);
      std::exit(0);
    }
    // An option that lacks its value matches no branch below and ends in Fail. Whatever follows
    // the option counts as its value and is skipped by ++i.
    const bool has_value = i + 1 < arguments.size();
    if (argument == "--short") {
      options.is_short = true;
    } else if (argument == "--input" && has_value) {
      options.input = arguments[++i];
    } else if (argument == "--output" && has_value) {
      // The next branch takes the first argument that does not begin with two dashes as the
      // library; a second one is refused.
      options.output = arguments[++i];
    } else if (argument.rfind("--", 0) != 0 && options.library.empty()) {
      options.library = argument;
    } else {
      Fail("cannot understand " + argument + ", see --help");
    }
  }
  if (options.library.empty()) Fail("which library? See --help");
  return options;
}

void DenoiseClip(const QuillLibrary& library, const Options& options) {
  Y4mReader reader(options.input);
  if (std::min(reader.width(), reader.height()) < LowLightVideo::kMinSize) {
    Fail(options.input + " is smaller than 512 x 512 pixels");
  }
  const std::filesystem::path path = options.output / "denoised.y4m";
  std::error_code missing;
  // Compares the files themselves, so another spelling of the path or a link is noticed too. It
  // must come before the writer opens the path. If there is no such file yet, the error code is
  // set, nothing is thrown and the answer is false.
  if (std::filesystem::equivalent(path, options.input, missing)) {
    Fail("the result would replace " + options.input);
  }
  Y4mWriter writer(path, reader);
  // Rounds odd sizes up, since two rows and two columns share a colour value: 5 x 3 becomes 6 x 4,
  // while 6 stays 6.
  VideoFrame frame((reader.width() + 1) / 2 * 2, (reader.height() + 1) / 2 * 2);
  LowLightVideo video(library, frame.width, frame.height);
  int num_frames = 0;
  // Frames must go in one by one and in order, because the node learns from the earlier ones. The
  // noise is estimated anew for each.
  for (; reader.Read(&frame); ++num_frames) {
    writer.Write(video.Denoise(frame, EstimateNoise(frame)));
  }
  if (num_frames == 0) Fail(options.input + " has no frames");
  // The path stays outside Format, which would cut a long one.
  Print(path.string() + Format(": %d frames, %.1f ms each\n", num_frames,
                               video.MillisecondsPerFrame()));
}

void PrintRow(const char* clip, const std::string& given,
              const std::string& given_back, const std::string& less,
              const std::string& per_frame) {
  // The widths are minimums: longer text pushes the later columns to the right but is not cut. The
  // header goes through the same format and so lines up.
  Print(Format("%-31s %-22s %-22s %-6s %s\n", clip, given.c_str(),
               given_back.c_str(), less.c_str(), per_frame.c_str()));
}

void PrintHeader() {
  PrintRow("Clip", "Given", "Given back", "Less", "Per frame");
}

// `unit` is the format of what was measured.
void PrintResult(const char* clip, const char* unit, const Result& result) {
  // `after` can be negative, when a face became too narrow instead of too wide, so only its size
  // counts: from 25 to -5 is 80 % less. `before` must not be 0.
  const double less = 1 - std::abs(result.after / result.before);
  PrintRow(clip, Format(unit, result.before),
           Format(unit, std::abs(result.after)), Format("%.0f %%", 100 * less),
           Format("%.1f ms", result.frame_ms));
}

// Each unit must take exactly one double, as PrintResult formats both measurements with it.
constexpr char kNoise[] = "noise of %.1f levels";
constexpr char kShake[] = "%.2f pixels of shake";

void ShowShortest(const QuillLibrary& library) {
  PrintHeader();
  // Without a path for a picture, none is written.
  PrintResult("Video from a shaking hand", kShake,
              ShowSteadyVideo(library, Phone::kBack));
}

void ShowAll(const QuillLibrary& library, const std::filesystem::path& output) {
  PrintHeader();
  PrintResult("Dark video, only copied", kNoise, ShowCopy(library));
  PrintResult(
      "Dark video, phone on a shelf", kNoise,
      ShowLowLightVideo(library, /*shake=*/0, output / "low_light.png"));
  PrintResult("Dark video, phone in a hand", kNoise,
              ShowLowLightVideo(library, /*shake=*/1));
  PrintResult("Video from a shaking hand", kShake,
              ShowSteadyVideo(library, Phone::kBack, output / "steady.png"));
  PrintResult("Selfie video", kShake, ShowSteadyVideo(library, Phone::kSelfie));
  PrintResult("Face in a wide-angle picture", "%.0f %% too wide",
              ShowWideAnglePicture(library, output / "face.png"));
  Print("\nTo look at, before and after:\n");
  // These names repeat the ones passed above and must change with them.
  for (const char* picture : {"low_light.png", "steady.png", "face.png"}) {
    Print("  " + (output / picture).string() + "\n");
  }
}

}  // namespace
}  // namespace camera_host

int main(int argc, char** argv) {
  using namespace camera_host;
  const Options options = ParseOptions({argv + 1, argv + argc});
  std::error_code exists_already;
  // A failure is not reported here: if the folder is unusable, LogToFile cannot open its file and
  // ends the program.
  std::filesystem::create_directories(options.output, exists_already);
  // Comes after the folder is made, since opening a file makes no folders, and before the library
  // is opened, so that even its first messages go to the log.
  LogToFile(options.output / "library.log");
  const QuillLibrary library(options.library);
  for (const QuillNodeType type : {QUILL_COPY_NODE, QUILL_LOW_LIGHT_NODE,
                                   QUILL_WARPING_NODE, QUILL_STABILIZER_NODE}) {
    library.InitStatic(type);
  }
  // A clip of the user's own goes first: together with --input, --short has no effect.
  if (!options.input.empty()) {
    DenoiseClip(library, options);
  } else if (options.is_short) {
    ShowShortest(library);
  } else {
    ShowAll(library, options.output);
  }
}
