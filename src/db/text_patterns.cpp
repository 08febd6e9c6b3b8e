#include "db/text_patterns.h"
