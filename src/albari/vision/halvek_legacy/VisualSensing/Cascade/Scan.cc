#include "albari/vision/halvek_legacy/VisualSensing/Cascade/Scan.h"
