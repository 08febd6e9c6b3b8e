#include "db/enumerations.h"
