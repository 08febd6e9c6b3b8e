#pragma once

// Lets new media name the published updates whose content they have, so that nobody puts older data back with these.
// To be called at start.
void InstallContainedUpdates();
