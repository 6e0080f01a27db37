/*
 * Moves constants from an order in which single channels vary fastest to one in which four
 * channels lie together. The Transpose functions check both sizes before they touch the
 * destination, then walk the source once in storage order and compute where each value lands.
 * Slots that get no value are the zeros written beforehand. The Convert functions only size a
 * vector, through Convert(), and leave the work and the errors to the matching Transpose function.
 */
#include "research/ombrin/flow/opengl31/weight_layout.h"

#include <algorithm>

#include "absl/strings/str_cat.h"
#include "util/task/status_builder.h"

namespace research::ombrin::flow::opengl {
namespace {

util::Status CheckSizes(const char* function, size_t in, int64_t expected_in,
                        size_t out, int64_t expected_out) {
  // Compares as signed numbers, so a negative count from a bad shape matches no span.
  if (static_cast<int64_t>(in) != expected_in) {
    return util::InvalidArgumentError(absl::StrCat(
        function, ": Input data size does not match expected size: ", in,
        " != ", expected_in));
  }
  if (static_cast<int64_t>(out) != expected_out) {
    return util::InvalidArgumentError(absl::StrCat(
        function, ": Output data size does not match expected size: ", out,
        " != ", expected_out));
  }
  return util::OkStatus();
}

// A shape without sense gets no memory; `transpose` says what is wrong.
template <typename S>
util::Status Convert(util::Status (*transpose)(absl::Span<const float>,
                                               const S&, absl::Span<float>),
                     absl::Span<const float> in, const S& shape,
                     int64_t element_count, std::vector<float>* out) {
  // Must come before the resize, or a shape that claims 2^60 elements for a single value would ask
  // for all that memory. The transpose function compares the same sizes again, so it is sure to
  // refuse; `out` is then empty.
  const bool fits = ElementCount(shape) == static_cast<int64_t>(in.size());
  out->resize(fits ? element_count : 0);
  return transpose(in, shape, absl::MakeSpan(*out));
}

}  // namespace

// Both channel counts are rounded up to slices of four: a 5 x 2 x 3 x 6 shape needs 2 * 2 * 3 * 2
// matrices of 16, or 384 floats.
int64_t PHWO4I4ElementCount(const OHWI& shape) {
  return int64_t{SliceCount(shape.o)} * shape.h * shape.w *
         SliceCount(shape.i) * 16;
}

// A texel holds one row of a matrix, four floats. The same shape gives 8 x 6 x 2 texels, again 384
// floats.
uint3 PHWO4I4TextureSize(const OHWI& shape) {
  return {static_cast<uint32_t>(SliceCount(shape.i) * 4),
          static_cast<uint32_t>(shape.h * shape.w),
          static_cast<uint32_t>(SliceCount(shape.o))};
}

util::Status TransposeToPHWO4I4(absl::Span<const float> in, const OHWI& shape,
                                absl::Span<float> out) {
  RETURN_IF_ERROR(CheckSizes("TransposeToPHWO4I4", in.size(),
                             ElementCount(shape), out.size(),
                             PHWO4I4ElementCount(shape)));
  // The loops skip the padding, and the caller's memory may hold old values.
  std::fill(out.begin(), out.end(), 0.0f);
  const int64_t kernel_size = int64_t{shape.h} * shape.w;
  const int64_t input_slices = SliceCount(shape.i);
  const float* weight = in.data();
  for (int64_t o = 0; o < shape.o; ++o) {
    for (int64_t element = 0; element < kernel_size; ++element) {
      for (int64_t i = 0; i < shape.i; ++i) {
        // Output slice, kernel element, input slice, from slowest to fastest. In the 5 x 2 x 3 x 6
        // shape, o = 4, element = 1 and i = 5 give (1 * 6 + 1) * 2 + 1 = 15.
        const int64_t matrix =
            (o / 4 * kernel_size + element) * input_slices + i / 4;
        // The output channel picks the row, the input channel the column. The example lands at 15
        // * 16 + 0 * 4 + 1 = 241.
        out[matrix * 16 + o % 4 * 4 + i % 4] = *weight++;
      }
    }
  }
  return util::OkStatus();
}

util::Status ConvertToPHWO4I4(const Tensor<OHWI>& tensor,
                              std::vector<float>* out) {
  return Convert(TransposeToPHWO4I4, tensor.data, tensor.shape,
                 PHWO4I4ElementCount(tensor.shape), out);
}

int64_t PIOHW4ElementCount(const OHWI& shape) {
  const int64_t channels = int64_t{shape.o} * shape.i;
  // Only the product of both channel counts is rounded up: 2 x 2 x 1 x 3 has 6 channels, so 2
  // groups and 16 floats.
  return (channels + 3) / 4 * shape.h * shape.w * 4;
}

util::Status TransposeToPIOHW4(absl::Span<const float> in, const OHWI& shape,
                               absl::Span<float> out) {
  RETURN_IF_ERROR(CheckSizes("TransposeToPIOHW4", in.size(),
                             ElementCount(shape), out.size(),
                             PIOHW4ElementCount(shape)));
  std::fill(out.begin(), out.end(), 0.0f);
  const int64_t kernel_size = int64_t{shape.h} * shape.w;
  const float* weight = in.data();
  for (int64_t o = 0; o < shape.o; ++o) {
    for (int64_t element = 0; element < kernel_size; ++element) {
      for (int64_t i = 0; i < shape.i; ++i) {
        // Keeps the outputs of one input channel together. In a 2 x 2 x 1 x 3 shape, i = 2 and o =
        // 1 give channel 5, which for element 0 lands at (1 * 2 + 0) * 4 + 1 = 9.
        const int64_t channel = i * shape.o + o;
        out[(channel / 4 * kernel_size + element) * 4 + channel % 4] =
            *weight++;
      }
    }
  }
  return util::OkStatus();
}

util::Status ConvertToPIOHW4(const Tensor<OHWI>& tensor,
                             std::vector<float>* out) {
  return Convert(TransposeToPIOHW4, tensor.data, tensor.shape,
                 PIOHW4ElementCount(tensor.shape), out);
}

util::Status TransposeToPHWC4(absl::Span<const float> in, const BHWC& shape,
                              absl::Span<float> out) {
  // Comes before the size check, so that a larger batch is reported as such even if the sizes are
  // wrong too.
  if (shape.b != 1) {
    return util::UnimplementedError(
        "TransposeToPHWC4: Batch size is not equal to 1.");
  }
  RETURN_IF_ERROR(CheckSizes("TransposeToPHWC4", in.size(), ElementCount(shape),
                             out.size(), Phwc4ElementCount(shape)));
  // A single full group has the order of the source and no padding to clear.
  if (shape.c == 4) {
    std::copy(in.begin(), in.end(), out.begin());
    return util::OkStatus();
  }
  std::fill(out.begin(), out.end(), 0.0f);
  const int64_t pixel_count = int64_t{shape.h} * shape.w;
  const float* value = in.data();
  for (int64_t pixel = 0; pixel < pixel_count; ++pixel) {
    for (int64_t c = 0; c < shape.c; ++c) {
      // In a 2 x 1 x 5 image, channel 4 of pixel 1 lands at (1 * 2 + 1) * 4 + 0 = 12.
      out[(c / 4 * pixel_count + pixel) * 4 + c % 4] = *value++;
    }
  }
  return util::OkStatus();
}

util::Status ConvertToPHWC4(const Tensor<BHWC>& tensor,
                            std::vector<float>* out) {
  return Convert(TransposeToPHWC4, tensor.data, tensor.shape,
                 Phwc4ElementCount(tensor.shape), out);
}

util::Status ConvertToPHWC4(const Tensor<HWC>& tensor,
                            std::vector<float>* out) {
  const BHWC shape = {1, tensor.shape.h, tensor.shape.w, tensor.shape.c};
  return Convert(TransposeToPHWC4, tensor.data, shape, Phwc4ElementCount(shape),
                 out);
}

}  // namespace research::ombrin::flow::opengl
