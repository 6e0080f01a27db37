#include "albari/vision/halvek_legacy/VisualSensing/QuantumCue/VecMaps.h"
