#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/Graph.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectRef.h"

FACE_NAMESPACE_BEGIN

ebs_Object& egp_Graph::operator=(const ebs_Object& objectA) {
  return *this = ebs_convert<egp_Graph>(objectA);
}

void egp_Graph::paint(const egr_Graphics&, int32, int32) const {
  throw ert_Error(
      "egp_Graph::paint( const egr_Graphics&, int32, int32 ): '%s' cannot be "
      "displayed",
      classId().name);
}

void egp_Graph::paint(const egr_Graphics&, int32, int32, int32, int32) const {
  throw ert_Error(
      "egp_Graph::paint( const egr_Graphics&, int32, int32, int32, int32 ): "
      "'%s' cannot be displayed",
      classId().name);
}

egp_GraphPtr& egp_GraphPtr::operator=(const ebs_ObjectPtr& objectPtrA) {
  egp_Graph* const graph =
      objectPtrA ? ebs_cast<egp_Graph>(*objectPtrA) : nullptr;
  if (objectPtrA && graph == nullptr) {
    throw ert_Error(
        "egp_GraphPtr& egp_GraphPtr::operator=( const ebs_ObjectPtr& "
        "objectPtrA ): cannot convert '%s&' into '%s&'",
        objectPtrA->classId().name, egp_Graph::staticClassId().name);
  }
  *this = graph;
  return *this;
}

esm_OutStream& egp_GraphPtr::write(esm_OutStream& outA) const {
  if (!outA.isText()) outA << static_cast<bool>(*this);
  return objectPtr != nullptr ? outA << *objectPtr : outA;
}

esm_InStream& egp_GraphPtr::read(esm_InStream& inA) {
  release();
  bool hasGraph;
  if (inA.isText()) {
    ebs_ClassId next;
    next.peek(inA);
    hasGraph = next.isDerivedFrom(egp_Graph::staticClassId());
  } else {
    inA >> hasGraph;
  }
  if (!hasGraph) return inA;
  ebs_ObjectRef ref;
  inA >> ref;
  *this = ref.ptr;
  return inA;
}

FACE_NAMESPACE_END
