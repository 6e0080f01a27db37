/*
 * Carries objects along with a spatial graph through assignment, deep copy, comparison and
 * storage. Assignment first settles the spatial part in assignSpatial(), then the references, and
 * copy() builds on assignment to give the nodes new objects. The node casts rely on nodeClassId(),
 * from which the base graph makes its nodes. read() takes the fields in the order in which write()
 * puts them, so the two have to change together.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/ObjGraph.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Record.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Version.h"

FACE_NAMESPACE_BEGIN

namespace {

// Stands behind the class name in stored graphs; 102 appears there as 1.02.
const ebs_Version kVersion(102);

}  // namespace

// With equal topology the nodes stay in place and take id, groups and position, so objectRef
// survives. Otherwise the base assignment replaces the nodes, and their objects go with them.
void egp_ObjGraph::assignSpatial(const egp_SpatialGraph& graphA) {
  if (!hasTopologyOf(graphA)) {
    egp_SpatialGraph::operator=(graphA);
    return;
  }
  rawTag = graphA.rawTag;
  spatialTag = graphA.spatialTag;
  principalMat = graphA.principalMat;
  for (int32 i = 0; i < nodeCount(); ++i) {
    node(i).egp_SpatialNode::operator=(graphA.node(i));
  }
}

egp_ObjGraph& egp_ObjGraph::operator=(const egp_ObjGraph& graphA) {
  if (this == &graphA) return *this;
  assignSpatial(graphA);
  objTag = graphA.objTag;
  // Both graphs have the same number of nodes by now, whichever way assignSpatial() took.
  for (int32 i = 0; i < nodeCount(); ++i) {
    node(i).objectRef = graphA.node(i).objectRef;
  }
  genericObjectRef = graphA.genericObjectRef;
  globalObjectRef = graphA.globalObjectRef;
  return *this;
}

// The order of the casts matters: an egp_ObjGraph is an egp_SpatialGraph too, and would lose its
// objects if that were tried first.
ebs_Object& egp_ObjGraph::operator=(const ebs_Object& objectA) {
  if (const auto* const graph = ebs_cast<egp_ObjGraph>(objectA)) {
    return *this = *graph;
  }
  if (const auto* const graph = ebs_cast<egp_SpatialGraph>(objectA)) {
    assignSpatial(*graph);
    return *this;
  }
  return egp_RawGraph::operator=(objectA);
}

ebs_Object& egp_ObjGraph::copy(const ebs_Object& objectA) {
  const auto& graph = ebs_convert<egp_ObjGraph>(
      objectA, "ebs_Object& egp_ObjGraph::copy( const ebs_Object& objectA )");
  if (this == &graph) return *this;
  *this = graph;
  // Assignment has already filled the references. Here each object that exists is made anew by its
  // own class and filled by its own copy(), read from the source graph. The generic and the global
  // object stay as assigned.
  for (int32 i = 0; i < nodeCount(); ++i) {
    const ebs_Object* const object = graph.node(i).objectRef.object();
    if (object == nullptr) continue;
    node(i).objectRef.create(object->classId()).copy(*object);
  }
  return *this;
}

bool egp_ObjGraph::operator==(const ebs_Object& objectA) const {
  if (!egp_SpatialGraph::operator==(objectA)) return false;
  const auto* const graph = ebs_cast<egp_ObjGraph>(objectA);
  // A graph without objects equals this one if the spatial parts agree. Between two object graphs
  // the node objects and objTag count as well, but not the generic and global references.
  if (graph == nullptr) return true;
  for (int32 i = 0; i < nodeCount(); ++i) {
    if (node(i).objectRef != graph->node(i).objectRef) return false;
  }
  return objTag == graph->objTag;
}

esm_OutStream& egp_ObjGraph::write(esm_OutStream& outA) const {
  ebs_Object::write(outA) << kVersion;
  egp_writeTag(outA, "raw tag =", rawTag);
  egp_writeTag(outA, "spatial tag =", spatialTag);
  egp_writeTag(outA, "obj tag =", objTag);
  const ebs_FieldWriter writeField{outA};
  writeField("principal matrix = ", principalMat);
  writeElements(outA, "\n");
  writeField("generic object ref = ", genericObjectRef);
  writeField("global object ref = ", globalObjectRef);
  return outA;
}

esm_InStream& egp_ObjGraph::read(esm_InStream& inA) {
  ebs_Version version;
  ebs_Object::read(inA) >> version;
  kVersion.checkNewer(version, egp_ObjGraph::staticClassId());
  egp_readTag(inA, "raw tag =", rawTag);
  egp_readTag(inA, "spatial tag =", spatialTag);
  egp_readTag(inA, "obj tag =", objTag);
  const ebs_FieldReader readField{inA, version.value};
  readField("principal matrix =", principalMat);
  readElements(inA);
  readField("generic object ref =", genericObjectRef, 101);
  readField("global object ref =", globalObjectRef, 102);
  return inA;
}

void egp_ObjGraph::collectivate() {
  for (int32 i = 0; i < nodeCount(); ++i) {
    ebs_Object* const object = node(i).objectRef.object();
    if (object != nullptr) object->collectivate();
  }
}

void egp_ObjGraph::free() {
  egp_SpatialGraph::free();
  objTag.clear();
}

// The cast holds because the base makes nodes of nodeClassId(). Nodes that init() makes do not
// come through here, so they start without the generic object.
egp_ObjNode& egp_ObjGraph::insertNode(int32 indexA) {
  auto& node = static_cast<egp_ObjNode&>(egp_SpatialGraph::insertNode(indexA));
  node.objectRef = genericObjectRef;
  return node;
}

void egp_ObjGraph::paint(const egr_Graphics&, int32, int32, int32,
                         int32) const {
  throw ert_NotImplementedError(
      "egp_ObjGraph::paint( const egr_Graphics&, int32, int32, int32, int32 ): "
      "not implemented");
}

FACE_NAMESPACE_END
