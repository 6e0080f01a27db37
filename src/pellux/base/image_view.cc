#include "pellux/base/image_view.h"

namespace pellux {

// The header declares these instantiations extern, so they must be defined once, here.
template class ReadOnlyTImageView<float>;
template class ReadWriteTImageView<float>;

}  // namespace pellux
