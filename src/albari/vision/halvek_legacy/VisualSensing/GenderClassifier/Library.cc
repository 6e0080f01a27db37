/*
 * Registers the vgc classes, after the libraries vcl and vfr, and makes an object of one of them
 * from its class id.
 */
#include "albari/vision/halvek_legacy/VisualSensing/GenderClassifier/Library.h"

#include "albari/vision/halvek_legacy/VisualSensing/Classifier/Library.h"
#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/Library.h"
#include "albari/vision/halvek_legacy/VisualSensing/GenderClassifier/Classifier.h"
#include "albari/vision/halvek_legacy/VisualSensing/GenderClassifier/GaborGenderFeature.h"
#include "albari/vision/halvek_legacy/VisualSensing/GenderClassifier/RectGenderFeature.h"

FACE_NAMESPACE_BEGIN

void vgc_initLib() {
  // Being static, it is shared by all calls, so calling vgc_initLib() again does not register
  // anything twice.
  static ebs_Once once;
  once.run([] {
    vcl_initLib();
    vfr_initLib();
    ebs_registerCatalogued("vgc", &vgc_create);
  });
}

// One class a line.
ebs_Object* vgc_create(uint32 classIdA) {
  // A class that is missing from this list cannot be made from its id.
  return ebs_createOneOf<       //
      vgc_Classifier,           //
      vgc_GaborGenderFeature,   //
      vgc_LogLossGaborFeature,  //
      vgc_RectGenderFeature,    //
      vgc_VclClassifier>("vgc_create", classIdA);
}

FACE_NAMESPACE_END
