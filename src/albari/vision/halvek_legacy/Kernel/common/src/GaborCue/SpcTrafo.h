#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GABORCUE_SPCTRAFO_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GABORCUE_SPCTRAFO_H_

#include <vector>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Record.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/GaborCue/Jet.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/GaborCue/SpcKernel.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/ByteImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/PyramidalImage.h"

FACE_NAMESPACE_BEGIN

// Computes the jets of an image where somebody asks for them. The image goes on
// at the right as it begins at the left, and at the bottom as at the top.
class egc_SpcTrafo : public ebs_Object {
 public:
  FACE_CLASS_ID(egc_SpcTrafo)

  egc_SpcTrafo() = default;
  egc_SpcTrafo(const egc_SpcTrafo&) = default;
  egc_SpcTrafo& operator=(const egc_SpcTrafo&) = default;
  ebs_Object& operator=(const ebs_Object& objectA) override;
  bool operator==(const ebs_Object& objectA) const override;
  // Raise: files don't hold it.
  esm_OutStream& write(esm_OutStream& outA) const override;
  esm_InStream& read(esm_InStream& inA) override;
  void free() override;

  // For pyramids of byte images with that width, which go on for so many levels
  // behind the first. If it raises, there are no jets.
  void init(const egc_GaborParam& gaborParamA, int32 imageWidthA,
            int32 maxShrinkA);
  const egc_GaborParam& gaborParam() const { return jetE.gaborParam; }

  // A jet of length 1. The next call overwrites it.
  const egc_APhCue& jet(const ets_Float2DVec& positionA,
                        const eim_PyramidalImage& pyramidA) const;
  // Only some components, and the others 0. It keeps its length.
  const egc_APhCue& jetRange(const ets_Float2DVec& positionA,
                             const eim_PyramidalImage& pyramidA, int32 beginA,
                             int32 countA) const;

 private:
  // The pixels that a kernel needs, and where they are from.
  struct Window {
    void fill(const eim_ByteImage& imageA, int32 levelA, int32 xA, int32 yA,
              int32 sizeA);

    int32 level = -1, x = 0, y = 0, size = 0;
    ert_TmplArr<int16> pixels;
  };

  int32 imageWidthE = 0;
  std::vector<egc_SpcKernel> kernelsE;
  mutable egc_APhCue jetE;
  mutable ebs_Temporary<Window> windowE;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GABORCUE_SPCTRAFO_H_
