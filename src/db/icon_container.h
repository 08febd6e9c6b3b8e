#pragma once

#include "imaging/named_pictures.h"

class TVakConfig;

// The row icons of a list or tree, by name: pictures that were added, image files and named pictures.
class TIconContainerPictureList
{
public:
    // -1 when there is none.
    int IndexOf(const QString &name) const { return int(m_names.indexOf(name)); }
    // Returns the index, also of a name that is there already. -1, and nothing added, when the picture is empty and the
    // name neither that of an image file nor of a named picture.
    int Add(const QString &name, const TPicture &picture = {});
    int AddAll(const QStringList &names); // returns the index of the last one
    // Empty for an index outside the list.
    TPicture GetPicture(int index) const { return m_pictures.value(index); }
    // Adds the name when it is new. The picture stays as it was when there is none.
    void AssignPicture(const QString &name, TPicture &picture);
    int MaxWidth() const { return m_maxWidth; } // of all pictures since the last Clear
    void Clear() { *this = {}; }
    // Image files are read again on their next use.
    void DropFileIcons();

private:
    QStringList m_names;
    QList<TPicture> m_pictures;
    int m_maxWidth = 0;
};

// A PNG as it is; of other pictures one colour can be transparent. Empty when the file cannot be read.
TPicture LoadIconFile(const QString &fileName, bool transparent);
// The icons of assemblies and parts as the catalogue wants them.
void InstallDefaultIcons(TVakConfig &config);
// For the program's windows. False when the catalogue has none.
bool SetApplicationIconFromConfig(TVakConfig &config);
