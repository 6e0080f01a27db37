# quill_face_library(face::basic_string
#   SRCS String.cc
#   DEPS face::basic_error
#   TESTS String_test.cc)
#
# One unit of the face library, compiled twice from the same files:
#
#   face::basic_string          without a namespace,
#   pellux_face::basic_string   in the namespace pellux_face.
#
# Dependencies on face:: units mean the units of the same build. Takes the arguments of
# quill_library, and these options: TEST_ONLY for code that only tests use, PLAIN_ONLY for
# what exists only without a namespace, NAMESPACED_ONLY for what exists only inside of it.

function(quill_face_library name)
  cmake_parse_arguments(PARSE_ARGV 1 arg "TEST_ONLY;PLAIN_ONLY;NAMESPACED_ONLY" ""
    "SRCS;DEPS;TESTS;TEST_DEPS;BENCHMARKS")
  if(arg_UNPARSED_ARGUMENTS OR NOT name MATCHES "^face::")
    message(FATAL_ERROR "${name}: not a face:: unit or unknown arguments ${arg_UNPARSED_ARGUMENTS}")
  endif()
  set(add quill_library)
  if(arg_TEST_ONLY)
    set(add quill_test_library)
  endif()
  set(builds face pellux_face)
  if(arg_PLAIN_ONLY)
    list(REMOVE_ITEM builds pellux_face)
  endif()
  if(arg_NAMESPACED_ONLY)
    list(REMOVE_ITEM builds face)
  endif()
  foreach(build IN LISTS builds)
    foreach(list IN ITEMS DEPS TEST_DEPS)
      string(REGEX REPLACE "(^|;)face::" "\\1${build}::" ${list} "${arg_${list}}")
    endforeach()
    string(REGEX REPLACE "^face::" "${build}::" unit ${name})
    string(REPLACE "::" "_" target ${unit})
    # Where compiling takes long, the tests of one build stand for both.
    if(build STREQUAL pellux_face AND NOT arg_NAMESPACED_ONLY
        AND (QUILL_SANITIZE OR CMAKE_CROSSCOMPILING))
      set(arg_TESTS)
    endif()
    cmake_language(CALL ${add} ${unit}
      SRCS ${arg_SRCS}
      DEPS ${DEPS}
      TESTS ${arg_TESTS}
      TEST_DEPS ${TEST_DEPS}
      BENCHMARKS ${arg_BENCHMARKS})
    if(build STREQUAL pellux_face)
      target_compile_definitions(${target} PUBLIC FACE_NAMESPACE=pellux_face)
    endif()
  endforeach()
endfunction()
