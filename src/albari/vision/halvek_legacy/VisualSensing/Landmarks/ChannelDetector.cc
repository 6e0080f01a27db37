/*
 * Turns named features and written instructions into the scan plan of a face detector. read()
 * fills featureList and channelInstructions, from plain fields or from the table forms that text
 * may have. The setters store what a caller wants, and plan() combines it with the defaults, finds
 * the features of each instruction by name and lets addVariants() append gates and channels. A
 * setter therefore acts on the plans made after it. visitFields() serves both write() and read(),
 * which keeps the order of the fields alike.
 */
#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/ChannelDetector.h"

#include <algorithm>
#include <string_view>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/CastPtr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Convert.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/OptionalField.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ValueObj.h"
#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/AdvancedDetector.h"
#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/Configure.h"

FACE_NAMESPACE_BEGIN

namespace {

// Labels are padded with blanks, so only their start is compared. A label shorter than startA is
// no match, as substr() cuts the count.
bool begins(std::string_view labelA, std::string_view startA) {
  return labelA.substr(0, startA.size()) == startA;
}

// The part of a table behind the name, which stands in parentheses.
template <typename ReadElement>
void readElements(esm_InStream& inA, const ReadElement& readElementA) {
  inA.expect("(");
  while (!inA.accept(")")) {
    readElementA();
    // Commas are optional, so one before the closing parenthesis is accepted too, and "( )" is an
    // empty list.
    inA.accept(",");
  }
}

void readFeatureTable(esm_InStream& inA, ebs_ObjectList& listA) {
  listA.clear();
  while (!inA.accept("end_of_table")) {
    ebs_StringObj name;
    inA >> name.value;
    inA.expect("=");
    ebs_ObjectList entry;
    // The name has to be element 0 and the features follow from 1, as featuresOf() and
    // addVariants() count on it.
    entry.append(name);
    readElements(inA, [&] {
      ebs_ObjectRef ref;
      inA >> ref;
      auto* const feature = ebs_cast<vlf_Feature>(ref.ptr);
      if (feature == nullptr) {
        throw ert_Error(
            "esm_InStream& vlf_ChannelDetector::read( esm_InStream& inA "
            "):\ninvalid feature (%s)",
            ref.ptr ? ref.ptr->classId().name : "NULL");
      }
      if (inA.accept("change:")) {
        ebs_String command;
        inA >> command;
        vlf_configure(*feature, command);
      }
      entry.append(*feature);
    });
    listA.append(entry);
  }
}

void readChannelTable(esm_InStream& inA, ebs_ObjectList& listA) {
  listA.clear();
  while (!inA.accept("end_of_table")) {
    ebs_StringListObj entry;
    inA >> entry.list.append();
    inA.expect(":");
    readElements(inA, [&] { inA >> entry.list.append(); });
    listA.append(entry);
  }
}

}  // namespace

// Binary data has the clipped stages in another place than text.
template <typename Self, typename Visitor>
void vlf_ChannelDetector::visitFields(Self& selfA, bool isTextA,
                                      const Visitor& visitA) {
  const auto visitClippedStages = [&] {
    visitA("default clipped stages = ", selfA.defaultClippedStages);
  };
  // The order of these calls is the order in the data. A number as the last argument is the first
  // version that has the field.
  visitA("patch size =             ", selfA.patchSize);
  visitA("min default scale =      ", selfA.minDefaultScale);
  visitA("max default scale =      ", selfA.maxDefaultScale);
  visitA("default hit limit =      ", selfA.defaultHitLimit);
  if (isTextA) visitClippedStages();
  visitA("min variance =           ", selfA.minVariance);
  visitA("scale step =             ", selfA.scaleStep);
  visitA("border width =           ", selfA.borderWidth);
  visitA("border height =          ", selfA.borderHeight);
  visitA("border softening =       ", selfA.borderSoftening, 101);
  visitA("use border in eff max scale = ", selfA.useBorderInEffMaxScale, 101);
  visitA("section height =         ", selfA.sectionHeight, 103);
  visitA("overlap thr =            ", selfA.overlapThr);
  visitA("outlier roll dev =       ", selfA.outlierRollDev);
  visitA("outlier log scale dev =  ", selfA.outlierLogScaleDev);
  visitA("outlier center dev =     ", selfA.outlierCenterDev);
  visitA("roll refinement =        ", selfA.rollRefinement, 102);
  visitA("ref graph =              ", selfA.graph);
  visitA("ref id 1 =               ", selfA.refId1);
  visitA("ref id 2 =               ", selfA.refId2);
  visitA("feature list =           ", selfA.featureList);
  visitA("channel instructions =   ", selfA.channelInstructions);
  if (!isTextA) visitClippedStages();
  visitA("pan map =  ", selfA.panMap);
  visitA("tilt map = ", selfA.tiltMap);
}

esm_OutStream& vlf_ChannelDetector::write(esm_OutStream& outA) const {
  vlf_WindowDetector::write(outA);
  ebs_writeVersion(outA, staticClassId(), kRecord);
  visitFields(*this, outA.isText(), ebs_FieldWriter{outA});
  return outA;
}

esm_InStream& vlf_ChannelDetector::read(esm_InStream& inA) {
  vlf_WindowDetector::read(inA);
  const int32 version = ebs_version(inA, staticClassId(), kRecord);
  const ebs_FieldReader reader{inA, version};
  visitFields(
      *this, inA.isText(),
      [&](const char* labelA, auto& fieldA, int32 sinceA = 0) {
        if (inA.isText()) {
          // accept() takes the table form if it is there. Otherwise the reader below gets the
          // field in its plain form.
          if (begins(labelA, "feature list") && inA.accept("feature table:")) {
            return readFeatureTable(inA, featureList);
          }
          if (begins(labelA, "channel instructions") &&
              inA.accept("channel table:")) {
            return readChannelTable(inA, channelInstructions);
          }
          const bool isOptional =
              begins(labelA, "pan map") || begins(labelA, "tilt map");
          // A text without these maps leaves them as they were. Binary data has to contain them.
          if (isOptional && !ebs_hasField(inA, labelA)) return;
        }
        reader(labelA, fieldA, sinceA);
      });
  // Data up to version 101 holds twice the value, so a 4 there becomes 2. write() puts the current
  // version in front, so the value is not halved again.
  if (version <= 101) outlierCenterDev /= 2;
  return inA;
}

void vlf_ChannelDetector::setRange(float minDistA, float maxDistA) {
  const float distance = refDistance(
      "void vlf_ChannelDetector::setRange( float minDistA, float maxDistA )");
  // With a reference distance of 10, a range of 20 to 60 gives the scales 2 to 6, and 60 to 20
  // gives 2 to 2. The floor of 0.2 also keeps the minimum from being negative, which plan() would
  // take for unset.
  minScaleE = std::max(std::min(minDistA, maxDistA) / distance, 0.2f);
  maxScaleE = maxDistA / distance;
}

bool vlf_ChannelDetector::setRollRange(float startA, float extentA) {
  rollStartE = startA;
  rollExtentE = extentA;
  return true;
}

bool vlf_ChannelDetector::setSensitivity(float sensitivityA) {
  const int32 sensitivity = ebs_roundToInt32(sensitivityA);
  hitLimitE = vbs_hitLimit(sensitivity);
  // A negative sensitivity sets 0 here and not the default, since plan() takes 0 as set.
  clippedStagesE = std::max(sensitivity, 0);
  return true;
}

vlf_ScanPlan vlf_ChannelDetector::plan() const {
  const auto orDefault = [](auto valueA, auto defaultA) {
    return valueA < 0 ? defaultA : valueA;
  };
  vlf_ScanPlan plan;
  plan.minScale = orDefault(minScaleE, minDefaultScale);
  plan.maxScale = orDefault(maxScaleE, maxDefaultScale);
  plan.hitLimit = orDefault(hitLimitE, defaultHitLimit);
  for (int32 i = 0; i < channelInstructions.size(); ++i) {
    const ebs_StringList& words =
        channelInstructions.elementAs<ebs_StringListObj>(i).list;
    if (words.size() > 0) addVariants(featuresOf(words[0]), words, plan);
  }
  // Gate i opens channel i below, so if there are gates, there must be as many as channels. A
  // single name with three features would make two gates for each channel and fail here.
  if (!plan.gates.empty() && plan.gates.size() != plan.channels.size()) {
    throw ert_Error(
        "void vlf_ChannelDetector::init() const:\nnumbers of prescan features "
        "and main features differ");
  }
  for (size_t i = 0; i < plan.gates.size(); ++i) {
    plan.opened.push_back({static_cast<int32>(i)});
  }
  vbs_clipStages(plan.channels,
                 orDefault(clippedStagesE, defaultClippedStages));
  return plan;
}

const ebs_ObjectCollection& vlf_ChannelDetector::featuresOf(
    const ebs_String& nameA) const {
  // The first entry of that name counts, and later duplicates are not reached.
  for (int32 i = 0; i < featureList.size(); ++i) {
    const auto& entry = featureList.elementAs<ebs_ObjectCollection>(i);
    if (entry.elementAs<ebs_StringObj>(0).value == nameA) return entry;
  }
  throw ert_Error(
      "void vlf_ChannelDetector::init() const:\ncould not find feature of name "
      "'%s'",
      nameA.c_str());
}

void vlf_ChannelDetector::addVariants(const ebs_ObjectCollection& featuresA,
                                      const ebs_StringList& wordsA,
                                      vlf_ScanPlan& planA) const {
  std::vector<vlf_FeaturePtr> variants;
  for (int32 k = 1; k < featuresA.size(); ++k) {
    // Commands work on copies, so the table stays as it was read and each instruction starts from
    // it again.
    variants.push_back(vbs_clone(featuresA.elementAs<vlf_Feature>(k)));
    variants.back()->resetActiveStages();
  }
  if (variants.empty()) return;
  for (int32 i = 1; i < wordsA.size(); ++i) {
    ebs_String word = wordsA[i];
    // "reference;" changes nothing, so after "roll 90;" it repeats the rolled variants.
    if (word.replace(" ", "") != "reference;") {
      for (const vlf_FeaturePtr& variant : variants) {
        vlf_configure(*variant, word);
      }
    }
    // Those that look first may see other rolls, but only serve the last one.
    const float overlap =
        variants.back()->specs().rollOverlap(rollStartE, rollExtentE);
    // The variants keep their change even if they are left out here, as the next command builds on
    // it. An overlap that is NaN is left out as well.
    if (!(overlap > -0.01f)) continue;  // A single roll counts, too.
    for (size_t k = 0; k + 1 < variants.size(); ++k) {
      // These are copies again, because the next word changes the variants. A name with a single
      // feature makes channels without gates.
      planA.gates.push_back(vbs_clone(*variants[k]));
    }
    planA.channels.push_back(vbs_clone(*variants.back()));
  }
}

FACE_NAMESPACE_END
