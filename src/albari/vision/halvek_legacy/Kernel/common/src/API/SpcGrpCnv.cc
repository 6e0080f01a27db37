/*
 * Swaps the landmarks of the face in the carrier for another set. read() gets the references to
 * two graphs; inProcess() loads both, warps the output graph the way the reference graph goes to
 * the face, and puts the result into the carrier with the matrix of the face. If the carrier has
 * an image info, its box and polygon follow the new landmarks.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/API/SpcGrpCnv.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/API/Input.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/SpatialGraph.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/ImageInfo.h"

FACE_NAMESPACE_BEGIN

namespace {

constexpr char kFunction[] = "void epi_SpcGrpCnv::inProcess() const";

const egp_SpatialGraph& load(const ebs_ObjectFRef& refA, const char* nameA) {
  const ebs_Object* const object = epi_accessibleObject(refA);
  if (object == nullptr) {
    throw ert_Error("%s: cannot access %s", kFunction, nameA);
  }
  // Compares class numbers, so a class derived from the graph with a number of its own is refused,
  // too.
  if (object->classId().number != egp_SpatialGraph::staticClassId().number) {
    throw ert_Error("%s: %s ( type '%s' ) has to be a spatial graph", kFunction,
                    nameA, object->classId().name);
  }
  return *ebs_cast<egp_SpatialGraph>(*object);
}

}  // namespace

esm_InStream& epi_SpcGrpCnv::read(esm_InStream& inA) {
  epi_Module::read(inA);
  const int32 version = ebs_version(inA, staticClassId(), kRecord);
  const epi_FileFieldReader reader{{inA, version}, 200};
  forFields(*this, [&](const char* labelA, auto& fieldA) {
    // The visitor gets fields of several types, so they are told apart by their address.
    const void* const field = &fieldA;
    // Up to version 2.00, no "=" stands between label and file.
    if (version <= 200 && field == &inReferenceGraph) {
      reader("input reference graph", fieldA);
    } else if (version <= 200 && field == &outGraph) {
      reader("output graph", fieldA);
    } else {
      reader(labelA, fieldA);
    }
  });
  return inA;
}

void epi_SpcGrpCnv::collectivate() {
  inReferenceGraph.frPtr.collectivate();
  outGraph.frPtr.collectivate();
}

void epi_SpcGrpCnv::inProcess() {
  epi_CommonDCR& carrier = commonDCR();
  epi_requireInput(carrier, inGraphId, "graph", kFunction);
  const egp_SpatialGraph& output = load(outGraph, "output graph");
  const egp_SpatialGraph& reference =
      load(inReferenceGraph, "input reference graph");
  const auto& face = carrier.object<egp_SpatialGraph>(inGraphId);
  // Built apart from the carrier: both ids are the same by default, and then set() below replaces
  // the graph that was read as the face.
  egp_SpatialGraph graph;
  graph.warpSimilarXY(output, reference, face);
  graph.principalMat = face.principalMat;
  carrier.set(outGraphId).set(graph);
  // Asked first, so that a carrier without an info does not get one.
  if (carrier.find<eim_ImageInfo>(outImageInfoId) != nullptr) {
    auto& info = carrier.own<eim_ImageInfo>(outImageInfoId);
    info.boundingBox = graph.boundingBox();
    info.boundingPolygon = graph.convexHull();
  }
}

FACE_NAMESPACE_END
