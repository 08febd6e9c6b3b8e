#pragma once

// Gives the import of updates the forms that it needs. To be called at start.
void InstallUpdateForms();
