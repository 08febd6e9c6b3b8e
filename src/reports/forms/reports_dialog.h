#pragma once

class QObject;

// Lets the user run the catalogue's reports and, with the right "Reports\Edit", write them.
void ShowReportsDialog(QObject *owner);
