/*
 * Decides by a size's type which of its numbers count, for validity, equality and printing alike.
 * A new type needs a case in all three switches; as they have no default, compilers that check
 * switches over enums can point out one that is left out.
 */
#include "korvane/interfaces/hardware/line_buffer_size.h"

namespace common::hardware {

bool LineBufferSize::IsValid() const {
  switch (type) {
    case MAPPING_FULLWIDTH:
      return fb_rows > 0;
    case MAPPING_SLIDING:
      // The sum counts, so a window without whole rows is enough: 0 and 4 rows pass if there are
      // columns.
      return sb_cols > 0 && fb_rows + sb_rows > 0;
    case MAPPING_CONSTANT:
      return cb_num_entries > 0;
    case MAPPING_UNKNOWN:
      break;
  }
  return false;
}

bool operator==(const LineBufferSize& a, const LineBufferSize& b) {
  // Different types are never equal, even if all numbers agree.
  if (a.type != b.type) return false;
  switch (a.type) {
    case MAPPING_FULLWIDTH:
      return a.fb_rows == b.fb_rows && a.reuse_rows == b.reuse_rows;
    case MAPPING_SLIDING:
      // The offset follows from where the image begins.
      return a.fb_rows == b.fb_rows && a.sb_rows == b.sb_rows &&
             a.sb_cols == b.sb_cols && a.reuse_rows == b.reuse_rows;
    case MAPPING_CONSTANT:
      return a.cb_num_entries == b.cb_num_entries;
    case MAPPING_UNKNOWN:
      break;
  }
  // Two sizes of unknown type are equal whatever their numbers.
  return true;
}

std::ostream& operator<<(std::ostream& stream, const LineBufferSize& size) {
  switch (size.type) {
    case MAPPING_UNKNOWN:
      return stream << " buffer_type: MAPPING_UNKNOWN";
    case MAPPING_FULLWIDTH:
      return stream << " buffer_type: MAPPING_FULLWIDTH fb_rows: "
                    << size.fb_rows << " reuse_rows: " << size.reuse_rows;
    case MAPPING_SLIDING:
      // The offset is printed though equality ignores it, so equal sizes can differ in their text.
      return stream << " buffer_type: MAPPING_SLIDING fb_rows: " << size.fb_rows
                    << " sb_rows: " << size.sb_rows
                    << " sb_cols: " << size.sb_cols
                    << " fb_offset: " << size.fb_offset
                    << " reuse_rows: " << size.reuse_rows;
    case MAPPING_CONSTANT:
      return stream << " buffer_type: MAPPING_CONSTANT cb_num_entries: "
                    << size.cb_num_entries;
  }
  // Reached only with a value that is none of the enumerators; nothing is printed then.
  return stream;
}

}  // namespace common::hardware
