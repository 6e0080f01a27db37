/*
 * Makes the library's classes available by class id: vfv_initLib registers vfv_create as a factory
 * under "vfv", and vfv_create picks the class that belongs to the id.
 */
#include "albari/vision/halvek_legacy/VisualSensing/FeatureVectorCreator/Library.h"

#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/Library.h"
#include "albari/vision/halvek_legacy/VisualSensing/FeatureVectorCreator/Gabor.h"
#include "albari/vision/halvek_legacy/VisualSensing/FeatureVectorCreator/GaborFvc.h"
#include "albari/vision/halvek_legacy/VisualSensing/FeatureVectorCreator/ImageTrafoFvc.h"
#include "albari/vision/halvek_legacy/VisualSensing/FeatureVectorCreator/PatchFvc.h"

FACE_NAMESPACE_BEGIN

void vfv_initLib() {
  static ebs_Once once;
  // Further calls of vfv_initLib do nothing, so it may be called by whoever needs the library.
  // vfr_initLib runs before the factory is registered.
  once.run([] {
    vfr_initLib();
    ebs_registerCatalogued("vfv", &vfv_create);
  });
}

// One class a line.
ebs_Object* vfv_create(uint32 classIdA) {
  // A class that is not in this list cannot be made through vfv_create.
  return ebs_createOneOf<            //
      vfv_AdvancedFvc,               //
      vfv_CompactFvc,                //
      vfv_CueInfo,                   //
      vfv_CueInfoList,               //
      vfv_Gabor,                     //
      vfv_ImageTrafoCueModelFvc,     //
      vfv_ImageTrafoFixedGaborFvc,   //
      vfv_ImageTrafoFixedPatchFvc,   //
      vfv_ImageTrafoMappedGaborFvc,  //
      vfv_ImageTrafoMappedPatchFvc,  //
      vfv_PatchFvc,                  //
      vfv_SymCueModel>("vfv_create", classIdA);
}

FACE_NAMESPACE_END
