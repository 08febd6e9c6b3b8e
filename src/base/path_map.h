#pragma once

#include <QString>

// Inside the program every path has the stored form: drive letter or "\\server", "\" between the parts, any letter
// case. Files, databases and other programs rely on it. A path becomes native only where a file is opened.
//
// Drive Z: is the root of the file system. Other drives are folders, set with SetDrive; a drive that is not set lies in
// the user's data folder. Servers are folders where SetServer says so.
namespace PathMap
{
// The native path. The parts are looked up without regard to case; what does not exist keeps the given spelling. A path
// that is already native, or relative to the current folder, comes back as it is but for separators and spelling.
QString ToNative(const QString &path);

// The stored form of a native path: that of the longest folder set as a drive or server, else "Z:\...".
QString FromNative(const QString &nativePath);

// Where this program keeps what belongs to its user but to no catalogue. Native.
QString DataFolder();

// To be called at start, before other threads run.
void SetDrive(QChar letter, const QString &nativeFolder);
// The name is "\\server" or that of a folder on it, such as "\\server\share"; the longest that fits counts.
void SetServer(const QString &name, const QString &nativeFolder);

// The native path to which the links in a path lead, also where nothing is yet; empty when they lead in a circle.
QString FollowLinks(const QString &path);

// Whether links lead from a native path to a place outside of its folder that no author means: a file of another type,
// or a hidden one. A stranger can have sent them, or a colleague put them there, to reach what belongs to whoever uses
// the catalogue. All that opens files asks this of those in a catalogue's folder; for others it has to be given.
bool LeadsAstray(const QString &path, const QString &place, const QString &folder = {});

// Whether a path, after "..", links and letter case are resolved, lies in the folder or is the folder itself. Whatever
// is unpacked, downloaded or imported is written only after this test. A relative path is taken from the folder.
bool IsInside(const QString &folder, const QString &path);
} // namespace PathMap
