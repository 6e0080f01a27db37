/*
 * Looks the size up in a table indexed by the type's code.
 */
#include "base/data_type_size.h"

#include <iterator>

int32_t DataTypeSize(uint32_t data_type) {
  constexpr int32_t kSizes[] = {0, 2, 4, 8, 1, 1, 2, 2, 4, 4, 8, 8};
  return data_type < std::size(kSizes) ? kSizes[data_type] : 0;
}
