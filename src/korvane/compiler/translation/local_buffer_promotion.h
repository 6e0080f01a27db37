#ifndef KORVANE_COMPILER_TRANSLATION_LOCAL_BUFFER_PROMOTION_H_
#define KORVANE_COMPILER_TRANSLATION_LOCAL_BUFFER_PROMOTION_H_

#include <string>

#include "korvane/compiler/translation/base_translation.h"

namespace korvane::translation {

// A program made of two stages still writes a buffer, only to read it again.
// Lets readers take the value itself, or, where they choose the component at
// run time, an element of a local array. Programs that read what other lanes
// have written stay as they are.
class GlobalToLocalPromotion final : public BaseTranslation {
 public:
  struct Options {
    // Somebody else reads the buffer, too.
    bool keep_stores = false;
    bool allow_dynamic_indexing = false;
  };

  // The program must declare the buffer.
  GlobalToLocalPromotion(Program* program, std::string buffer_name,
                         const Options& options);
  void Translate() override;

 private:
  const std::string buffer_name_;
  const Options options_;
};

}  // namespace korvane::translation

#endif  // KORVANE_COMPILER_TRANSLATION_LOCAL_BUFFER_PROMOTION_H_
