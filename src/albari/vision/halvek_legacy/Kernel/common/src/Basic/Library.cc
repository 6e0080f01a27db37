/*
 * Ties class numbers to the code that creates the objects, for two libraries. Each initialiser
 * registers a name together with a create function, and does so once however often it is called.
 * The second initialiser runs the first, so callers of vbs_initLib() need not call both.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Library.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/BoolArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ByteArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/CodeVersion.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ComplexArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/DoubleArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/FloatArrArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Int64Arr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/IntArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/IntAssoc.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectFList.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectKeySet.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectList.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectSet.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectStack.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Processor.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ShortArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/StreamRef.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/StringList.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ValueObj.h"

FACE_NAMESPACE_BEGIN

namespace {

// The library has no classes to create, so every number ends in the error. There is no return
// statement, so ebs_raiseNotCreated() must not return.
ebs_Object* vbs_create(uint32 classIdA) {
  ebs_raiseNotCreated("vbs_create", classIdA);
}

}  // namespace

// One class a line.
ebs_Object* ebs_create(uint32 classIdA) {
  // A class has to be in this list for its objects to be created from a number, as when data is
  // read. Library_test.cc lists the numbers that work and reads back each object, so a new entry
  // needs its number there, too. The empty comments keep a formatter from joining the lines.
  return ebs_createOneOf<     //
      ebs_AbsPhaseArr,        //
      ebs_BoolArr,            //
      ebs_BoolObj,            //
      ebs_ByteArr,            //
      ebs_CallbackProcessor,  //
      ebs_CodeVersion,        //
      ebs_ComplexArr,         //
      ebs_DoubleArr,          //
      ebs_DoubleObj,          //
      ebs_FloatArr,           //
      ebs_FloatArrArr,        //
      ebs_FloatArrArrArr,     //
      ebs_FloatObj,           //
      ebs_Int64Arr,           //
      ebs_Int64Obj,           //
      ebs_IntArr,             //
      ebs_IntAssoc,           //
      ebs_IntObj,             //
      ebs_ObjectArr,          //
      ebs_ObjectFList,        //
      ebs_ObjectISet,         //
      ebs_ObjectList,         //
      ebs_ObjectSSet,         //
      ebs_ObjectSet,          //
      ebs_ObjectStack,        //
      ebs_Processor,          //
      ebs_ShortArr,           //
      ebs_StringArr,          //
      ebs_StringListObj,      //
      ebs_StringObj>("ebs_create", classIdA);
}

void ebs_initLib() {
  // The language makes the initialisation of a local static safe between threads, and the guard
  // then lets the body run once. Threads may therefore call this at the same time.
  static ebs_Once once;
  once.run([] {
    esm_connectStandardStreams();
    ebs_registerCatalogued("ebs", &ebs_create);
  });
}

void vbs_initLib() {
  static ebs_Once once;
  once.run([] {
    // This runs inside the guard of vbs_initLib(), which is possible because ebs_initLib() has a
    // guard of its own. Registration of vbs thus follows that of ebs.
    ebs_initLib();
    ebs_registerCatalogued("vbs", &vbs_create);
  });
}

FACE_NAMESPACE_END
