# quill_library(common::plane
#   SRCS plane.cc
#   DEPS base::log
#   TESTS plane_test.cc
#   TEST_DEPS common::test_util
#   BENCHMARKS plane_benchmark.cc)
#
# One unit: a static library that other units name as common::plane, its test
# program common_plane_test and its benchmark common_plane_benchmark. Every unit
# becomes part of the finished library.
#
# quill_test_library takes the same arguments for code that only tests use, such
# as builders and stand-ins; it never enters the finished library. With NO_EMULATOR,
# tests that name it run on real machines only.

set(QUILL_WARNINGS -Wall -Wextra -Werror)
if(CMAKE_CXX_COMPILER_ID STREQUAL "Clang")
  # Reads the marks of what a mutex guards.
  list(APPEND QUILL_WARNINGS -Wthread-safety)
endif()

# Writes down for tools/check-units what a unit offers and names: the headers beside
# SRCS are its own. Folders stand there in the order of add_subdirectory.
file(WRITE ${PROJECT_BINARY_DIR}/units.txt "")
function(quill_list_unit name)
  cmake_parse_arguments(PARSE_ARGV 1 arg "" "" "SRCS;DEPS;TESTS;TEST_DEPS;BENCHMARKS")
  cmake_path(RELATIVE_PATH CMAKE_CURRENT_SOURCE_DIR
    BASE_DIRECTORY ${PROJECT_SOURCE_DIR}/src OUTPUT_VARIABLE folder)
  file(APPEND ${PROJECT_BINARY_DIR}/units.txt
    "${name}|${folder}|${arg_SRCS}|${arg_DEPS}|${arg_TESTS};${arg_BENCHMARKS}|${arg_TEST_DEPS}\n")
endfunction()

# Much of what a file compiles are standard headers, so these are compiled once for all.
# The build for ARM does without them: it finds files that forget to include one.
if(NOT CMAKE_CROSSCOMPILING)
  file(CONFIGURE OUTPUT standard_headers.cc CONTENT "")
  add_library(quill_standard_headers OBJECT ${PROJECT_BINARY_DIR}/standard_headers.cc)
  set_target_properties(quill_standard_headers PROPERTIES POSITION_INDEPENDENT_CODE ON)
  target_compile_options(quill_standard_headers PRIVATE ${QUILL_WARNINGS})
  target_precompile_headers(quill_standard_headers PRIVATE
    <algorithm> <array> <atomic> <cmath> <cstdint> <cstring> <functional> <map> <memory>
    <optional> <set> <sstream> <string> <utility> <vector>)
endif()

# Files with options of their own can't use them. The folder may set these further below.
function(quill_spare_standard_headers sources)
  foreach(source IN LISTS sources)
    get_source_file_property(options ${source} COMPILE_OPTIONS)
    if(options)
      set_source_files_properties(${source} PROPERTIES SKIP_PRECOMPILE_HEADERS ON)
    endif()
  endforeach()
endfunction()

function(quill_library name)
  quill_test_library(${name} ${ARGN})
  string(REPLACE "::" "_" target ${name})
  set_property(GLOBAL APPEND PROPERTY QUILL_LIBRARIES ${target})
endfunction()

function(quill_test_library name)
  cmake_parse_arguments(PARSE_ARGV 1 arg "NO_EMULATOR" ""
    "SRCS;DEPS;TESTS;TEST_DEPS;BENCHMARKS")
  if(arg_UNPARSED_ARGUMENTS)
    message(FATAL_ERROR "${name}: unknown arguments ${arg_UNPARSED_ARGUMENTS}")
  endif()
  quill_list_unit(${name} ${ARGN})
  string(REPLACE "::" "_" target ${name})
  add_library(${target} STATIC ${arg_SRCS})
  add_library(${name} ALIAS ${target})
  set_target_properties(${target} PROPERTIES POSITION_INDEPENDENT_CODE ON)
  target_compile_options(${target} PRIVATE ${QUILL_WARNINGS})
  if(TARGET quill_standard_headers)
    target_precompile_headers(${target} REUSE_FROM quill_standard_headers)
    cmake_language(EVAL CODE
      "cmake_language(DEFER CALL quill_spare_standard_headers \"${arg_SRCS}\")")
  endif()
  target_include_directories(${target} PUBLIC ${PROJECT_SOURCE_DIR}/src)
  target_link_libraries(${target} PUBLIC ${arg_DEPS})
  set_target_properties(${target} PROPERTIES QUILL_NO_EMULATOR ${arg_NO_EMULATOR})
  if(arg_TESTS)
    quill_unit_test(${target} "${arg_TESTS}" "${arg_TEST_DEPS}")
  endif()
  if(arg_BENCHMARKS)
    add_executable(${target}_benchmark ${arg_BENCHMARKS})
    target_compile_options(${target}_benchmark PRIVATE ${QUILL_WARNINGS})
    target_link_libraries(${target}_benchmark
      PRIVATE ${name} ${arg_TEST_DEPS} benchmark::benchmark_main)
    # Times say nothing in an emulator or under sanitizers.
    if(CMAKE_CROSSCOMPILING OR QUILL_SANITIZE)
      set_target_properties(${target}_benchmark PROPERTIES EXCLUDE_FROM_ALL ON)
    endif()
  endif()
endfunction()

if(CMAKE_CROSSCOMPILING)
  list(JOIN CMAKE_CROSSCOMPILING_EMULATOR "\",\"" emulator)
  add_library(quill_emulated_exec OBJECT ${PROJECT_SOURCE_DIR}/cmake/emulated_exec.cc)
  target_compile_definitions(quill_emulated_exec PRIVATE QUILL_EMULATOR="${emulator}")
  set_property(TARGET GTest::gmock_main APPEND PROPERTY
    INTERFACE_LINK_LIBRARIES $<TARGET_OBJECTS:quill_emulated_exec>)
endif()

# These headers are most of what a test compiles, so they are compiled once for all.
file(CONFIGURE OUTPUT test_headers.cc CONTENT "")
add_library(quill_test_headers OBJECT ${PROJECT_BINARY_DIR}/test_headers.cc)
target_link_libraries(quill_test_headers PRIVATE GTest::gmock_main)
target_compile_options(quill_test_headers PRIVATE ${QUILL_WARNINGS} ${QUILL_TEST_OPTIONS})
target_precompile_headers(quill_test_headers PRIVATE <gmock/gmock.h> <gtest/gtest.h>)

# These take minutes under sanitizers. They begin first, or all would wait for them in the end.
set(QUILL_LONG_TESTS "^(camera_host|korvane_(compiled_message|expected_pixels|graph_compilation|pipeline_check|programs_on_.*|random_pipelines|search_programs|stage_programs|translator)|llv_node_(image_processor_.*|llv_node))_test$")

# A hang ends here. On a busy machine, sanitizers take ten minutes for some of these, and an
# emulator more.
set(QUILL_TEST_SECONDS 1200)
if(CMAKE_CROSSCOMPILING)
  set(QUILL_TEST_SECONDS 2400)
endif()

# Every test runs like this: quill_add_test(name program arguments...).
function(quill_add_test name)
  add_test(NAME ${name} COMMAND ${ARGN})
  if(name MATCHES "${QUILL_LONG_TESTS}")
    set_tests_properties(${name} PROPERTIES COST 100)
  endif()
  # OpenGL ES runs in software, without a window system.
  set_tests_properties(${name} PROPERTIES
    ENVIRONMENT EGL_PLATFORM=surfaceless TIMEOUT ${QUILL_TEST_SECONDS})
endfunction()

# The test program of a unit.
function(quill_unit_test target sources deps)
  add_executable(${target}_test ${sources})
  target_compile_options(${target}_test PRIVATE ${QUILL_WARNINGS} ${QUILL_TEST_OPTIONS})
  target_precompile_headers(${target}_test REUSE_FROM quill_test_headers)
  target_link_libraries(${target}_test PRIVATE ${target} ${deps} GTest::gmock_main)
  quill_add_test(${target}_test ${target}_test)
  # The folder may list a library below the test that names it.
  cmake_language(EVAL CODE
    "cmake_language(DEFER CALL quill_spare_emulator ${target}_test \"${target};${deps}\")")
endfunction()

# Leaves a test out of emulators if one of its libraries says NO_EMULATOR.
function(quill_spare_emulator test libraries)
  foreach(library IN LISTS libraries)
    if(TARGET ${library})
      get_target_property(no_emulator ${library} QUILL_NO_EMULATOR)
      if(no_emulator)
        set_tests_properties(${test} PROPERTIES LABELS no_emulator)
        set_target_properties(${test} PROPERTIES EXCLUDE_FROM_ALL ${CMAKE_CROSSCOMPILING})
      endif()
    endif()
  endforeach()
endfunction()
