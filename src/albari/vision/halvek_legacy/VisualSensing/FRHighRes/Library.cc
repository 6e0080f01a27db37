/*
 * Makes objects from class numbers and announces that ability to the rest of the program.
 * vfh_initLib() registers vfh_create() under the prefix vfh, and vfh_create() picks the class with
 * the wanted number from its list. Creation by way of that registration needs vfh_initLib() to
 * have run.
 */
#include "albari/vision/halvek_legacy/VisualSensing/FRHighRes/Library.h"

#include "albari/vision/halvek_legacy/VisualSensing/FRHighRes/AdvancedConverter.h"
#include "albari/vision/halvek_legacy/VisualSensing/FRHighRes/BitCue.h"
#include "albari/vision/halvek_legacy/VisualSensing/FRHighRes/BitImgConverter.h"
#include "albari/vision/halvek_legacy/VisualSensing/FRHighRes/BitImgRelator.h"
#include "albari/vision/halvek_legacy/VisualSensing/FRHighRes/BitVecArrCue.h"
#include "albari/vision/halvek_legacy/VisualSensing/FRHighRes/ClassifierCascade.h"
#include "albari/vision/halvek_legacy/VisualSensing/FRHighRes/Converter.h"
#include "albari/vision/halvek_legacy/VisualSensing/FRHighRes/TwinConverter.h"
#include "albari/vision/halvek_legacy/VisualSensing/FRHighRes/TwinCue.h"
#include "albari/vision/halvek_legacy/VisualSensing/FRHighRes/TwinRelator.h"
#include "albari/vision/halvek_legacy/VisualSensing/FRStatistics/Library.h"
#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/Library.h"

FACE_NAMESPACE_BEGIN

void vfh_initLib() {
  static ebs_Once once;
  // The once object is static, so repeated calls register the function a single time. The two
  // other libraries come first, so that they are set up before the vfh classes become known.
  once.run([] {
    vfr_initLib();
    vfs_initLib();
    ebs_registerCatalogued("vfh", &vfh_create);
  });
}

// One class a line.
ebs_Object* vfh_create(uint32 classIdA) {
  // A class that is not in this list cannot be made here by its number, so a new class needs a
  // line here and its name in the library test.
  return ebs_createOneOf<        //
      vfh_AdvancedConverter,     //
      vfh_BitCue,                //
      vfh_BitImgConverter,       //
      vfh_BitImgCue,             //
      vfh_BitImgRelator,         //
      vfh_BitImgRigid32Relator,  //
      vfh_BitVecArrCue,          //
      vfh_BitVecArrCueRelator,   //
      vfh_ClassifierCascade,     //
      vfh_Converter,             //
      vfh_TwinArrRelator,        //
      vfh_TwinConverter,         //
      vfh_TwinCue,               //
      vfh_TwinCue1Relator,       //
      vfh_TwinCue2Relator,       //
      vfh_TwinRelator>("vfh_create", classIdA);
}

FACE_NAMESPACE_END
