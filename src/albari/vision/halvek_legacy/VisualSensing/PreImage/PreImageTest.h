#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_PREIMAGE_PREIMAGETEST_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_PREIMAGE_PREIMAGETEST_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectRef.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Record.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Test.h"

FACE_NAMESPACE_BEGIN

// Checks that a creator of pre-images keeps what colour pictures show, and the
// size of tiny ones.
class vpi_PreImageTest : public ebs_TmplRecord<vpi_PreImageTest, ebs_Test> {
 public:
  FACE_CLASS_ID(vpi_PreImageTest)
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("pre image creator = ", selfA.creator);
  }

  // Raises if something is wrong.
  void run() override;

  ebs_ObjectRef creator;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_PREIMAGE_PREIMAGETEST_H_
