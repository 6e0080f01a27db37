/*
 * Compares cues with weighted models, and lets models learn by taking in cues or shifting weights.
 * Each similarity from the relator is raised to normExp and averaged by weight; similarity() then
 * takes the root and applies modelSimMap for the size of the model. accept() adds a cue with a
 * weight drawn from its score and its likeness to the model, while reject() changes only weights,
 * so that a wrong cue looks less similar. The models passed in hold all that is learnt, and the
 * manager itself stays as it is.
 */
#include "albari/vision/halvek_legacy/VisualSensing/ModelManager/WgtModelManager.h"

#include <algorithm>
#include <cmath>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ValueObj.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/ScalarMap.h"
#include "albari/vision/halvek_legacy/VisualSensing/Converter/ScoredCue.h"
#include "albari/vision/halvek_legacy/VisualSensing/ModelManager/WgtModel.h"

FACE_NAMESPACE_BEGIN

namespace {

constexpr char kRawSim[] =
    "float rawSim( const evc_Cue& cueA, const vcv_Model& modelA ) const";
constexpr char kInfoVec[] =
    "ets_FloatVec vmm_WgtModelManager::infoVec( const evc_Cue& cueA, const "
    "vcv_Model& modelA ) const";
constexpr char kCompare[] =
    "float vmm_WgtModelManager::compare( const vcv_Model& model1A, const "
    "vcv_Model& model2A ) const";
constexpr char kAccept[] =
    "bool vmm_WgtModelManager::accept( const ebs_String& keyA, const evc_Cue& "
    "cueA, vcv_Model& modelA ) const";
constexpr char kReject[] =
    "bool vmm_WgtModelManager::reject( const evc_Cue& cueA, vcv_Model& modelA "
    ") const";
constexpr char kShrink[] =
    "bool vmm_WgtModelManager::shrink( int32 sizeA, vcv_Model& modelA ) const";

// Keeps the weights that reject() sets above 0, so that their sum can be divided by.
constexpr double kMinWeight = 1e-10;

// Gets at the weights behind the general interface, and raises for a model of another class. nameA
// tells which argument was wrong where there are two.
const vmm_WgtModel& weighted(const vcv_Model& modelA, const char* signatureA,
                             const char* nameA = "modelA") {
  const auto* const model = ebs_cast<vmm_WgtModel>(modelA);
  if (model == nullptr) {
    throw ert_Error("%s:\nincorrect %s (%s)", signatureA, nameA,
                    modelA.classId().name);
  }
  return *model;
}

vmm_WgtModel& weighted(vcv_Model& modelA, const char* signatureA) {
  // Casting const away is allowed here, since modelA came in without it.
  return const_cast<vmm_WgtModel&>(weighted(std::as_const(modelA), signatureA));
}

// The first of several. The model must not be empty.
int32 lightestIn(const vmm_WgtModel& modelA) {
  const ets_DoubleVec weights = modelA.wgtVec();
  return static_cast<int32>(std::min_element(weights.begin(), weights.end()) -
                            weights.begin());
}

// Weights below 0 count as 0.
class WeightedMean {
 public:
  void add(double valueA, double weightA) {
    const double weight = std::max(weightA, 0.);
    sumE += weight * valueA;
    weightSumE += weight;
  }
  // Without any weight the mean is 0 rather than 0 / 0. Values 0.8 and 0.4 with weights 3 and 1
  // give 2.8 / 4 = 0.7.
  double value() const { return weightSumE > 0 ? sumE / weightSumE : 0; }

 private:
  double sumE = 0;
  double weightSumE = 0;
};

// Only whole powers know values below 0, which count as 0 for all others.
double powerMean(const ebs_FloatArr& valuesA, double exponentA) {
  if (exponentA == 0 && valuesA.size() == 0) return 1;
  const bool isWhole = exponentA != 0 && exponentA == std::trunc(exponentA);
  double sum = 0;
  for (const double value : valuesA) {
    const double known = isWhole ? value : std::max(value, 0.);
    // A value of 0 has the logarithm minus infinity, which makes the whole geometric mean 0.
    sum += exponentA == 0 ? std::log(known) : std::pow(known, exponentA);
  }
  const double mean = valuesA.size() > 0 ? sum / valuesA.size() : 0;
  // The exponent 0 gives the geometric mean: 0.25 and 1 give 0.5. For others no root is taken: 0.5
  // and 1 with exponent 2 give (0.25 + 1) / 2 = 0.625.
  return exponentA == 0 ? std::exp(mean) : mean;
}

}  // namespace

esm_InStream& vmm_WgtModelManager::read(esm_InStream& inA) {
  // The fields come first, as the check needs normExp. Its form also turns away NaN.
  ebs_TmplRecord::read(inA);
  // Otherwise the least similar cues would look most alike.
  if (!(normExp > 0))
    inA.raiseParseError("norm exp %g is not above 0", normExp);
  return inA;
}

// modelSimMap and the plain numbers stay. Without a relator, comparing raises until a new one is
// set.
void vmm_WgtModelManager::free() {
  relator = ebs_ObjectRef();
  rejectTargetSim = ebs_ObjectRef();
  scoreAcceptFilter = ebs_ObjectRef();
  scorePowArr.free();
  simPowMoments.free();
  infoTargetMapSet.free();
}

const ebs_ClassId& vmm_WgtModelManager::modelClassId() const {
  return vmm_WgtModel::staticClassId();
}

float vmm_WgtModelManager::compare(const evc_Cue& cueA,
                                   const vcv_Model& modelA) const {
  // With normExp 2 and equal weights, similarities of 0.6 and 0.8 have the mean power 0.5. Its
  // root, about 0.71, then goes through modelSimMap with size 2.
  return similarity(rawSim(cueA, modelA), modelA.size());
}

float vmm_WgtModelManager::compare(const vcv_Model& model1A,
                                   const vcv_Model& model2A) const {
  requireRelator(kCompare);
  const vmm_WgtModel& model1 = weighted(model1A, kCompare, "model1A");
  const vmm_WgtModel& model2 = weighted(model2A, kCompare, "model2A");
  WeightedMean mean;
  for (int32 i = 0; i < model1.size(); ++i) {
    for (int32 j = 0; j < model2.size(); ++j) {
      // Each weight is limited before multiplying, since two weights below 0 would give a product
      // above 0.
      mean.add(power(model1.cue(i), model2.cue(j)),
               std::max(model1.weight(i), 0.) * std::max(model2.weight(j), 0.));
    }
  }
  // The size is the number of pairs, so 3 and 4 cues count as 12. It is multiplied as double
  // because the product may not fit an int32.
  return similarity(mean.value(),
                    static_cast<double>(model1.size()) * model2.size());
}

bool vmm_WgtModelManager::accept(const ebs_String& keyA, const evc_Cue& cueA,
                                 vcv_Model& modelA) const {
  requireRelator(kAccept);
  vmm_WgtModel& model = weighted(modelA, kAccept);
  model.validateKey(keyA);
  if (!scoreSuffices(cueA)) return false;
  // Taken while the model is still whole, before a cue makes room.
  const double joiningWeight = weight(cueA, model);
  // Beside an infinite one, no other would count.
  if (!std::isfinite(joiningWeight)) return false;
  // First, because it may be the cue that goes.
  const ebs_ObjectRef cue(cueA);
  if (model.size() >= maxSize) {
    // Reached if maxSize is 0 or less. lightestIn() needs at least one cue.
    if (model.size() == 0) return false;
    const int32 lightest = lightestIn(model);
    // On a tie the old cue stays. In a full model with weights 1, 0.5 and 2, a new cue of 0.5 is
    // refused, while one of 0.6 takes the place of the second.
    if (model.weight(lightest) >= joiningWeight) return false;
    // A known key is replaced by add(), which makes no new entry, so nothing else has to go.
    if (!model.contains(keyA)) model.remove(lightest);
  }
  model.add(keyA, cue.object<evc_Cue>(), joiningWeight);
  return true;
}

bool vmm_WgtModelManager::reject(const evc_Cue& cueA, vcv_Model& modelA) const {
  vmm_WgtModel& model = weighted(modelA, kReject);
  if (!rejectTargetSim.ptr) {
    throw ert_Error("%s:\nrejectTargetSimE not defined", kReject);
  }
  const int32 size = model.size();
  // The weight of a single cue cancels out of the mean, so changing it would have no effect.
  if (size < 2) return false;
  const float sim = compare(cueA, model);
  const double target = rejectTarget(sim);
  if (sim <= target) return false;

  // Moves the weights straight to where the mean of the powers is the target.
  const double rawTarget =
      modelSimMap.object<vmm_ModelSimMap>().inverseMap(target, size);
  const double targetPower = std::pow(std::max(rawTarget, 0.), normExp);
  ets_DoubleVec excess;
  for (int32 i = 0; i < size; ++i) {
    // The weighted mean meets the target just where the weights times these differences add up to
    // 0.
    excess.append(power(cueA, model.cue(i)) - targetPower);
  }
  const double norm2 = excess.dotPrd(excess);
  // Every power is at the target already, so no shift of weight can change the mean.
  if (norm2 == 0) return false;
  ets_DoubleVec weights = model.wgtVec();
  // The smallest change of the weights that makes that sum 0. Powers 0.9 and 0.3 with target 0.5
  // have the excess 0.4 and -0.2; weights 1 and 1 become 0.6 and 1.2, and the mean is 0.9 / 1.8 =
  // 0.5.
  weights -= excess * (weights.dotPrd(excess) / norm2);
  // No weight goes below 0. Those that are too similar then still weigh too
  // much together, unless there are no others.
  double above = 0;
  double below = 0;
  for (int32 i = 0; i < size; ++i) {
    weights[i] = std::max(weights[i], kMinWeight);
    (excess[i] > 0 ? above : below) += weights[i] * std::abs(excess[i]);
  }
  for (int32 i = 0; i < size; ++i) {
    if (excess[i] > 0 && below > 0) {
      // Scaling by below / above makes both sides equal again. above is not 0 here, since this cue
      // adds to it with at least kMinWeight.
      weights[i] = std::max(weights[i] * (below / above), kMinWeight);
    }
  }
  // Brings the average weight to 1, the weight that a first cue gets. The mean does not change, as
  // all weights are scaled alike.
  weights *= size / weights.sum();
  model.wgtVec(weights);
  return true;
}

bool vmm_WgtModelManager::shrink(int32 sizeA, vcv_Model& modelA) const {
  if (sizeA < 0) throw ert_Error("%s:\nsizeA (%i) < 0", kShrink, sizeA);
  vmm_WgtModel& model = weighted(modelA, kShrink);
  // Otherwise the lightest go one by one, the first of equals before the others. The weights of
  // the rest are not scaled, and a size of 0 empties the model.
  if (model.size() <= sizeA) return false;
  while (model.size() > sizeA) model.remove(lightestIn(model));
  return true;
}

// Gives the mean of the powers, not yet a similarity: the root and the map are left to
// similarity(). An empty model gives 0.
float vmm_WgtModelManager::rawSim(const evc_Cue& cueA,
                                  const vcv_Model& modelA) const {
  requireRelator(kRawSim);
  const vmm_WgtModel& model = weighted(modelA, kRawSim);
  WeightedMean mean;
  for (int32 i = 0; i < model.size(); ++i) {
    mean.add(power(cueA, model.cue(i)), model.weight(i));
  }
  return static_cast<float>(mean.value());
}

// The powers of the score come first, then the moments of the similarities. The maps in
// infoTargetMapSet take this vector, so its length and order must suit them.
ets_FloatVec vmm_WgtModelManager::infoVec(const evc_Cue& cueA,
                                          const vcv_Model& modelA) const {
  requireRelator(kInfoVec);
  const vmm_WgtModel& model = weighted(modelA, kInfoVec);
  ebs_FloatArr sims;
  for (int32 i = 0; i < model.size(); ++i) {
    // Not limited to 0 as in sim(), because powerMean() treats values below 0 by the exponent.
    sims.append(relatorSim(cueA, model.cue(i)));
  }
  ets_FloatVec info;
  for (const float exponent : scorePowArr) {
    info.append(std::pow(score(cueA), exponent));
  }
  for (const float exponent : simPowMoments) {
    info.append(static_cast<float>(powerMean(sims, exponent)));
  }
  return info;
}

double vmm_WgtModelManager::weight(const evc_Cue& cueA,
                                   const vcv_Model& modelA) const {
  // Also keeps infoTargetMap() from being called with an empty set.
  if (modelA.size() == 0 || infoTargetMapSet.size() == 0) return 1;
  // The map gives an exponent: with wgtBase 2, a result of 3 means the weight 8. Large results can
  // overflow to infinity, which accept() refuses.
  return std::pow(static_cast<double>(wgtBase),
                  infoTargetMap(modelA.size()).map(infoVec(cueA, modelA)));
}

void vmm_WgtModelManager::requireRelator(const char* signatureA) const {
  if (!relator.ptr) throw ert_Error("%s:\nrelator missing", signatureA);
}

float vmm_WgtModelManager::relatorSim(const evc_Cue& cue1A,
                                      const evc_Cue& cue2A) const {
  return relator.object<evc_Relator>().sim(vcv_unscored(cue1A),
                                           vcv_unscored(cue2A));
}

// Unlike cues may have similarities below 0, whose even powers would look like
// those of alike ones.
float vmm_WgtModelManager::sim(const evc_Cue& cue1A,
                               const evc_Cue& cue2A) const {
  return std::max(relatorSim(cue1A, cue2A), 0.0f);
}

float vmm_WgtModelManager::power(const evc_Cue& cue1A,
                                 const evc_Cue& cue2A) const {
  // As sim() lifts values below 0 to 0, a fractional normExp does not turn them into NaN.
  return std::pow(sim(cue1A, cue2A), normExp);
}

float vmm_WgtModelManager::similarity(double meanPowerA, double sizeA) const {
  // The root undoes power(), so normExp must not be 0. The limits keep a mean slightly above 1
  // from going further.
  const double sim = std::pow(std::clamp(meanPowerA, 0., 1.),
                              1 / static_cast<double>(normExp));
  return static_cast<float>(
      modelSimMap.object<vmm_ModelSimMap>().map(sim, sizeA));
}

float vmm_WgtModelManager::score(const evc_Cue& cueA) const {
  const float score = cueA.score();
  // A score of 0 or less counts as none.
  return score > 0 ? score : defaultScore;
}

bool vmm_WgtModelManager::scoreSuffices(const evc_Cue& cueA) const {
  // Without a filter every score will do. With one, a cue without a score is judged by
  // defaultScore.
  if (!scoreAcceptFilter.ptr) return true;
  const auto* const filter = ebs_cast<ets_FlagOperator>(*scoreAcceptFilter.ptr);
  if (filter == nullptr) {
    throw ert_Error("%s:\nincorrect scoreAcceptFilterE (%s)", kAccept,
                    scoreAcceptFilter.ptr->classId().name);
  }
  return filter->map(score(cueA));
}

// The target is either a fixed number or a function of the similarity found. reject() has made
// sure that there is one.
double vmm_WgtModelManager::rejectTarget(float simA) const {
  const ebs_Object& target = *rejectTargetSim.ptr;
  if (const auto* const fixed = ebs_cast<ebs_FloatObj>(target)) {
    return fixed->value;
  }
  if (const auto* const map = ebs_cast<ets_ScalarOperator>(target)) {
    return map->map(simA);
  }
  throw ert_Error("%s:\nunhandled rejectTargetSimE (%s)", kReject,
                  target.classId().name);
}

// The one with the largest key up to the size. If there is none, that with the
// smallest key.
const ets_ScalarMap& vmm_WgtModelManager::infoTargetMap(int32 sizeA) const {
  // The set must not be empty, which weight() checks before.
  const ebs_ObjectISet::Entry* best = &*infoTargetMapSet.begin();
  for (const auto& entry : infoTargetMapSet) {
    // With keys 1, 5 and 10, size 7 gets the map of 5, because 10 is too large and 5 beats 1. With
    // only 5 and 10, size 3 gets that of 5.
    const bool isBetter = entry.key <= sizeA
                              ? best->key > sizeA || best->key < entry.key
                              : entry.key < best->key;
    if (isBetter) best = &entry;
  }
  return best->ref.object<ets_ScalarMap>();
}

FACE_NAMESPACE_END
