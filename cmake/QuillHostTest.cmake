# quill_host_test(eis_node_host_test
#   SRCS host_test.cc
#   DEPS eis::synthetic_camera GTest::gmock_main
#   ARGS --brief)
#
# A test of the finished library, which is a program like the phone's camera host: it
# links none of the units, finds the library at the path QUILL_LIBRARY, and shows the
# library all its own symbols.

function(quill_host_test name)
  cmake_parse_arguments(PARSE_ARGV 1 arg "" "" "SRCS;DEPS;ARGS")
  if(arg_UNPARSED_ARGUMENTS)
    message(FATAL_ERROR "${name}: unknown arguments ${arg_UNPARSED_ARGUMENTS}")
  endif()
  add_executable(${name} ${arg_SRCS})
  set_target_properties(${name} PROPERTIES ENABLE_EXPORTS ON)
  target_compile_options(${name} PRIVATE ${QUILL_WARNINGS} ${QUILL_TEST_OPTIONS})
  target_compile_definitions(${name} PRIVATE
    QUILL_LIBRARY="$<TARGET_FILE:zenv_quillrun>")
  target_link_libraries(${name} PRIVATE ${arg_DEPS} ${CMAKE_DL_LIBS})
  add_dependencies(${name} zenv_quillrun)
  quill_add_test(${name} ${name} ${arg_ARGS})
  # They take long, and stand at the end of the list: begin with them.
  set_tests_properties(${name} PROPERTIES COST 100)
endfunction()
