#pragma once

#include "base/containers.h"

// The vendor's tool that makes XVL drawings readable that are protected or of a newer form.
class TPlayerSDKHelper
{
public:
    QString FilePassword;
    QString AccessControlUser;
    QString AccessControlPassword;
    int MinuteMs = 60'000; // the unit of the time that the tool gets; tests shorten it

    // Converts the file in place. False, and the file as it was, when the tool fails or needs too long. Without a tool
    // that is known by its checksum there is nothing to do, which is no failure.
    bool Convert(const QString &fileName);

    // 1 minute for small files, and one more for every 4 MB.
    static int TimeoutMinutes(qint64 fileSize);
    // Of the last conversion; -1 when it was stopped.
    int ExitCode() const { return m_exitCode; }

private:
    static QString FindConverter();

    int m_exitCode = 0;
};

// The names in a map of viewer settings.
bool ConvertXvlFile(const QString &fileName, const TMapStrToStr &params);
// The same with a temporary copy, which the caller deletes. Empty when that fails; the file itself while no tool is
// allowed.
QString MakeConvertedXvlCopy(const QString &fileName, const TMapStrToStr &params);
