#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_COMMAND_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_COMMAND_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/String.h"

FACE_NAMESPACE_BEGIN

// Takes a line apart into words, numbers, quoted strings and punctuation, up to
// a '#':
//
//   ebs_Command command("load \"left eye\" 1.5e3  # A comment.");
//   ebs_String token;
//   for (bool more = true; more;) {
//     more = command.next(token);
//     use(token);
//   }
class ebs_Command : public ert_RefCounter {
 public:
  explicit ebs_Command(const ebs_String& textA);

  FACE_STATIC_CLASS_ID(ebs_Command)
  virtual const ebs_ClassId& classId() const { return staticClassId(); }

  // The current token for 1, others behind it for more. Empty beyond the end.
  void token(ebs_String& outA, int32 numberA) const;
  // The current token. Moves on, and tells whether there is another one.
  bool next(ebs_String& outA);
  bool advance();

 private:
  size_t tokenEnd(size_t startA) const;
  size_t skipSpaces(size_t positionA) const;

  const std::string textE;
  size_t positionE;  // Of the current token.
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_COMMAND_H_
