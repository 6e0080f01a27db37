/*
 * Keeps the buffers and textures of a shader and writes the GLSL that declares, reads and writes
 * them. AddObject settles the type of an object, puts the extents in front of a constant buffer's
 * bytes and stores it. Rewrite then parses a reference, finds its object by name and writes either
 * an image call or an access to the data array. For buffers, BufferMembers, PrependExtents and
 * PlaceInBuffer must agree on the members w and h and on where the elements begin. Objects must be
 * added before the references to them are rewritten.
 */
#include "research/ombrin/flow/opengl31/object_accessor.h"

#include <algorithm>
#include <cstddef>
#include <cstring>
#include <utility>
#include <variant>

#include "absl/strings/ascii.h"
#include "absl/strings/str_cat.h"
#include "absl/strings/str_join.h"
#include "absl/strings/str_split.h"
#include "absl/strings/string_view.h"

namespace research::ombrin::flow::opengl {
namespace {

// How GLSL calls an element of four components.
struct GlslType {
  DataType type;
  const char* image_format;
  const char* precision;
  // Stands before "image", so that unsigned textures become uimage2D and signed ones iimage2D.
  const char* image_prefix;
  // Half floats are packed in pairs, so four of them fit into the two integers of a uvec2.
  const char* buffer_element;
};

constexpr GlslType kGlslTypes[] = {
    {DataType::kFloat16, "rgba16f", "mediump", "", "uvec2"},
    {DataType::kFloat32, "rgba32f", "highp", "", "vec4"},
    {DataType::kUint16, "rgba16ui", "mediump", "u", "unknown"},
    {DataType::kInt16, "rgba16i", "mediump", "i", "unknown"},
    {DataType::kUint32, "rgba32ui", "highp", "u", "uvec4"},
    {DataType::kInt32, "rgba32i", "highp", "i", "ivec4"}};

// GLSL has no type of this name, so an unsupported data type shows itself when the shader is
// compiled.
constexpr GlslType kUnknownGlslType = {DataType::kUnknown, "unknown", "unknown",
                                       "unknown", "unknown"};

const GlslType& GlslTypeOf(DataType type) {
  const auto found =
      std::find_if(std::begin(kGlslTypes), std::end(kGlslTypes),
                   [type](const GlslType& t) { return t.type == type; });
  return found == std::end(kGlslTypes) ? kUnknownGlslType : *found;
}

// The leading space belongs to the result, because the text is appended right after a closing
// parenthesis.
const char* Qualifier(AccessType access) {
  switch (access) {
    case AccessType::kRead:
      return " readonly";
    case AccessType::kWrite:
      return " writeonly";
    case AccessType::kReadWrite:
      // Promises the GLSL compiler that the shader reaches this memory through no other variable.
      return " restrict";
  }
  return " unknown_access";
}

// Relies on the alternatives of Object::Size standing in the order of one, two and three extents.
size_t ExtentCount(const Object& object) { return object.size.index() + 1; }

// The members of a buffer in front of its elements, by its number of extents.
const char* BufferMembers(size_t extent_count) {
  // The members p1 and p2 make the header 16 bytes long for every element type. Without them the
  // elements of a uvec2 buffer would begin at byte 8, not where PrependExtents puts them. With two
  // extents a lone w is enough, as the alignment of the elements leaves the gap.
  switch (extent_count) {
    case 2:
      return "int w; ";
    case 3:
      return "int w; int h; int p1; int p2; ";
    default:
      return "";
  }
}

// Fills these members. The elements begin at a multiple of their size.
void PrependExtents(Object* object) {
  auto* const data = std::get_if<Object::Data>(&object->object);
  // Objects that only refer to memory have no bytes here to extend. With one extent there is no
  // header, since an index needs no width.
  if (data == nullptr || ExtentCount(*object) == 1) return;
  const uint3 extents = ExtentsOf(object->size);
  const uint32_t members[] = {extents.x, extents.y, 0, 0};
  Object::Data header(sizeof(members));
  std::memcpy(header.data(), members, sizeof(members));
  // With two extents the header is as long as one element: 8 bytes for half floats, which keeps
  // just the width and height, and 16 for types of 32 bits.
  if (ExtentCount(*object) == 2) header.resize(SizeOf(object->data_type) * 4);
  data->insert(data->begin(), header.begin(), header.end());
}

// "name[index, index]"
struct Element {
  std::string name;
  std::vector<std::string> indices;
};

// The name is empty if the text makes no sense.
Element ParseElement(absl::string_view text) {
  const size_t bracket = text.find('[');
  // The search comes first, so an empty text returns before back() could read it.
  if (bracket == absl::string_view::npos || text.back() != ']') return {};
  // Leaves out both brackets: in "in[i]" the bracket is at 2 and the size is 5, so one character
  // from position 3 remains.
  const absl::string_view indices =
      text.substr(bracket + 1, text.size() - bracket - 2);
  // Blank pieces are dropped, but spaces around an index stay and reach the GLSL. Each comma
  // starts a new index, even one within a function call.
  return {std::string(text.substr(0, bracket)),
          absl::StrSplit(indices, ',', absl::SkipWhitespace())};
}

// GLSL for the place that indices mean, or nothing if their number is wrong.
std::string PlaceInTexture(const Object& object,
                           const std::vector<std::string>& indices) {
  if (indices.size() != ExtentCount(object)) return "";
  // GLSL ES has no images of one dimension, so a line is an image with a height of one.
  if (indices.size() == 1) return absl::StrCat("ivec2(", indices[0], ", 0)");
  return absl::StrCat("ivec", indices.size(), "(", absl::StrJoin(indices, ", "),
                      ")");
}

std::string PlaceInBuffer(const std::string& name, const Object& object,
                          const std::vector<std::string>& indices) {
  // A single index counts through the elements and is right for any number of extents, so this
  // comes before the comparison.
  if (indices.size() == 1) return indices[0];
  if (indices.size() != ExtentCount(object)) return "";
  const std::string row =
      indices.size() == 2
          ? indices[1]
          : absl::StrCat(indices[1], " + ", name, ".h * (", indices[2], ")");
  // The first index runs fastest. For extents of {5, 2, 2}, the indices 3, 1, 1 give 3 + 5 * (1 +
  // 2 * 1) = 18 of 20 elements. The parentheses keep an index such as "k + 1" together when it is
  // multiplied.
  return absl::StrCat(indices[0], " + ", name, ".w * (", row, ")");
}

std::string Load(const std::string& name, const Object& object,
                 const std::string& place) {
  if (object.object_type == ObjectType::kTexture) {
    return absl::StrCat("imageLoad(", name, ", ", place, ")");
  }
  // Image calls convert half floats by themselves, but a buffer yields the packed integers, which
  // must be unpacked.
  const std::string element = absl::StrCat(name, ".data[", place, "]");
  return object.data_type == DataType::kFloat16
             ? absl::StrCat("Vec4FromHalf(", element, ")")
             : element;
}

// The mirror image of Load, with the value packed for buffers of half floats. It adds no
// semicolon.
std::string Store(const std::string& name, const Object& object,
                  const std::string& place, absl::string_view value) {
  if (object.object_type == ObjectType::kTexture) {
    return absl::StrCat("imageStore(", name, ", ", place, ", ", value, ")");
  }
  const std::string element = absl::StrCat(name, ".data[", place, "] = ");
  return object.data_type == DataType::kFloat16
             ? absl::StrCat(element, "Vec4ToHalf(", value, ")")
             : absl::StrCat(element, value);
}

// Puts the error word where the GLSL would have gone, so the output tells what was wrong.
RewriteStatus Fail(const char* error, std::string* output) {
  *output += error;
  return RewriteStatus::kError;
}

}  // namespace

ObjectAccessor::ObjectAccessor(const GpuInfo& gpu_info,
                               ObjectType preferred_type)
    // Mesa and ANGLE, which also run Mali GPUs, refuse what that one wants.
    : has_mali_compiler_(gpu_info.vendor_name == "ARM"),
      max_texture_size_(gpu_info.max_texture_size),
      max_3d_texture_size_(gpu_info.max_3d_texture_size),
      preferred_type_(preferred_type) {}

// Refuses a second object of the same name, because references find their object by name alone.
// The object is taken by value, so the changes below do not touch the caller's.
util::Status ObjectAccessor::AddObject(const std::string& name, Object object) {
  if (Find(name) != nullptr) {
    return util::InternalError("There is an object with the same name");
  }
  // A type that the caller has set is kept. This must be settled before the next step, as only
  // buffers get a header.
  if (object.object_type == ObjectType::kUnknown) {
    object.object_type = TypeFor(object);
  }
  if (object.object_type == ObjectType::kBuffer) PrependExtents(&object);
  // The number of objects so far is also the index at which this one is stored, so the numbers
  // have no gaps.
  object.binding = objects_.size();
  objects_.push_back({name, std::move(object)});
  return util::OkStatus();
}

ObjectType ObjectAccessor::TypeFor(const Object& object) const {
  if (preferred_type_ != ObjectType::kTexture ||
      !std::holds_alternative<Object::Data>(object.object)) {
    return ObjectType::kBuffer;
  }
  const uint3 extents = ExtentsOf(object.size);
  // The largest extent decides, with a limit of its own for three extents. If the limits are 100
  // and 10, {100, 100} becomes a texture but {1, 1, 11} a buffer.
  const uint32_t limit =
      ExtentCount(object) == 3 ? max_3d_texture_size_ : max_texture_size_;
  return std::max({extents.x, extents.y, extents.z}) <= limit
             ? ObjectType::kTexture
             : ObjectType::kBuffer;
}

// The pointer leads into the vector and may dangle after the next AddObject, so it is for
// immediate use only.
const ObjectAccessor::NamedObject* ObjectAccessor::Find(
    const std::string& name) const {
  for (const NamedObject& object : objects_) {
    if (object.name == name) return &object;
  }
  return nullptr;
}

RewriteStatus ObjectAccessor::Rewrite(const std::string& reference,
                                      std::string* output) const {
  // Splits at the first equals sign only, so the value may contain others, as in "a == b". One
  // side means a read and two mean a write. A blank reference has no sides at all.
  const std::vector<absl::string_view> sides = absl::StrSplit(
      reference, absl::MaxSplits('=', 1), absl::SkipWhitespace());
  if (sides.empty()) return RewriteStatus::kNotRecognized;
  const Element element = ParseElement(absl::StripAsciiWhitespace(sides[0]));
  if (element.name.empty()) {
    return Fail("UNABLE_TO_PARSE_INDEXED_ELEMENT", output);
  }
  // An unknown name is no error: the output stays untouched and the status says that the reference
  // belongs to something else.
  const NamedObject* const found = Find(element.name);
  if (found == nullptr) return RewriteStatus::kNotRecognized;

  const Object& object = found->object;
  const std::string place =
      object.object_type == ObjectType::kTexture
          ? PlaceInTexture(object, element.indices)
          : PlaceInBuffer(element.name, object, element.indices);
  // Buffers are written with one index.
  const bool has_too_many = sides.size() == 2 && element.indices.size() > 1 &&
                            object.object_type == ObjectType::kBuffer;
  // An empty place means that the number of indices did not match the extents.
  if (place.empty() || has_too_many) {
    return Fail("WRONG_NUMBER_OF_INDICES", output);
  }
  *output += sides.size() == 1 ? Load(element.name, object, place)
                               : Store(element.name, object, place,
                                       absl::StripAsciiWhitespace(sides[1]));
  return RewriteStatus::kSuccess;
}

// Returns copies, including the bytes of the constants with their headers, in the order of the
// binding points.
std::vector<Object> ObjectAccessor::GetObjects() const {
  std::vector<Object> objects;
  for (const NamedObject& object : objects_) objects.push_back(object.object);
  return objects;
}

std::string ObjectAccessor::GetObjectDeclarations() const {
  std::string declarations;
  for (const auto& [name, object] : objects_) {
    const GlslType& type = GlslTypeOf(object.data_type);
    const size_t extent_count = ExtentCount(object);
    // Objects with one extent are declared as 2D images too, which fits the ivec2 that
    // PlaceInTexture writes for them.
    if (object.object_type == ObjectType::kTexture) {
      absl::StrAppend(&declarations, "layout(", type.image_format,
                      ", binding = ", object.binding, ")",
                      Qualifier(object.access), " uniform ", type.precision,
                      " ", type.image_prefix, "image",
                      extent_count == 3 ? "3D " : "2D ", name, ";\n");
    } else {
      // Mali's compiler wants no "readonly" here, but in functions.
      const bool is_plain =
          has_mali_compiler_ && object.access == AccessType::kRead;
      // The binding number makes the name of the block unique, while the object's own name becomes
      // the instance, so that elements are reached as name.data. The array without a size has to
      // be the last member.
      absl::StrAppend(&declarations, "layout(binding = ", object.binding, ")",
                      is_plain ? "" : Qualifier(object.access), " buffer B",
                      object.binding, " { ", BufferMembers(extent_count),
                      type.buffer_element, " data[]; } ", name, ";\n");
    }
  }
  return declarations;
}

std::string ObjectAccessor::GetFunctionsDeclarations() const {
  const char* const qualifier = has_mali_compiler_ ? "readonly " : "";
  // The first integer holds x and y and the second z and w. Both functions must keep this order,
  // or values would come back with their components swapped.
  return absl::StrCat(
      "vec4 Vec4FromHalf(in ", qualifier,
      "uvec2 v) { return vec4(unpackHalf2x16(v.x), unpackHalf2x16(v.y)); }\n",
      "uvec2 Vec4ToHalf(in ", qualifier,
      "vec4 v) { return uvec2(packHalf2x16(v.xy), packHalf2x16(v.zw)); }\n");
}

}  // namespace research::ombrin::flow::opengl
