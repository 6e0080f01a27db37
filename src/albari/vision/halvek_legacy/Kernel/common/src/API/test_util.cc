#include "albari/vision/halvek_legacy/Kernel/common/src/API/test_util.h"
