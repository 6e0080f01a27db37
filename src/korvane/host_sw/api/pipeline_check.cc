#include "korvane/host_sw/api/pipeline_check.h"

#include <algorithm>
#include <cstddef>
#include <cstring>
#include <map>
#include <memory>
#include <utility>

#include "absl/strings/match.h"
#include "absl/strings/str_cat.h"
#include "absl/strings/str_split.h"
#include "base/check.h"
#include "base/log_capture.h"
#include "korvane/base/integer_math.h"

namespace imx_internal {
namespace {

using Data = korvane::InterpretedPipeline::Data;

// No multiples of a sheet.
constexpr int32_t kWidth = 72;
constexpr int32_t kHeight = 40;
constexpr int32_t kBorder = 7;
constexpr int64_t kTableSize = 256;

ImxNumericType TypeOf(const Data& data) {
  switch (data.width) {
    case 8:
      return data.is_signed ? IMX_INT8 : IMX_UINT8;
    case 32:
      return data.is_signed ? IMX_INT32 : IMX_UINT32;
    default:
      return data.is_signed ? IMX_INT16 : IMX_UINT16;
  }
}

korvane::Picture AddBorder(korvane::Picture image, int32_t width,
                           int32_t height, bool repeats_edge) {
  return [=](int64_t x, int64_t y, int64_t z) {
    const int64_t inner_x = std::clamp<int64_t>(x, 0, width - 1);
    const int64_t inner_y = std::clamp<int64_t>(y, 0, height - 1);
    const bool is_inside = x == inner_x && y == inner_y;
    return is_inside || repeats_edge ? image(inner_x, inner_y, z) : kBorder;
  };
}

// What the host has, as wide as it may be.
korvane::Picture MakeInput(const std::string& name, const Data& data,
                           bool repeats_edge) {
  const int64_t seed = name.size() + name.back();
  const auto convert = [data](int64_t value) {
    return base::ExtendBits(value, data.width, data.is_signed);
  };
  switch (data.kind) {
    case Data::kParameter:
      return [seed](int64_t, int64_t, int64_t) { return seed % 5; };
    case Data::kTable:
      return [=](int64_t, int64_t, int64_t z) {
        return convert(z * z * (seed | 1) + 3);
      };
    case Data::kImage:
      break;
  }
  return AddBorder(
      [=](int64_t x, int64_t y, int64_t z) {
        const int64_t value = 7 * x + 131 * y + 3 * x * y + 59 * z + seed;
        return convert(data.width == 32 ? value * 1'000'003 : value % 1009);
      },
      kWidth, kHeight, repeats_edge);
}

int32_t ExtentOf(int32_t positions, const Data::Axis& axis) {
  return static_cast<int32_t>(
      base::CeilOfRatio(positions * axis.scale, axis.divisor));
}

// The images and parameters of a job.
class Host {
 public:
  Host(korvane::InterpretedPipeline* pipeline, const PipelineOptions& options,
       const ExpectedPixel& expected)
      : pipeline_(*pipeline) {
    for (const auto& [name, data] : pipeline_.data()) {
      if (!data.is_written) {
        pipeline_.Show(name, MakeInput(name, data, options.repeats_edge));
      }
      if (data.kind != Data::kImage) {
        AddParameter(name, data);
      } else if (!data.is_written || absl::StartsWith(name, "__out")) {
        AddImage(name, data, options);
      } else if (options.has_inner_borders) {
        AddInnerBorder(name, data, options.repeats_edge);
      }
      if (data.is_written && expected != nullptr) {
        pipeline_.Show(name, [this, expected](int64_t x, int64_t y, int64_t z) {
          return expected(&pipeline_, x, y, z);
        });
      }
    }
  }

  GraphPtr CreateGraph(const std::vector<std::string>& programs) const {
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

  bool Run(ImxCompiledGraph* graph) const {
    std::vector<ImxTransferNodeBinding> bindings;
    for (const Image& image : images_) {
      bindings.push_back(image.memory->binding());
    }
    std::vector<ImxParameterSetting> settings;
    for (const Parameter& parameter : parameters_) {
      settings.push_back(parameter.setting);
      settings.back().name = parameter.name.c_str();
      settings.back().value = parameter.bytes.data();
    }
    return RunGraph(graph, bindings, settings);
  }

  // The first pixel that is not what the programs say; nothing if all are.
  std::string FindWrongPixel() const {
    for (const Image& image : images_) {
      if (!image.data.is_written) continue;
      const std::vector<uint8_t> expected = PixelsOf(image);
      const auto actual = image.memory->Read<uint8_t>();
      const auto wrong =
          std::mismatch(actual.begin(), actual.end(), expected.begin()).first;
      if (wrong == actual.end()) continue;
      const auto size = static_cast<size_t>(image.data.width / 8);
      const size_t pixel = (wrong - actual.begin()) / size;
      size_t count = 0;
      for (size_t i = 0; i < actual.size(); i += size) {
        if (std::memcmp(&actual[i], &expected[i], size) != 0) ++count;
      }
      return absl::StrCat(image.name, "[", pixel % image.width, "][",
                          pixel / image.width % image.height, "][",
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
    int32_t width, height;
    std::unique_ptr<HostImage> memory;
  };
  struct Parameter {
    std::string name;
    ImxParameterSetting setting;
    std::vector<uint8_t> bytes;
  };

  static void AppendValue(int64_t value, const Data& data,
                          std::vector<uint8_t>* bytes) {
    for (int32_t bit = 0; bit < data.width; bit += 8) {
      bytes->push_back(static_cast<uint8_t>(value >> bit));
    }
  }

  static int64_t ValueAt(const Image& image, const std::vector<uint8_t>& bytes,
                         size_t pixel) {
    const auto size = static_cast<size_t>(image.data.width / 8);
    int64_t value = 0;
    std::memcpy(&value, &bytes[pixel * size], size);
    return base::ExtendBits(value, image.data.width, image.data.is_signed);
  }

  void AddParameter(const std::string& name, const Data& data) {
    Parameter parameter = {name, {}, {}};
    ImxParameterType& type = parameter.setting.type;
    type.element_type = TypeOf(data);
    const bool is_table = data.kind == Data::kTable;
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
    Image image = {name, data, ExtentOf(kWidth, data.x),
                   ExtentOf(kHeight, data.y), nullptr};
    image.memory = std::make_unique<HostImage>(
        data.is_written ? IMX_DMA_OUTPUT_NODE : IMX_DMA_INPUT_NODE, image.width,
        image.height,
        HostImage::Options{0, 0, ExtentOf(options.stripe_width, data.x),
                           kBorder, options.repeats_edge, data.num_components,
                           TypeOf(data)});
    if (!data.is_written) image.memory->Write(PixelsOf(image));
    images_.push_back(std::move(image));
  }

  void AddInnerBorder(const std::string& name, const Data& data,
                      bool repeats_edge) {
    ImxCreateInternalNodeInfo info;
    info.border = {repeats_edge ? IMX_BORDER_REPEAT_EDGE : IMX_BORDER_CONSTANT,
                   kBorder};
    info.shape.dimensions = 2;
    const int32_t width = ExtentOf(kWidth, data.x);
    const int32_t height = ExtentOf(kHeight, data.y);
    info.shape.dimension[0] = {IMX_MAXIMUM_SIZE, width};
    info.shape.dimension[1] = {IMX_MAXIMUM_SIZE, height};
    ImxNode* node = nullptr;
    CHECK_EQ(ImxCreateInternalNode(&info, &node), IMX_SUCCESS);
    inner_nodes_[name] = std::shared_ptr<ImxNode>(node, ImxDeleteNode);
    pipeline_.Show(name, AddBorder(
                             [this, name](int64_t x, int64_t y, int64_t z) {
                               return pipeline_.WrittenAt(name, x, y, z);
                             },
                             width, height, repeats_edge));
  }

  std::vector<uint8_t> PixelsOf(const Image& image) const {
    std::vector<uint8_t> pixels;
    for (int32_t z = 0; z < image.data.num_components; ++z) {
      for (int32_t y = 0; y < image.height; ++y) {
        for (int32_t x = 0; x < image.width; ++x) {
          AppendValue(pipeline_.At(image.name, x, y, z), image.data, &pixels);
        }
      }
    }
    return pixels;
  }

  korvane::InterpretedPipeline& pipeline_;
  std::vector<Image> images_;
  std::vector<Parameter> parameters_;
  std::map<std::string, std::shared_ptr<ImxNode>> inner_nodes_;
};

// What the compiler answers says it all. Else errors come in the order of their
// layers, the cause first.
PipelineResult Fail(PipelineResult::Kind kind, const base::LogCapture& log) {
  const std::vector<std::string> errors = log.Errors();
  if (errors.empty()) return {kind, "No word about why"};
  std::string text = errors.front();
  for (const std::string& error : errors) {
    const std::vector<std::string> parts = absl::StrSplit(
        error, absl::MaxSplits("cannot be compiled: generic::", 1));
    if (parts.size() > 1) text = parts.back();
  }
  return {kind, text.substr(0, text.find('\n'))};
}

}  // namespace

PipelineResult CheckPipeline(const std::vector<std::string>& programs,
                             const PipelineOptions& options,
                             const SummingGraph& summing,
                             const ExpectedPixel& expected) {
  korvane::InterpretedPipeline pipeline(programs);
  if (!pipeline.fault().empty()) {
    return {PipelineResult::kInvalid, pipeline.fault()};
  }
  const Host host(&pipeline, options, expected);
  const base::LogCapture log;
  const CompiledGraphPtr compiled = summing.Compile(
      host.CreateGraph(programs),
      options.stripe_width > 0 ? kStripes : std::vector<ImxOption>());
  if (compiled == nullptr) return Fail(PipelineResult::kRefused, log);
  if (!host.Run(compiled.get())) return Fail(PipelineResult::kFailed, log);
  const std::string wrong_pixel = host.FindWrongPixel();
  if (!pipeline.fault().empty()) {
    return {PipelineResult::kInvalid, pipeline.fault()};
  }
  if (!wrong_pixel.empty()) return {PipelineResult::kWrongPixel, wrong_pixel};
  return {};
}

}  // namespace imx_internal
