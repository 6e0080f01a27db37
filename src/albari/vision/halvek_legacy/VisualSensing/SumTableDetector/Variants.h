#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_SUMTABLEDETECTOR_VARIANTS_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_SUMTABLEDETECTOR_VARIANTS_H_

#include <array>
#include <atomic>
#include <functional>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Ptr.h"

FACE_NAMESPACE_BEGIN

class vpf_Feature;

// What searches make of a feature, kept from one image to the next: the feature
// turned to the right by one to three times 90 degrees, and its compact form.
//
// A copy of the feature begins without them, and the feature itself clears them
// when it changes. Threads may get them together.
class vpf_Variants {
 public:
  using Make = std::function<ert_TmplPtr<vpf_Feature>()>;
  static constexpr int32 kCompact = 0;  // The others by their turns.

  vpf_Variants() = default;
  vpf_Variants(const vpf_Variants&) : vpf_Variants() {}
  ~vpf_Variants() { clear(); }
  vpf_Variants& operator=(const vpf_Variants&) {
    clear();
    return *this;
  }

  // Makes the variant unless there is one. Nobody may change it.
  ert_TmplPtr<vpf_Feature> get(int32 variantA, const Make& makeA) const;
  void clear();

 private:
  mutable std::array<std::atomic<vpf_Feature*>, 4> variantsE{};
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_SUMTABLEDETECTOR_VARIANTS_H_
