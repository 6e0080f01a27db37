#ifndef KORVANE_COMPILER_COMMON_MIPI_PARAMETER_VALUES_CALCULATOR_H_
#define KORVANE_COMPILER_COMMON_MIPI_PARAMETER_VALUES_CALCULATOR_H_

#include <cstdint>

#include "korvane/interfaces/software/buffer_description.h"
#include "util/task/statusor.h"

namespace korvane {

// How cameras pack raw pixels, by the codes of their links.
enum class MipiDataType : int32_t {
  RAW8 = 0x2a,
  RAW10 = 0x2b,
  RAW12 = 0x2c,
  RAW14 = 0x2d,
  RAW16 = 0x2e,
};

int32_t BitsPerPixel(MipiDataType type);
// Whole pixels in a word of 128 bits. RAW14 ones take the room of RAW16.
int32_t PixelsPerWord(MipiDataType type);

// As seen from the image processor.
enum class MipiDirection { kInput, kOutput };

// Says how an image moves between a camera link and line buffers: in words of
// 128 bits, and in segments of four rows of 32 words.
//
//   auto calculator = MipiParameterValuesCalculator::Create(image);
//   if (!calculator.ok()) return calculator.status();
//   stream.segments_per_row =
//       calculator->SegmentsPerRow(MipiDirection::kInput);
//
// What comes in keeps the pixels of its data type, what goes out has 16 bits
// each.
class MipiParameterValuesCalculator {
 public:
  // Refuses images that no camera sends. `as_bytes` moves their rows as RAW8,
  // whatever they contain.
  static util::StatusOr<MipiParameterValuesCalculator> Create(
      const common::software::BufferDescription& image, bool as_bytes = false);

  // Of the pixels that are moved.
  MipiDataType data_type() const { return mipi_data_type_; }
  // In such pixels.
  int64_t RowLength() const;
  int64_t WordsPerRow() const;
  int64_t SegmentsPerRow(MipiDirection direction) const;

  // Where the segments of a stripe end, if they begin here. The link's memory
  // has room for 128 segments; the height must be a multiple of 4.
  util::StatusOr<int32_t> SegmentEnd(MipiDirection direction,
                                     int32_t stripe_height,
                                     int32_t segment_start) const;

  // The widest part of a row that one transfer moves, in pixels.
  int32_t MaxSheetWidth(MipiDirection direction) const;

  // Whether a buffer of 16-bit pixels holds the bytes of exactly this image.
  bool IsEquivalentRaw16Buffer(
      const common::software::BufferDescription& buffer) const;

 private:
  MipiParameterValuesCalculator(int64_t image_width, int64_t image_height,
                                MipiDataType mipi_data_type,
                                MipiDataType image_data_type)
      : image_width_(image_width),
        image_height_(image_height),
        mipi_data_type_(mipi_data_type),
        image_data_type_(image_data_type) {}

  int32_t PixelsPerSegment(MipiDirection direction) const;

  int64_t image_width_;
  int64_t image_height_;
  MipiDataType mipi_data_type_;
  MipiDataType image_data_type_;
};

}  // namespace korvane

#endif  // KORVANE_COMPILER_COMMON_MIPI_PARAMETER_VALUES_CALCULATOR_H_
