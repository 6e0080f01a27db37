#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_API_COPYCNV_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_API_COPYCNV_H_

#include <vector>

#include "albari/vision/halvek_legacy/Kernel/common/src/API/Module.h"

FACE_NAMESPACE_BEGIN

// Copies, shares and removes the entries of a carrier, one after the other. A
// file lists the steps:
//
//   copy      epi_MAIN_SPATIAL_GRAPH to epi_TEMP_SPATIAL_GRAPH
//   reference epi_MAIN_BYTE_IMAGE to epi_TEMP_IMAGE
//   remove    epi_USER1
class epi_CopyCnv : public epi_Module {
 public:
  struct Action {
    enum Kind : int32 { COPY = 1, REFERENCE = 2 };

    Kind kind;
    epi_DCRID from;
    epi_DCRID to;  // epi_UNUSED to remove the entry.
  };

  FACE_CLASS_ID(epi_CopyCnv)

  epi_CopyCnv() { processApprovedOnly = false; }

  epi_CopyCnv& operator=(const epi_CopyCnv&) = default;
  epi_CopyCnv(const epi_CopyCnv&) = default;
  ebs_Object& operator=(const ebs_Object& objectA) override;
  esm_OutStream& write(esm_OutStream& outA) const override;
  esm_InStream& read(esm_InStream& inA) override;
  void free() override { actions.clear(); }

  std::vector<Action> actions;

 protected:
  void inProcess() override;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_API_COPYCNV_H_
