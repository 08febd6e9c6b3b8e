#pragma once

// Gives the import of updates the forms that it needs, and new media what they must know of updates. To be called at
// start.
void InstallUpdateForms();
