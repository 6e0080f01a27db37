# quill_halide_generator(gaussian_downsample.generator gaussian_downsample.cc)
#
# A program of the build machine that writes pipelines. A build for another machine
# takes it from QUILL_HOST_BUILD, where the target halide_generators builds all.
#
# quill_halide_pipeline(GaussianDownsample1LevelHalide
#   NAMESPACE llv_pipelines
#   FROM gaussian_downsample.generator
#   GENERATOR gaussian_downsample
#   PARAMS levels=1)
#
# Compiles one pipeline ahead of time, for the processor family of the build and, to
# see that it can be done, for the phones. What must be the same for all
# pipelines stands here: the instruction set (never the build machine's own), the
# order of float operations, C++ names in a namespace, and the one Halide runtime
# of the process with its error handler. The first argument is the user context,
# unless the call says WITHOUT_USER_CONTEXT. With WITHOUT_SANITIZER, sanitizers don't
# watch the pipeline: for long ones, which would take minutes to compile.
#
# A unit names llv_pipelines::GaussianDownsample1LevelHalide among its DEPS and
# includes "llv_pipelines/GaussianDownsample1LevelHalide.h".

if(CMAKE_SYSTEM_PROCESSOR STREQUAL arm)
  set(QUILL_HALIDE_TARGET arm-32-linux)
else()
  set(QUILL_HALIDE_TARGET x86-64-linux-sse41)
endif()
set(QUILL_HALIDE_ARM_TARGET arm-32-android)
set(QUILL_HALIDE_FEATURES strict_float c_plus_plus_name_mangling)
if(QUILL_SANITIZE)
  set(QUILL_HALIDE_SANITIZER asan)
elseif(QUILL_SANITIZE_THREAD)
  set(QUILL_HALIDE_SANITIZER tsan)
endif()

set(QUILL_HOST_BUILD "" CACHE PATH
  "Build folder for this machine, whose generators a build for another one runs")
add_custom_target(halide_generators)

function(quill_halide_generator name)
  if(CMAKE_CROSSCOMPILING)
    cmake_path(RELATIVE_PATH CMAKE_CURRENT_BINARY_DIR
      BASE_DIRECTORY ${PROJECT_BINARY_DIR} OUTPUT_VARIABLE folder)
    add_executable(${name} IMPORTED GLOBAL)
    set_target_properties(${name} PROPERTIES
      IMPORTED_LOCATION ${QUILL_HOST_BUILD}/${folder}/${name})
    return()
  endif()
  add_executable(${name} ${ARGN})
  add_dependencies(halide_generators ${name})
  # Without what a sanitizer adds to every program.
  set_target_properties(${name} PROPERTIES LINK_LIBRARIES "")
  target_link_libraries(${name} PRIVATE Halide::Generator)
  target_include_directories(${name} PRIVATE ${PROJECT_SOURCE_DIR}/src)
  # The compiler library that generators call is not instrumented.
  target_compile_options(${name} PRIVATE -Wall -fno-sanitize=all)
  target_link_options(${name} PRIVATE -fno-sanitize=all)
endfunction()

quill_halide_generator(halide_runtime.generator)
string(JOIN "-" runtime_target ${QUILL_HALIDE_TARGET} ${QUILL_HALIDE_SANITIZER})
add_custom_command(OUTPUT quill_halide_runtime.o
  COMMAND halide_runtime.generator -r quill_halide_runtime -e object -o .
    target=${runtime_target}
  DEPENDS halide_runtime.generator
  VERBATIM)
add_library(quill_halide_runtime STATIC quill_halide_runtime.o)
set_target_properties(quill_halide_runtime PROPERTIES LINKER_LANGUAGE CXX)
# The runtime's own error handler ends the process. Whoever links the runtime gets
# ours with it, even from an archive that nothing else refers to.
target_link_libraries(quill_halide_runtime INTERFACE
  halide_runtime::error_handler Halide::Runtime Threads::Threads ${CMAKE_DL_LIBS})
target_link_options(quill_halide_runtime INTERFACE
  LINKER:--undefined=quill_halide_error_handler_installed)

add_custom_target(halide_arm_pipelines ALL)

function(quill_halide_pipeline name)
  cmake_parse_arguments(PARSE_ARGV 1 arg
    "WITHOUT_USER_CONTEXT;WITHOUT_SANITIZER" "NAMESPACE;FROM;GENERATOR" "PARAMS")
  if(arg_UNPARSED_ARGUMENTS)
    message(FATAL_ERROR "${name}: unknown arguments ${arg_UNPARSED_ARGUMENTS}")
  endif()
  set(features ${QUILL_HALIDE_FEATURES})
  if(NOT arg_WITHOUT_USER_CONTEXT)
    list(APPEND features user_context)
  endif()
  set(sanitizer ${QUILL_HALIDE_SANITIZER})
  if(arg_WITHOUT_SANITIZER)
    set(sanitizer "")
  endif()
  add_halide_library(${name}
    FROM ${arg_FROM}
    GENERATOR ${arg_GENERATOR}
    NAMESPACE ${arg_NAMESPACE}
    TARGETS ${QUILL_HALIDE_TARGET}
    FEATURES ${features} ${sanitizer}
    PARAMS ${arg_PARAMS}
    USE_RUNTIME quill_halide_runtime)
  quill_list_unit(${arg_NAMESPACE}::${name} SRCS ${name}.h)
  add_library(${arg_NAMESPACE}::${name} ALIAS ${name})
  set_target_properties(${name} PROPERTIES
    INTERFACE_INCLUDE_DIRECTORIES ${PROJECT_BINARY_DIR}/src)

  if(CMAKE_CROSSCOMPILING OR QUILL_SANITIZE)
    return()
  endif()
  string(JOIN "-" target ${QUILL_HALIDE_ARM_TARGET} ${features} no_runtime)
  set(arm_dir ${CMAKE_CURRENT_BINARY_DIR}/arm)
  file(MAKE_DIRECTORY ${arm_dir})
  add_custom_command(OUTPUT ${arm_dir}/${name}.o
    COMMAND ${arg_FROM} -n ${name} -g ${arg_GENERATOR}
      -f ${arg_NAMESPACE}::${name} -e object -o ${arm_dir}
      target=${target} ${arg_PARAMS}
    DEPENDS ${arg_FROM}
    VERBATIM)
  add_custom_target(${name}.arm DEPENDS ${arm_dir}/${name}.o)
  add_dependencies(halide_arm_pipelines ${name}.arm)
endfunction()
