/*
 * Brings objects of the carrier into another frame by one common map. For each run, inProcess
 * takes the map from effectiveMap, which has mapBetween fit a source object to a reference and
 * then joins the optional maps for before and after. The pairs in transfers say which objects are
 * mapped and where the results go: graphs take the 3D map, the other kinds its 2D form. The list
 * of pairs also reads and writes itself, as text or binary.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/API/AltCnv.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/IntArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Geometry/Cluster2D.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/GraphPair.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/SpatialGraph.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/Image.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/ImageInfo.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/Limits.h"

FACE_NAMESPACE_BEGIN

namespace {

// Keeps the nodes of the chosen groups, so that the others have no say in the fit.
egp_SpatialGraph partOf(const egp_SpatialGraph& graphA, ebs_BitField groupsA) {
  egp_SpatialGraph part;
  part.subGraph(graphA, graphA.nodeIndices(groupsA), egp_NODE_INDEX);
  return part;
}

// Anything but an eim_ImageInfo has to be an image, since the second cast is not checked.
// mapBetween calls this only for these two.
ets_FloatRect boxOf(const ebs_Object& objectA) {
  if (const auto* const info = ebs_cast<eim_ImageInfo>(objectA)) {
    return info->boundingBox;
  }
  return ebs_cast<eim_Image>(objectA)->rect();
}

// The map may turn the box: this is the one around what becomes of it.
ets_FloatRect boxAround(const ets_FloatRect& boxA, const ets_Float2DAlt& mapA) {
  // All four corners are needed. A quarter turn, (x, y) to (-y, x), takes the box from (0, 0) to
  // (4, 2) to one from (-2, 0) to (0, 4).
  ets_FloatPolygon corners;
  for (const float x : {boxA.vecMin.x, boxA.vecMax.x}) {
    for (const float y : {boxA.vecMin.y, boxA.vecMax.y}) {
      corners.append(ets_Float2DVec(x, y));
    }
  }
  return corners.transform(mapA).boundingRect();
}

}  // namespace

esm_OutStream& epi_TransferList::write(esm_OutStream& outA) const {
  if (outA.isText()) {
    for (const auto& [from, to] : pairs) {
      outA << from << " to " << to << "\n";
    }
    return outA << "end_of_list";
  }
  // The binary form holds two arrays, all sources and then all targets, and read takes them in the
  // same order.
  ebs_IntArr fromIds, toIds;
  for (const auto& [from, to] : pairs) {
    fromIds.append(from);
    toIds.append(to);
  }
  return outA << fromIds << toIds;
}

esm_InStream& epi_TransferList::read(esm_InStream& inA) {
  pairs.clear();
  if (inA.isText()) {
    // The end mark is looked for before each pair, so an empty list is the mark alone.
    while (!inA.accept("end_of_list")) {
      Pair& pair = pairs.emplace_back();
      inA >> pair.from;
      inA.expect("to");
      inA >> pair.to;
    }
    return inA;
  }
  ebs_IntArr fromIds, toIds;
  inA >> fromIds >> toIds;
  // The loop below indexes both arrays by the size of the first, so they must be equally long.
  if (fromIds.size() != toIds.size()) {
    inA.raiseParseError("%i objects go to %i places", fromIds.size(),
                        toIds.size());
  }
  for (int32 i = 0; i < fromIds.size(); ++i) {
    pairs.push_back(
        {static_cast<epi_DCRID>(fromIds[i]), static_cast<epi_DCRID>(toIds[i])});
  }
  return inA;
}

void epi_AltCnv::collectivate() {
  dstRefObjRef.frPtr.collectivate();
  if (preAltRef.ptr) preAltRef.ptr->collectivate();
  if (postAltRef.ptr) postAltRef.ptr->collectivate();
}

// Drops the reference, both maps and the pairs. The ids, the groups, altType and the size keep
// their values.
void epi_AltCnv::free() {
  dstRefObjRef = ebs_ObjectFRef();
  preAltRef = ebs_ObjectRef();
  postAltRef = ebs_ObjectRef();
  transfers.pairs.clear();
}

// Starts from the identity and replaces it by a fit if there is something to compare. The maps for
// before and after count in either case, so the result is post * fit * pre; the order matters, as
// such products do not commute in general.
ets_Float3DAlt epi_AltCnv::effectiveMap() const {
  ets_Float3DAlt map;
  map.setIdentity();
  const epi_CommonDCR& carrier = commonDCR();
  // A carrier without the source object is no error: the identity stays in place of the fit.
  if (carrier.contains(srcRefObjId) && !dstRefObjRef.frPtr.isEmpty()) {
    const ebs_Object* const reference = dstRefObjRef.object();
    if (reference == nullptr) {
      throw ert_Error("inProcess(): file '%s' of dstRefObjRefE holds no object",
                      dstRefObjRef.frPtr.fileName().c_str());
    }
    map = ets_Float3DAlt(mapBetween(carrier.object(srcRefObjId), *reference));
  }
  if (preAltRef.ptr) {
    ets_Float3DAlt pre;
    pre.copy(*preAltRef.ptr);
    map = map * pre;
  }
  if (postAltRef.ptr) {
    ets_Float3DAlt post;
    post.copy(*postAltRef.ptr);
    map = post * map;
  }
  return map;
}

// Picks the closest comparison that both objects allow. Two graphs are fitted as graphs, a box on
// either side reduces the other to its box, and what remains is compared as clusters.
ets_Float2DAlt epi_AltCnv::mapBetween(const ebs_Object& srcA,
                                      const ebs_Object& dstA) const {
  const auto* const srcGraph = ebs_cast<egp_SpatialGraph>(srcA);
  const auto* const srcCluster = ebs_cast<ege_Cluster2D>(srcA);
  const bool isBox = ebs_cast<eim_ImageInfo>(srcA) != nullptr ||
                     ebs_cast<eim_Image>(srcA) != nullptr;
  const auto* const dstRect = ebs_cast<ets_FloatRect>(dstA);
  const auto* const dstGraph = ebs_cast<egp_SpatialGraph>(dstA);
  const auto* const dstCluster = ebs_cast<ege_Cluster2D>(dstA);
  // These two checks carry the rest: past them each side has a pointer or is a box, so the
  // conditionals below end in a valid one.
  if (dstRect == nullptr && dstGraph == nullptr && dstCluster == nullptr) {
    throw ert_Error(
        "inProcess(): dstRefObjRefE references unhandled object '%s'",
        dstA.classId().name);
  }
  if (srcGraph == nullptr && srcCluster == nullptr && !isBox) {
    throw ert_Error(
        "inProcess(): srcRefObjIdE '%s' refers to object '%s' which is not "
        "comparable to object of dstRefObjRefE '%s'",
        epi_name(srcRefObjId), srcA.classId().name, dstA.classId().name);
  }
  if (srcGraph != nullptr && dstGraph != nullptr) {
    return egp_alt(partOf(*srcGraph, groups), partOf(*dstGraph, groups),
                   altType);
  }
  if (isBox || dstRect != nullptr) {
    const ets_FloatRect src = srcGraph     ? srcGraph->boundingBox(groups)
                              : srcCluster ? srcCluster->boundingBox()
                                           : boxOf(srcA);
    const ets_FloatRect dst = dstRect    ? *dstRect
                              : dstGraph ? dstGraph->boundingBox(groups)
                                         : dstCluster->boundingBox();
    return src.alt(dst, altType);
  }
  // Neither side is a box here and at most one is a graph, so a missing graph means that the
  // cluster is there.
  const ege_Cluster2D src =
      srcGraph ? srcGraph->cluster2D(groups) : *srcCluster;
  const ege_Cluster2D dst =
      dstGraph ? dstGraph->cluster2D(groups) : *dstCluster;
  return src.alt(dst, altType);
}

void epi_AltCnv::inProcess() {
  epi_CommonDCR& carrier = commonDCR();
  const ets_Float3DAlt map = effectiveMap();
  const ets_Float2DAlt planeMap(map);
  // Handed out before the transfers, and thus even if there are no pairs.
  if (effAltId != epi_UNUSED) carrier.set(effAltId).set(map);

  // Held, because a later pair may replace them.
  ert_TmplPtr<eim_ImageInfo> lastInfo;
  ert_TmplPtr<egp_SpatialGraph> lastGraph;
  for (const auto& [from, to] : transfers.pairs) {
    if (!carrier.contains(from)) continue;
    // Looked up anew for each pair, so a pair sees what earlier ones stored: with 1 to 2 and then
    // 2 to 3, the object in 3 has been mapped twice.
    const ebs_Object& source = carrier.object(from);
    // A new object: the old one may be the source, and others may share it.
    ebs_ObjectPtr result;
    if (const auto* const image = ebs_cast<eim_Image>(source)) {
      // Only images need a size; a list that moves nothing but graphs works without one.
      eim_requireFaceSize(width, height, "inProcess()");
      result.create(source.classId());
      ebs_cast<eim_Image>(*result)->warp(*image, planeMap, width, height);
    } else {
      result = source.clone();
      if (auto* const graph = ebs_cast<egp_SpatialGraph>(*result)) {
        graph->map(map);
        lastGraph = graph;
      } else if (auto* const cluster = ebs_cast<ege_Cluster2D>(*result)) {
        cluster->map(planeMap);
      } else if (auto* const info = ebs_cast<eim_ImageInfo>(*result)) {
        // The box stays upright and may grow when the map turns it, while the polygon follows the
        // map itself.
        info->boundingBox = boxAround(info->boundingBox, planeMap);
        info->boundingPolygon.transform(planeMap);
        lastInfo = info;
      } else {
        throw ert_Error(
            "inProcess(): object of id '%s' is '%s' and cannot be converted",
            epi_name(from), source.classId().name);
      }
    }
    carrier.set(to).ptr = result;
    // The colours are still those of the whole image.
    if (to == epi_MAIN_BYTE_IMAGE) carrier.remove(epi_MAIN_UV_IMAGE);
  }
  // With both kinds among the results, the last graph gives the last info a closer box than the
  // one around turned corners. Waiting until after the loop makes this independent of which of the
  // two came first.
  if (lastInfo && lastGraph) {
    lastInfo->boundingBox = lastGraph->boundingBox();
    lastInfo->boundingPolygon = lastGraph->convexHull();
  }
}

FACE_NAMESPACE_END
