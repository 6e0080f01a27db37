# quill_halide_pipeline(GaussianDownsample1LevelHalide
#   NAMESPACE llv_pipelines
#   FROM gaussian_downsample.generator
#   GENERATOR gaussian_downsample
#   PARAMS levels=1)
#
# Compiles one pipeline ahead of time, for this machine's processor family and,
# in the target halide_arm_pipelines, for the phones. What must be the same for all
# pipelines stands here: the instruction set (never the build machine's own), the
# order of float operations, C++ names in a namespace, the user context as first
# argument, and the one Halide runtime of the process.

set(QUILL_HALIDE_TARGET x86-64-linux-sse41)
set(QUILL_HALIDE_ARM_TARGET arm-32-android)
set(QUILL_HALIDE_FEATURES strict_float c_plus_plus_name_mangling user_context)

add_custom_target(halide_arm_pipelines)

function(quill_halide_pipeline name)
  cmake_parse_arguments(PARSE_ARGV 1 arg "" "NAMESPACE;FROM;GENERATOR" "PARAMS")
  get_property(runtime GLOBAL PROPERTY QUILL_HALIDE_RUNTIME)
  if(runtime)
    set(use_runtime USE_RUNTIME ${runtime})
  else()
    set(use_runtime "")
    set_property(GLOBAL PROPERTY QUILL_HALIDE_RUNTIME ${name}.runtime)
  endif()
  add_halide_library(${name}
    FROM ${arg_FROM}
    GENERATOR ${arg_GENERATOR}
    NAMESPACE ${arg_NAMESPACE}
    TARGETS ${QUILL_HALIDE_TARGET}
    FEATURES ${QUILL_HALIDE_FEATURES}
    PARAMS ${arg_PARAMS}
    ${use_runtime})

  list(JOIN QUILL_HALIDE_FEATURES "-" features)
  set(arm_dir ${CMAKE_CURRENT_BINARY_DIR}/arm)
  file(MAKE_DIRECTORY ${arm_dir})
  add_custom_command(OUTPUT ${arm_dir}/${name}.o
    COMMAND ${arg_FROM} -n ${name} -g ${arg_GENERATOR}
      -f ${arg_NAMESPACE}::${name} -e object -o ${arm_dir}
      target=${QUILL_HALIDE_ARM_TARGET}-${features}-no_runtime ${arg_PARAMS}
    DEPENDS ${arg_FROM}
    VERBATIM)
  add_custom_target(${name}.arm DEPENDS ${arm_dir}/${name}.o)
  add_dependencies(halide_arm_pipelines ${name}.arm)
endfunction()
