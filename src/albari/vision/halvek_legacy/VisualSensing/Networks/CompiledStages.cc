/*
 * Runs the detector networks through compiled Halide pipelines instead of layer by layer, if they
 * have just the shape that the pipelines were built for. Comparison walks through the layers,
 * following the size, channels and exponent of the data, and packs the weights on the way;
 * filtersOf() gives them only if every layer matches. vin_runTileStage() does this on each call,
 * while vin_compileStage() does it once and keeps the weights for vin_runStage(). A result of
 * false or a null pointer tells the caller that the pipeline did not do the work.
 */
#include "albari/vision/halvek_legacy/VisualSensing/Networks/CompiledStages.h"

#include <HalideBuffer.h>

#include <algorithm>
#include <vector>

#include "albari/vision/halvek_legacy/VisualSensing/Networks/NetStack.h"
#include "albari/vision/halvek_legacy/VisualSensing/Networks/PlainLayer.h"
#include "albari/vision/halvek_legacy/VisualSensing/Networks/SampleTracer.h"
#include "albari/vision/halvek_legacy/VisualSensing/Networks/WeightedLayer.h"
#include "face_detector_pipelines/detector_nets.h"
#include "face_detector_pipelines/detector_stages.h"
#include "halide_runtime/pipeline_threads.h"

FACE_NAMESPACE_BEGIN

namespace {

using face_detector_pipelines::DetectorNet;
using face_detector_pipelines::GetDetectorNet;
using face_detector_pipelines::Layer;
using face_detector_pipelines::LayerKind;
using face_detector_pipelines::RunDetectorStage;
using Halide::Runtime::Buffer;

// The exponent of what the pipelines give.
constexpr int32 kResultExp = -6;

// As the pipelines expect them: weights beside those of the next map.
struct Filter {
  Buffer<int8> weights;
  Buffer<int32> exponents;
};

// Reads the size of the first map for all, so there has to be one and the others must match it.
// acceptWeights() compares them with the layer before it calls this.
Filter pack(const vin_Int8ImageArr& mapsA) {
  const int32 count = mapsA.size();
  Filter filter{Buffer<int8>(count, mapsA[0].width(), mapsA[0].height()),
                Buffer<int32>(count)};
  for (int32 i = 0; i < count; ++i) {
    filter.exponents(i) = mapsA[i].exp;
    // With 3 maps, the weights of map 0 go to 0, 3, 6 and those of map 1 to 1, 4, 7.
    int8* to = filter.weights.data() + i;
    for (const int8 weight : mapsA[i]) {
      *to = weight;
      to += count;
    }
  }
  return filter;
}

// Compares the layers of a network with those that the pipelines know, and
// collects the weights.
class Comparison {
 public:
  explicit Comparison(const DetectorNet& netA)
      : widthE(netA.window_size), epsilonE(netA.epsilon) {}

  // Has to be called once for each layer, in order, since each call moves the size, channels and
  // exponent on to what the next layer reads. After a false the state is of no more use.
  bool accept(const Layer& layerA, const vin_Int8Net& netA) {
    switch (layerA.kind) {
      case LayerKind::kConvolution:
        return acceptConvolution(layerA, netA);
      case LayerKind::kConvolutionAndMaxPool:
        return acceptPooled(layerA, netA);
      case LayerKind::kFullyConnected:
        return acceptFull(layerA, netA);
      case LayerKind::kNormalization: {
        const auto* const layer = ebs_cast<vin_BundledNormInt8Layer>(netA);
        // The result has this exponent whatever the input had. Size and channels stay the same.
        expE = -7;
        return layer != nullptr && layer->fBundle == bundleE &&
               layer->xBundles == widthE && layer->ground == epsilonE &&
               hasSize(layer->rAreaE);
      }
      case LayerKind::kMaxPool: {
        const auto* const layer = ebs_cast<vin_BundledMaxPoolInt8Layer>(netA);
        // Comes before the comparison, as steps and rAreaE describe the smaller map that results.
        slide(layerA.window, layerA.stride);
        return layer != nullptr && layer->fBundle == bundleE &&
               layer->poolArea.is(layerA.window, layerA.window) &&
               isBoth(layer->step, layerA.stride) &&
               layer->steps.is(widthE, widthE) && hasSize(layer->rAreaE);
      }
      case LayerKind::kRectifier:
        return ebs_cast<vin_RlinActInt8Layer>(netA) != nullptr &&
               hasSize(netA.rArea());
      case LayerKind::kWidening:
        return ebs_cast<vin_ClinActInt8Layer>(netA) != nullptr && expE == -7 &&
               hasSize(netA.rArea());
    }
    return false;
  }

  // Whether the last result has one number for each of these.
  bool hasResult(const vin_ImageSize& sizeA) const {
    return hasSize(sizeA) && expE == kResultExp;
  }
  // Empties the comparison, so it is for the end.
  std::vector<Filter> takeFilters() { return std::move(filtersE); }

 private:
  static bool isBoth(const ets_Int2DVec& stepA, int32 valueA) {
    return stepA.x == valueA && stepA.y == valueA;
  }
  // A fully connected layer may give its numbers any order of rows.
  bool hasSize(const vin_ImageSize& sizeA) const {
    // With 5 places of 16 channels each way, the image is 80 by 5. At a single place only the
    // count matters, so 16 numbers may be 16 by 1 or 4 by 4.
    if (widthE > 1) return sizeA.is(int64{widthE} * bundleE, widthE);
    return int64{sizeA.w} * sizeA.h == bundleE;
  }
  void slide(int32 windowA, int32 strideA) {
    // A window of 3 with stride 1 makes 10 places of 12. The division drops what does not fill a
    // stride: 5 places pooled by 2 give (5 - 2) / 2 + 1 = 2.
    widthE = (widthE - windowA) / strideA + 1;
  }

  // The last convolution sees all that is left, so it can be a fully connected
  // layer, too.
  bool acceptConvolution(const Layer& layerA, const vin_Int8Net& netA) {
    // Channels lie side by side, so a window of 3 over 16 channels is 48 by 3. This is worked out
    // first because acceptWeights() replaces bundleE.
    const vin_ImageSize kernel(layerA.window * bundleE, layerA.window);
    if (const auto* const full = ebs_cast<vin_FullInt8Layer>(netA)) {
      // The order matters: fAreaE is compared with the state before acceptWeights(), rAreaE with
      // the one after, when a single place is left.
      return widthE == layerA.window && hasSize(full->fAreaE) &&
             acceptWeights(layerA, *full, kernel) && hasSize(full->rAreaE);
    }
    const auto* const layer = ebs_cast<vin_BundledConvInt8Layer>(netA);
    return layer != nullptr && layer->fBundle == bundleE &&
           layer->rBundle == layerA.channels &&
           layer->kernelSize.is(layerA.window, layerA.window) &&
           isBoth(layer->kernelSpacing, 1) &&
           isBoth(layer->step, layerA.stride) &&
           acceptWeights(layerA, *layer, kernel) &&
           layer->rSize.is(widthE, widthE) && hasSize(layer->rAreaE);
  }

  bool acceptPooled(const Layer& layerA, const vin_Int8Net& netA) {
    const auto* const layer = ebs_cast<vin_BundledConvPoolInt8Layer>(netA);
    const vin_ImageSize kernel(layerA.window * bundleE, layerA.window);
    if (layer == nullptr || layer->fBundle != bundleE ||
        layer->rBundle != layerA.channels ||
        !layer->kernelSize.is(layerA.window, layerA.window) ||
        layer->convStep.x != bundleE || layer->convStep.y != 1 ||
        !layer->poolSize.is(2, 2) || !acceptWeights(layerA, *layer, kernel)) {
      return false;
    }
    // acceptWeights() has already moved on by the convolution, so this is the pooling on top: 12
    // places become 10, then 5. The step of the convolution above is counted in numbers, so
    // bundleE means one place.
    slide(2, 2);
    return layer->poolSteps.is(widthE, widthE) && hasSize(layer->rAreaE);
  }

  // The pipelines see the 64 numbers before as 8 rows.
  bool acceptFull(const Layer& layerA, const vin_Int8Net& netA) {
    const auto* const layer = ebs_cast<vin_FullInt8Layer>(netA);
    return layer != nullptr && layer->fAreaE.is(8, 8) && hasSize({8, 8}) &&
           acceptWeights(layerA, *layer, {8, 8}) && hasSize(layer->rAreaE);
  }

  template <typename WeightedLayer>
  bool acceptWeights(const Layer& layerA, const WeightedLayer& weightedA,
                     const vin_ImageSize& kernelA) {
    // Changes the state only if everything fits. Going from exponent -7 to -6 needs an adjustment
    // of -7 - (-6) = -1, and a map with exponent -7 then has -8, which is within the range. The
    // sums are made in 64 bits, so that odd exponents from a file cannot overflow.
    const vin_Int8ImageArr& maps = weightedA.weightImageArr;
    const auto fits = [&](const vin_Int8Image& mapA) {
      const int64 exponent = int64{mapA.exp} + layerA.exponent_adjustment;
      return kernelA.is(mapA.width(), mapA.height()) && exponent >= -31 &&
             exponent <= 31;
    };
    if (int64{expE} - weightedA.rExp != layerA.exponent_adjustment ||
        maps.size() != layerA.channels ||
        !std::all_of(maps.begin(), maps.end(), fits)) {
      return false;
    }
    filtersE.push_back(pack(maps));
    slide(layerA.window, layerA.stride);
    bundleE = layerA.channels;
    expE = weightedA.rExp;
    return true;
  }

  int32 widthE;  // And height, of the map that the next layer reads, in places.
  int32 bundleE = 1;
  int32 expE = -7;
  const float epsilonE;
  // In the order of the layers, with entries just for those that have weights. run() passes them
  // on in this order.
  std::vector<Filter> filtersE;
};

// The weights if the network begins with the layers of the stage. Else nothing.
std::vector<Filter> filtersOf(int32 stageA, const vin_Int8Net& netA,
                              const vin_ImageSize& resultA) {
  const DetectorNet& net = GetDetectorNet(stageA);
  const auto* const stack = ebs_cast<vin_Int8NetStack>(netA);
  // More layers than the pipeline has are fine here; the callers check the exact number. They take
  // an empty result for a mismatch.
  if (stack == nullptr || stack->size() < net.layer_count) return {};
  Comparison comparison(net);
  for (int32 i = 0; i < net.layer_count; ++i) {
    if (!comparison.accept(net.layers[i], stack->layer(i))) return {};
  }
  if (!comparison.hasResult(resultA)) return {};
  return comparison.takeFilters();
}

bool run(int32 stageA, std::vector<halide_buffer_t*> buffersA,
         std::vector<Filter>& filtersA, Buffer<int8>& resultA) {
  // The pipelines take their arguments by position: first the inputs, then weights and exponents
  // of each layer, then the result. The pointers lead into the Buffer objects, which have to live
  // until the call is over.
  for (Filter& filter : filtersA) {
    buffersA.push_back(filter.weights);
    buffersA.push_back(filter.exponents);
  }
  buffersA.push_back(resultA);
  return RunDetectorStage(stageA, buffersA) == 0;
}

}  // namespace

bool vin_runTileStage(const vin_Int8Net& netA, const eim_ByteImage& imageA,
                      const ets_Int2DVec& originA, const vin_ImageSize& tilesA,
                      vin_Int8Image& resultsA) {
  const vin_ImageSize& told = netA.rArea();
  const auto* const stack = ebs_cast<vin_Int8NetStack>(netA);
  const DetectorNet& net = GetDetectorNet(0);
  // Each tile gives 2 by 2 places, hence the height of 2.
  if (stack == nullptr || stack->size() != net.layer_count || told.h != 2) {
    return false;
  }
  std::vector<Filter> filters = filtersOf(0, netA, told);
  if (filters.empty()) return false;

  // The cast is for the constructor, as the image is only an input. Without strides given, the
  // rows have to follow each other without gaps.
  Buffer<uint8> image(const_cast<uint8*>(imageA.data), imageA.width(),
                      imageA.height());
  Buffer<int32> origin(2);
  origin(0) = originA.x;
  origin(1) = originA.y;
  // Places lie side by side here, too.
  Buffer<int8> results(resultsA.data, told.w / 2, 2 * tilesA.w, 2 * tilesA.h);
  const halide_runtime::PipelineThreads threads(2);
  if (!run(0, {image, origin}, filters, results)) return false;
  resultsA.exp = kResultExp;
  return true;
}

// Refers to the tracer and to a layer of its network, so the tracer has to outlive the stage.
struct vin_CompiledStage {
  int32 number;
  const vin_HmsTracer& tracer;
  vin_ImageSize fArea;
  const vin_BiasedTanhInt8Layer& lastLayer;  // Which is not compiled.
  mutable std::vector<Filter> filters;       // Pipelines only read them.
};

vin_CompiledStagePtr vin_compileStage(int32 stageA, const vlf_Tracer& tracerA) {
  const auto* const tracer = ebs_cast<vin_HmsTracer>(tracerA);
  const auto* const stack =
      tracer == nullptr ? nullptr : tracer->net.net<vin_Int8NetStack>();
  const DetectorNet& net = GetDetectorNet(stageA);
  // The extra layer is the last one, a biased tanh that runs outside the pipeline. Its result has
  // as many numbers as its input, so its area also tells what the pipeline has to give.
  if (stack == nullptr || stack->size() != net.layer_count + 1) return nullptr;
  const auto* const last =
      ebs_cast<vin_BiasedTanhInt8Layer>(stack->layer(net.layer_count));
  if (last == nullptr || !stack->fArea().is(net.window_size, net.window_size)) {
    return nullptr;
  }
  std::vector<Filter> filters = filtersOf(stageA, *stack, last->rAreaE);
  if (filters.empty()) return nullptr;
  // The braces build the aggregate first, since make_shared() itself would use parentheses.
  return std::make_shared<vin_CompiledStage>(vin_CompiledStage{
      stageA, *tracer, stack->fArea(), *last, std::move(filters)});
}

bool vin_runStage(const vin_CompiledStage& stageA, const eim_ByteImage& imageA,
                  vlf_WayPoint& wayPointA) {
  const vin_ImageSize& told = stageA.lastLayer.rAreaE;
  ebs_ObjectStack& stack = wayPointA.objectStack;
  // Borrowed from the stack of the way point, which serves as scratch memory for the last layer,
  // too.
  const vin_Borrowed<vin_Int8Image> sample(stack), numbers(stack),
      result(stack);
  vin_SampleView view = stageA.tracer.view();
  view.size = stageA.fArea;
  vin_cutSample(imageA, wayPointA, view, *sample);
  // The last layer reads the exponent along with the numbers, so it has to be that of the
  // pipelines.
  numbers->init(told, 0, kResultExp);
  Buffer<int8> pixels(sample->data, sample->width(), sample->height());
  // The pipeline sees one place with all numbers as channels, so 8 by 4 becomes 32 by 1 by 1. The
  // last layer reads the same memory as rows again.
  Buffer<int8> output(numbers->data, told.w * told.h, 1, 1);
  // A failure returns before the tracer updates the way point with a result.
  if (!run(stageA.number, {pixels}, stageA.filters, output)) return false;
  result->init(told, 0);
  stageA.lastLayer.fwdMap({}, {}, *numbers, *result, stack);
  stageA.tracer.update(*result, wayPointA);
  return true;
}

FACE_NAMESPACE_END
