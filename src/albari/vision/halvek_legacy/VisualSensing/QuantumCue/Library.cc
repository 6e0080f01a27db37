/*
 * Makes the classes of this library available by their class id. vqc_initLib() initializes three
 * other libraries and then registers vqc_create() in the catalogue as "vqc".
 */
#include "albari/vision/halvek_legacy/VisualSensing/QuantumCue/Library.h"

#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/Library.h"
#include "albari/vision/halvek_legacy/VisualSensing/Operators/Library.h"
#include "albari/vision/halvek_legacy/VisualSensing/PreCue/Library.h"
#include "albari/vision/halvek_legacy/VisualSensing/QuantumCue/Converter.h"
#include "albari/vision/halvek_legacy/VisualSensing/QuantumCue/Cue.h"
#include "albari/vision/halvek_legacy/VisualSensing/QuantumCue/CueCreator.h"
#include "albari/vision/halvek_legacy/VisualSensing/QuantumCue/Quantizer.h"
#include "albari/vision/halvek_legacy/VisualSensing/QuantumCue/Relator.h"
#include "albari/vision/halvek_legacy/VisualSensing/QuantumCue/VecMaps.h"

FACE_NAMESPACE_BEGIN

void vqc_initLib() {
  // Static, so that further calls of vqc_initLib() find the work done and register nothing again.
  static ebs_Once once;
  once.run([] {
    vfr_initLib();
    vpt_initLib();
    vop_initLib();
    ebs_registerCatalogued("vqc", &vqc_create);
  });
}

// Picks the class from the list by its id. A new class has to be added to this list as well, or
// its id cannot be turned into an object here.
ebs_Object* vqc_create(uint32 classIdA) {
  return ebs_createOneOf<      //
      vqc_Converter,           //
      vqc_Cue,                 //
      vqc_Relator,             //
      vqc_Quantizer,           //
      vqc_VecMapArrChnVecMap,  //
      vqc_VecMapPrlArrVecMap,  //
      vqc_SubVecMap,           //
      vqc_PrjVecMap,           //
      vqc_L2NormVecMap,        //
      vqc_PairAvgVecMap,       //
      vqc_AddVecMap,           //
      vqc_ScaleVecMap,         //
      vqc_IdentityVecMap,      //
      vqc_Fd2AbsVecMap,        //
      vqc_CueCreator,          //
      vqc_AdvancedCue,         //
      vqc_AdvancedRelator>("vqc_create", classIdA);
}

FACE_NAMESPACE_END
