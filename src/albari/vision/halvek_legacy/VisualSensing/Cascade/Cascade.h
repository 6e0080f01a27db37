/*
 * Judges a window by stages of elements whose responses add up to one running activity, which is
 * compared with the thresholds of each stage until one decides. The derived class supplies scan,
 * which binds a window and returns a function for a range of elements; judge and activity call it
 * stage by stage, stepping through the elements by the stage sizes. Reading takes the fields
 * first, because the stage sizes tell how many elements follow, and checks the whole before it can
 * be used. Turning changes elements, patch size and specs together.
 */
#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CASCADE_CASCADE_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CASCADE_CASCADE_H_

#include <limits>
#include <utility>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/FloatArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Record.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ShortArr.h"
#include "albari/vision/halvek_legacy/VisualSensing/Cascade/Element.h"
#include "albari/vision/halvek_legacy/VisualSensing/Cascade/Feature.h"

FACE_NAMESPACE_BEGIN

// A feature that is a cascade of one kind of elements. Self is the class
// derived from this one, Feature the interface of its family, whose kChannels
// are those of its images. Self lists the fields up to the active stages, and
// tells what an element adds:
//
//   // A function that takes the activity so far and the first and last element
//   // of a stage, and returns the activity with them.
//   auto scan(const Patch& patchA) const;
//
// Several threads may use one feature.
template <typename Self, typename Feature, typename Element>
class vbs_TmplCascade : public ebs_TmplRecord<Self, Feature> {
 public:
  using Patch = typename Feature::Patch;
  using Opinion = typename Feature::Opinion;
  using Specs = typename Feature::Specs;

  esm_OutStream& write(esm_OutStream& outA) const override;
  // Raises also if the data contradict each other. Then there are no stages.
  esm_InStream& read(esm_InStream& inA) override;

  int32 atoms() const override { return elementsE.size(); }
  int32 stages() const override { return stageSizeArrE.size(); }
  // Negative for all.
  int32 activeStages() const override { return activeStagesE; }
  // Limits the count from above only: 50 of 20 stages become 20, while a negative count stays and
  // means all.
  void activeStages(int32 stagesA) override {
    activeStagesE = std::min(stagesA, stages());
  }
  void resetActiveStages() override { activeStagesE = stages(); }
  const Specs& specs() const override { return specsE; }
  void specs(const Specs& specsA) override { specsE = specsA; }
  int32 patchWidth() const override { return patchWidthE; }
  int32 patchHeight() const override { return patchHeightE; }
  void checkIntegrity() const override;

  float activity(const Patch& patchA) const override;
  // Continues the opinion it is given: activity, confidence and stage counts add to what is there,
  // so a fresh start needs a fresh opinion.
  int32 evaluate(const Patch& patchA, Opinion& opinionA) const override {
    return judge(self().scan(patchA), opinionA);
  }
  using Feature::evaluate;

  void roll(float angleA) override;
  void mirror(float angleA) override;

  // Completes what was read.
  void initElement(Element&) const {}

 protected:
  // Raises if it is smaller than the feature needs.
  vbs_Window windowOf(const Patch& patchA) const;
  template <typename Scan>
  int32 judge(const Scan& scanA, Opinion& opinionA) const;

  int32 patchWidthE = 0;
  int32 patchHeightE = 0;
  float minVarianceE = 0;
  ebs_ShortArr stageSizeArrE;  // How many elements each stage has.
  // By stage. What is below the first is rejected, what is above the second
  // accepted; without the second, nothing is before the last stage.
  ebs_FloatArr rejThrArrE;
  // May be empty, and then judge accepts nothing early; read fills an empty one with the largest
  // float to the same end.
  ebs_FloatArr accThrArrE;
  ebs_FloatArr fprArrE;
  Specs specsE;
  int32 activeStagesE = 0;
  // Must hold as many as the stage sizes add up to, since judge and activity step through it
  // without a check of their own.
  ert_TmplArr<Element> elementsE;  // Stage by stage.

 private:
  // In files, at least.
  static constexpr int64 kElementSize = 28;

  // Limited again here because a failed read clears the stages but leaves activeStagesE as it was.
  int32 usedStages() const {
    return activeStagesE < 0 ? stages() : std::min(activeStagesE, stages());
  }
  void readElements(esm_InStream& inA);
  bool hasAllStages() const;
  void turn(vbs_Turn turnA);
  Self& self() { return static_cast<Self&>(*this); }
  const Self& self() const { return static_cast<const Self&>(*this); }
};

// The same for elements that give a number, which a curve of their own turns
// into an activation.
template <typename Self, typename Feature, typename Element>
class vbs_TmplCurveCascade : public vbs_TmplCascade<Self, Feature, Element> {
 public:
  // Checks the patch once, and keeps the window in the returned function for all stages. That
  // function also holds a pointer to this feature, so it must not outlive it.
  auto scan(const typename Feature::Patch& patchA) const {
    return [this, window = this->windowOf(patchA)](
               float activityA, const Element* beginA, const Element* endA) {
      for (const Element* element = beginA; element != endA; ++element) {
        activityA += element->curve(element->value(
            window.channel(element->channel()), this->minVarianceE));
      }
      return activityA;
    };
  }
};

template <typename Self, typename Feature, typename Element>
esm_OutStream& vbs_TmplCascade<Self, Feature, Element>::write(
    esm_OutStream& outA) const {
  ebs_TmplRecord<Self, Feature>::write(outA);
  // No count is written, as readElements takes it from the stage sizes.
  for (const Element& element : elementsE) {
    Element::forFields(element, vbs_ElementWriter{outA},
                       Feature::kChannels > 1);
    if (outA.isText()) outA << "\n";
  }
  return outA;
}

template <typename Self, typename Feature, typename Element>
esm_InStream& vbs_TmplCascade<Self, Feature, Element>::read(esm_InStream& inA) {
  try {
    ebs_TmplRecord<Self, Feature>::read(inA);
    readElements(inA);
    if (accThrArrE.size() == 0) {  // No stage accepts.
      accThrArrE.size(stages(), false);
      accThrArrE.fill(std::numeric_limits<float>::max());
    }
    checkIntegrity();
  } catch (...) {
    // Both must go: stage sizes without their elements would lead judge past the end of the array.
    stageSizeArrE.clear();
    elementsE.clear();
    throw;
  }
  return inA;
}

template <typename Self, typename Feature, typename Element>
void vbs_TmplCascade<Self, Feature, Element>::readElements(esm_InStream& inA) {
  // Summed in 64 bits, so that many stages can't overflow it before the comparison with what is
  // left of the stream.
  int64 count = 0;
  for (const int16 size : stageSizeArrE) {
    if (size < 0) inA.raiseParseError("stage of %i elements", size);
    count += size;
  }
  // Refuses a false count before memory is taken for it: 32767 elements need at least 917476
  // bytes.
  if (count > inA.remaining() / kElementSize) {
    inA.raiseParseError("no room for %lli elements", count);
  }
  elementsE.size(static_cast<int32>(count), false);
  for (Element& element : elementsE) {
    Element::forFields(element, vbs_ElementReader{inA}, Feature::kChannels > 1);
    // Called through self(), so that a derived class can replace the empty one above. The fields
    // of the element are already read.
    self().initElement(element);
  }
}

template <typename Self, typename Feature, typename Element>
void vbs_TmplCascade<Self, Feature, Element>::checkIntegrity() const {
  const auto require = [](bool isFineA, const char* signatureA,
                          const char* faultA) {
    if (!isFineA) throw vbs_error(signatureA, Self::staticClassId(), faultA);
  };
  constexpr char kSignature[] = "void %s::checkIntegrity() const";
  require(hasAllStages(), kSignature, "Integrity test failed");
  for (const Element& element : elementsE) {
    require(element.isKnown(),
            "bool %e::inside( int32 patchWidthA, int32 patchHeightA ) const",
            "invalid type");
    // windowOf compares a patch with the patch size alone, so elements must lie within that size.
    require(element.fits(patchWidthE, patchHeightE) &&
                element.channel() < Feature::kChannels,
            "void %e::checkIntegrity( int32 patchWidthA, int32 patchHeightA ) "
            "const",
            "Integrity test failed");
  }
  require(activeStagesE <= stages(), kSignature,
          "activeStagesE > stageSizeArrE.size()");
}

template <typename Self, typename Feature, typename Element>
bool vbs_TmplCascade<Self, Feature, Element>::hasAllStages() const {
  // Without stages every window would pass, but new ones have no window.
  if (stages() == 0 && (patchWidthE != 0 || patchHeightE != 0)) return false;
  // judge reads a rejection threshold for each stage it runs. Spare ones do no harm, but one too
  // few fails.
  if (rejThrArrE.size() < stages()) return false;
  return accThrArrE.size() == 0 || accThrArrE.size() >= stages();
}

template <typename Self, typename Feature, typename Element>
vbs_Window vbs_TmplCascade<Self, Feature, Element>::windowOf(
    const Patch& patchA) const {
  // A larger patch is fine. One without sums fails with the same message.
  if (patchA.width < patchWidthE || patchA.height < patchHeightE ||
      patchA.sums == nullptr) {
    throw vbs_error("vbs_Window %s::windowOf( const Patch& patchA ) const",
                    Self::staticClassId(), "the window is too small");
  }
  return patchA.window();
}

// Runs all used stages and ignores the thresholds, so it also gives a full sum for windows that
// judge would leave early.
template <typename Self, typename Feature, typename Element>
float vbs_TmplCascade<Self, Feature, Element>::activity(
    const Patch& patchA) const {
  const auto scan = self().scan(patchA);
  const Element* element = elementsE.begin();
  float activity = 0;
  for (int32 stage = 0; stage < usedStages(); ++stage) {
    const Element* const next = element + stageSizeArrE[stage];
    activity = scan(activity, element, next);
    element = next;
  }
  return activity;
}

// Leaves at the first stage that decides, and adds that stage's index to the opinion, or the count
// if none does. From a fresh opinion, rejection thresholds 1 and 3 with stage sums 2 and 0.5 give
// activity 2, margin 1, then 2.5 and margin -0.5: rejected at stage 1 of 2 with confidence 1.
template <typename Self, typename Feature, typename Element>
template <typename Scan>
int32 vbs_TmplCascade<Self, Feature, Element>::judge(const Scan& scanA,
                                                     Opinion& opinionA) const {
  const int32 count = usedStages();
  const Element* element = elementsE.begin();
  int32 passed = 0;
  opinionA.status = vbs_PASSED;
  for (; passed < count; ++passed) {
    const Element* const next = element + stageSizeArrE[passed];
    opinionA.activity = scanA(opinionA.activity, element, next);
    element = next;
    const float margin = opinionA.activity - rejThrArrE[passed];
    // Put this way, a margin that is NaN rejects; "margin < 0" would let it pass. An activity
    // equal to the threshold goes on.
    if (!(margin >= 0)) {
      opinionA.status = vbs_REJECTED;
      break;
    }
    opinionA.confidence += margin;
    // Must be strictly above, so an activity equal to the threshold goes on to the next stage.
    if (accThrArrE.size() > 0 && opinionA.activity > accThrArrE[passed]) {
      opinionA.status = vbs_ACCEPTED;
      break;
    }
  }
  opinionA.stage += passed;
  opinionA.stages += count;
  return opinionA.status;
}

template <typename Self, typename Feature, typename Element>
void vbs_TmplCascade<Self, Feature, Element>::turn(vbs_Turn turnA) {
  for (Element& element : elementsE) {
    element.turn(turnA, patchWidthE, patchHeightE);
  }
}

template <typename Self, typename Feature, typename Element>
void vbs_TmplCascade<Self, Feature, Element>::roll(float angleA) {
  if (angleA == 0) return;
  // Two quarter turns swap the patch size twice, which leaves it as it was, and add 180 to the
  // roll of the specs, also for -180.
  if (std::abs(angleA) == 180) {
    roll(90);
    roll(90);
  } else if (angleA == 90 || angleA == -270) {
    // The elements need the size from before the turn, so the swap comes after: a patch of 24 x 20
    // turns its elements within 24 x 20, then becomes 20 x 24.
    turn(vbs_TURN_RIGHT);
    std::swap(patchWidthE, patchHeightE);
    specsE.addRoll(90);
  } else if (angleA == -90 || angleA == 270) {
    turn(vbs_TURN_LEFT);
    std::swap(patchWidthE, patchHeightE);
    specsE.addRoll(-90);
  } else {
    throw vbs_error(
        "void %s::roll( float angleA )", Self::staticClassId(),
        "angleA must be multiple of 90 within range -270, ..., 270");
  }
}

template <typename Self, typename Feature, typename Element>
void vbs_TmplCascade<Self, Feature, Element>::mirror(float angleA) {
  // Raised before anything changes, so the feature stays whole.
  if (angleA != 0 && angleA != 90) {
    throw vbs_error("void %s::mirror( float angleA )", Self::staticClassId(),
                    "only angle values 0, 90 are allowed");
  }
  // Unlike a quarter turn, this keeps width and height, so only the elements and the specs change.
  turn(angleA == 0 ? vbs_MIRROR_X : vbs_MIRROR_Y);
  specsE.mirror(angleA);
}

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CASCADE_CASCADE_H_
