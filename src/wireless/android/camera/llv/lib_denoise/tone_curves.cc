/*
 * Turns the three tone curves of the image signal processor into tables from output back to input.
 * Load reads the metadata in the device's format, rejects unusable curves and, except for a plain
 * gain, has Invert fill inverse_. Undo looks a level up there and multiplies the curve's effect on
 * noise into the caller's value. Load has to run before Undo for each frame, and after a missing
 * or rejected curve Undo returns its level unchanged.
 */
#include "wireless/android/camera/llv/lib_denoise/tone_curves.h"

#include <algorithm>
#include <cmath>
#include <cstddef>

#include "base/log.h"

namespace wireless_android_camera {
namespace llv {
namespace {

// Levels below this count as black, where no ratio makes sense.
constexpr float kBlack = 0.0001f;

// Global tone mapping has its entries at these 14-bit levels.
constexpr int32_t kGtmKnots[] = {
    0,    2,    4,    7,    13,   21,    31,    45,    62,    83,   107,
    137,  169,  201,  233,  265,  297,   329,   361,   428,   463,  499,
    538,  578,  621,  665,  712,  760,   811,   863,   919,   976,  1037,
    1098, 1164, 1230, 1300, 1371, 1447,  1524,  1605,  1687,  1774, 1861,
    1954, 2047, 2146, 2245, 2456, 2679,  2915,  3429,  3999,  4630, 5323,
    6083, 6911, 7812, 8787, 9840, 10975, 12193, 13499, 14894, 16383};
// One knot more than entries: the last, 16383, has no ratio and ends the curve.
static_assert(std::size(kGtmKnots) == GtmCurve::kNumEntries + 1);
constexpr int32_t kGtmBinSize = 64;  // 256 bins.

// Only the global and gamma curves call this. Such a device gets their formats for
// kTolva2017Device, but no local curve, as its capacity there is 0.
void WarnOfUnknownDevice(Device device) {
  if (device == kTolva2017Device || Has845(device)) return;
  LOG(WARNING) << "Device ID needs to be specified. Fallback to default Tolva "
                  "2017.";
}

// Where `table`, which rises from 0 at most to its own last index, reaches each
// index. Levels that it leaps over are interpolated.
template <typename Inverse>
void Invert(const std::vector<int32_t>& table, Inverse* inverse) {
  // The values of the table are used as indices, so they have to lie from 0 to `last`, and the
  // inverse needs last + 1 entries.
  const int32_t last = static_cast<int32_t>(table.size()) - 1;
  // Levels below the table's first value keep this 0.
  std::fill(inverse->begin(), inverse->end(), 0.0f);
  for (int32_t i = 0; i < last; ++i) {
    (*inverse)[table[i]] = i;
    // Where the table is flat, the leap is 0, nothing is divided and the later index wins. The
    // table {0, 0, 2, 3} becomes {1, 1.5, 2, 3}.
    const int32_t leap = table[i + 1] - table[i];
    for (int32_t j = 1; j <= leap; ++j) {
      (*inverse)[table[i] + j] = i + static_cast<float>(j) / leap;
    }
  }
  (*inverse)[last] = last;
}

// Between the entries of a list, and constant after its last one.
float Interpolate(const std::vector<float>& list, float position) {
  // The position must not be negative, as it becomes an unsigned index.
  const size_t i = static_cast<size_t>(position);
  if (i + 1 >= list.size()) return list.back();
  return list[i] + (position - i) * (list[i + 1] - list[i]);
}

}  // namespace

GtmCurve::GtmCurve(Device device)
    : gain_only_(!Has845(device)), entry_shift_(Has845(device) ? 32 : 0) {
  WarnOfUnknownDevice(device);
}

// The shift binds before the mask, which keeps 18 bits. A ratio of 4096 is a gain of 1.
uint32_t GtmCurve::Ratio(const uint64_t* entries, int k) const {
  return entries[k] >> entry_shift_ & 0x3ffff;
}

void GtmCurve::Load(const uint64_t* entries) {
  enabled_ = entries != nullptr;
  if (!enabled_) return;
  if (!gain_only_) {
    BuildInverse(entries);
    return;
  }
  gain_ = Ratio(entries, 0) / 4096.0f;
  // Undo divides by the gain, so a gain of 0 has to switch the curve off.
  if (gain_ == 0.0f) {
    LOG(ERROR) << "The global tone mapping turns everything black.";
    enabled_ = false;
  }
}

void GtmCurve::BuildInverse(const uint64_t* entries) {
  std::vector<int32_t> table(256);
  int32_t x = 0;
  int32_t y = 0;
  // Draws the curve from the last knot to the next. Knots in the same bin fill nothing and only
  // move the start, as the first nine, 0 to 62, do in bin 0.
  const auto draw_line_to = [&](int32_t next_x, int32_t next_y) {
    const float slope =
        static_cast<float>(next_y - y) / (next_x - x) * kGtmBinSize;
    int32_t level = y;
    for (int32_t b = x / kGtmBinSize; b < next_x / kGtmBinSize; ++b) {
      level = static_cast<int32_t>(std::floor(level + slope + 0.5f));
      // The clamp keeps entries within what Invert can use as an index, even where gains lead past
      // white.
      table[b] = std::clamp(level / kGtmBinSize, 0, 255);
    }
    x = next_x;
    y = next_y;
  };
  // Entry 0 is left out: its knot is level 0, which stays 0 at any ratio, and the line starts
  // there.
  for (int k = 1; k < kNumEntries; ++k) {
    // Fits 32 bits only without a sign.
    const uint32_t product = Ratio(entries, k) * kGtmKnots[k];
    // The shift takes out the unit of 1/4096. The product can reach 262143 * 14894, about 3.9
    // billion, which is below 2^32 but above 2^31.
    draw_line_to(kGtmKnots[k], static_cast<int32_t>(product >> 12));
  }
  draw_line_to(kGtmKnots[kNumEntries], kGtmKnots[kNumEntries]);
  // The last knot, 16383, lies inside bin 255, so the lines stop at bin 254 and white is set by
  // hand.
  table[255] = 255;
  Invert(table, &inverse_);
}

float GtmCurve::Undo(float level, float* noise) const {
  if (!enabled_) return level;
  if (gain_only_) {
    *noise *= gain_ * gain_;
    return level / gain_;
  }
  // Fractions of a level are dropped for the index.
  const float before = inverse_[std::min(static_cast<int32_t>(level), 255)];
  // The curve acts on a pixel as a gain, output over input, and noise in squared levels grows by
  // its square: 100 from 50 makes 4. Near black the division has no use and the noise stays as it
  // was.
  if (before >= kBlack) *noise *= (level * level) / (before * before);
  return before;
}

// The tables take their size from num_entries_, which the class has to declare before them.
// inverse_ has one entry more, for the white end.
GammaCurve::GammaCurve(Device device)
    : num_entries_(Has845(device) ? 256 : 512),
      entry_bits_(Has845(device) ? 10 : 14),
      inverse_(num_entries_ + 1),
      slope_(num_entries_) {
  WarnOfUnknownDevice(device);
}

void GammaCurve::Load(const int32_t* entries) {
  // A curve that fails halfway leaves slope_ partly overwritten, which does no harm while enabled_
  // is false.
  enabled_ = entries != nullptr && Build(entries);
}

bool GammaCurve::Build(const int32_t* entries) {
  const int32_t mask = (1 << entry_bits_) - 1;
  // Turns an entry's value into units of an entry: 1024 / 256 = 4 on the 845, otherwise 16384 /
  // 512 = 32.
  const int32_t step = (1 << entry_bits_) / num_entries_;
  const float slope_unit = num_entries_ / 256.0f;
  // The extra last entry maps white to white, which Invert needs at the table's end.
  std::vector<int32_t> table(num_entries_ + 1, num_entries_);
  int32_t previous = 0;
  for (int i = 0; i < num_entries_; ++i) {
    const int32_t entry = entries[i] & mask;
    // Equal neighbours pass; only a fall is refused, as it would have no single inverse.
    if (entry < previous) {
      LOG(ERROR) << "The curve is not monotonic.";
      return false;
    }
    table[i] = entry / step;
    if (i > 0) {
      slope_[i - 1] = slope_unit * (static_cast<float>(entry) / step -
                                    static_cast<float>(previous) / step);
    }
    previous = entry;
  }
  slope_.back() = num_entries_ - static_cast<float>(previous) / step;
  Invert(table, &inverse_);
  return true;
}

float GammaCurve::Undo(float level, float* noise) const {
  if (!enabled_) return level;
  const float entries_per_level = num_entries_ / 256.0f;
  // With 512 entries, level 100 is looked up at position 200, and the result is halved again at
  // the end.
  const float before = Interpolate(inverse_, level * entries_per_level);
  // Slopes are listed by input, not output, so this takes the level before the curve.
  const float slope = Interpolate(slope_, before);
  *noise *= slope * slope;
  return before / entries_per_level;
}

// A capacity of 0 for other devices makes Load turn down any curve.
LtmCurve::LtmCurve(Device device)
    : uses_displacements_(device == kTolva2017Device),
      capacity_(device == kTolva2017Device ? 128
                : Has845(device)           ? 64
                                           : 0),
      displacement_bits_(device == kTolva2017Device ? 24 : 22),
      inverse_(capacity_ + 1) {}

void LtmCurve::Load(int32_t num_entries, const float* displacements,
                    const int32_t* curve, const int32_t* scale) {
  // Set to none first, so that each early return below leaves Undo without effect.
  num_entries_ = 0;
  if (num_entries <= 0 || num_entries > capacity_) return;
  std::vector<float> list(num_entries);
  if (uses_displacements_) {
    if (displacements == nullptr) return;
    std::copy_n(displacements, num_entries, list.begin());
  } else {
    if (curve == nullptr || scale == nullptr) return;
    for (int32_t i = 0; i < num_entries; ++i) {
      // 12 bits each; the scale has a sign.
      const int32_t signed_scale = ((scale[i] & 0xfff) ^ 0x800) - 0x800;
      // At most 4095 * 2048 in size, which a float still holds exactly. Scale bits 0xfff stand for
      // -1 and 0x7ff for 2047.
      list[i] = (curve[i] & 0xfff) * signed_scale;
    }
  }
  if (Build(list)) num_entries_ = num_entries;
}

bool LtmCurve::Build(const std::vector<float>& displacements) {
  const int32_t count = static_cast<int32_t>(displacements.size());
  // Brings displacements to units of an entry: with 64 entries on the 845 this is 64 / 2^22, so
  // 65536 shifts by one entry.
  const float unit = std::ldexp(static_cast<float>(count), -displacement_bits_);
  // Beyond its entries the curve changes nothing.
  std::vector<int32_t> table(capacity_ + 1);
  // Also gives Invert its full length when a frame has fewer entries than the capacity.
  for (int32_t i = count; i <= capacity_; ++i) table[i] = i;
  float previous = 0.0f;
  for (int32_t i = 0; i < count; ++i) {
    // The clamp keeps positions from passing table[count], so the table still rises where the
    // curve meets the unchanged rest.
    const float position = std::clamp(i + unit * displacements[i], 0.0f,
                                      static_cast<float>(count));
    // Compares positions before rounding, so even a fall of a fraction of an entry is refused.
    if (!(position >= previous)) {  // Nor is what is not a number.
      LOG(ERROR) << "The curve is not monotonic at " << i;
      LOG(ERROR) << previous << " --> " << position;
      return false;
    }
    table[i] = static_cast<int32_t>(std::lround(position));
    previous = position;
  }
  Invert(table, &inverse_);
  return true;
}

float LtmCurve::Undo(float level, float* noise) const {
  if (num_entries_ == 0) return level;
  // No more than 128 entries get past Load, so this is at least 2. With 64 it is 4, and level 100
  // is looked up at entry 25.
  const int32_t levels_per_entry = 256 / num_entries_;
  const float before =
      Interpolate(inverse_, level / levels_per_entry) * levels_per_entry;
  // As with the global curve, the gain counts squared: 120 from 60 makes 4.
  if (before >= kBlack) *noise *= (level / before) * (level / before);
  return before;
}

}  // namespace llv
}  // namespace wireless_android_camera
