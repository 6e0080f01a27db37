#include "albari/vision/halvek_legacy/VisualSensing/SumTableDetector/Variants.h"

#include <utility>

#include "albari/vision/halvek_legacy/VisualSensing/SumTableDetector/Feature.h"

FACE_NAMESPACE_BEGIN

// Of threads that make it at the same time, the first one wins.
ert_TmplPtr<vpf_Feature> vpf_Variants::get(int32 variantA,
                                           const Make& makeA) const {
  std::atomic<vpf_Feature*>& variant = variantsE[variantA];
  vpf_Feature* kept = variant.load(std::memory_order_acquire);
  if (kept == nullptr) {
    ert_TmplPtr<vpf_Feature> made = makeA();
    if (variant.compare_exchange_strong(kept, made.objectPtr,
                                        std::memory_order_acq_rel)) {
      kept = std::exchange(made.objectPtr, nullptr);
    }
  }
  return ert_TmplPtr<vpf_Feature>(kept);
}

void vpf_Variants::clear() {
  for (std::atomic<vpf_Feature*>& variant : variantsE) {
    ert_TmplPtr<vpf_Feature>().adopt(variant.exchange(nullptr));
  }
}

FACE_NAMESPACE_END
