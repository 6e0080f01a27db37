#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/ScalarMap.h"
