#ifndef KORVANE_INTERFACES_HARDWARE_LINE_BUFFER_SIZE_H_
#define KORVANE_INTERFACES_HARDWARE_LINE_BUFFER_SIZE_H_

#include <cstdint>
#include <ostream>

namespace common::hardware {

// What a line buffer keeps of an image. The names appear in the texts of
// programs.
enum LineBufferSizeType : int32_t {
  MAPPING_UNKNOWN = 0,
  MAPPING_FULLWIDTH = 1,  // Whole rows.
  MAPPING_SLIDING = 2,    // Whole rows and a window that slides along others.
  MAPPING_CONSTANT = 3,   // No image, but a number of constants.
};

// How much a line buffer keeps, before it is known where. Only the numbers of
// its type count.
struct LineBufferSize {
  // Whether the buffer keeps anything.
  bool IsValid() const;

  LineBufferSizeType type = MAPPING_UNKNOWN;
  int32_t fb_rows = -1;  // Whole rows.
  int32_t reuse_rows = 0;
  int32_t sb_rows = -1;  // The window.
  int32_t sb_cols = -1;
  int32_t fb_offset = -1;
  int32_t cb_num_entries = -1;
};

bool operator==(const LineBufferSize& a, const LineBufferSize& b);
inline bool operator!=(const LineBufferSize& a, const LineBufferSize& b) {
  return !(a == b);
}

// " buffer_type: MAPPING_FULLWIDTH fb_rows: 4 reuse_rows: 0"
std::ostream& operator<<(std::ostream& stream, const LineBufferSize& size);

}  // namespace common::hardware

#endif  // KORVANE_INTERFACES_HARDWARE_LINE_BUFFER_SIZE_H_
