#pragma once

// Gives the drawings of the pool what the folders above know of drawing files, see DrawingServices. To be called once
// at start.
void InstallDrawingServices();
