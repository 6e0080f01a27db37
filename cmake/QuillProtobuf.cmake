# quill_protobuf(orthane::camera_info_proto camera_info.proto
#   DEPS lib_face::face_tracker_options_proto
#   TESTS camera_info_proto_test.cc)
#
# One unit of messages: generates a schema's C++ classes and builds them. Schemas import
# each other, and C++ includes the generated "<folder below src>/camera_info.pb.h",
# from src/ down.
#
# Classes are small and know nothing about themselves, unless the call says REFLECTION:
# then they also have descriptors and a text form.

function(quill_protobuf name schema)
  cmake_parse_arguments(PARSE_ARGV 2 arg "REFLECTION" "" "DEPS;TESTS;TEST_DEPS")
  if(arg_UNPARSED_ARGUMENTS)
    message(FATAL_ERROR "${name}: unknown arguments ${arg_UNPARSED_ARGUMENTS}")
  endif()
  cmake_path(GET schema STEM stem)
  set(generated ${CMAKE_CURRENT_BINARY_DIR}/${stem}.pb)
  set(output_options lite:)
  if(arg_REFLECTION)
    set(output_options)
  endif()
  # protoc's list of imports names the .cc first, and Ninja insists on that order.
  add_custom_command(OUTPUT ${generated}.cc ${generated}.h
    COMMAND protobuf::protoc --cpp_out=${output_options}${PROJECT_BINARY_DIR}/src
      --dependency_out=${generated}.d
      -I ${PROJECT_SOURCE_DIR}/src ${CMAKE_CURRENT_SOURCE_DIR}/${schema}
    DEPENDS ${schema}
    DEPFILE ${generated}.d
    VERBATIM)
  quill_list_unit(${name} SRCS ${stem}.pb.cc DEPS ${arg_DEPS}
    TESTS ${arg_TESTS} TEST_DEPS ${arg_TEST_DEPS})
  string(REPLACE "::" "_" target ${name})
  add_library(${target} STATIC ${generated}.cc ${generated}.h)
  add_library(${name} ALIAS ${target})
  set_target_properties(${target} PROPERTIES POSITION_INDEPENDENT_CODE ON)
  target_include_directories(${target} PUBLIC ${PROJECT_BINARY_DIR}/src)
  # The full runtime contains the lite one. Both in one process would be two copies.
  target_link_libraries(${target} PUBLIC protobuf::libprotobuf ${arg_DEPS})
  if(QUILL_SANITIZE_THREAD AND arg_REFLECTION)
    # Else maps would have members that they lack in the installed runtime.
    target_compile_options(${target} PUBLIC -U__SANITIZE_THREAD__)
  endif()
  set_property(GLOBAL APPEND PROPERTY QUILL_LIBRARIES ${target})
  if(arg_TESTS)
    quill_unit_test(${target} "${arg_TESTS}" "${arg_TEST_DEPS}")
  endif()
endfunction()
