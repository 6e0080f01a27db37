/*
 * Splits a text at its "$" signs, which puts the references at the odd indices, and offers each
 * one to the rewrites until one takes it. The result grows in a local string and reaches the
 * caller only when all references are replaced.
 */
#include "research/ombrin/flow/opengl31/inline_rewrite.h"

#include <utility>

#include "absl/strings/str_cat.h"
#include "absl/strings/str_split.h"
#include "util/task/status_builder.h"

namespace research::ombrin::flow::opengl {
namespace {

// `output` already holds the text before the reference, so the message of an error begins with it:
// "a $bad$ b" can report "a BAD".
util::Status RewriteReference(const std::string& reference,
                              const std::vector<const InlineRewrite*>& rewrites,
                              std::string* output) {
  for (const InlineRewrite* rewrite : rewrites) {
    switch (rewrite->Rewrite(reference, output)) {
      case RewriteStatus::kSuccess:
        return util::OkStatus();
      case RewriteStatus::kNotRecognized:
        break;
      case RewriteStatus::kError:
        return util::InternalError(absl::StrCat("Error while rewriting '$",
                                                reference, "$': ", *output));
    }
  }
  return util::NotFoundError(
      absl::StrCat("Didn't find inline rewrite for '$", reference, "$'"));
}

}  // namespace

util::Status RewriteReferences(
    const std::string& text, const std::vector<const InlineRewrite*>& rewrites,
    std::string* output) {
  // Plain text, reference, plain text, reference ... plain text.
  const std::vector<std::string> pieces = absl::StrSplit(text, '$');
  // An even number of pieces means an odd number of signs, so one is unclosed: "a $x b" gives two
  // pieces. An empty text gives one and passes.
  if (pieces.size() % 2 == 0) {
    return util::NotFoundError("Unable to find end of inline block");
  }
  std::string result = pieces[0];
  for (size_t i = 1; i < pieces.size(); i += 2) {
    // The replacement is not split again, so "$" signs in it stay as they are.
    RETURN_IF_ERROR(RewriteReference(pieces[i], rewrites, &result));
    result += pieces[i + 1];
  }
  *output = std::move(result);
  return util::OkStatus();
}

}  // namespace research::ombrin::flow::opengl
