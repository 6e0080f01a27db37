/*
 * Builds nets, an image and a tracer from fixed rules, so that no model file is read. detectorNet
 * translates a stage's description into byte layers: a Builder tracks the size, bundle and
 * exponent of the latest result, and each layer is appended with areas taken from it. The other
 * functions make float nets with weights simple enough to work out results by hand, and an image
 * of hashed bytes.
 */
#include "albari/vision/halvek_legacy/VisualSensing/Networks/test_nets.h"

#include "albari/vision/halvek_legacy/VisualSensing/Networks/PlainLayer.h"
#include "albari/vision/halvek_legacy/VisualSensing/Networks/WeightedLayer.h"
#include "face_detector_pipelines/test_nets.h"

FACE_NAMESPACE_BEGIN

namespace {

using face_detector_pipelines::GetDetectorNet;
using face_detector_pipelines::LayerKind;
using face_detector_pipelines::MakeHashedWeights;

vin_Int8ImageArr mapsOf(const face_detector_pipelines::Weights& weightsA) {
  const auto& filter = weightsA.filter;
  vin_Int8ImageArr maps;
  maps.size(filter.dim(0).extent(), false);
  for (int32 i = 0; i < maps.size(); ++i) {
    // Each map has its own exponent, so the maps of one layer may be scaled differently.
    maps[i].init({filter.dim(1).extent(), filter.dim(2).extent()}, 0,
                 weightsA.exponents(i));
  }
  // The filter's axes are map, x and y, in that order, to which the sizes above correspond.
  filter.for_each_element(
      [&](int k, int x, int y) { maps[k].pixel(x, y) = filter(k, x, y); });
  return maps;
}

// Appends layers, each for what the one before gives.
struct Builder {
  // An image holds the numbers of a place side by side, so only its width is multiplied by the
  // bundle: 11 places with a bundle of 16 are 176 by 11.
  vin_ImageSize area() const {
    return isVector ? vector : vin_ImageSize(width * bundle, width);
  }
  // Takes the result's area from the current state, so width, bundle and vector have to be brought
  // up to date before the call.
  template <typename Layer>
  void append(Layer layerA) {
    layerA.rAreaE = area();
    stack.append(layerA);
  }
  template <typename Layer>
  void appendWithAreas(Layer layerA, const vin_ImageSize& fromA) {
    layerA.fAreaE = fromA;
    append(layerA);
  }

  vin_Int8NetStack stack;
  int32 width = 0;  // And height, in places.
  int32 bundle = 1;
  int32 exp = -7;
  bool isVector = false;  // Then it has this size instead.
  vin_ImageSize vector;
};

}  // namespace

vin_Int8NetStack detectorNet(int32 stageA) {
  const auto& net = GetDetectorNet(stageA);
  const auto allWeights = MakeHashedWeights(stageA);
  // Moves on only at layers with weights, so these sets have to come in the order of such layers
  // in the net.
  auto weights = allWeights.begin();
  Builder builder;
  builder.width = net.window_size;
  for (const auto& layer : net) {
    // What the layer reads has to be noted now, before the builder moves on to the layer's result.
    const vin_ImageSize from = builder.area();
    const int32 fBundle = builder.bundle;
    // A window as wide as the input has just one place, which a full layer can do. Its width then
    // becomes 1 and stays so, and a later layer with a window of 1 is a full one too. Stage 0
    // keeps its convolutions.
    const bool seesAll = builder.width == layer.window && stageA > 0;
    const vin_ImageSize window(layer.window, layer.window);
    const ets_Int2DVec step(layer.stride, layer.stride);
    if (HasWeights(layer.kind)) {
      builder.exp -= layer.exponent_adjustment;
      builder.bundle = layer.channels;
    }
    // Counts the places where the window fits: a width of 24 with a window of 3 and a stride of 2
    // gives 21 / 2 + 1 = 11.
    if (!builder.isVector) {
      builder.width = (builder.width - layer.window) / layer.stride + 1;
    }
    const vin_ImageSize steps(builder.width, builder.width);
    switch (layer.kind) {
      case LayerKind::kConvolution:
      case LayerKind::kFullyConnected:
        if (seesAll) {
          builder.isVector = true;
          // The full layer asks for one map per number of this area, so 8 by 8 takes 64 maps.
          builder.vector = layer.kind == LayerKind::kFullyConnected
                               ? vin_ImageSize(2, layer.channels / 2)
                               : vin_ImageSize(8, 8);
          vin_FullInt8Layer full;
          full.rExp = builder.exp;
          full.weightImageArr = mapsOf(*weights++);
          builder.appendWithAreas(full, from);
        } else {
          vin_BundledConvInt8Layer conv;
          conv.rExp = builder.exp;
          conv.weightImageArr = mapsOf(*weights++);
          conv.fBundle = fBundle;
          conv.rBundle = layer.channels;
          conv.kernelSize = window;
          conv.step = step;
          conv.rSize = steps;
          builder.appendWithAreas(conv, from);
        }
        break;
      case LayerKind::kConvolutionAndMaxPool: {
        // Pooling 2 by 2 halves the places left by the convolution, and an odd one is dropped: 23
        // become 11. This has to come before poolSteps and the area are taken from the width.
        builder.width /= 2;
        vin_BundledConvPoolInt8Layer conv;
        conv.rExp = builder.exp;
        conv.weightImageArr = mapsOf(*weights++);
        conv.fBundle = fBundle;
        conv.rBundle = layer.channels;
        conv.kernelSize = window;
        // convStep.x counts numbers, so fBundle is a step of one place.
        conv.convStep = {fBundle, 1};
        conv.poolSize = {2, 2};
        conv.poolSteps = {builder.width, builder.width};
        builder.appendWithAreas(conv, from);
        break;
      }
      case LayerKind::kNormalization: {
        vin_BundledNormInt8Layer norm;
        norm.fBundle = fBundle;
        norm.ground = net.epsilon;
        norm.xBundles = builder.width;
        // Layers after this one adjust the exponent from -7 again, whatever it was before.
        builder.exp = -7;
        builder.append(norm);
        break;
      }
      case LayerKind::kMaxPool: {
        vin_BundledMaxPoolInt8Layer pool;
        pool.fBundle = fBundle;
        pool.poolArea = window;
        pool.step = step;
        pool.steps = steps;
        builder.appendWithAreas(pool, from);
        break;
      }
      case LayerKind::kRectifier:
        builder.append(vin_RlinActInt8Layer());
        break;
      case LayerKind::kWidening:
        builder.append(vin_ClinActInt8Layer());
        break;
    }
  }
  if (stageA > 0) {
    vin_BiasedTanhInt8Layer tangent;
    // The bias is 0 all over and has the area of the last result.
    tangent.bias.init(builder.area(), 0);
    builder.append(tangent);
  }
  return builder.stack;
}

eim_ByteImage hashedImage(int32 widthA, int32 heightA) {
  eim_ByteImage image(widthA, heightA);
  for (int32 y = 0; y < heightA; ++y) {
    for (int32 x = 0; x < widthA; ++x) {
      image.pixel(x, y) =
          static_cast<uint8>(face_detector_pipelines::HashedByte(x, y, 0));
    }
  }
  return image;
}

// Multiplies a single number by each factor: with 2 and 0.5, an input of 3 gives 6 and 1.5.
vin_NetStack factorNet(std::initializer_list<float> factorsA) {
  vin_FullLayer layer;
  layer.fAreaE = {1, 1};
  layer.rAreaE = {static_cast<int32>(factorsA.size()), 1};
  layer.weightImageArr.size(layer.rAreaE.w, false);
  vin_Image* weights = layer.weightImageArr.begin();
  for (const float factor : factorsA) (weights++)->init({1, 1}, factor);
  vin_NetStack stack;
  stack.append(layer);
  return stack;
}

// The tile net gives four numbers for a tile, one per quarter of a square. The merge net takes
// those of 2 by 2 tiles and adds up one from each, so the sum is highest for a bright square in
// the middle of the four.
vin_TileMergeScanTracer squareTracer() {
  vin_FullLayer tileNet;
  tileNet.fAreaE = {24, 24};
  tileNet.rAreaE = {4, 1};
  vin_FullLayer mergeNet;
  mergeNet.fAreaE = {8, 2};
  mergeNet.rAreaE = {1, 1};
  mergeNet.weightImageArr.append(vin_Image({8, 2}, 0));
  for (int32 quarter = 0; quarter < 4; ++quarter) {
    const int32 right = quarter % 2;
    const int32 below = quarter / 2;
    vin_Image weights({24, 24}, 0);
    for (int32 i = 0; i < 24 * 24; ++i) {
      // Each tile sees the square in the corner that faces the middle: for quarter 0, the tile at
      // the top left, that is its lower right part.
      const bool isInside =
          (i % 24 < 12) == (right == 1) && (i / 24 < 12) == (below == 1);
      // 144 pixels inside weigh 1/4 together and the 432 outside -1/4, so an even tile gives about
      // 0. A square of 1 on a ground of 0 gives 1/4 per tile and 1 after merging.
      weights.pixel(i % 24, i / 24) = isInside ? 1.0f / 576 : -1.0f / 1728;
    }
    tileNet.weightImageArr.append(weights);
    // A tile has 4 columns in the merged map, and its own quarter picks one of them: quarter 3
    // sets x = 4 + 3 = 7, y = 1.
    mergeNet.weightImageArr[0].pixel(4 * right + quarter, below) = 1;
  }
  vin_TileMergeScanTracer tracer;
  tracer.tileNet.set(tileNet);
  tracer.mergeNet.set(mergeNet);
  tracer.actIndex = 0;
  tracer.rejThr = 1;
  return tracer;
}

FACE_NAMESPACE_END
