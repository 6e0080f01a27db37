#ifndef KORVANE_COMPILER_REPRESENTATION_ISA_SCANNER_H_
#define KORVANE_COMPILER_REPRESENTATION_ISA_SCANNER_H_

#include <cstddef>
#include <cstdint>
#include <string_view>

namespace korvane {

struct IsaToken {
  enum Type {
    kEnd,
    kUnknown,     // A character that begins no token.
    kOutOfRange,  // A number with too many digits.

    // Their value is what the word stands for.
    kMnemonic,       // Opcode
    kModifier,       // InstructionModifier
    kBufferType,     // ProgramBufferType
    kMappingType,    // common::hardware::LineBufferSizeType
    kElementType,    // ElementType
    kConstant,       // "pt", "null" and so on: SimpleOperandKind in `kind`.
    kNumberedWord,   // "src" and so on, a number follows: the same.
    kPatch,          // "patch", the same.
    kPosition,       // "x": the same, with the value 0.
    kRegister,       // "t3": the same, with the value 3.
    kDependency,     // "dep3": DependencyType in `kind`.
    kDirective,      // Directive
    kProgramHeader,  // ProgramType

    kInteger,
    kFloat,  // The value is the number's bits.

    // Their text is without brackets, colon and quotes.
    kSection,
    kLabel,
    kName,
    kString,

    kArrow,        // "<-"
    kPunctuation,  // The value is the character.
  };

  enum ElementType { kInt, kUint, kFloatingPoint };

  enum Directive {
    kBuffer,
    kBufferImageRegion,
    kExternalType,
    kSymbolBound,
    kPartition,
    kPartitionMinimumSize,
    kBufferMapping,
    kPositionalDirective,
    kProperty,
    kSet,
  };

  bool Is(char punctuation) const {
    return type == kPunctuation && value == punctuation;
  }

  Type type = kEnd;
  int32_t kind = 0;
  int64_t value = 0;
  std::string_view text;
  int32_t line = 1;
};

// Cuts the text of image processor programs into tokens. At each place it takes
// the longest one. Section headers and directives count only in the first
// column.
class IsaScanner {
 public:
  // The text must outlive the scanner and its tokens.
  explicit IsaScanner(std::string_view text) : text_(text) {}

  IsaToken Next();

 private:
  void SkipBlanksAndComments();
  bool IsAtLineStart() const {
    return position_ == 0 || text_[position_ - 1] == '\n';
  }
  IsaToken Match();

  std::string_view text_;
  size_t position_ = 0;
  // Of the letters, digits and what else labels have from there on. Kept, as a
  // long row of them may hold many tokens.
  size_t label_end_ = 0;
  int32_t line_ = 1;
};

}  // namespace korvane

#endif  // KORVANE_COMPILER_REPRESENTATION_ISA_SCANNER_H_
