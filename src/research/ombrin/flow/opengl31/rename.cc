/*
 * Renames a shader's parameters and objects together with the references in its source. Rename
 * first changes the declared names and notes each old name with its new one, then has NameRewriter
 * replace the name in each reference by that table. Parameters and objects share the table, so a
 * name may occur only once among both.
 */
#include "research/ombrin/flow/opengl31/rename.h"

#include <algorithm>
#include <unordered_map>

#include "absl/strings/str_cat.h"
#include "research/ombrin/flow/opengl31/inline_rewrite.h"
#include "util/task/status_builder.h"

namespace research::ombrin::flow::opengl {
namespace {

using NewNames = std::unordered_map<std::string, std::string>;

// References stay references, to the new names.
class NameRewriter : public InlineRewrite {
 public:
  // Keeps a reference to the table, which must outlive the rewriter.
  explicit NameRewriter(const NewNames& new_names) : new_names_(new_names) {}

  RewriteStatus Rewrite(const std::string& reference,
                        std::string* output) const override {
    // The name ends at the first bracket or dot, or with the text. What follows is copied
    // unchanged, so a variable in an index keeps its name even if a parameter is called the same.
    const size_t end =
        std::min(reference.find_first_of("[."), reference.size());
    const auto found = new_names_.find(reference.substr(0, end));
    if (found == new_names_.end()) return RewriteStatus::kNotRecognized;
    absl::StrAppend(output, "$", found->second, reference.substr(end), "$");
    return RewriteStatus::kSuccess;
  }

 private:
  const NewNames& new_names_;
};

}  // namespace

// Calls new_name once per name, in order, so it may count. Its results are not compared with each
// other and have to be distinct. After an error, names changed so far stay changed.
util::Status Rename(
    const std::function<std::string(const std::string&)>& new_name,
    GeneratedCode* code) {
  NewNames new_names;
  for (Variable& parameter : code->parameters) {
    const std::string name = new_name(parameter.name);
    // The old name is the key, so this has to come before the parameter is given its new name.
    if (!new_names.emplace(parameter.name, name).second) {
      return util::InternalError("Parameter name already exists");
    }
    parameter.name = name;
  }
  for (auto& [object_name, object] : code->objects) {
    const std::string name = new_name(object_name);
    if (!new_names.emplace(object_name, name).second) {
      return util::InternalError("Object name already exists");
    }
    object_name = name;
  }
  const NameRewriter rewriter(new_names);
  return RewriteReferences(code->source_code, {&rewriter}, &code->source_code);
}

}  // namespace research::ombrin::flow::opengl
