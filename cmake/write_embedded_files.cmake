# The build step of QuillEmbedFiles.cmake.

set(contents "")
set(entries "")
set(index 0)
foreach(name path IN ZIP_LISTS NAMES PATHS)
  file(READ ${path} bytes HEX)
  file(MD5 ${path} md5)
  # As a string, a file compiles much faster than as a list of numbers.
  string(REGEX REPLACE ".." "\\\\x\\0" bytes "${bytes}")
  string(REGEX REPLACE ".." "0x\\0, " md5 "${md5}")
  # Models are read in place.
  string(APPEND contents
    "alignas(16) const uint8_t file_${index}[] = \"${bytes}\";\n")
  string(APPEND entries
    "    {\"${name}\", file_${index}, sizeof(file_${index}) - 1, {${md5}}},\n")
  math(EXPR index "${index} + 1")
endforeach()
file(WRITE ${OUTPUT} "// Made by write_embedded_files.cmake.
#include \"${HEADER}\"

#include <cstdint>

namespace {

${contents}
}  // namespace

const wireless_android_camera::common::EmbeddedFile ${TABLE}[] = {
${entries}    {}};
")
