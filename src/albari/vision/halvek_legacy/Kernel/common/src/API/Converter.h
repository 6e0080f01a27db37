#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_API_CONVERTER_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_API_CONVERTER_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/API/Module.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Record.h"

// The base of modules that change what a carrier holds. They are records whose
// fields are their settings, and whose text ends with a comment. Unless their
// constructor says otherwise, they take every carrier.
template <typename Self>
class epi_TmplConverter : public ebs_TmplRecord<Self, epi_Module> {
 public:
  epi_TmplConverter() { this->processApprovedOnly = false; }

  esm_OutStream& write(esm_OutStream& outA) const override {
    ebs_TmplRecord<Self, epi_Module>::write(outA);
    if (!outA.isText()) return outA;
    return outA << "#### END OF " << Self::staticClassId().name << " ####\n";
  }
};

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_API_CONVERTER_H_
