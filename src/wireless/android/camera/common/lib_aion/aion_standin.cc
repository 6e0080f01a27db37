#include "wireless/android/camera/common/lib_aion/aion_standin.h"

#include <dlfcn.h>

#include "absl/base/internal/raw_logging.h"

namespace aion {

// The loader takes an open library for the one it is asked for if the names
// inside both agree, wherever the file lies.
Standin::Standin(Kind kind)
    : library_(dlopen(kind == kComplete ? AION_STANDIN_LIBRARY
                                        : AION_STANDIN_INCOMPLETE_LIBRARY,
                      RTLD_NOW)) {
  ABSL_RAW_CHECK(library_ != nullptr, dlerror());
  static constexpr StandinCounts kNothing;
  counts_ = &kNothing;
  const auto get_counts = reinterpret_cast<const StandinCounts* (*)()>(
      dlsym(library_, "AionStandinGetCounts"));
  if (get_counts != nullptr) counts_ = get_counts();
}

Standin::~Standin() { dlclose(library_); }

}  // namespace aion
