/*
 * Finds landmarks in an image by scanning around the places where a graph expects them and rating
 * each position with a feature. process() turns the stored parameters into levels, each a bit
 * parameter with one feature per landmark, and lets placeNodes() call one of two searches: all
 * levels together, or one after the other on the positions that are left. Both work through
 * scannerE, whose image, bit parameter and position carry over from call to call, so the order of
 * the calls matters. Reading and writing share the field lists.
 */
#include "albari/vision/halvek_legacy/VisualSensing/BitDetector/AdvancedLocalScanDetector.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/CastPtr.h"

FACE_NAMESPACE_BEGIN

namespace {

constexpr char kInit[] = "void vbf_AdvancedLocalScanDetector::init() const";

}  // namespace

// The fields come in three groups because the nodes stand between them in a stream. The reader and
// the writer both go through these functions, which keeps their order the same; moving a line
// changes the format.
template <typename Self, typename Visitor>
void vbf_AdvancedLocalScanDetector::forFirstFields(Self& selfA,
                                                   const Visitor& visitA) {
  visitA("patch width =          ", selfA.patchWidth);
  visitA("patch height =         ", selfA.patchHeight);
  visitA("scan width =           ", selfA.scanWidth);
  visitA("scan height =          ", selfA.scanHeight);
  visitA("scale exp =            ", selfA.scaleExp);
  visitA("interpolated warping = ", selfA.interpolatedWarping, 103);
  visitA("warp scale threshold = ", selfA.warpScaleThreshold, 103);
  visitA("ref graph =         ", selfA.refGraph);
}

template <typename Self, typename Visitor>
void vbf_AdvancedLocalScanDetector::forMiddleFields(Self& selfA,
                                                    const Visitor& visitA) {
  visitA("feature arr =       ", selfA.featureArr);
  visitA("bit param =         ", selfA.bitParam);
  visitA("outlier distance =  ", selfA.outlierDistance, 101);
  visitA("sequential filter = ", selfA.sequentialFilter, 102);
  visitA("pca map =           ", selfA.shapes);
  visitA("dim pca sub space = ", selfA.variationCount);
}

template <typename Self, typename Visitor>
void vbf_AdvancedLocalScanDetector::forLastFields(Self& selfA,
                                                  const Visitor& visitA) {
  visitA("weighted position =          ", selfA.weightedPosition, 105);
  visitA("reset undetected positions = ", selfA.resetUndetectedPositions, 104);
  visitA("keep input nodes =           ", selfA.keepInputNodes, 104);
}

esm_OutStream& vbf_AdvancedLocalScanDetector::write(esm_OutStream& outA) const {
  vbf_LocalDetector::write(outA);
  ebs_writeVersion(outA, staticClassId(), kRecord);
  const ebs_FieldWriter writer{outA};
  forFirstFields(*this, writer);
  // Only binary streams have the scan nodes here, and read() must skip them in text likewise.
  if (!outA.isText()) outA << scanNodes;
  forMiddleFields(*this, writer);
  writeNodes(outA, kColumns);
  forLastFields(*this, writer);
  return outA;
}

esm_InStream& vbf_AdvancedLocalScanDetector::read(esm_InStream& inA) {
  vbf_LocalDetector::read(inA);
  const ebs_FieldReader reader{inA, ebs_version(inA, staticClassId(), kRecord)};
  forFirstFields(*this, reader);
  if (!inA.isText()) inA >> scanNodes;
  forMiddleFields(*this, reader);
  readNodes(inA, kColumns);
  forLastFields(*this, reader);
  // Has to wait for both the nodes and the features, as it thins them out together.
  dropUnnamed();
  return inA;
}

// Keeps the features in step with the nodes, which belong together by index. If the second of
// three nodes has no name, the indices kept are 0 and 2, and each level keeps its features 0 and
// 2.
void vbf_AdvancedLocalScanDetector::dropUnnamed() {
  // Taken before the nodes are dropped, to tell afterwards whether any were.
  const int32 count = scanNodes.size();
  const ebs_IntArr named = dropUnnamedNodes();
  if (named.size() == count) return;
  const auto select = [&](const ebs_ObjectArr& arrA) {
    ebs_ObjectArr selected;
    for (const int32 i : named) {
      // A list of features may be shorter than that of the nodes; what it lacks is passed over.
      if (i < arrA.size()) selected.append() = arrA[i];
    }
    return selected;
  };
  if (const auto* const arr = ebs_cast<ebs_ObjectArr>(featureArr.ptr)) {
    ebs_ObjectArr selected;
    // The first element decides whether this is a list of levels or the features of a single one.
    if (arr->size() > 0 && ebs_cast<ebs_ObjectArr>((*arr)[0].ptr)) {
      for (const ebs_ObjectRef& level : *arr) {
        selected.append().set(select(level.object<ebs_ObjectArr>()));
      }
    } else {
      selected = select(*arr);
    }
    // Comes last because arr points to what featureArr has held until now.
    featureArr.set(selected);
  }
}

// Pairs bit parameters with features. The parameter may be a single one or an array of them, and
// the features a flat array or one array per level. At least one level is returned, which
// process() relies on when it takes the first.
std::vector<vbf_AdvancedLocalScanDetector::Level>
vbf_AdvancedLocalScanDetector::levels() const {
  std::vector<Level> levels;
  if (const auto* const params = ebs_cast<ebs_ObjectArr>(bitParam.ptr)) {
    for (const ebs_ObjectRef& param : *params) {
      levels.push_back({param.object<vbf_BitParam>(), {}});
    }
  } else if (ebs_cast<vbf_BitParam>(bitParam.ptr)) {
    levels.push_back({bitParam.object<vbf_BitParam>(), {}});
  }
  // So it is with an empty array as well as with an object of another class.
  if (levels.empty()) {
    throw ert_Error("%s:\nIncorrect bit parameter attached", kInit);
  }
  const auto& arr = featureArr.object<ebs_ObjectArr>();
  const bool isNested =
      arr.size() > 0 && ebs_cast<ebs_ObjectArr>(arr[0].ptr) != nullptr;
  // A flat array serves one level, so two bit parameters with it raise. Levels of features beyond
  // the bit parameters are ignored.
  const size_t count = isNested ? arr.size() : 1;
  if (count < levels.size()) {
    throw ert_Error("%s:\nfeatures are missing on some levels", kInit);
  }
  for (size_t i = 0; i < levels.size(); ++i) {
    levels[i].features = features(
        isNested ? arr[static_cast<int32>(i)].object<ebs_ObjectArr>() : arr);
  }
  return levels;
}

float vbf_AdvancedLocalScanDetector::process(
    const eim_ByteImage& imageA, const egp_SpatialGraph& inGraphA,
    egp_SpatialGraph& outGraphA) const {
  const std::vector<Level> levels = this->levels();
  // The search in sequence works on a single scale only, so this is refused before any node is
  // placed.
  if (sequentialFilter && scaleExp != 0) {
    throw ert_Error(
        "void vbf_AdvancedLocalScanDetector::sequentialScan( const "
        "eim_ByteImage& imageA, const ebs_ObjectArr& bitParamArrA, const "
        "ebs_ObjectArr& featureArrArrA, const ege_Cluster2D& inClusterA, "
        "ege_Cluster2D& outClusterA, ebs_FloatArr& actArrA ) const:\n"
        "scannerE.scaleExp() != 0");
  }
  return placeNodes(
      imageA, inGraphA, scaleExp,
      [&](const eim_ByteImage& faceA, std::vector<vbs_Landmark>& landmarksA) {
        scannerE.assign(faceA, levels[0].bitParam);
        if (sequentialFilter) {
          searchInSequence(levels, landmarksA);
        } else {
          searchInParallel(levels, landmarksA);
        }
      },
      outGraphA);
}

// Goes through every level and landmark in each phase before the scanner moves on to the next.
// With two levels and three landmarks, look() is called six times a phase, twice for each
// landmark.
void vbf_AdvancedLocalScanDetector::searchInParallel(
    const std::vector<Level>& levelsA,
    std::vector<vbs_Landmark>& landmarksA) const {
  do {
    for (const Level& level : levelsA) {
      // Must precede the looks of its level, since the scanner still has the parameter of the one
      // before.
      scannerE.bitParam(level.bitParam);
      for (size_t i = 0; i < landmarksA.size(); ++i) {
        look(*level.features[i], landmarksA[i]);
      }
    }
  } while (scannerE.nextPhase());
}

// The first level rates each position around a landmark and records it. Later levels rate only the
// positions still listed in its info, so they cost less the more finish() has removed.
void vbf_AdvancedLocalScanDetector::searchInSequence(
    const std::vector<Level>& levelsA,
    std::vector<vbs_Landmark>& landmarksA) const {
  std::vector<vbf_LocalScanInfo> infos(landmarksA.size());
  for (size_t level = 0; level < levelsA.size(); ++level) {
    scannerE.bitParam(levelsA[level].bitParam);
    const auto number = static_cast<int32>(level);
    for (size_t i = 0; i < landmarksA.size(); ++i) {
      const vbf_Feature& feature = *levelsA[level].features[i];
      vbf_LocalScanInfo& info = infos[i];
      // Done before a landmark can be skipped, so that its info is reset in any case.
      if (level == 0) info.reset();
      if (!goNear(landmarksA[i])) continue;
      if (level == 0) {
        do {
          // The position where goNear() has left the scanner is rated too, before the first step.
          info.add(scannerE.index(), feature.activity(scannerE.columnWords()));
        } while (scannerE.next());
      }
      // Does nothing on the first level, whose positions have just been rated.
      for (int32 k = 0; level > 0 && k < info.indexes.size(); ++k) {
        // The scanner has to be back at the position before its words are read for the feature.
        scannerE.returnTo(info.indexes[k]);
        info.update(number, k, feature.activity(scannerE.columnWords()));
      }
      info.finish(number);
    }
  }
  for (size_t i = 0; i < landmarksA.size(); ++i) {
    vbf_LocalScanInfo& info = infos[i];
    // Set before placeOf(), which goes by it.
    info.weightedBestPosition = weightedPosition;
    landmarksA[i].found = placeOf(info);
    if (weightedPosition && info.indexes.size() > 0) {
      // Replaces the best activity before score() is asked for the confidence.
      info.bestActivity = info.jointActivity();
    }
    landmarksA[i].confidence = info.score();
    // A confidence of exactly 0 still counts as detected.
    landmarksA[i].isDetected = landmarksA[i].confidence >= 0;
  }
}

// The mean of the remaining positions, weighted by activity: centres at 10 and 20 with activities
// 1 and 3 give (10 + 60) / 4 = 17.5. Without weighting, or with no positions left, it is the
// centre of the best index.
ets_Float2DVec vbf_AdvancedLocalScanDetector::placeOf(
    const vbf_LocalScanInfo& infoA) const {
  if (!infoA.weightedBestPosition || infoA.indexes.size() == 0) {
    return centerOf(infoA.bestIndex);
  }
  ets_Float2DVec sum;
  float total = 0;
  for (int32 i = 0; i < infoA.indexes.size(); ++i) {
    sum += centerOf(infoA.indexes[i]) * infoA.activities[i];
    total += infoA.activities[i];
  }
  return sum * (1 / total);
}

FACE_NAMESPACE_END
