/*
 * Gives an aligner its default behaviour: it hands out an empty map and answers false when asked
 * for a result or a grid, leaving the output arguments untouched.
 */
#include "wireless/android/camera/llv/lib_align/align.h"

#include "base/log.h"

namespace wireless_android_camera {
namespace llv {

AlignmentMap Align::CreateAlignmentMap(int32_t, int32_t) const { return {}; }

bool Align::CalcAlignmentMap(const Luma&, const Luma&, AlignmentMap*) {
  return false;
}

bool Align::CalcAlignmentMap(const Luma&, AlignmentMap*) { return false; }

bool Align::QueryDisplacementMapInfoImpl(int32_t, int32_t,
                                         DisplacementMapInfo*) const {
  LOG(ERROR) << "QueryDisplacementMapInfoImpl is not implemented";
  return false;
}

}  // namespace llv
}  // namespace wireless_android_camera
