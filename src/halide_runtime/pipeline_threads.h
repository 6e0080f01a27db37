#ifndef HALIDE_RUNTIME_PIPELINE_THREADS_H_
#define HALIDE_RUNTIME_PIPELINE_THREADS_H_

namespace halide_runtime {

// Says how many threads the process's Halide pipelines use while it lives:
//
//   PipelineThreads threads(2);
//   ShrinkImage(...);
//   threads.Use(4);
//   FilterImage(...);
//
// There is one number for all pipelines, and nodes run side by side. So the
// latest request counts, and the number from before the first one is back when
// none of these is left. Any thread may use its own.
class PipelineThreads {
 public:
  // 0 for as many as the processor has.
  explicit PipelineThreads(int number);
  PipelineThreads(const PipelineThreads&) = delete;
  PipelineThreads& operator=(const PipelineThreads&) = delete;
  ~PipelineThreads();

  void Use(int number);
};

}  // namespace halide_runtime

#endif  // HALIDE_RUNTIME_PIPELINE_THREADS_H_
