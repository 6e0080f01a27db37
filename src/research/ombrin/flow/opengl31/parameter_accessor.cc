/*
 * Resolves references to named shader parameters, either to uniforms or to GLSL literals,
 * depending on inline_values_. Parse splits a reference into name, index and field; Rewrite looks
 * the name up among the parameters added so far and checks the rest against the value's type.
 * Describe turns a value into a GLSL type and literals, which both the rewriting and the
 * declarations use. Parameters have to be added before references to them are rewritten, or these
 * count as not recognized.
 */
#include "research/ombrin/flow/opengl31/parameter_accessor.h"

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <utility>
#include <variant>

#include "absl/strings/str_cat.h"
#include "absl/strings/str_format.h"
#include "absl/strings/str_join.h"

namespace research::ombrin::flow::opengl {
namespace {

std::string Literal(int32_t value) { return absl::StrCat(value); }
// The suffix makes the literal unsigned, as in "7u".
std::string Literal(uint32_t value) { return absl::StrCat(value, "u"); }
// Nine digits tell any two floats apart.
std::string Literal(float value) { return absl::StrFormat("%#.9gf", value); }

// A value as GLSL sees it.
struct GlslValue {
  const char* type;  // Of a list, that of the elements.
  // For a list this is the size of one pair, 2, and not the number of pairs. So "offsets[i].y"
  // passes the check of fields in Rewrite and "offsets[i].z" does not.
  size_t component_count;
  std::vector<std::string> elements;  // Components, or the pairs of a list.
};

// Scalars come out bare, vectors as constructor calls such as "ivec2(64,-48)". Lists must not come
// here, as their elements are pairs and not components.
std::string LiteralOf(const GlslValue& value) {
  if (value.component_count == 1) return value.elements[0];
  return absl::StrCat(value.type, "(", absl::StrJoin(value.elements, ","), ")");
}

// Visitor for Variable::Value: a type added to that variant needs an overload here as well.
struct Describer {
  GlslValue operator()(int32_t v) const { return {"int", 1, {Literal(v)}}; }
  GlslValue operator()(uint32_t v) const { return {"uint", 1, {Literal(v)}}; }
  GlslValue operator()(float v) const { return {"float", 1, {Literal(v)}}; }
  GlslValue operator()(const int2& v) const { return Pair("ivec2", v); }
  GlslValue operator()(const float2& v) const { return Pair("vec2", v); }
  GlslValue operator()(const int4& v) const { return Four("ivec4", v); }
  GlslValue operator()(const uint4& v) const { return Four("uvec4", v); }
  GlslValue operator()(const float4& v) const { return Four("vec4", v); }
  GlslValue operator()(const std::vector<int2>& pairs) const {
    GlslValue value = {"ivec2", 2, {}};
    for (const int2& pair : pairs) {
      // Each pair is a complete constructor call, so joining the elements with commas gives the
      // body of an array.
      value.elements.push_back(LiteralOf(Pair("ivec2", pair)));
    }
    return value;
  }

 private:
  template <typename T>
  static GlslValue Pair(const char* type, const T& v) {
    return {type, 2, {Literal(v.x), Literal(v.y)}};
  }
  template <typename T>
  static GlslValue Four(const char* type, const T& v) {
    return {type, 4, {Literal(v.x), Literal(v.y), Literal(v.z), Literal(v.w)}};
  }
};

GlslValue Describe(const Variable::Value& value) {
  return std::visit(Describer(), value);
}

bool IsList(const Variable& parameter) {
  return std::holds_alternative<std::vector<int2>>(parameter.value);
}

// "name", "name.x", "name[index]" or "name[index].x".
struct Reference {
  std::string name;
  std::string index;
  std::string field;  // With the dot.
};

// The name is empty if the text makes no sense.
Reference Parse(const std::string& text) {
  const size_t bracket = text.find('[');
  if (bracket == std::string::npos) {
    // Without a dot, find() returns npos, which min() turns into the length: the name is then the
    // whole text and the field stays empty.
    const size_t dot = std::min(text.find('.'), text.size());
    return {text.substr(0, dot), "", text.substr(dot)};
  }
  // The last bracket closes the index, so an index may hold brackets itself: "a[b[0]].x" gives
  // "a", "b[0]" and ".x".
  const size_t end = text.rfind(']');
  if (end == std::string::npos || end < bracket) return {};
  return {text.substr(0, bracket), text.substr(bracket + 1, end - bracket - 1),
          text.substr(end + 1)};
}

// The number of the component that a field such as ".x" names, or -1.
int ComponentOf(const std::string& field) {
  // Takes a single letter, so a swizzle such as ".xy" gives -1 and is refused by Rewrite.
  if (field.size() != 2 || field[0] != '.') return -1;
  const size_t component = std::string("xyzw").find(field[1]);
  return component == std::string::npos ? -1 : static_cast<int>(component);
}

RewriteStatus Fail(const char* error, std::string* output) {
  *output += error;
  return RewriteStatus::kError;
}

}  // namespace

util::Status ParameterAccessor::AddParameter(Variable parameter) {
  // Rewrite stops at the first parameter that has the name, so a second one could not be reached.
  for (const Variable& other : parameters_) {
    if (other.name == parameter.name) {
      return util::InternalError("There is a parameter with the same name");
    }
  }
  parameters_.push_back(std::move(parameter));
  return util::OkStatus();
}

RewriteStatus ParameterAccessor::Rewrite(const std::string& text,
                                         std::string* output) const {
  const Reference reference = Parse(text);
  if (reference.name.empty()) return Fail("INVALID_SYNTAX", output);
  const auto parameter = std::find_if(
      parameters_.begin(), parameters_.end(),
      [&reference](const Variable& p) { return p.name == reference.name; });
  // Comes before the checks of index and field, because an unknown name such as "weights[i, j]"
  // may belong to another rewriter and is no error here.
  if (parameter == parameters_.end()) return RewriteStatus::kNotRecognized;

  const bool is_list = IsList(*parameter);
  if (!reference.index.empty() && !is_list) {
    return Fail("INVALID_ACCESS_BY_INDEX", output);
  }
  const GlslValue value = Describe(parameter->value);
  const int component = ComponentOf(reference.field);
  // Scalars have no fields, and a vector must have the component: ".z" is number 2, too high for
  // an ivec2 with its 2 components.
  if (!reference.field.empty() &&
      (component < 0 || value.component_count == 1 ||
       component >= static_cast<int>(value.component_count))) {
    return Fail("INVALID_ACCESS_BY_FIELD", output);
  }

  // After the checks above, a negative component means that there is no field, so the whole value
  // is wanted. Lists go on below, as an index such as "i + 1" has its value only when the shader
  // runs.
  if (inline_values_ && !is_list) {
    *output += component < 0 ? LiteralOf(value) : value.elements[component];
    return RewriteStatus::kSuccess;
  }
  *output += parameter->name;
  if (!reference.index.empty()) {
    absl::StrAppend(output, "[", reference.index, "]");
  }
  *output += reference.field;
  return RewriteStatus::kSuccess;
}

std::vector<Variable> ParameterAccessor::GetUniformParameters() const {
  // With inlined values even the lists are left out; GetConstDeclarations covers those.
  return inline_values_ ? std::vector<Variable>() : parameters_;
}

std::string ParameterAccessor::GetUniformParameterDeclarations() const {
  std::string declarations;
  for (const Variable& parameter : GetUniformParameters()) {
    const GlslValue value = Describe(parameter.value);
    absl::StrAppend(&declarations, "uniform ", value.type, " ", parameter.name);
    if (IsList(parameter)) {
      absl::StrAppend(&declarations, "[", value.elements.size(), "]");
    }
    declarations += ";\n";
  }
  return declarations;
}

// Does not look at inline_values_, so the caller must ask for this only when values are inlined.
// Otherwise the same names are declared as uniforms too.
std::string ParameterAccessor::GetConstDeclarations() const {
  std::string declarations;
  for (const Variable& parameter : parameters_) {
    if (!IsList(parameter)) continue;
    const GlslValue value = Describe(parameter.value);
    absl::StrAppend(&declarations, "const ", value.type, " ", parameter.name,
                    "[] = ", value.type, "[", value.elements.size(), "](",
                    absl::StrJoin(value.elements, ","), ");\n");
  }
  return declarations;
}

}  // namespace research::ombrin::flow::opengl
