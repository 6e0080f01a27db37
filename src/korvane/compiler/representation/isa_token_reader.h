#ifndef KORVANE_COMPILER_REPRESENTATION_ISA_TOKEN_READER_H_
#define KORVANE_COMPILER_REPRESENTATION_ISA_TOKEN_READER_H_

#include <cstddef>
#include <cstdint>
#include <string>
#include <string_view>

#include "korvane/compiler/representation/isa_enums.h"
#include "korvane/compiler/representation/isa_scanner.h"

namespace korvane {

// Reads the text of programs token by token. Parsers ask for what they expect
// and stop at the first "false": the reader then knows what is wrong and in
// which line.
//
//   std::string name;
//   int32_t value;
//   if (!text.ReadName(&name) || !text.Expect('=')) return false;
//   if (!text.ReadInteger(&value)) return false;
//   if (value < 0) return text.Fail("Negative size");
class IsaTokenReader {
 public:
  // The text must outlive the reader.
  explicit IsaTokenReader(std::string_view text) : text_(text), scanner_(text) {
    Advance();
  }

  // The next one, not read yet.
  const IsaToken& token() const { return token_; }
  void Advance();

  // These read the token only if it fits.
  bool Accept(IsaToken::Type type);
  bool Accept(char punctuation);

  // The others fail if it doesn't.
  bool Expect(char punctuation);
  bool ReadToken(IsaToken::Type type, IsaToken* token);
  bool ReadName(std::string* name);
  // With or without a sign. The first of 32 bits is one, too.
  bool ReadInteger(int32_t* value);
  bool ReadInteger(int64_t* value);
  // "[0..-1]"
  bool ReadRange(int64_t* first, int64_t* last);
  // Adds it to the others.
  bool ReadModifier(InstructionModifiers* modifiers);

  // From here on, Fail() blames the line of this token.
  void BeginStatement() { statement_line_ = token_.line; }
  // Always false.
  bool Fail(const std::string& message) {
    return Fail(statement_line_, message);
  }
  // Tells what stands there, too.
  bool FailAtToken(const std::string& message = "syntax error");
  // What stands there from a punctuation to another one in the same line.
  std::string Quote(const IsaToken& first, char last) const;
  // "Line 3: syntax error at "= t1;"". Empty if nothing has failed.
  const std::string& error() const { return error_; }

 private:
  bool Fail(int32_t line, const std::string& message);

  const std::string_view text_;
  IsaScanner scanner_;
  IsaToken token_;
  // Of the token, or of unknown characters before it.
  size_t place_ = 0;
  int32_t line_ = 1;
  int32_t statement_line_ = 1;
  std::string error_;
};

}  // namespace korvane

#endif  // KORVANE_COMPILER_REPRESENTATION_ISA_TOKEN_READER_H_
