#include "albari/vision/halvek_legacy/VisualSensing/Detection/InfoArr.h"
