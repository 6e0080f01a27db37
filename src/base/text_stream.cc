#include "base/text_stream.h"
