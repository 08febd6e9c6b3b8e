#pragma once

#include <QIODevice>
#include <QString>

// Reads an entry, such as "FileVersion" or "ProductName", of the version that a Windows program or library carries
// among its resources. Empty when there is none. The file may be damaged or made to do harm: nothing in it is trusted.
QString ReadPeVersionEntry(QIODevice &file, const QString &entry);
