#include "albari/vision/halvek_legacy/VisualSensing/BitDetector/Rows.h"
