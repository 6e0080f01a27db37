#ifndef RESEARCH_OMBRIN_FLOW_OPENGL31_TEST_UTIL_H_
#define RESEARCH_OMBRIN_FLOW_OPENGL31_TEST_UTIL_H_

#include <string>
#include <vector>

#include "research/ombrin/flow/opengl31/gl_buffer.h"
#include "research/ombrin/flow/opengl31/gl_program.h"

// GL objects for tests. What cannot be made ends the test program.
namespace research::ombrin::flow::opengl {

// A compute shader with workgroups of one invocation. Its source lacks only the
// lines that say so.
GlShader CompileShader(const std::string& source);

GlBuffer MakeBuffer(const std::vector<float>& data);
std::vector<float> ContentsOf(const GlBuffer& buffer);

}  // namespace research::ombrin::flow::opengl

#endif  // RESEARCH_OMBRIN_FLOW_OPENGL31_TEST_UTIL_H_
