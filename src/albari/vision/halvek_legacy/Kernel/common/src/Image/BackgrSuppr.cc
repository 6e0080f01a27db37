/*
 * Makes the factor optional: a suppressor that overrides neither method raises
 * ert_NotImplementedError when it is read or set.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/BackgrSuppr.h"

FACE_NAMESPACE_BEGIN

double eim_BackgrSuppr::toneDecFactor() const {
  throw ert_NotImplementedError(
      "double eim_BackgrSuppr::toneDecFactor(): not implemented");
}

void eim_BackgrSuppr::toneDecFactor(double) {
  throw ert_NotImplementedError(
      "void eim_BackgrSuppr::toneDecFactor( double ): not implemented");
}

FACE_NAMESPACE_END
