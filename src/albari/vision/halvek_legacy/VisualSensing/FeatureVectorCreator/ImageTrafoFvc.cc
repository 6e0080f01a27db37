/*
 * Describes faces in images that an optional transform has prepared. The first class only runs the
 * transform and leaves the features, and the cue model, to another creator. The second does the
 * work itself: it transforms the image, fits a map from the reference graph if its cues are
 * mapped, and collects a jet or a patch for each cue. Local maps then change the features cue by
 * cue, the confidence is read, and a global map changes the whole vector.
 */
#include "albari/vision/halvek_legacy/VisualSensing/FeatureVectorCreator/ImageTrafoFvc.h"

#include <cmath>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/CastPtr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/GraphPair.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/ImageVecMap.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/MapVector.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/ScalarMap.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/ImageTrafo.h"
#include "albari/vision/halvek_legacy/VisualSensing/FRStatistics/NormVec.h"

FACE_NAMESPACE_BEGIN

float vfv_ImageTrafoCueModelFvc::process(const eim_Image& imageA,
                                         const egp_SpatialGraph& graphA,
                                         ets_FloatVec& vecA) const {
  constexpr char kFunction[] =
      "float vfv_ImageTrafoCueModelFvc::process( const eim_Image& imageA, "
      "const egp_SpatialGraph& graphA, ets_FloatVec& vecA ) const";
  // Any feature vector creator will do here, while the cue model methods below need a
  // vfv_CueModelFvc.
  const auto* const creator = ebs_cast<vcv_FeatureVectorCreator>(fvc.ptr);
  if (creator == nullptr) {
    throw ert_Error("%s\ninvalid or missing fvcE", kFunction);
  }
  if (!imageTrafo.ptr) {
    return creator->process(imageA, graphA, vecA);
  }
  const auto* const trafo = ebs_cast<vde_ImageTrafo>(imageTrafo.ptr);
  if (trafo == nullptr) {
    throw ert_Error("%s\ninvalid imageTrafoE (%s)", kFunction,
                    imageTrafo.object()->classId().name);
  }
  eim_ByteImage image;
  egp_SpatialGraph graph;
  // The landmarks are transformed with the image, so that the creator gets a graph that fits the
  // new pixels.
  trafo->process(imageA, graphA, image, graph);
  return creator->process(image, graph, vecA);
}

// Throws if the other creator is missing or has no cue model, even where process() would work with
// it.
const vfv_CueModel& vfv_ImageTrafoCueModelFvc::cueModel() const {
  const auto* const creator = ebs_cast<vfv_CueModelFvc>(fvc.ptr);
  if (creator != nullptr) return creator->cueModel();
  throw ert_Error(
      "const vfv_CueModelFvc& vfv_ImageTrafoCueModelFvc::cueModelFvc() const:\n"
      "missing or incorrect fvcE");
}

void vfv_ImageTrafoCueModelFvc::setCueModel(const vfv_CueModel& modelA) {
  ebs_require<vfv_CueModelFvc>(
      fvc.ptr, "vfv_CueModelFvc& vfv_ImageTrafoCueModelFvc::cueModelFvc()",
      "missing or incorrect fvcE")
      .setCueModel(modelA);
}

float vfv_ImageTrafoFvc::process(const eim_Image& imageA,
                                 const egp_SpatialGraph& graphA,
                                 ets_FloatVec& vecA) const {
  // Must outlive the pointer taken from it, which the error messages and calls below use.
  const std::string signature = processSignature();
  const char* const function = signature.c_str();
  eim_ByteImage image;
  // Starts as a copy, so that without a transform mapped cues are fitted to the landmarks as
  // given.
  egp_SpatialGraph graph = graphA;
  const auto* const trafo = ebs_cast<vde_ImageTrafo>(imageTrafo.ptr);
  // A missing transform has to be ruled out before the failed cast, whose message asks the object
  // for its class.
  if (!imageTrafo.ptr) {
    image = imageA;
  } else if (trafo == nullptr) {
    throw ert_Error("%s:\nInvalid image trafo (%s). vde_ImageTrafo expected",
                    function, imageTrafo.object()->classId().name);
  } else if (isMapped()) {
    trafo->process(imageA, graphA, image, graph);
  } else {
    // Fixed cues lie at set pixels of the transformed image, so no landmarks are needed.
    trafo->process(imageA, graphA, image);
  }
  ege_RBFMap2D map;
  if (isMapped()) map = fitReference(graph, function);

  // Mapped cues are mirrored in the reference graph's coordinates, at x = 0, before they are
  // mapped. Fixed ones are mirrored at the middle of the image, such as 64 for a width of 128.
  const float mirrorAxis =
      isMapped() ? 0 : static_cast<float>(image.width()) / 2;
  std::vector<vfv_CueInfo> cues =
      this->cues(function, symmetrizeModel, mirrorAxis);
  ets_FloatVec vec;
  // The inner loop advances i. With symmetrizeModel this relies on cues() listing each cue next to
  // its mirror image: 3 cues make 6 entries and 3 local vectors, and an odd number would run past
  // the end.
  for (size_t i = 0; i < cues.size();) {
    ets_FloatVec local;
    const size_t end = i + (symmetrizeModel ? 2 : 1);
    for (; i < end; ++i) {
      if (isMapped()) {
        // Only the position is mapped; the other fields of the cue stay as they were.
        cues[i].position = map.mapVec(ets_Float2DVec(cues[i].position));
      }
      local.append(featuresOf(cues[i], image));
    }
    // Sees the features of a cue and its mirror image joined, so a map must expect the length of
    // both.
    ets_mapVector(localVectorMap, local);
    vec.append(local);
  }
  // Taken before the global map, so confMap has to fit the joined local features and not the final
  // vector. Without a map the confidence is 1.
  const float confidence =
      confMap.ptr ? confMap.object<ets_ScalarMap>().map(vec) : 1;
  ets_mapVector(globalVectorMap, vec);
  // Set last, so an error thrown above leaves the caller's vector as it was.
  vecA = vec;
  return confidence;
}

ege_RBFMap2D vfv_ImageTrafoFvc::fitReference(const egp_SpatialGraph& graphA,
                                             const char* functionA) const {
  egp_SpatialGraph reference = refGraph.object<egp_SpatialGraph>();
  // Scaling comes before the shift to the origin node, since it moves the nodes about the centre.
  // With the centre at 20 and a factor of 2, a node at 30 goes to 40 and is then shifted to 0; the
  // other order would leave it at 10.
  reference.scale(refDistance.factor(reference, functionA), reference.center());
  // Cue positions count from this node, if one is set, which also puts the mirror axis through it.
  // A negative id keeps the graph's own coordinates.
  if (originId >= 0) {
    const int32 origin = reference.nodeIndex(originId);
    if (origin < 0) {
      throw ert_Error("%s:\noriginIdE (%i) on in ref graph", functionA,
                      originId);
    }
    reference.translate(-ets_Float3DVec(reference.position(origin)));
  }
  return egp_rbfMap(reference, graphA, ets_LINEAR, ege_RBF_LINEAR);
}

ets_FloatVec vfv_ImageTrafoFvc::jetOf(const vfv_CueInfo& cueA,
                                      const eim_ByteImage& imageA) const {
  const std::string function =
      std::string("void ") + classId().name +
      "::getJet( const vfv_CueInfo& infoA, const eim_ByteImage& imageA, const "
      "vfv_Gabor& gaborA, ets_FloatVec& jetA ) const";
  // The view comes from the cue alone, as no pose of the face is known here.
  return vfv_normalizedJet(cueA, vfv_CueView(cueA), imageA, function.c_str());
}

ets_FloatVec vfv_ImageTrafoFvc::patchOf(const vfv_CueInfo& cueA,
                                        const eim_ByteImage& imageA) const {
  const std::string function =
      std::string("void ") + classId().name +
      "::getData( const vfv_CueInfo& infoA, const eim_ByteImage& imageA, "
      "ets_FloatVec& vecA ) const";
  vfv_CueView view(cueA);
  // The angle is in degrees, so 90 becomes about 1.57 for the rotation.
  view.mat = view.mat * ets_Float2DMat().setRotation(
                            static_cast<float>(cueA.ang * M_PI / 180));
  const eim_ByteImage patch = vfv_patch(cueA, view, imageA, function.c_str());

  // The cue's own map is taken first, then the shared one. Having both is an error, even if they
  // are the same.
  const ebs_ObjectRef& imageMap = cueA.ivmap.ptr ? cueA.ivmap : localImgVecMap;
  if (cueA.ivmap.ptr && localImgVecMap.ptr) {
    throw ert_Error(
        "%s:\nlocalImgVecMapE and ivmap in cue info cannot both be specified "
        "at the same time",
        function.c_str());
  }
  // Without an image map, the normalized patch itself gives the features.
  ets_FloatVec vec = imageMap.ptr
                         ? imageMap.object<eim_ImageVecMap>().map(patch)
                         : vfs_normVec(patch);
  // Only a map of the wrong type is refused; a cue without one passes.
  if (cueA.map.ptr && ebs_cast<ets_VectorMap>(cueA.map.ptr) == nullptr) {
    throw ert_Error("%s:\ninvalid vector map %s", function.c_str(),
                    cueA.map.object()->classId().name);
  }
  ets_mapVector(cueA.map, vec);
  return vec;
}

FACE_NAMESPACE_END
