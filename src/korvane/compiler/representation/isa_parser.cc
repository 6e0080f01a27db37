/*
 * Turns a text into programs, one for each [name] section. A section is read statement by
 * statement: labels are defined here, directives go to IsaDeclarationParser and instructions to
 * IsaInstructionParser. One token reader runs through the whole text and keeps the error, which
 * ParsePrograms() turns into a status; after an error, the programs already read are dropped, too.
 */
#include "korvane/compiler/representation/isa_parser.h"

#include <cstddef>
#include <cstdint>
#include <limits>
#include <string>
#include <utility>

#include "absl/strings/str_cat.h"
#include "korvane/compiler/representation/isa_declaration_parser.h"
#include "korvane/compiler/representation/isa_instruction_parser.h"
#include "korvane/compiler/representation/isa_token_reader.h"
#include "korvane/compiler/representation/very_large_instruction_word.h"

namespace korvane {
namespace {

using ProgramList = std::vector<std::unique_ptr<Program>>;

// One function for each construct of the language. Null and false mean that the
// text has an error, which the reader then tells.

std::unique_ptr<Instruction> ParseWord(IsaTokenReader* text, Program* program) {
  IsaInstructionParser parser(text, program);
  auto word = std::make_unique<VeryLargeInstructionWord>();
  word->set_program(program);
  word->set_source_line(text->token().line);
  // Slots are separated by |. The ; that ends the word is left to ParseStatement().
  do {
    std::unique_ptr<Instruction> instruction = parser.Parse();
    if (instruction == nullptr) return nullptr;
    word->AddSlot(instruction.release());
  } while (text->Accept('|'));
  return word;
}

bool ParseLabel(IsaTokenReader* text, Program* program) {
  const std::string name(text->token().text);
  // Labels share their names with the program's other symbols, so any symbol of that name is in
  // the way.
  if (program->HasSymbol(name)) {
    return text->Fail("Second definition of " + name);
  }
  program->DefineLabel(name);
  text->Advance();
  return true;
}

bool ParseStatement(IsaTokenReader* text, Program* program) {
  text->BeginStatement();
  if (text->token().type == IsaToken::kLabel) return ParseLabel(text, program);
  if (text->token().type == IsaToken::kDirective) {
    return IsaDeclarationParser(text, program).Parse();
  }
  const int32_t line = text->token().line;
  // In a PISA program each instruction statement becomes a word, even with a single slot.
  std::unique_ptr<Instruction> instruction =
      program->Type() == PROGRAM_PISA
          ? ParseWord(text, program)
          : IsaInstructionParser(text, program).Parse();
  if (instruction != nullptr && text->Expect(';')) {
    program->AppendInstruction(instruction.release());
    return true;
  }
  if (text->token().line > line) {
    text->FailAtToken(
        absl::StrCat("syntax error: line ", line, " has no ; and goes on"));
  }
  return false;
}

std::unique_ptr<Program> ParseSection(IsaTokenReader* text) {
  if (text->token().type != IsaToken::kSection) {
    text->FailAtToken("syntax error: no [name] before the program");
    return nullptr;
  }
  const IsaToken name = text->token();
  text->Advance();
  auto program = std::make_unique<Program>();
  program->set_name(std::string(name.text));
  // A name alone makes an empty program if the text ends or another section follows. Behind a
  // header there must be at least one statement.
  if (text->token().type == IsaToken::kProgramHeader) {
    program->set_type(static_cast<ProgramType>(text->token().value));
    text->Advance();
    do {
      if (!ParseStatement(text, program.get())) return nullptr;
    } while (text->token().type != IsaToken::kEnd &&
             text->token().type != IsaToken::kSection);
  } else if (text->token().type != IsaToken::kEnd &&
             text->token().type != IsaToken::kSection) {
    text->FailAtToken("syntax error: no !visa behind the name, but code");
    return nullptr;
  }
  // Comes after the last statement, because parsing takes operands from the program until then.
  program->CloseOperandPools();
  const ProgramProperties& properties = program->properties();
  // Comparing the two answers refuses exactly one alignment; both or neither pass.
  if (properties.HasIntegerProperty(kStartAddressAlignmentX) !=
      properties.HasIntegerProperty(kStartAddressAlignmentY)) {
    text->Fail("Start addresses are aligned along one axis only");
    return nullptr;
  }
  return program;
}

util::StatusOr<ProgramList> ParsePrograms(std::string_view string,
                                          size_t most_programs) {
  IsaTokenReader text(string);
  ProgramList programs;
  do {
    std::unique_ptr<Program> program = ParseSection(&text);
    if (program == nullptr) return util::InvalidArgumentError(text.error());
    programs.push_back(std::move(program));
  } while (text.token().type != IsaToken::kEnd &&
           programs.size() < most_programs);
  // Text left over once most_programs is reached is an error, so ParseProgramFromString() refuses
  // a second section.
  if (text.token().type != IsaToken::kEnd) text.FailAtToken();
  if (!text.error().empty()) return util::InvalidArgumentError(text.error());
  return programs;
}

}  // namespace

util::StatusOr<ProgramList> ParseProgramsFromString(std::string_view text) {
  return ParsePrograms(text, std::numeric_limits<size_t>::max());
}

util::StatusOr<std::unique_ptr<Program>> ParseProgramFromString(
    std::string_view text) {
  auto programs = ParsePrograms(text, 1);
  if (!programs.ok()) return programs.status();
  // The list has a first element, because ParsePrograms() adds at least one program before it
  // succeeds.
  return std::move(programs->front());
}

}  // namespace korvane
