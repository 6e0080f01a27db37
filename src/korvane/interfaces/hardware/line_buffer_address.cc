/*
 * Finds where the coordinates of a padded image, whose columns may be divided among slices, lie in
 * a line buffer. MapBufferCoordinate resolves the padding and answers with a run: a start, a
 * direction, a length and a repeat count. GetRunLengthInSlice cuts such a run where the slice
 * changes, and SliceId and Slice1DCoordinate give the slice and the place in it.
 * MapBufferRangeToSlice loops over these steps to collect what one slice holds of a range, and
 * MapBufferRegionToSlice does so for columns and rows.
 */
#include "korvane/interfaces/hardware/line_buffer_address.h"

#include <algorithm>
#include <cstdlib>

#include "base/check.h"
#include "base/log.h"

namespace common::hardware {
namespace {

// Both ends belong to the image, so its length is max - min + 1. The 64 bits leave room for sums
// such as twice the length.
struct Bounds {
  int64_t min, max;
};

// The image along one axis.
Bounds GetAbstractBounds(const LineBufferAddress& address, Axis axis) {
  if (axis == Axis::kX) {
    return {static_cast<int32_t>(address.x_abstract_min),
            static_cast<int32_t>(address.x_abstract_max)};
  }
  return {static_cast<int32_t>(address.y_abstract_min),
          static_cast<int32_t>(address.y_abstract_max)};
}

// For callers that clamp to the image, since std::clamp is undefined when max is below min.
Bounds GetValidBounds(const LineBufferAddress& address, Axis axis) {
  const Bounds image = GetAbstractBounds(address, axis);
  CHECK(image.max >= image.min) << image.min << " to " << image.max;
  return image;
}

// The slice id's place in a coordinate. Rows have none.
struct SliceField {
  // With both at 0 a segment is one row long, so the formulas for columns hold for rows unchanged.
  SliceField(const LineBufferAddress& address, Axis axis)
      : lsb(axis == Axis::kX ? address.slice_id_lsb : 0),
        width(axis == Axis::kX ? address.slice_id_width : 0) {}

  // The shift rounds down, also below zero: with lsb 4, column 37 is in the segment from 32 and
  // column -3 in the one from -16.
  int64_t StartOfSegment(int64_t coordinate) const {
    return (coordinate >> lsb) * SegmentLength();
  }
  int64_t SegmentLength() const { return int64_t{1} << lsb; }

  int32_t lsb;
  int32_t width;
};

// After how many coordinates a padding looks the same again, or 0 if that has
// no answer.
int64_t GetPaddingPeriod(const LineBufferAddress& address,
                         const Bounds& image) {
  // Can be zero or negative, as the bounds are not checked on this way; the results below are then
  // raised to 0.
  const int64_t length = image.max - image.min + 1;
  switch (address.padding.method) {
    case PaddingMethod::PERIODIC:
      return std::max(address.padding.value_or_period, 0);
    case PaddingMethod::MIRROR_IMAGE:
      return std::max<int64_t>(2 * length, 0);
    case PaddingMethod::MIRROR_INTERIOR:
      // The edge pixels are not doubled: an image 0 to 3 reads 0 1 2 3 2 1 and starts again after
      // 6. A single pixel gives 0.
      return std::max<int64_t>(2 * length - 2, 0);
    case PaddingMethod::REPEAT_IMAGE:
      return std::max<int64_t>(length, 0);
    default:
      return 0;
  }
}

AbstractCoordinateRun MapInside(const Bounds& image, int64_t c, bool reversed,
                                int64_t limit) {
  // How many coordinates follow c before the image ends in the direction of travel; c itself adds
  // one.
  const int64_t rest = reversed ? c - image.min : image.max - c;
  return {c, reversed, std::min(limit, rest + 1), 1};
}

// Up to the image, if that is where the caller goes.
AbstractCoordinateRun MapConstant(const Bounds& image, int64_t c, bool reversed,
                                  int64_t limit) {
  // With an image from 0 to 9, a run from -3 upwards stops after 3 coordinates, so that the next
  // one starts inside. A run that leads away from the image keeps its whole limit.
  if (c < image.min && !reversed) limit = std::min(limit, image.min - c);
  if (c > image.max && reversed) limit = std::min(limit, c - image.max);
  return {c, reversed, limit, 1};
}

// The last `period` coordinates before the edge, again and again.
AbstractCoordinateRun MapPeriodic(const Bounds& image, int64_t period,
                                  int64_t c, bool reversed, int64_t limit) {
  if (c < image.min) {
    const int64_t distance = image.min - c;
    const int64_t rest = distance % period;
    if (rest != 0) {
      // Brings the run to the start of a period. With the image at 0 and period 4, -3 maps to 1
      // and the run covers 1, 2, 3; the next one begins at 0.
      return {image.min + period - rest, reversed, std::min(limit, rest), 1};
    }
    const int64_t length = std::min(distance, limit);
    if (length < period) return {image.min, reversed, length, 1};
    // Whole periods become one run with a repeat count: from -8 with period 4 and enough limit, 0
    // to 3 twice.
    return {image.min, reversed, period, length / period};
  }
  const int64_t start = image.max + 1 - period;
  const int64_t rest = (c - 1 - image.max) % period;
  if (rest != 0) {
    // Behind an image from 0 to 9 with period 4 the pixels 6 to 9 repeat, so 12 maps to 8 and two
    // coordinates are left in the period.
    return {start + rest, reversed, std::min(limit, period - rest), 1};
  }
  if (limit < period) return {start, reversed, limit, 1};
  return {start, reversed, period, limit / period};
}

// One step towards the image, which may end beyond its other side.
void ReflectOrShift(PaddingMethod method, const Bounds& image, int64_t* c,
                    bool* reversed) {
  const bool before = *c < image.min;
  if (method == PaddingMethod::REPEAT_IMAGE) {
    const int64_t length = image.max - image.min + 1;
    *c += before ? length : -length;
    // A shift keeps the direction, so this must leave before `reversed` is flipped.
    return;
  }
  *c = 2 * (before ? image.min : image.max) - *c;
  // Reflection about the edge pixel takes -1 to 1 for an image from 0; this step makes it 0, so
  // that the edge pixel appears twice.
  if (method == PaddingMethod::MIRROR_IMAGE) *c += before ? -1 : 1;
  *reversed = !*reversed;
}

}  // namespace

std::ostream& operator<<(std::ostream& stream,
                         const LineBufferAddress& address) {
  stream << "[" << address.pool_id << ":" << address.lb_id << ":"
         << address.ptr_id;
  // Without slices the text has only the pool, line buffer and pointer, as in "[0:1:2]".
  if (address.slice_id_width != 0) {
    stream << ":" << address.slice_id_width << ":" << address.slice_id_lsb;
  }
  return stream << "]";
}

// A run ends where its simple step of one coordinate stops being true, so a caller asks again
// after length * repeat coordinates until its range is used up.
AbstractCoordinateRun MapBufferCoordinate(const LineBufferAddress& address,
                                          Axis axis, int64_t coordinate,
                                          bool reversed, int64_t limit) {
  const PaddingMethod method = address.padding.method;
  if (method == PaddingMethod::DO_NOT_PAD) {
    return {coordinate, reversed, limit, 1};
  }
  const Bounds image = GetAbstractBounds(address, axis);
  int64_t c = coordinate;
  if (image.min <= c && c <= image.max) {
    return MapInside(image, c, reversed, limit);
  }
  if (method == PaddingMethod::CONSTANT) {
    return MapConstant(image, c, reversed, limit);
  }
  const int64_t period = GetPaddingPeriod(address, image);
  if (period == 0) {
    // A period of 0 would mean a division by zero further down, so the error is logged and the
    // coordinates stay outside the image, as with constant padding.
    LOG(ERROR) << "Constant padding in place of " << method << "("
               << address.padding.value_or_period << ") around " << image.min
               << " to " << image.max;
    return MapConstant(image, c, reversed, limit);
  }
  if (method == PaddingMethod::PERIODIC) {
    return MapPeriodic(image, period, c, reversed, limit);
  }
  // Whole periods change nothing, and without them a few steps are enough.
  if (c < image.min) {
    // Leaves c at most one period before the image. With MIRROR_IMAGE, an image 0 to 3 and so
    // period 8, -13 becomes -5, is reflected to 4 and then to 3, and the direction is the first
    // one again.
    c += (image.min - 1 - c) / period * period;
  } else {
    c -= (c - 1 - image.max) / period * period;
  }
  while (c < image.min || c > image.max) {
    ReflectOrShift(method, image, &c, &reversed);
  }
  return MapInside(image, c, reversed, limit);
}

int32_t SliceId(const LineBufferAddress& address, int64_t x) {
  const Bounds image = GetValidBounds(address, Axis::kX);
  // Columns beside the image belong to the slice of the nearest edge column.
  const int64_t column = std::clamp(x, image.min, image.max);
  // The shift binds tighter than the mask: with lsb 4 and width 1, column 37 gives 2 & 1 = 0 and
  // column 50 gives 3 & 1 = 1.
  return static_cast<int32_t>(column >> address.slice_id_lsb &
                              ((int64_t{1} << address.slice_id_width) - 1));
}

int64_t Slice1DCoordinate(const LineBufferAddress& address, Axis axis,
                          int64_t coordinate) {
  const Bounds image = GetValidBounds(address, axis);
  const SliceField slice(address, axis);
  const int64_t nearest = std::clamp(coordinate, image.min, image.max);
  // Takes the slice id's bits out of the coordinate and closes the gap. With lsb 4 and width 1,
  // column 37 is 5 into its segment, and one earlier segment of 16 lies in the same slice, so the
  // result is 21.
  const int64_t in_segment = nearest & (slice.SegmentLength() - 1);
  const int64_t segments =
      (nearest >> (slice.lsb + slice.width)) * slice.SegmentLength();
  // The distance from the image is added unchanged, so padding goes on before the first and after
  // the last coordinate of the slice.
  return (segments | in_segment) + (coordinate - nearest);
}

int64_t GetRunLengthInSlice(const LineBufferAddress& address, Axis axis,
                            int64_t coordinate, bool reversed, int64_t limit) {
  const Bounds image = GetAbstractBounds(address, axis);
  const SliceField slice(address, axis);
  if (slice.width == 0) return limit;
  // What lies between here and the image belongs to the image's first slice.
  const int64_t start = reversed ? std::min(coordinate, image.max)
                                 : std::max(coordinate, image.min);
  const int64_t outside = std::abs(coordinate - start);
  const int64_t segment = slice.StartOfSegment(start);
  const int64_t next_segment = segment + slice.SegmentLength();
  // The last slice goes on behind the image.
  if (reversed ? segment < image.min : next_segment > image.max) return limit;
  // With lsb 4, width 1 and an image 0 to 63, a run from -3 upwards counts 3 outside and 16
  // inside, so it is cut to 19 at column 16.
  const int64_t inside = reversed ? start - segment + 1 : next_segment - start;
  return std::min(limit, outside + inside);
}

int64_t GetSliceCoordinateForSlice(const LineBufferAddress& address, Axis axis,
                                   int64_t coordinate, int32_t slice_id,
                                   int64_t offset) {
  const Bounds image = GetValidBounds(address, axis);
  if (axis == Axis::kY || SliceId(address, coordinate) == slice_id) {
    return Slice1DCoordinate(address, axis, coordinate);
  }
  // From here on the coordinate is in another slice, and the answer is where the next segment of
  // the wanted slice starts.
  const int64_t column = std::clamp(coordinate, image.min, image.max);
  const SliceField slice(address, axis);
  const int64_t group = column >> (slice.lsb + slice.width);
  const bool is_ahead = SliceId(address, column) < slice_id;
  // With lsb 4 and width 1, column 37 is in slice 0 of group 1. Slice 1 is still ahead in that
  // group and starts at 16. From column 50, in slice 1, slice 0 comes next in group 2, at 32. The
  // offset moves that start back.
  return ((is_ahead ? group : group + 1) << slice.lsb) - offset;
}

base::Range MapBufferRangeToSlice(const LineBufferAddress& address, Axis axis,
                                  int64_t first, int64_t last,
                                  int32_t slice_id) {
  CHECK(last >= first) << first << " to " << last;
  base::Range result;
  while (first <= last) {
    // The limit is what is left of the range, so no run goes past `last`.
    AbstractCoordinateRun run = MapBufferCoordinate(
        address, axis, first, /*reversed=*/false, last - first + 1);
    const int64_t length = GetRunLengthInSlice(address, axis, run.coordinate,
                                               run.reversed, run.length);
    if (length != run.length) {
      run.length = length;
      // A run cut short covers only part of its period, so the repeats may not be skipped; the
      // rest is mapped anew in the next round.
      run.repeat = 1;
    }
    if (axis == Axis::kY || SliceId(address, run.coordinate) == slice_id) {
      // A reversed run of 4 from 7 covers 4 to 7, so its lowest coordinate is 4. Repeats cover the
      // same coordinates and need no union of their own.
      const int64_t lowest =
          run.reversed ? run.coordinate + 1 - run.length : run.coordinate;
      const int64_t start =
          GetSliceCoordinateForSlice(address, axis, lowest, slice_id, 0);
      // Start and length are enough because the run was cut to one slice, where neighbours stay
      // neighbours.
      result.Union({static_cast<int32_t>(start),
                    static_cast<int32_t>(start + run.length - 1)});
    }
    first += run.length * run.repeat;
  }
  // Still the default Range if no coordinate falls into the slice.
  return result;
}

base::ImageRegion MapBufferRegionToSlice(const LineBufferAddress& address,
                                         const base::ImageRegion& region,
                                         int32_t slice_id) {
  // An invalid region goes back unchanged before its bounds reach the CHECK on their order.
  if (!region.IsValid()) return region;
  const base::Range columns = MapBufferRangeToSlice(
      address, Axis::kX, region.left, region.right, slice_id);
  // Rows are not sliced, so the slice id has no effect here and only the padding changes the
  // range.
  const base::Range rows = MapBufferRangeToSlice(address, Axis::kY, region.top,
                                                 region.bottom, slice_id);
  return {columns.start, columns.end, rows.start, rows.end};
}

}  // namespace common::hardware
