#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/TmplList.h"
