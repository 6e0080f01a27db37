/*
 * Draws by handing a rectangle down: the network cuts it into bands, a layer cuts its band into
 * columns, and a neuron fills its column. A layer first searches its neurons for the largest
 * weight and threshold, so bars compare within a layer but not between layers. Painting creates no
 * neurons.
 */
#include <algorithm>
#include <cmath>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Convert.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/NeuralNet/MlpNet.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/FloatVec.h"

// Perceptrons as pictures: a band for each layer, the first one at the top, a
// column for each neuron, and in it a bar up or down for each weight.

FACE_NAMESPACE_BEGIN

namespace {

constexpr int32 kNodeSize = 128;

}  // namespace

void enn_MlpNode::paint(const egr_Graphics& graphicsA, int32 xA,
                        int32 yA) const {
  paint(graphicsA, xA, yA, kNodeSize, kNodeSize);
}

void enn_MlpNode::paint(const egr_Graphics& graphicsA, int32 xA, int32 yA,
                        int32 widthA, int32 heightA) const {
  // A scale of 0 lets the neuron choose: it normalizes its weights and multiplies its threshold by
  // 0.1.
  paint(graphicsA, xA, yA, widthA, heightA, 0, 0);
}

void enn_MlpNode::paint(const egr_Graphics& graphicsA, int32 xA, int32 yA,
                        int32 widthA, int32 heightA, float weightScaleA,
                        float thresholdScaleA) const {
  ets_FloatVec weights(weightArr);
  if (weightScaleA == 0) {
    weights.normalize();
  } else {
    weights *= weightScaleA;
  }

  const egr_GraphicsPtr pen(graphicsA);
  const int32 middle = yA + heightA / 2;
  pen->setColor(255, 255, 255);
  pen->drawRect(xA, yA, widthA, heightA);
  pen->drawRect(xA + 1, yA + 1, widthA - 2, heightA - 2);
  pen->drawLine(xA, middle, xA + widthA, middle);

  // The threshold needs a place too, hence one more than there are weights. In a column of 50 with
  // two weights, the places are 44 / 3 or about 14.7 apart.
  const float distance =
      static_cast<float>(widthA - 6) / static_cast<float>(weights.size() + 1);
  const int32 barWidth = std::max(ebs_toInt32(0.75 * distance), 1);
  const auto drawBar = [&](int32 indexA, float valueA) {
    const int32 left = ebs_toInt32(static_cast<float>(xA + 4) +
                                   distance * static_cast<float>(indexA));
    // Positive values go up from the middle, negative ones down, and the limits keep both inside
    // the frame. With a height of 50, the range is -25 to 25, which a value of 0.5 just fills.
    const int32 height =
        std::clamp(ebs_toInt32(valueA * static_cast<float>(heightA)),
                   middle - yA - heightA, middle - yA);
    for (int32 x = left; x < left + barWidth; ++x) {
      pen->drawLine(x, middle - height, x, middle);
    }
  };
  pen->setColor(0, 255, 0);
  for (int32 i = 0; i < weights.size(); ++i) drawBar(i, weights[i]);
  pen->setColor(255, 0, 0);
  drawBar(weights.size(),
          threshold * (thresholdScaleA == 0 ? 0.1f : thresholdScaleA));
}

void enn_MlpLayer::paint(const egr_Graphics& graphicsA, int32 xA, int32 yA,
                         int32 widthA, int32 heightA) const {
  // Looks at nodesE directly, since nodes() would create the neurons.
  if (!isBorn()) return;
  float maxWeight = 0;
  float maxThreshold = 0;
  for (const enn_MlpNode& node : nodesE) {
    for (const float weight : node.weightArr) {
      maxWeight = std::max(maxWeight, std::abs(weight));
    }
    maxThreshold = std::max(maxThreshold, std::abs(node.threshold));
  }
  // A single neuron has no others to compare with, so a fixed range applies: the scale becomes
  // 0.25, and a weight of 2 fills its half.
  if (nodesE.size() < 2) maxWeight = maxThreshold = 2;
  // Without any, the nodes choose their own scale.
  const float weightScale = maxWeight > 0 ? 0.5f / maxWeight : 0;
  const float thresholdScale = maxThreshold > 0 ? 0.5f / maxThreshold : 0;
  // Whole pixels only: three neurons in 100 get 33 each, and the last pixel column stays empty.
  const int32 nodeWidth = widthA / outNodesE;
  for (const enn_MlpNode& node : nodesE) {
    node.paint(graphicsA, xA, yA, nodeWidth, heightA, weightScale,
               thresholdScale);
    xA += nodeWidth;
  }
}

void enn_MlpNet::paint(const egr_Graphics& graphicsA, int32 xA,
                       int32 yA) const {
  paint(graphicsA, xA, yA, graphicsA.width() - xA, graphicsA.height() - yA);
}

void enn_MlpNet::paint(const egr_Graphics& graphicsA, int32 xA, int32 yA,
                       int32 widthA, int32 heightA) const {
  for (const enn_MlpLayer& layer : layersE) {
    layer.paint(graphicsA, xA, yA, widthA, heightA / layersE.size());
    yA += heightA / layersE.size();
  }
}

FACE_NAMESPACE_END
