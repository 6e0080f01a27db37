/*
 * Compiles programs into a graph, runs it, and compares the images it writes with what an
 * interpreter of the same programs says, or with pixels that the caller expects. Host makes up
 * inputs from names and options, shows them to the interpreter and copies the same values into
 * images and parameters for the graph. CheckPipeline goes from interpreting through compiling and
 * running to comparing, and stops at the first step that fails. The interpreted pipeline has to
 * outlive Host, which keeps a reference to it and leaves pictures in it that point back.
 */
#include "korvane/host_sw/api/pipeline_check.h"

#include <algorithm>
#include <cstddef>
#include <cstring>
#include <map>
#include <memory>
#include <utility>

#include "absl/base/casts.h"
#include "absl/strings/ascii.h"
#include "absl/strings/match.h"
#include "absl/strings/numbers.h"
#include "absl/strings/str_cat.h"
#include "absl/strings/str_split.h"
#include "absl/strings/string_view.h"
#include "absl/strings/strip.h"
#include "base/check.h"
#include "base/half_float.h"
#include "base/log_capture.h"
#include "korvane/base/integer_math.h"
#include "korvane/compiler/driver/compile_door.h"
#include "korvane/compiler/representation/isa_parser.h"
#include "korvane/compiler/representation/program.h"
#include "korvane/compiler/translation/program_preparation.h"
#include "korvane/host_sw/api/node.h"

namespace imx_internal {
namespace {

using Data = korvane::InterpretedPipeline::Data;

// What images show outside if they name no border. Host images, internal nodes and the interpreter
// must share this value, or pixels near an edge would differ.
constexpr int32_t kBorder = 7;
constexpr int64_t kTableSize = 4096;
constexpr int32_t kTileSize = 16;

// Images that nobody reads, and others that the host wants to see, too. Some
// programs write what nobody needs.
bool IsForHost(const std::string& name, const Data& data) {
  // An image whose name begins with "__out" goes to the host even if another program reads it.
  return data.is_written &&
         (absl::StartsWith(name, "__out") ||
          (!data.is_read && !absl::StartsWith(name, "__unread")));
}

ImxNumericType TypeOf(const Data& data) {
  if (data.is_float) return data.width == 16 ? IMX_FLOAT16 : IMX_FLOAT32;
  switch (data.width) {
    case 8:
      return data.is_signed ? IMX_INT8 : IMX_UINT8;
    case 32:
      return data.is_signed ? IMX_INT32 : IMX_UINT32;
    default:
      return data.is_signed ? IMX_INT16 : IMX_UINT16;
  }
}

// The column or row that a border shows there, or one outside if it shows none.
int64_t FindSource(const std::string& border, int64_t place, int64_t size) {
  // Not negative even left of the image: place -1 with a period of 8 gives 7.
  const auto rest = [place](int64_t period) {
    return base::remainder_round_minus_inf(place, period);
  };
  if (border == "repeat") return std::clamp<int64_t>(place, 0, size - 1);
  if (border == "repeat_image") return rest(size);
  // Repeats the pixel at the edge: with a size of 4, place -1 has a rest of 7 and shows min(7, 0)
  // = 0, and place 4 shows min(4, 3) = 3.
  if (border == "mirror_image") {
    return std::min(rest(2 * size), 2 * size - 1 - rest(2 * size));
  }
  if (border == "mirror_interior") {
    // Does not repeat the pixel at the edge: with a size of 4 the period is 6, place -1 shows
    // min(5, 1) = 1 and place 4 shows min(4, 2) = 2. A single column would give a period of 0,
    // hence the lower limit of 1.
    const int64_t period = std::max<int64_t>(2 * size - 2, 1);
    return std::min(rest(period), period - rest(period));
  }
  return place;
}

korvane::Picture AddBorder(korvane::Picture image, int32_t width,
                           int32_t height, const std::string& border) {
  return [=](int64_t x, int64_t y, int64_t z) -> int64_t {
    const int64_t inner_x = FindSource(border, x, width);
    const int64_t inner_y = FindSource(border, y, height);
    if (0 <= inner_x && inner_x < width && 0 <= inner_y && inner_y < height) {
      return image(inner_x, inner_y, z);
    }
    // Zero is for a border with a name that FindSource doesn't know.
    return border.empty() ? kBorder : 0;
  };
}

// A border that the programs name takes precedence over the option.
std::string BorderOf(const Data& data, const PipelineOptions& options) {
  if (!data.border.empty()) return data.border;
  return options.repeats_edge ? "repeat" : "";
}

struct Size {
  int32_t width;
  int32_t height;
};

// In positions.
Size SizeOf(const std::string& name, const PipelineOptions& options) {
  const auto [width, height] = Size{options.width, options.height};
  // The last character picks the size, so that an image has the same one wherever its name is
  // looked up. With a width of 100, a name that ends in "a" (97 % 3 = 1) gets 151, in "b" 51 and
  // in "c" 100. The name must not be empty.
  switch (options.mixes_sizes ? name.back() % 3 : 0) {
    case 1:
      return {width * 3 / 2 + 1, height * 3 / 2 + 1};
    case 2:
      return {width / 2 + 1, height / 2 + 1};
    default:
      return {width, height};
  }
}

// Of a parameter, or first in a table: what its name tells, as "__late_n3", or
// any small number.
int64_t ValueOf(const std::string& name) {
  absl::string_view number = name;
  // For "__late_n3" this leaves "n3", which becomes -3. Without an underscore, npos + 1 wraps to 0
  // and the whole name is tried. "gain" is no number and gives (4 + 110) % 5 = 4.
  number.remove_prefix(name.rfind('_') + 1);
  const bool is_negative = absl::ConsumePrefix(&number, "n");
  int64_t value;
  if (!absl::SimpleAtoi(number, &value)) return (name.size() + name.back()) % 5;
  return is_negative ? -value : value;
}

// What the host has, as wide as it may be.
korvane::Picture MakeInput(const std::string& name, const Data& data,
                           const PipelineOptions& options) {
  const int64_t seed = name.size() + name.back();
  const auto convert = [data](int64_t value) -> int64_t {
    // Integers are cut to the width of the data and extended again, floats become the bits of
    // their value. The interpreter and the bytes for the graph both start from this form.
    if (!data.is_float) {
      return base::ExtendBits(value, data.width, data.is_signed);
    }
    value %= 509;  // Small enough for half precision.
    return data.width == 16
               ? IntToHalf(value)
               : absl::bit_cast<uint32_t>(static_cast<float>(value));
  };
  switch (data.kind) {
    case Data::kParameter:
      return
          [value = ValueOf(name)](int64_t, int64_t, int64_t) { return value; };
    case Data::kTable:
      return [=, first = ValueOf(name)](int64_t, int64_t, int64_t z) {
        // Entry 0 is the value from the name, since z is 0 there. With a seed of 6 and a first
        // value of 2, the table goes on with 9 and 30 before the conversion.
        return convert(z * z * (seed | 1) + first);
      };
    case Data::kImage:
      break;
  }
  const Size size = SizeOf(name, options);
  return AddBorder(
      [=](int64_t x, int64_t y, int64_t z) {
        const int64_t value = 7 * x + 131 * y + 3 * x * y + 59 * z + seed;
        // The large factor makes 32-bit integers use their upper bits, too: a value of 5000
        // already becomes more than 2^32 and wraps.
        return convert(data.width == 32 ? value * 1'000'003 : value % 1009);
      },
      size.width, size.height, BorderOf(data, options));
}

// How many components the programs use of each image. The compiler knows; where
// it refuses a program, it will do so again.
std::map<std::string, int32_t> CountComponents(
    const std::vector<std::string>& programs,
    const std::map<std::string, Data>& data) {
  constexpr int64_t kMaxComponents = 1024;
  constexpr int32_t kManyComponents = 16;  // Where it knows no limit.
  std::map<std::string, int32_t> counts;
  for (const std::string& text : programs) {
    // Taken without a check, so the programs must parse. CheckPipeline returns on a fault of the
    // pipeline before it makes a Host.
    const std::unique_ptr<korvane::Program> program =
        *korvane::ParseProgramFromString(text);
    for (const auto& [name, parameter] : data) {
      // Early parameters need their values before the program is prepared, and the same ones that
      // the host gives the compiler later, or the counts could be for another program.
      if (parameter.is_early && !program->HasSymbol(name)) {
        program->DefineSymbol(name, ValueOf(name));
      }
    }
    const util::Status status =
        korvane::translation::AnswerFailures(program->name(), [&program] {
          korvane::translation::PrepareVisaProgram(program.get(), {}, {});
          return util::OkStatus();
        });
    if (!status.ok()) continue;
    for (const korvane::ProgramBuffer& buffer : program->buffers()) {
      int32_t& count = counts[buffer.name];
      // max_z is the last component, so 2 means three of them. Where several programs use an
      // image, the largest count wins.
      count = std::max(count, buffer.max_z < kMaxComponents
                                  ? static_cast<int32_t>(buffer.max_z) + 1
                                  : kManyComponents);
    }
  }
  return counts;
}

// Rounds up, so that a part of a sample at the end still gets its place: 5 positions with a scale
// of 3 and a divisor of 2 need 8, not 7.
int32_t ExtentOf(int32_t positions, const Data::Axis& axis) {
  return static_cast<int32_t>(
      base::CeilOfRatio(positions * axis.scale, axis.divisor));
}

// The images and parameters of a job.
class Host {
 public:
  Host(const std::vector<std::string>& programs,
       korvane::InterpretedPipeline* pipeline, const PipelineOptions& options,
       const ExpectedPixel& expected)
      : pipeline_(*pipeline),
        component_counts_(CountComponents(programs, pipeline->data())) {
    for (const auto& [name, data] : pipeline_.data()) {
      // Must come before AddParameter and AddImage, which read the values back from the pipeline
      // to fill their bytes.
      if (!data.is_written) {
        pipeline_.Show(name, MakeInput(name, data, options));
      }
      if (data.kind != Data::kImage) {
        AddParameter(name, data);
      } else if (!data.is_written || IsForHost(name, data)) {
        AddImage(name, data, options);
      } else if (options.has_inner_borders) {
        // An image that stays between programs only gets a node if it is to have a border; else
        // CreateGraph doesn't mention it.
        AddInnerBorder(name, data, options);
      }
      // Comes last, so that expected pixels are shown in place of what AddInnerBorder has just
      // set. The picture keeps this, so a Host must not move while the pipeline can be asked.
      if (data.is_written && expected != nullptr) {
        pipeline_.Show(name, [this, expected](int64_t x, int64_t y, int64_t z) {
          return expected(&pipeline_, x, y, z);
        });
      }
    }
  }

  GraphPtr CreateGraph(const std::vector<std::string>& programs) const {
    // Names and nodes belong together by their place. The pointers lead into images_ and
    // inner_nodes_, which don't change after the constructor.
    std::vector<const char*> names;
    std::vector<ImxNode*> nodes;
    for (const Image& image : images_) {
      names.push_back(image.name.c_str());
      nodes.push_back(image.memory->node());
    }
    for (const auto& [name, node] : inner_nodes_) {
      names.push_back(name.c_str());
      nodes.push_back(node.get());
    }
    return imx_internal::CreateGraph(programs, names, nodes);
  }

  // Those that the compiler must know, or all others.
  std::vector<ImxParameterSetting> Parameters(bool are_early) const {
    std::vector<ImxParameterSetting> settings;
    for (const Parameter& parameter : parameters_) {
      if (parameter.is_early != are_early) continue;
      settings.push_back(parameter.setting);
      // Set here and not in AddParameter, because a name can move with its Parameter while
      // parameters_ grows. The pointers are good as long as the Host is.
      settings.back().name = parameter.name.c_str();
      settings.back().value = parameter.bytes.data();
    }
    return settings;
  }

  bool Run(ImxCompiledGraph* graph) const {
    std::vector<ImxTransferNodeBinding> bindings;
    for (const Image& image : images_) {
      bindings.push_back(image.memory->binding());
    }
    return RunGraph(graph, bindings, Parameters(/*are_early=*/false));
  }

  // The first pixel that is not what the programs say; nothing if all are.
  std::string FindWrongPixel() const {
    for (const Image& image : images_) {
      if (!image.data.is_written) continue;
      const std::vector<uint8_t> expected = PixelsOf(image);
      const auto actual = image.memory->Read<uint8_t>();
      // Compares bytes, which works because PixelsOf writes them in the order of the image: x
      // first, then y, then the component.
      const auto wrong =
          std::mismatch(actual.begin(), actual.end(), expected.begin()).first;
      if (wrong == actual.end()) continue;
      const auto size = static_cast<size_t>(image.data.width / 8);
      const size_t pixel = (wrong - actual.begin()) / size;
      size_t count = 0;
      // Counts pixels, not bytes: one with two wrong bytes counts once.
      for (size_t i = 0; i < actual.size(); i += size) {
        if (std::memcmp(&actual[i], &expected[i], size) != 0) ++count;
      }
      // Takes the place apart again: in an image of 10 by 4, pixel 57 is column 7, row 5 % 4 = 1
      // and component 5 / 4 = 1. Columns and rows are given from the image's origin.
      return absl::StrCat(image.name, "[", image.x + pixel % image.width, "][",
                          image.y + pixel / image.width % image.height, "][",
                          pixel / image.width / image.height, "] is ",
                          ValueAt(image, actual, pixel), ", not ",
                          ValueAt(image, expected, pixel), "; ", count, " of ",
                          actual.size() / size, " pixels are wrong");
    }
    return "";
  }

 private:
  struct Image {
    std::string name;
    Data data;
    // In samples of this image, not in positions. If it has tiles, width and height are those of a
    // tile, and num_components is the number of tiles.
    int32_t x, y, width, height, num_components;
    bool has_tiles;
    std::unique_ptr<HostImage> memory;
  };
  struct Parameter {
    std::string name;
    bool is_early;
    ImxParameterSetting setting;
    std::vector<uint8_t> bytes;
  };

  static void AppendValue(int64_t value, const Data& data,
                          std::vector<uint8_t>* bytes) {
    // Lowest byte first: 0x1234 becomes 0x34, 0x12.
    for (int32_t bit = 0; bit < data.width; bit += 8) {
      bytes->push_back(static_cast<uint8_t>(value >> bit));
    }
  }

  static int64_t ValueAt(const Image& image, const std::vector<uint8_t>& bytes,
                         size_t pixel) {
    const auto size = static_cast<size_t>(image.data.width / 8);
    int64_t value = 0;
    // Fills the low bytes of value, which takes a little-endian host. ExtendBits then brings back
    // the sign, so that a signed byte of 0xff is -1.
    std::memcpy(&value, &bytes[pixel * size], size);
    return base::ExtendBits(value, image.data.width, image.data.is_signed);
  }

  void AddParameter(const std::string& name, Data data) {
    // A single parameter goes to the graph with 32 bits, whatever its width. Only this copy of
    // data changes.
    if (data.kind == Data::kParameter) {
      data.width = 32;
      data.is_signed = true;
    }
    Parameter parameter = {name, data.is_early, {}, {}};
    ImxParameterType& type = parameter.setting.type;
    type.element_type = TypeOf(data);
    const bool is_table = data.kind == Data::kTable;
    // Anything but a table keeps a shape without dimensions, which holds one element.
    if (is_table) {
      type.shape.dimensions = 1;
      type.shape.dimension[0].extent = kTableSize;
    }
    for (int64_t i = 0; i < (is_table ? kTableSize : 1); ++i) {
      AppendValue(pipeline_.At(name, 0, 0, i), data, &parameter.bytes);
    }
    parameters_.push_back(std::move(parameter));
  }

  void AddImage(const std::string& name, const Data& data,
                const PipelineOptions& options) {
    const auto [width, height] = SizeOf(name, options);
    // Cells begin with the image.
    const bool has_cells = data.x.divisor * data.y.divisor > 1;
    // Only outputs may begin elsewhere; inputs are there from 0 on.
    const int32_t first = data.is_written && !has_cells ? options.first : 0;
    Image image = {name,
                   data,
                   ExtentOf(first, data.x),
                   ExtentOf(first, data.y),
                   ExtentOf(width, data.x),
                   ExtentOf(height, data.y),
                   std::max(component_counts_[name], 1),
                   /*has_tiles=*/false,
                   nullptr};
    // More bins than an image has components come in tiles.
    constexpr int32_t kMostComponents = 64;
    // 1000 bins need 1000 / 256, rounded up, or 4 tiles of 16 by 16. PixelsOf has to lay them out
    // in the same way.
    if (data.is_sum && !data.is_read &&
        image.num_components > kMostComponents) {
      image.has_tiles = true;
      image.width = image.height = kTileSize;
      image.num_components = static_cast<int32_t>(
          base::CeilOfRatio(image.num_components, kTileSize * kTileSize));
    }
    image.memory = std::make_unique<HostImage>(
        data.is_written ? IMX_DMA_OUTPUT_NODE : IMX_DMA_INPUT_NODE, image.width,
        image.height,
        HostImage::Options{
            image.x, image.y, ExtentOf(options.stripe_width, data.x), kBorder,
            options.repeats_edge, image.num_components, TypeOf(data)});
    if (image.has_tiles) {
      // Must be done before CreateGraph gets the node.
      image.memory->node()->storage.layout = IMX_LAYOUT_TILED;
    }
    if (!data.is_written) image.memory->Write(PixelsOf(image));
    images_.push_back(std::move(image));
  }

  void AddInnerBorder(const std::string& name, const Data& data,
                      const PipelineOptions& options) {
    ImxCreateInternalNodeInfo info;
    info.border = {
        options.repeats_edge ? IMX_BORDER_REPEAT_EDGE : IMX_BORDER_CONSTANT,
        kBorder};
    info.shape.dimensions = 2;
    const int32_t width = ExtentOf(options.width, data.x);
    const int32_t height = ExtentOf(options.height, data.y);
    // Both extents are maxima, as IsValidInternalNodeShape demands.
    info.shape.dimension[0] = {IMX_MAXIMUM_SIZE, width};
    info.shape.dimension[1] = {IMX_MAXIMUM_SIZE, height};
    ImxNode* node = nullptr;
    CHECK_EQ(ImxCreateInternalNode(&info, &node), IMX_SUCCESS);
    // The Host owns the node, and ImxDeleteNode frees it with the last pointer.
    inner_nodes_[name] = std::shared_ptr<ImxNode>(node, ImxDeleteNode);
    // The interpreter has to see the same border around what the programs wrote as the graph does,
    // or the programs that read it would differ at the edges.
    pipeline_.Show(name, AddBorder(
                             [this, name](int64_t x, int64_t y, int64_t z) {
                               return pipeline_.WrittenAt(name, x, y, z);
                             },
                             width, height, BorderOf(data, options)));
  }

  std::vector<uint8_t> PixelsOf(const Image& image) const {
    std::vector<uint8_t> pixels;
    for (int32_t z = 0; z < image.num_components; ++z) {
      for (int32_t y = 0; y < image.height; ++y) {
        for (int32_t x = 0; x < image.width; ++x) {
          // The interpreter has all bins in a row along z. In tile 1, row 2 and column 3 hold bin
          // (16 + 2) * 16 + 3 = 291.
          const int64_t value =
              image.has_tiles
                  ? pipeline_.At(image.name, 0, 0,
                                 (z * kTileSize + y) * kTileSize + x)
                  : pipeline_.At(image.name, image.x + x, image.y + y, z);
          AppendValue(value, image.data, &pixels);
        }
      }
    }
    return pixels;
  }

  korvane::InterpretedPipeline& pipeline_;
  std::map<std::string, int32_t> component_counts_;  // By image.
  std::vector<Image> images_;
  std::vector<Parameter> parameters_;
  std::map<std::string, std::shared_ptr<ImxNode>> inner_nodes_;
};

CompiledGraphPtr Compile(const GraphPtr& graph,
                         const std::vector<ImxParameterSetting>& parameters,
                         const std::vector<ImxOption>& options,
                         const SummingGraph& summing) {
  // Begins with what the summing graph asks for; only parameters and options are replaced. Both
  // vectors must last until the graph is compiled.
  ImxCompileGraphInfo info = summing.info();
  info.parameter_settings = parameters.data();
  info.num_parameter_settings = static_cast<int32_t>(parameters.size());
  info.options = options.data();
  info.num_options = static_cast<int32_t>(options.size());
  ImxCompiledGraph* compiled = nullptr;
  // The error is not looked at: without a graph or after a failure, compiled stays null, and the
  // caller finds the reason in the log.
  if (graph != nullptr) ImxCompileGraph(graph.get(), &info, &compiled);
  return CompiledGraphPtr(compiled);
}

// What the compiler answers says it all. Else errors come in the order of their
// layers, the cause first.
PipelineResult Fail(PipelineResult::Kind kind, const base::LogCapture& log) {
  const std::vector<std::string> errors = log.Errors();
  if (errors.empty()) return {kind, "No word about why"};
  std::string text = errors.front();
  for (const std::string& error : errors) {
    // One split at most, so the answer stays whole even if it contains the same words again. If
    // several errors have such an answer, the last one counts; if none has, the first error stays.
    const std::vector<std::string> parts = absl::StrSplit(
        error, absl::MaxSplits("cannot be compiled: generic::", 1));
    if (parts.size() > 1) text = parts.back();
  }
  return {kind, std::string(absl::StripTrailingAsciiWhitespace(text))};
}

}  // namespace

PipelineResult CheckPipeline(const std::vector<std::string>& programs,
                             const PipelineOptions& options,
                             const SummingGraph& summing,
                             const ExpectedPixel& expected) {
  korvane::InterpretedPipeline pipeline(programs, ValueOf);
  if (!pipeline.fault().empty()) {
    return {PipelineResult::kInvalid, pipeline.fault()};
  }
  const Host host(programs, &pipeline, options, expected);
  // Must be there before Compile, since Fail takes its text from what has been logged.
  const base::LogCapture log;
  // The graph is a temporary that is gone after this statement; only the compiled one is kept for
  // Run.
  const CompiledGraphPtr compiled = Compile(
      host.CreateGraph(programs), host.Parameters(/*are_early=*/true),
      options.stripe_width > 0 ? kStripes : std::vector<ImxOption>(), summing);
  if (compiled == nullptr) return Fail(PipelineResult::kRefused, log);
  if (!host.Run(compiled.get())) return Fail(PipelineResult::kFailed, log);
  const std::string wrong_pixel = host.FindWrongPixel();
  // Asked again, because the interpreter may meet a fault only while FindWrongPixel asks for
  // pixels. Such a fault comes before a wrong pixel, which would prove nothing then.
  if (!pipeline.fault().empty()) {
    return {PipelineResult::kInvalid, pipeline.fault()};
  }
  if (!wrong_pixel.empty()) return {PipelineResult::kWrongPixel, wrong_pixel};
  return {};
}

}  // namespace imx_internal
