#include "korvane/compiler/translation/base_translation.h"

#include "base/check.h"

namespace korvane::translation {

BaseTranslation::BaseTranslation(Program* program) : program_(program) {
  CHECK(!program->is_cloned()) << program->name();
}

}  // namespace korvane::translation
