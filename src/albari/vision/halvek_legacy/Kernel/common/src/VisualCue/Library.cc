/*
 * Makes the classes of this library creatable by their numeric ids. evc_initLib() sets up the
 * image and graph libraries first and then registers evc_create() under "evc". From then on an id
 * leads to evc_create(), which picks the class from its list.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/Library.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/Library.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/Library.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/CueInfo.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/FloatCue.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/GraphImageRelator.h"

FACE_NAMESPACE_BEGIN

void evc_initLib() {
  static ebs_Once once;
  once.run([] {
    eim_initLib();
    egp_initLib();
    ebs_registerCatalogued("evc", &evc_create);
  });
}

// One class a line.
ebs_Object* evc_create(uint32 classIdA) {
  // An id that matches no class in this list raises, so a new class needs a line here. The order
  // of the lines does not decide which class an id gets.
  return ebs_createOneOf<        //
      evc_ArrRelator,            //
      evc_CompactCue,            //
      evc_CompactCueRelator,     //
      evc_CueArr,                //
      evc_CueCollectionRelator,  //
      evc_CueGraph,              //
      evc_CueInfo,               //
      evc_CueInfoArr,            //
      evc_DispSimRelator,        //
      evc_ExtCue,                //
      evc_ExtRelator,            //
      evc_FloatCue,              //
      evc_GraphImageRelator,     //
      evc_IdCue,                 //
      evc_ObjectCue,             //
      evc_Relator,               //
      evc_ScanDispGraphImageRelator>("evc_create", classIdA);
}

FACE_NAMESPACE_END
