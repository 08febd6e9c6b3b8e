#include "db/icon_container.h"
