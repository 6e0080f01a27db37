/*
 * Compares LDA results by class alone and frees them through their stored field list; for ICA,
 * frees only the working memory.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Statistics/ComponentAnalysis.h"

FACE_NAMESPACE_BEGIN

bool est_LDA::operator==(const ebs_Object& objectA) const {
  return ebs_cast<est_LDA>(objectA) != nullptr;
}

void est_LDA::free() {
  forFields(*this, [](const char*, ebs_Object& fieldA) { fieldA.free(); });
}

void est_ICA::free() {
  for (ets_FloatVec& vec : work.vecs) vec.free();
  for (ets_FloatMat& mat : work.mats) mat.free();
}

FACE_NAMESPACE_END
