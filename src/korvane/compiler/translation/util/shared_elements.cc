#include "korvane/compiler/translation/util/shared_elements.h"

#include "base/check.h"
#include "korvane/base/integer_math.h"

namespace korvane::translation {

void AlignToSharedElements(int64_t columns, int64_t rows, Program* program) {
  StartAddressAlignment start = program->GetStartAddressAlignment();
  CHECK(start.x_offset % columns == 0 && start.y_offset % rows == 0)
      << program->name() << ": Sheets that begin within elements of " << columns
      << " x " << rows << " positions: " << kStartAddressAlignmentXOffset
      << " and " << kStartAddressAlignmentYOffset << " must be multiples of it";
  start.x = static_cast<int32_t>(base::LeastCommonMultiple(start.x, columns));
  start.y = static_cast<int32_t>(base::LeastCommonMultiple(start.y, rows));
  program->SetStartAddressAlignment(start);
}

}  // namespace korvane::translation
