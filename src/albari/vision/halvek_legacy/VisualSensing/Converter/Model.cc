/*
 * Makes and checks the keys of a model. newKey() draws only letters and digits, so what it returns
 * passes validateKey().
 */
#include "albari/vision/halvek_legacy/VisualSensing/Converter/Model.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Random.h"

FACE_NAMESPACE_BEGIN

namespace {

constexpr char kKeyCharacters[] =
    "0123456789ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz";
// Without the zero at the end, which leaves 62.
constexpr uint32 kKeyCharacterCount = sizeof(kKeyCharacters) - 1;

}  // namespace

ebs_String vcv_Model::newKey() const {
  // A fixed start, mixed with the present keys, makes the result repeatable.
  uint32 state = ebs_nextRandom(1234);
  for (int32 i = 0; i < size(); ++i) {
    for (const char character : key(i).str()) {
      state = ebs_nextRandom(state * static_cast<uint8>(character));
    }
  }
  ebs_String newKey;
  // A key that is taken grows by a character instead of being drawn anew: if "aB" exists, a third
  // one follows.
  while (newKey.length() < 2 || contains(newKey)) {
    state = ebs_nextRandom(state);
    newKey += kKeyCharacters[state % kKeyCharacterCount];
  }
  return newKey;
}

void vcv_Model::validateKey(const ebs_String& keyA) const {
  constexpr char kFunction[] =
      "void vcv_Model::validateKey( const ebs_String& keyA ) const";
  for (const char character : keyA.str()) {
    // Unsigned, so that bytes above 0x7F are reported as positive values.
    const uint8 code = static_cast<uint8>(character);
    if (code == ' ') {
      throw ert_Error("%s:\nkey string contains space ' '\n", kFunction);
    }
    if (code < 0x21 || code > 0x7E) {
      throw ert_Error(
          "%s:\nkey string contains an invalid character (value %i)\n",
          kFunction, code);
    }
    if (code == '"') {
      throw ert_Error("%s:\nkey string contains quotes '\"'\n", kFunction);
    }
    if (code == '\\') {
      throw ert_Error("%s:\nkey string contains backslash '\\'\n", kFunction);
    }
  }
}

FACE_NAMESPACE_END
