#ifndef KORVANE_COMPILER_REPRESENTATION_ISA_DECLARATION_PARSER_H_
#define KORVANE_COMPILER_REPRESENTATION_ISA_DECLARATION_PARSER_H_

#include <cstdint>
#include <string>
#include <vector>

#include "korvane/compiler/representation/isa_token_reader.h"
#include "korvane/compiler/representation/program.h"

namespace korvane {

// Reads what a program's text declares: buffers, symbols, properties. These
// lines begin with a directive, such as ".set". Used by isa_parser.h.
class IsaDeclarationParser {
 public:
  IsaDeclarationParser(IsaTokenReader* text, Program* program)
      : text_(*text), program_(*program) {}

  // Reads one, and tells the program. False after an error.
  bool Parse();

 private:
  bool ParseBuffer();
  bool ParseAccess(ProgramBuffer* buffer);
  bool ParseBufferMapping();
  bool ParseMappedSize(LineBufferMapping* mapping);
  bool ParseMappedNumber(int32_t* value);
  bool ParseBufferImageRegion();
  bool ParseSet();
  bool DefineSymbol(const SymbolInfo& symbol);
  bool ParseProperty();
  bool ParseStrings(std::vector<std::string>* strings);
  bool ParseExternalType();
  bool ParsePartition();
  bool ParsePartitionMinimumSize();
  bool ParseSymbolBound();
  bool ParsePositionalDirective();
  bool CheckIsNoLabel(const std::string& name);
  // What is defined again must be the same.
  bool CheckIsNew(const std::string& name, SymbolKind kind);

  IsaTokenReader& text_;
  Program& program_;
};

}  // namespace korvane

#endif  // KORVANE_COMPILER_REPRESENTATION_ISA_DECLARATION_PARSER_H_
