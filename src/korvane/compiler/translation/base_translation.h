#ifndef KORVANE_COMPILER_TRANSLATION_BASE_TRANSLATION_H_
#define KORVANE_COMPILER_TRANSLATION_BASE_TRANSLATION_H_

#include "absl/functional/function_ref.h"
#include "korvane/compiler/representation/program.h"
#include "util/task/status.h"

namespace korvane::translation {

// A pass of the compiler: it analyses or rewrites the program of one stage.
//
//   DeadCodeElimination(program).Translate();
//
// Its results live in the program; the pass itself is used once. A program that
// a pass cannot handle ends the process. Clones are for looking at only: no
// pass takes one.
class BaseTranslation {
 public:
  explicit BaseTranslation(Program* program);
  BaseTranslation(const BaseTranslation&) = delete;
  BaseTranslation& operator=(const BaseTranslation&) = delete;
  virtual ~BaseTranslation() = default;

  virtual void Translate() = 0;

 protected:
  // Visits the instructions that the program has now. The visitor may remove
  // the one it sees, and isn't shown what it puts next to it.
  void VisitInstructions(absl::FunctionRef<void(Instruction*)> visitor);

  Program* const program_;
};

// A pass that some programs ask too much of, such as more memory than there is.
class FallibleTranslation : public BaseTranslation {
 public:
  using BaseTranslation::BaseTranslation;

  void Translate() final;
  // Returns the error that ends the process in Translate(). The program is of
  // no use then.
  virtual util::Status TryTranslate() = 0;
};

}  // namespace korvane::translation

#endif  // KORVANE_COMPILER_TRANSLATION_BASE_TRANSLATION_H_
