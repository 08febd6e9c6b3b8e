#pragma once

// The editors of properties, by what they are about; each file has its own.
void RegisterGeometryEditors();
void RegisterAppearanceEditors();
void RegisterFrameEditor();
void RegisterSourceEditors(); // of pictures and printers
