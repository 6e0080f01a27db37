# quill_embed_files(shader_files.cc
#   TABLE wireless_android_camera::lib_face::kShaderFiles
#   HEADER wireless/android/camera/lib_face/shader_files.h
#   FILES shaders/basic.vert shaders/blur.frag
#   OPTIONAL_FOLDER ${QUILL_DATA_DIR}/lib_face)
#
# Writes a source file with the contents of other files, for a unit that names it
# among its SRCS and common::embedded_file among its DEPS. The header declares the
# table:
#
#   extern const common::EmbeddedFile kShaderFiles[];
#
# FILES are found by their name without folders. The optional folder adds every file
# that it has at the time of the build, by its path from there.

set(QUILL_DATA_DIR ${PROJECT_SOURCE_DIR}/data CACHE PATH
  "Folder with models and weights that become part of the library if they are there")

function(quill_embed_files output)
  cmake_parse_arguments(PARSE_ARGV 1 arg "" "TABLE;HEADER;OPTIONAL_FOLDER" "FILES")
  if(arg_UNPARSED_ARGUMENTS)
    message(FATAL_ERROR "${output}: unknown arguments ${arg_UNPARSED_ARGUMENTS}")
  endif()
  set(names)
  set(paths)
  foreach(file IN LISTS arg_FILES)
    cmake_path(GET file FILENAME name)
    list(APPEND names ${name})
    list(APPEND paths ${CMAKE_CURRENT_SOURCE_DIR}/${file})
  endforeach()
  if(arg_OPTIONAL_FOLDER)
    file(GLOB_RECURSE found CONFIGURE_DEPENDS RELATIVE ${arg_OPTIONAL_FOLDER}
      ${arg_OPTIONAL_FOLDER}/*)
    list(APPEND names ${found})
    list(TRANSFORM found PREPEND ${arg_OPTIONAL_FOLDER}/)
    list(APPEND paths ${found})
  endif()
  set(script ${PROJECT_SOURCE_DIR}/cmake/write_embedded_files.cmake)
  add_custom_command(OUTPUT ${output}
    COMMAND ${CMAKE_COMMAND} -D OUTPUT=${output} -D TABLE=${arg_TABLE}
      -D HEADER=${arg_HEADER} -D "NAMES=${names}" -D "PATHS=${paths}" -P ${script}
    DEPENDS ${paths} ${script}
    VERBATIM)
endfunction()
