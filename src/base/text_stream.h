#ifndef BASE_TEXT_STREAM_H_
#define BASE_TEXT_STREAM_H_

#include <locale>
#include <sstream>

namespace base {

// A std::ostringstream for texts that programs read: in any language that the
// host has set for its user, 1920 stays "1920" and never becomes "1.920".
class TextStream : public std::ostringstream {
 public:
  TextStream() { imbue(std::locale::classic()); }
};

}  // namespace base

#endif  // BASE_TEXT_STREAM_H_
