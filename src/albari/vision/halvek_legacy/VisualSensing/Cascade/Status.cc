#include "albari/vision/halvek_legacy/VisualSensing/Cascade/Status.h"
