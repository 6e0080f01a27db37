#include "korvane/apps/halide/stage_programs.h"

#include <algorithm>
#include <map>

#include "absl/strings/str_cat.h"
#include "korvane/apps/halide/program_writer.h"
#include "korvane/apps/halide/search_programs.h"
#include "korvane/base/integer_math.h"

namespace korvane::halide {
namespace {

using Value = std::string;  // The register that holds it.

// Filters go over their images in so many column strips side by side.
constexpr int32_t kFilterStrips = 4;

std::string PixelOf(const std::string& image, size_t component = 0) {
  return absl::StrCat("__", image, "[x][y][", component, "]");
}

// "input.b8" and so on.
std::string OpcodeFor(const char* direction, ElementType type) {
  return absl::StrCat(direction, type == ElementType::kUint8 ? ".b8" : ".s");
}

// All components.
std::vector<Value> LoadPixels(const GraphImage& image, ProgramWriter& code) {
  std::vector<Value> pixels;
  for (int i = 0; i < std::max(image.num_components, 1); ++i) {
    pixels.push_back(
        code(OpcodeFor("input", image.type), PixelOf(image.name, i)));
  }
  return pixels;
}

// --- Pyramids

// Halves an image. Each pixel is the weighted mean of 3 x 3, rounded to the
// nearest:
//
//   1 2 1
//   2 3 2  / 15
//   1 2 1
//
// For sums up to 255 * 15 = 3825, n / 15 is (n + 1) * 273 / 4096, both rounded
// down.
void Downsample(const GraphProgram& program, ProgramWriter& code) {
  constexpr int kWeights[3][3] = {{1, 2, 1}, {2, 3, 2}, {1, 2, 1}};
  // Each strip brings its own columns, else the line buffers are too wide.
  code.SetOption("clone_pipeline", 2);
  code.SetOption("clone_dma_inputs", 1);
  const std::string& fine = program.inputs[0].image;
  Value sum = code("mov", 15 / 2 + 1);
  for (int y = 0; y < 3; ++y) {
    for (int x = 0; x < 3; ++x) {
      // Column 2 * x + offset, over 1, and so on.
      const Value pixel =
          code("input.b8", absl::StrCat("__", fine, ", x, 2, ", x - 1,
                                        ", 1, y, 2, ", y - 1, ", 1, 0"));
      sum = code("mad", pixel, kWeights[y][x], sum);
    }
  }
  const Value mean = code("madnn.f12", sum, 273, 0);
  for (const GraphImage& output : program.outputs) {
    code.Into(PixelOf(output.name), "output.b8", mean);
  }
}

// An image of half the size at this one's pixels: the mean of the four around,
// rounded down.
Value Upsample(const std::string& coarse, ProgramWriter& code) {
  const auto pixel = [&](const char* x, const char* y) {
    return code("input.b8",
                absl::StrCat("__", coarse, "[", x, "][", y, "][0]"));
  };
  Value sum = pixel("x/2", "y/2");
  sum = code("add", sum, pixel("(x+1)/2", "y/2"));
  sum = code("add", sum, pixel("x/2", "(y+1)/2"));
  sum = code("add", sum, pixel("(x+1)/2", "(y+1)/2"));
  return code("shr", sum, 2);
}

// What an image has more than its half.
Value LaplaceOf(const std::string& fine, const std::string& coarse,
                ProgramWriter& code) {
  const Value expected = Upsample(coarse, code);
  return code("sub.s", code("input.b8", PixelOf(fine)), expected);
}

Value ToByte(const Value& value, ProgramWriter& code) {
  return code("min.s", code("max.s", value, 0), 255);
}

void ComputeLaplace(const GraphProgram& program, ProgramWriter& code) {
  code.Into(PixelOf(program.outputs[0].name), "output.s",
            LaplaceOf(program.inputs[0].image, program.inputs[1].image, code));
}

// Puts a level of a Laplacian pyramid back on the next one.
void Collapse(const GraphProgram& program, ProgramWriter& code) {
  const Value expected = Upsample(program.inputs[1].image, code);
  const Value laplace = code("input.s", PixelOf(program.inputs[0].image));
  code.Into(PixelOf(program.outputs[0].name), "output.b8",
            ToByte(code("add.s", laplace, expected), code));
}

// --- Tiles of 16 x 16 pixels of the finest level, each with an entry in the
// alignment map and in the noise profile. On coarser levels they are smaller.

using Entries = GraphProgram::Input;

int32_t TileSizeOf(const Entries& entries) { return entries.footprint.divisor; }

// The entry for a pixel's tile.
std::string EntryIn(const Entries& entries, int component) {
  const int32_t size = TileSizeOf(entries);
  return absl::StrCat("__", entries.image, "[x/", size, "][y/", size, "][",
                      component, "]");
}

// From where a tile has come along one axis, in pixels of its level. The map
// has those of the finest level. Halves go to the even neighbour.
Value ToLevel(const Value& displacement, int32_t tile_size,
              ProgramWriter& code) {
  Value result = displacement;
  const int32_t level = base::Log2Floor(16 / tile_size);
  if (level > 0) {
    const Value odd =
        code.Scalar("and.s", code.Scalar("shr.s", result, level), 1);
    result = code.Scalar("add.s", result, (1 << (level - 1)) - 1);
    result = code.Scalar("shr.s", code.Scalar("add.s", result, odd), level);
  }
  // Line buffers hold no more. Their rows come in blocks of 4: a smaller tile
  // may begin within one, and then needs another.
  const int32_t max = tile_size == 2 ? 44 : 48;
  return code.Scalar("min.s", code.Scalar("max.s", result, -max), max);
}

// The components of the image before at this pixel, from where the map says
// that its tile was. Beyond its edges, the image goes on as in a mirror.
std::vector<Value> LoadMoved(const GraphImage& image, const Entries& map,
                             ProgramWriter& code) {
  // All lanes load from one place: a step is a tile, or has the smallest ones
  // one by one.
  const int32_t tile_size = TileSizeOf(map);
  const int32_t step = tile_size == 1 ? 4 : tile_size;
  code.SetStep(step);
  code.SetMirrored(image.name);

  const Value moved_x = code("input.s", EntryIn(map, 0));
  const Value moved_y = code("input.s", EntryIn(map, 1));
  const Value lane =
      code("add", code("shl", code("and", "y", 3), 2), code("and", "x", 3));
  std::vector<Value> pixels(std::max(image.num_components, 1));
  for (int32_t y = 0; y < step; y += tile_size) {
    for (int32_t x = 0; x < step; x += tile_size) {
      const auto distance = [&](const Value& moved) {
        return ToLevel(code.Scalar("broadcast.s", moved, x, y, 1, 1), tile_size,
                       code);
      };
      const std::string place =
          absl::StrCat("__", image.name, "[x+", distance(moved_x), "][y+",
                       distance(moved_y), "][");
      const bool is_first = x == 0 && y == 0;
      const Value is_here = is_first ? "" : code.Test("seq", lane, 4 * y + x);
      for (size_t i = 0; i < pixels.size(); ++i) {
        const Value pixel =
            code(OpcodeFor("input", image.type), absl::StrCat(place, i, "]"));
        pixels[i] = is_first ? pixel : code("sel", is_here, pixel, pixels[i]);
      }
    }
  }
  return pixels;
}

void Align(const GraphProgram& program, ProgramWriter& code) {
  code.SetOption("clone_pipeline", kFilterStrips);
  const GraphImage& aligned = program.outputs[0];
  const std::vector<Value> pixels =
      LoadMoved({program.inputs[0].image, aligned.type, aligned.num_components},
                program.inputs[1], code);
  for (size_t i = 0; i < pixels.size(); ++i) {
    code.Into(PixelOf(aligned.name, i), OpcodeFor("output", aligned.type),
              pixels[i]);
  }
}

// --- The filter blends an image with the aligned one before it:
//
//   gain = max(least_gain, 1 / (1 + exp(threshold - |current - aligned|)))
//   result = current_weight * current +
//            previous_weight * (aligned + gain * (current - aligned))
//
// Lanes compute with 16 bits. "11 bits" below means so many behind the point.
// Gains are off by 1 / 2000 at most, and hardly ever by 1 / 10000, so that few
// pixels are rounded to another number than where the filter computes with
// floats.

// 2^-exponent, 15 bits, for exponents of 12 bits up to 15.5.
//
// The nearest whole number only shifts the result. What the exponent has more
// or less than that, 16 bits from -1/2 to 1/2, goes through a polynomial.
constexpr int32_t kMaxExponent = 0xf7ff;
Value PowerOfHalf(const Value& exponent, ProgramWriter& code) {
  const Value whole = code("shr", code("add", exponent, 1 << 11), 12);
  const Value rest = code("shl", exponent, 4);
  Value power = code("sub.s", code("mulhi.s", rest, 286), 1830);
  power = code("add.s", code("mulhi.s", power, rest), 7881);
  power = code("sub.s", code("mulhi.s", power, rest), 22712);
  power = code("add.s", code("mulhi.s", power, rest), 32767);
  return code("shr", power, whole);
}

// 1 / (1 + e), 15 bits, for e from 0 to 1, of which it gets 16 bits.
//
// A parabola is right within 1 %; one of Newton's steps then squares its error:
// r * (2 - (1 + e) * r). The product is so close to 1 that its 17 bits fit
// into 16.
Value InverseOfSum(const Value& e, ProgramWriter& code) {
  const Value from_middle = code("xor", e, 1 << 15);  // e - 1/2, with its sign.
  Value guess = code("sub.s", code("mulhi.s", from_middle, 5642), 7990);
  guess =
      code("add.s", code("mulhi.s", guess, from_middle), 10892);  // 14 bits.
  const Value sum = code("add", code("shr", e, 1), 1 << 15);
  const Value excess = code("madnn.f12", sum, guess, 0);
  return code("sub", code("shl", guess, 1), code("mulhi.s", guess, excess));
}

class TileFilter {
 public:
  TileFilter(const Entries& map, const Entries& noise_profile, ElementType type,
             ProgramWriter& code);
  Value Blend(const Value& current, const Value& aligned) const;

 private:
  Value GetGain(const Value& difference) const;  // 15 bits.

  ProgramWriter& code_;
  const ElementType type_;
  const Value current_weight_, previous_weight_;  // 14 bits.
  Value threshold_;                               // 11 bits.
  Value least_gain_;                              // 15 bits.
};

TileFilter::TileFilter(const Entries& map, const Entries& noise_profile,
                       ElementType type, ProgramWriter& code)
    : code_(code),
      type_(type),
      current_weight_(code.Constant("min_curr_weight_s_14")),
      previous_weight_(code.Constant("max_prev_weight_s_14")) {
  // 17 - 16 * exp(-noise / 256)
  constexpr int32_t kLog2OfE = 47274;  // 15 bits.
  const Value factor = code.Scalar(
      "mulhi", code.Scalar("shl", code.Constant("noise_factor_s_14"), 1),
      kLog2OfE);
  Value noise =
      code("mad.b32", code("input", EntryIn(noise_profile, 0)), factor, 1 << 9);
  noise = code("min.b32", code("shr.b32", noise, 10), kMaxExponent);
  threshold_ = code("sub", 17 << 11, PowerOfHalf(noise, code));

  // The map has twentieths.
  const Value least =
      code("min.s", code("max.s", code("input.s", EntryIn(map, 2)), 0), 20);
  least_gain_ = code("mulhi", code("shl", least, 11), (1 << 20) / 20);
}

Value TileFilter::GetGain(const Value& difference) const {
  // From a difference of 31 on, the gain is 1.
  const Value change =
      code_("shl", code_("min", code_("abs.s", difference), 31), 11);
  const Value distance = code_("absd", change, threshold_);
  // As an exponent of 2, it is log2(e) = 1.4427 times as large.
  const Value exponent = code_("shl", code_("min", distance, 22000), 1);
  const Value power = PowerOfHalf(
      code_("add", exponent, code_("mulhi", exponent, 29013)), code_);
  // Of exp() and its inverse, the smaller one.
  const Value e = code_("shl", power, 1);
  const Value inverse = InverseOfSum(e, code_);
  const Value gain = code_("sel", code_.Test("slt", change, threshold_),
                           code_("mulhi", e, inverse), inverse);
  // A gain too small for 15 bits still decides where halves are rounded to,
  // down to what floats don't show: exp(-12), or exp(-15) for numbers around 0.
  const int32_t limit = type_ == ElementType::kUint8 ? 12 : 15;
  const Value hint =
      code_("sel", code_.Test("slt", distance, limit << 11), 3, 0);
  return code_("max", code_("max", gain, hint), least_gain_);
}

Value TileFilter::Blend(const Value& current, const Value& aligned) const {
  const Value difference = code_("sub.s", current, aligned);
  const Value gain = code_("mulhi", code_("add", GetGain(difference), 1),
                           code_.Scalar("shl", previous_weight_, 1));
  Value sum = code_("mul.s.b32", current, current_weight_);
  sum = code_("mad.s.b32", aligned, previous_weight_, sum);
  sum = code_("mad.s.b32", difference, gain, sum);
  return code_("shr.s.b32", code_("add.s.b32", sum, 1 << 13), 14);
}

// What the filters read last.
struct FilterInputs {
  explicit FilterInputs(const GraphProgram& program)
      : previous(program.inputs.end()[-3]),
        map(program.inputs.end()[-2]),
        noise_profile(program.inputs.end()[-1]) {}

  // Of the image before. Another program has aligned it, except on the finest
  // level.
  std::vector<Value> LoadAligned(ElementType type, int num_components,
                                 ProgramWriter& code) const {
    const GraphImage image = {previous.image, type, num_components};
    return TileSizeOf(map) == 16 ? LoadMoved(image, map, code)
                                 : LoadPixels(image, code);
  }

  const GraphProgram::Input& previous;
  const Entries &map, &noise_profile;
};

void Denoise(const GraphProgram& program, ProgramWriter& code) {
  code.SetOption("clone_pipeline", kFilterStrips);
  const FilterInputs inputs(program);
  const GraphImage& output = program.outputs[0];
  const std::vector<Value> aligned =
      inputs.LoadAligned(output.type, output.num_components, code);
  const TileFilter filter(inputs.map, inputs.noise_profile, output.type, code);
  const std::vector<Value> current = LoadPixels(
      {program.inputs[0].image, output.type, output.num_components}, code);
  for (size_t i = 0; i < current.size(); ++i) {
    code.Into(PixelOf(output.name, i), "output.b8",
              ToByte(filter.Blend(current[i], aligned[i]), code));
  }
}

// Filters a level of a Laplacian pyramid and puts it back on the filtered image
// of half the size.
void DenoiseLaplace(const GraphProgram& program, ProgramWriter& code) {
  code.SetOption("clone_pipeline", kFilterStrips);
  const FilterInputs inputs(program);
  const Value aligned =
      inputs.LoadAligned(ElementType::kInt16, 0, code).front();
  const TileFilter filter(inputs.map, inputs.noise_profile, ElementType::kInt16,
                          code);
  const Value laplace = filter.Blend(
      LaplaceOf(program.inputs[0].image, program.inputs[1].image, code),
      aligned);
  code.Into(PixelOf(program.outputs[1].name), "output.s", laplace);
  const Value expected = Upsample(program.inputs[2].image, code);
  code.Into(PixelOf(program.outputs[0].name), "output.b8",
            ToByte(code("add.s", laplace, expected), code));
}

}  // namespace

std::vector<std::string> MakeStagePrograms(const Graph& graph) {
  using Kernel = void (*)(const GraphProgram& program, ProgramWriter& code);
  static const auto* const kernels =
      new std::map<std::string, Kernel>{{"align", &Align},
                                        {"collapse", &Collapse},
                                        {"denoise", &Denoise},
                                        {"denoise_laplace", &DenoiseLaplace},
                                        {"laplace", &ComputeLaplace},
                                        {"downsample", &Downsample}};
  if (graph.programs[0].function == "gradient") {
    return MakeSearchPrograms(graph);
  }
  std::vector<std::string> programs;
  for (const GraphProgram& program : graph.programs) {
    ProgramWriter code(program.name);
    kernels->at(program.function)(program, code);
    programs.push_back(code.Finish());
  }
  return programs;
}

}  // namespace korvane::halide
