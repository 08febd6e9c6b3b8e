/*
 * Holds the event handlers for the whole program, empty until assigned.
 */
#include "hostlink/app_events.h"

TVakAppEvents gAppEvents;
