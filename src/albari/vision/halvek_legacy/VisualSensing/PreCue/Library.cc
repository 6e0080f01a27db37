/*
 * Sets up the two libraries below this one and then registers vpt_create, which makes an object
 * from a class number. The static guard keeps repeated calls of vpt_initLib from doing this again.
 */
#include "albari/vision/halvek_legacy/VisualSensing/PreCue/Library.h"

#include "albari/vision/halvek_legacy/VisualSensing/Detection/Library.h"
#include "albari/vision/halvek_legacy/VisualSensing/PreCue/JpvPreCue.h"
#include "albari/vision/halvek_legacy/VisualSensing/PreCue/SclPreCue.h"
#include "albari/vision/halvek_legacy/VisualSensing/PreImage/Library.h"

FACE_NAMESPACE_BEGIN

void vpt_initLib() {
  static ebs_Once once;
  once.run([] {
    vde_initLib();
    vpi_initLib();
    ebs_registerCatalogued("vpt", &vpt_create);
  });
}

// One class a line.
ebs_Object* vpt_create(uint32 classIdA) {
  return ebs_createOneOf<    //
      vpt_Jpv,               //
      vpt_JpvParam,          //
      vpt_JpvPreCue,         //
      vpt_JpvPreCueCreator,  //
      vpt_SclPreCue,         //
      vpt_SclPreCueCreator>("vpt_create", classIdA);
}

FACE_NAMESPACE_END
