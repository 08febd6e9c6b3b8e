#include "media/cd/media_creator.h"
