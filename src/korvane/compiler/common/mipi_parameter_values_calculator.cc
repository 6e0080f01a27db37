/*
 * Works out how many words and segments a camera image takes on a link, and where a stripe of it
 * ends in the link's memory. Create() derives the pixel type from the buffer's layout and keeps
 * two types: that of the image and that of the pixels moved, which differ only if an image other
 * than RAW8 is moved as bytes. RowLength() converts from the first to the second, and the counts
 * of words and segments are rounded up from its result. Nothing changes after Create(), so the
 * methods can be called in any order.
 */
#include "korvane/compiler/common/mipi_parameter_values_calculator.h"

#include "korvane/base/integer_math.h"
#include "util/task/status_builder.h"

namespace korvane {
namespace {

using base::CeilOfRatio;
using common::software::BufferDescription;

constexpr int32_t kBitsPerWord = 128;
constexpr int32_t kWordsPerSegment = 32;
constexpr int32_t kRowsPerSegment = 4;
constexpr int64_t kNum4RowSegments = 128;
constexpr int32_t kMaxTransferWidth = 256;

util::StatusOr<MipiDataType> GetDataType(const BufferDescription& image) {
  switch (image.encoding) {
    case common::software::BUFFER_ENCODING_RAW10:
      return MipiDataType::RAW10;
    case common::software::BUFFER_ENCODING_RAW12:
      return MipiDataType::RAW12;
    case common::software::BUFFER_ENCODING_FLAT:
      if (image.planes == 1 && image.components_per_plane == 1) {
        if (image.bits_per_component == 8) return MipiDataType::RAW8;
        if (image.bits_per_component == 16) return MipiDataType::RAW16;
      }
      return util::MakeInvalidArgumentStatus()
             << "Mipi: BUFFER_ENCODING_FLAT is only for RAW8/RAW16, not for "
             << image.GetLayoutText();
    default:
      return util::MakeInvalidArgumentStatus()
             << "Unsupported encoding: " << static_cast<int32_t>(image.encoding)
             << "for Mipi Datatype, in " << image.GetLayoutText();
  }
}

}  // namespace

// Counts on codes without gaps that are two bits apart: RAW12 is two codes after RAW8, so it has 8
// + 2 * 2 = 12 bits.
int32_t BitsPerPixel(MipiDataType type) {
  return 8 + 2 * (static_cast<int32_t>(type) -
                  static_cast<int32_t>(MipiDataType::RAW8));
}

int32_t PixelsPerWord(MipiDataType type) {
  // 128 / 14 would give 9 pixels, but each takes 16 bits here, which leaves 8.
  if (type == MipiDataType::RAW14) type = MipiDataType::RAW16;
  return kBitsPerWord / BitsPerPixel(type);
}

util::StatusOr<MipiParameterValuesCalculator>
MipiParameterValuesCalculator::Create(const BufferDescription& image,
                                      bool as_bytes) {
  const util::StatusOr<MipiDataType> type = GetDataType(image);
  if (!type.ok()) return type.status();
  if (image.width <= 0 || image.height <= 0) {
    return util::MakeInvalidArgumentStatus()
           << "No pixels in " << image.GetLayoutText();
  }
  // as_bytes changes only the type that is moved. The image's own type is still needed for the
  // bits in a row.
  return MipiParameterValuesCalculator(
      image.width, image.height, as_bytes ? MipiDataType::RAW8 : *type, *type);
}

int64_t MipiParameterValuesCalculator::RowLength() const {
  // Multiplies first, since 10 / 8 alone would be 1: 4000 RAW10 pixels moved as bytes are 4000 *
  // 10 / 8 = 5000.
  return image_width_ * BitsPerPixel(image_data_type_) /
         BitsPerPixel(mipi_data_type_);
}

int64_t MipiParameterValuesCalculator::WordsPerRow() const {
  return CeilOfRatio(RowLength(), PixelsPerWord(mipi_data_type_));
}

int32_t MipiParameterValuesCalculator::PixelsPerSegment(
    MipiDirection direction) const {
  // A word holds 12 RAW10 pixels, so 32 * 12 = 384 of them come in per segment, while 32 * 8 = 256
  // go out whatever the type.
  return kWordsPerSegment * PixelsPerWord(direction == MipiDirection::kInput
                                              ? mipi_data_type_
                                              : MipiDataType::RAW16);
}

int64_t MipiParameterValuesCalculator::SegmentsPerRow(
    MipiDirection direction) const {
  return CeilOfRatio(RowLength(), PixelsPerSegment(direction));
}

util::StatusOr<int32_t> MipiParameterValuesCalculator::SegmentEnd(
    MipiDirection direction, int32_t stripe_height,
    int32_t segment_start) const {
  if (stripe_height % kRowsPerSegment != 0) {
    return util::MakeInvalidArgumentStatus()
           << "Stripes of " << stripe_height << " rows on a MIPI link";
  }
  // What comes in takes every segment twice.
  const int32_t num_copies = direction == MipiDirection::kInput ? 2 : 1;
  // The end is exclusive: 8 rows of 4000 RAW10 pixels take 2 * 11 * 2 = 44 segments, so a start at
  // 84 ends at 128 and still fits.
  const int64_t end = segment_start + stripe_height / kRowsPerSegment *
                                          SegmentsPerRow(direction) *
                                          num_copies;
  if (end > kNum4RowSegments) {
    return util::MakeInvalidArgumentStatus()
           << "Stripes of " << image_width_ << " x " << stripe_height
           << " pixels end at segment " << end << " of " << kNum4RowSegments;
  }
  return static_cast<int32_t>(end);
}

int32_t MipiParameterValuesCalculator::MaxSheetWidth(
    MipiDirection direction) const {
  const int32_t segment = PixelsPerSegment(direction);
  // Splits a segment into the fewest equal transfers of at most 256 pixels: 384 needs 2, so each
  // moves 192.
  return static_cast<int32_t>(
      CeilOfRatio(segment, CeilOfRatio(segment, kMaxTransferWidth)));
}

bool MipiParameterValuesCalculator::IsEquivalentRaw16Buffer(
    const BufferDescription& buffer) const {
  // Uses the image's own type, so as_bytes makes no difference. 4000 RAW10 pixels fill 4000 * 10 /
  // 16 = 2500 of 16 bits.
  return image_data_type_ != MipiDataType::RAW16 &&
         buffer.height == image_height_ && buffer.bits_per_component == 16 &&
         buffer.planes == 1 && buffer.components_per_plane == 1 &&
         buffer.width == image_width_ * BitsPerPixel(image_data_type_) / 16;
}

}  // namespace korvane
