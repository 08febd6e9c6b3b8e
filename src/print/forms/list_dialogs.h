#pragma once

// The editors of properties that are lists of fields or rules, and of the conditions of pages.
void RegisterListPropertyEditors();
