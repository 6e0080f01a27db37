#ifndef PELLUX_BASE_ERROR_REPORT_H_
#define PELLUX_BASE_ERROR_REPORT_H_

namespace pellux {

// How the camera-product code reports an error: to the system's log under the
// tag "libpellux" and to standard output.
//
//   PrintBaseLibraryError("image_rotation", __LINE__, __func__,
//                         "Bad value %d.", value);
void PrintBaseLibraryError(const char* file, unsigned line,
                           const char* function, const char* format, ...)
    __attribute__((format(printf, 4, 5)));

}  // namespace pellux

#endif  // PELLUX_BASE_ERROR_REPORT_H_
