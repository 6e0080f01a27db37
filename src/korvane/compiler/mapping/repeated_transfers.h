#ifndef KORVANE_COMPILER_MAPPING_REPEATED_TRANSFERS_H_
#define KORVANE_COMPILER_MAPPING_REPEATED_TRANSFERS_H_

#include "korvane/compiler/representation/pipeline.h"

namespace korvane::mapping {

// A histogram is only there when its page is over, and few line buffers have
// room for a page. So a stage that waits for sums of one, and also reads the
// host's image that they come from, gets that image on a channel of its own.
void RepeatTransfersAfterSums(Pipeline* pipeline);

}  // namespace korvane::mapping

#endif  // KORVANE_COMPILER_MAPPING_REPEATED_TRANSFERS_H_
