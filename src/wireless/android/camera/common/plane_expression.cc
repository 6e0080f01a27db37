#include "wireless/android/camera/common/plane_expression.h"
