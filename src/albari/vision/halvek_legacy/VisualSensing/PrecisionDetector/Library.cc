/*
 * Registers, under the name "vcf", the function that makes this library's objects from a class id.
 */
#include "albari/vision/halvek_legacy/VisualSensing/PrecisionDetector/Library.h"

#include "albari/vision/halvek_legacy/VisualSensing/Detection/Library.h"
#include "albari/vision/halvek_legacy/VisualSensing/PrecisionDetector/Image3C.h"
#include "albari/vision/halvek_legacy/VisualSensing/PrecisionDetector/PrecisionDetector.h"

FACE_NAMESPACE_BEGIN

void vcf_initLib() {
  static ebs_Once once;
  // The flag is static, so all callers share it, and vde_initLib() comes before the registration.
  // A new class also has to join the list in vcf_create(), or its id finds nothing there.
  once.run([] {
    vde_initLib();
    ebs_registerCatalogued("vcf", &vcf_create);
  });
}

// One class a line.
ebs_Object* vcf_create(uint32 classIdA) {
  return ebs_createOneOf<     //
      vcf_AngleMap,           //
      vcf_ChannelArr,         //
      vcf_Image3C,            //
      vcf_Opinion,            //
      vcf_Patch,              //
      vcf_PatchBuf,           //
      vcf_PatchSize,          //
      vcf_PrecisionDetector,  //
      vcf_QuadFeature,        //
      vcf_RectFeature,        //
      vcf_Sequence,           //
      vcf_Specs,              //
      vcf_WaveFeature>("vcf_create", classIdA);
}

FACE_NAMESPACE_END
