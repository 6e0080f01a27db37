#ifndef PELLUX_BASE_IMAGE_VIEW_H_
#define PELLUX_BASE_IMAGE_VIEW_H_

#include <cstddef>

// Images that live elsewhere, such as in a matrix or a tensor:
//
//   pellux::ReadWriteTImageView<float> view(width, height, 4, stride, data);
//   float* const pixel =
//       view.data() + y * view.row_stride() + x * view.sample_stride();
//   pixel[channel] = 1;
//
// A view does not own the samples and must not outlive them. All strides count
// samples.
namespace pellux {

enum SampleLayout { kPixelContiguous };  // A pixel's channels are neighbours.

template <typename T, SampleLayout layout = kPixelContiguous>
class ReadOnlyTImageView {
 public:
  ReadOnlyTImageView() = default;
  ReadOnlyTImageView(int width, int height, int channels, size_t row_stride,
                     const T* data)
      : width_(width),
        height_(height),
        channels_(channels),
        row_stride_(row_stride),
        data_(data) {}

  int width() const { return width_; }
  int height() const { return height_; }
  int channels() const { return channels_; }
  size_t sample_stride() const { return channels_; }
  size_t row_stride() const { return row_stride_; }
  size_t channel_stride() const { return 1; }
  size_t num_samples() const { return row_stride_ * height_; }
  const T* data() const { return data_; }

 private:
  int width_ = 0;
  int height_ = 0;
  int channels_ = 0;
  size_t row_stride_ = 0;
  const T* data_ = nullptr;
};

template <typename T, SampleLayout layout = kPixelContiguous>
class ReadWriteTImageView : public ReadOnlyTImageView<T, layout> {
 public:
  ReadWriteTImageView() = default;
  ReadWriteTImageView(int width, int height, int channels, size_t row_stride,
                      T* data)
      : ReadOnlyTImageView<T, layout>(width, height, channels, row_stride,
                                      data),
        data_(data) {}

  T* data() const { return data_; }

 private:
  T* data_ = nullptr;
};

extern template class ReadOnlyTImageView<float>;
extern template class ReadWriteTImageView<float>;

}  // namespace pellux

#endif  // PELLUX_BASE_IMAGE_VIEW_H_
