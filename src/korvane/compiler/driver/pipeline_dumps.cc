/*
 * Writes a pipeline's programs, graphs and options to the dump folder without changing the
 * pipeline. The public dump functions do nothing if dump_path is empty; otherwise they build the
 * text and pass it to WriteDump, for programs mostly by way of WriteProgramText, which chooses the
 * file's name and ending. Graphs are the exception, as WritePipelineDot writes those files itself.
 */
#include "korvane/compiler/driver/pipeline_dumps.h"

#include <cctype>
#include <filesystem>
#include <sstream>

#include "absl/strings/match.h"
#include "absl/strings/str_cat.h"
#include "base/text_stream.h"
#include "base/vlog.h"
#include "korvane/compiler/driver/dump_file.h"
#include "korvane/compiler/representation/pipeline_stage.h"
#include "korvane/compiler/representation/pipeline_text.h"

namespace korvane::translation {
namespace {

namespace fs = std::filesystem;

std::string TextOf(const Pipeline& pipeline) {
  base::TextStream text;
  PrintPrograms(pipeline, {}, &text);
  return text.str();
}

// The first graph of an application can also be found next to its folder.
void WriteProgramText(const Pipeline& pipeline,
                      const TranslatorOptions& options, std::string_view suffix,
                      const std::string& text) {
  const bool is_visa = pipeline.GetProgramType() == PROGRAM_VISA;
  const fs::path path = GetDumpPath(
      options, absl::StrCat(GetDumpName(pipeline), ".", std::string(suffix),
                            is_visa ? ".visa" : ".pisa"));
  WriteDump(path, text);
  // The first parent_path() drops the file's name and the second its folder, so that a dump from
  // graph0 appears again one level up, under the same name.
  if (pipeline.GetProgramType() == PROGRAM_PISA &&
      absl::EndsWith(options.dump_path, "/graph0")) {
    WriteDump(path.parent_path().parent_path() / path.filename(), text);
  }
}

bool IsNameCharacter(char c) {
  // Without the cast, a negative char would be undefined behavior in isalnum. Dots and dollar
  // signs belong to names, so no part of "a.size" is replaced by the value of "size".
  return std::isalnum(static_cast<unsigned char>(c)) != 0 || c == '_' ||
         c == '.' || c == '$';
}

// Late-bound symbols exist without a value as yet, so GetSymbolValue may only be asked once this
// holds.
bool HasValue(const ProgramSymbolTable& symbols, const std::string& name) {
  return symbols.HasSymbol(name) && !symbols.IsLateBoundSymbol(name);
}

// Declarations keep their names.
std::string ResolveSymbols(const Program& program) {
  const ProgramSymbolTable& symbols = program.symbol_table();
  std::istringstream lines(program.ToString());
  std::string result;
  for (std::string line; std::getline(lines, line); result += "\n") {
    const bool is_declaration = absl::StartsWith(line, ".");
    // Cuts the line into runs of name characters and single other characters, and joins them again
    // in order. With size = 4, "size+1" becomes "4+1", while "size2" is a different word and
    // stays.
    for (size_t begin = 0, end; begin < line.size(); begin = end) {
      end = begin + 1;
      if (IsNameCharacter(line[begin])) {
        while (end < line.size() && IsNameCharacter(line[end])) ++end;
      }
      const std::string word = line.substr(begin, end - begin);
      result += !is_declaration && HasValue(symbols, word)
                    ? std::to_string(symbols.GetSymbolValue(word))
                    : word;
    }
  }
  return result;
}

}  // namespace

void DumpPipeline(const Pipeline& pipeline, const TranslatorOptions& options,
                  std::string_view suffix) {
  if (options.dump_path.empty()) return;
  WriteProgramText(pipeline, options, suffix, TextOf(pipeline));
}

void DumpInitialPipeline(const Pipeline& pipeline,
                         const TranslatorOptions& options) {
  // Has its own test of dump_path; the one below guards the second file.
  DumpPipeline(pipeline, options, "init");
  if (options.dump_path.empty()) return;
  WriteDump(GetDumpPath(options, GetDumpName(pipeline) + ".init"),
            TextOf(pipeline));
}

void DumpLoweredPipeline(const Pipeline& pipeline,
                         const TranslatorOptions& options,
                         std::string_view suffix) {
  if (options.dump_path.empty() || pipeline.GetProgramType() != PROGRAM_PISA) {
    return;
  }
  std::string text;
  // Stages that only transfer images have no program and are left out.
  for (const PipelineStage* stage : pipeline.compute_stages()) {
    text += ResolveSymbols(*stage->program());
  }
  WriteProgramText(pipeline, options, suffix, text);
}

void DumpPipelineGraphs(const Pipeline& pipeline,
                        const TranslatorOptions& options) {
  if (options.dump_path.empty()) return;
  const std::string path = GetDumpPath(options, GetDumpName(pipeline));
  // If the first graph can't be written, the simple one isn't tried.
  const bool is_written =
      WritePipelineDot(pipeline, /*is_simple=*/false, path + ".dot") &&
      WritePipelineDot(pipeline, /*is_simple=*/true, path + ".simple.dot");
  if (!is_written) VLOG(1) << "Cannot write " << path << ".dot";
}

void DumpOptions(const std::string& name, const TranslatorOptions& options) {
  if (options.dump_path.empty()) return;
  base::TextStream text;
  options.Print(text);
  WriteDump(GetDumpPath(options, name + ".translator_options.txt"), text.str());
}

std::string GetDumpName(const Pipeline& pipeline) {
  return pipeline.name().empty() ? "pipeline" : pipeline.name();
}

}  // namespace korvane::translation
