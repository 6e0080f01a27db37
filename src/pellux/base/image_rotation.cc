/*
 * Swaps the two quarter turns and hands back a half turn or no turn as it is, since each of these
 * undoes itself.
 */
#include "pellux/base/image_rotation.h"

#include "pellux/base/error_report.h"

namespace pellux {

RotationType ReverseRotation(RotationType rotation) {
  switch (rotation) {
    case kRotate90Clockwise:
      return kRotate90CounterClockwise;
    case kRotate90CounterClockwise:
      return kRotate90Clockwise;
    case kRotate180:
    case kNoRotation:
      return rotation;
    // Takes kUnknownRotation as well as numbers outside the enum.
    default:
      PrintBaseLibraryError("image_rotation", __LINE__, __func__, "%s",
                            "Bad rotation value.");
      return kUnknownRotation;
  }
}

}  // namespace pellux
