#pragma once

#include <QStringList>

#include <functional>
#include <vector>

class RunReport;

// The folder of a medium has a note while the medium there is not whole.

QString GetUnfinishedText();
bool IsMediumUnfinished(const QString &folder);
// The file by whose lock programs tell each other that they make a medium there.
QString GetUnfinishedNote(const QString &folder);
// Raises CVException when the catalogue in that folder is a medium that was not completed.
void CheckMediumIsComplete(const QString &folder);

// Whether a medium lies there, complete or not, and not the catalogue of an author.
bool IsMedium(const QString &folder);

// A new medium that is made beside what is in its folder. A former one stays as it is and in use until the new one is
// whole; files that belong to none get another name where the new one needs theirs.
//
//     NewMedium medium(folder);
//     ... // makes it in medium.GetFolder()
//     if (medium.Exchange(...))
//         ...
class NewMedium
{
public:
    explicit NewMedium(const QString &mediumFolder);
    ~NewMedium() { DeleteRest(m_mediumFolder); }
    Q_DISABLE_COPY_MOVE(NewMedium)

    // Where there is no room for both. The parts are those of the medium alone.
    static void DeleteFormer(const QString &mediumFolder, const QStringList &parts);

    const QString &GetFolder() const { return m_folder; }
    // Puts the new medium in the place of the former one, file by file, as others can lie beside them, but whole for
    // the parts named: of these nothing former is left. After an exception the former medium is back; after a kill the
    // note stays. False when the user has cancelled while the disk still wrote the new one.
    bool Exchange(const QStringList &parts, RunReport &report);
    // The files that got another name, with that.
    const std::vector<std::pair<QString, QString>> &GetRenamed() const { return m_renamed; }

private:
    void Move(const QString &from, const QString &to);
    void MoveFilesOf(const QString &subfolder);
    bool MoveBack();
    static bool MoveData(const QString &mediumFolder);
    static void DeleteRest(const QString &mediumFolder);

    const QString m_mediumFolder;
    const QString m_folder;
    const QString m_formerFolder;
    const bool m_hasFormer;
    std::vector<std::pair<QString, QString>> m_moves; // that were made, for the way back
    std::vector<std::pair<QString, QString>> m_renamed;
};
