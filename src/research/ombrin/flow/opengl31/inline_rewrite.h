#ifndef RESEARCH_OMBRIN_FLOW_OPENGL31_INLINE_REWRITE_H_
#define RESEARCH_OMBRIN_FLOW_OPENGL31_INLINE_REWRITE_H_

#include <cstdint>
#include <string>
#include <vector>

#include "util/task/status.h"

// Shader sources refer to parameters, buffers and textures by names between "$"
// signs, whatever form these take in the end:
//
//   value_0 += $weights[i, gid.z]$ * $multiplier$;
//   $output_data_0[linear_index] = value_0$;
namespace research::ombrin::flow::opengl {

enum class RewriteStatus : int32_t {
  kSuccess = 0,
  kNotRecognized = 1,  // The name belongs to somebody else.
  kError = 2,
};

class InlineRewrite {
 public:
  virtual ~InlineRewrite() = default;

  // Appends what shall stand in the place of a reference, which comes without
  // its "$" signs. With an error, appends what is wrong.
  virtual RewriteStatus Rewrite(const std::string& reference,
                                std::string* output) const = 0;
};

// Asks the rewrites in order about each reference. After a failure `output` is
// unchanged.
util::Status RewriteReferences(
    const std::string& text, const std::vector<const InlineRewrite*>& rewrites,
    std::string* output);

}  // namespace research::ombrin::flow::opengl

#endif  // RESEARCH_OMBRIN_FLOW_OPENGL31_INLINE_REWRITE_H_
