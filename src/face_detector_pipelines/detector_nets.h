#ifndef FACE_DETECTOR_PIPELINES_DETECTOR_NETS_H_
#define FACE_DETECTOR_PIPELINES_DETECTOR_NETS_H_

// The convolution nets of the face detector: which layers each stage has. The
// pipelines are generated from this description, and whoever brings weights
// compares its own layers with it.
namespace face_detector_pipelines {

constexpr int kStages = 5;

enum class LayerKind {
  kConvolution,
  kConvolutionAndMaxPool,  // The largest of 2 x 2 results, without overlap.
  kNormalization,          // Divides the channels of a place by their length.
  kMaxPool,
  kRectifier,
  kWidening,  // Changes no value; the net's last layer reads wider ones.
  kFullyConnected,
};

// Nothing is padded: windows lie inside the map that the previous layer made.
struct Layer {
  LayerKind kind;
  int window = 1;    // Width and height.
  int stride = 1;    // From window to window.
  int channels = 0;  // That a layer with weights writes.
  // Added to the exponents that come with the weights.
  int exponent_adjustment = 0;
};

constexpr bool HasWeights(LayerKind kind) {
  return kind == LayerKind::kConvolution ||
         kind == LayerKind::kConvolutionAndMaxPool ||
         kind == LayerKind::kFullyConnected;
}

struct DetectorNet {
  // Pixels from one window of the image to the next, which is also what a
  // window needs at most.
  int window_size;
  // Keeps the length of a place without contrast above zero.
  float epsilon;
  const Layer* layers;
  int layer_count;

  const Layer* begin() const { return layers; }
  const Layer* end() const { return layers + layer_count; }
};

// The net of stage 0 to 4. Stage 0 looks at four overlapping places of each
// window, the others at the window as a whole.
const DetectorNet& GetDetectorNet(int stage);

}  // namespace face_detector_pipelines

#endif  // FACE_DETECTOR_PIPELINES_DETECTOR_NETS_H_
