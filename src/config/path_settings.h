#pragma once

#include <QByteArray>
#include <QList>
#include <QString>

// What catalogues of other computers need here: where their drives and servers lie, and the code page of their 8-bit
// texts. Kept with the user's settings outside all catalogues; host and library apply them as they start.
struct PathSettings {
    struct Place {
        QString root;   // "K:" or "\\server\share"
        QString folder; // native

        bool operator==(const Place &) const = default;
    };
    QList<Place> places;
    QByteArray ansiCodePage = "windows-1252";

    // "K:", "\\server" or "\\server\share" as it is stored, also for "k:\" and "//server/share"; empty for anything
    // else, and for the drive Z:, which is always the root of the file system.
    static QString RootFromText(const QString &text);

    // Without what cannot be read.
    static PathSettings Load();
    // Raises CVException when they cannot be written.
    void Save() const;
    // To be called before other threads run. What is not valid is left out.
    void Apply() const;
};
