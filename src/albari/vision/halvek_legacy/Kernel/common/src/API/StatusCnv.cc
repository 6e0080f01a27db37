#include "albari/vision/halvek_legacy/Kernel/common/src/API/StatusCnv.h"
