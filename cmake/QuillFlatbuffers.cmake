# quill_flatbuffers_schema(flow_gl::workgroup_table workgroup_table.fbs)
#
# Generates a schema's C++ interface. A unit names the target among its DEPS and
# includes "<folder below src>/workgroup_table_generated.h".

function(quill_flatbuffers_schema name schema)
  cmake_path(GET schema STEM stem)
  set(header ${CMAKE_CURRENT_BINARY_DIR}/${stem}_generated.h)
  add_custom_command(OUTPUT ${header}
    COMMAND flatbuffers::flatc --cpp --scoped-enums
      -o ${CMAKE_CURRENT_BINARY_DIR} ${CMAKE_CURRENT_SOURCE_DIR}/${schema}
    DEPENDS ${schema}
    VERBATIM)
  quill_list_unit(${name} SRCS ${stem}_generated.h)
  string(REPLACE "::" "_" target ${name})
  add_custom_target(${target}.generated DEPENDS ${header})
  add_library(${target} INTERFACE)
  add_library(${name} ALIAS ${target})
  add_dependencies(${target} ${target}.generated)
  target_include_directories(${target} INTERFACE ${PROJECT_BINARY_DIR}/src)
endfunction()
