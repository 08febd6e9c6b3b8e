#include "drawings/xvl_converter.h"

#include "base/file_system.h"
#include "base/path_copy.h"
#include "base/path_map.h"
#include "base/program_launcher.h"
#include "base/user_interaction.h"
#include "drawings/viewer_kinds.h"

QString TPlayerSDKHelper::FindConverter()
{
    const QString folder = GetApplicationDir() + u"\\3D\\"_s;
    const QString newer = folder + u"XVL_7_1\\xvlplaysdkembed.exe"_s;
    return IsExistingFile(newer) ? newer : folder + u"XVL_5_1\\xvlplaysdkembed.exe"_s;
}

int TPlayerSDKHelper::TimeoutMinutes(qint64 fileSize)
{
    return qRound(double(fileSize) / (1 << 20) + 4) / 4;
}

bool TPlayerSDKHelper::Convert(const QString &fileName)
{
    if (!IsExistingFile(fileName))
        return false;
    const QString converter = FindConverter();
    if (!FileCrcInList(converter, GetXvlConverterChecksums()))
        return true;

    const TempFile outputFile(GetFileExtWithoutDot(fileName));
    QStringList arguments;
    if (!FilePassword.isEmpty())
        arguments << u"-p"_s << FilePassword;
    if (!AccessControlUser.isEmpty())
        arguments << u"-a"_s << AccessControlUser << AccessControlPassword;
    arguments << u"-il"_s << u"-e"_s << PathMap::ToNative(fileName) << PathMap::ToNative(outputFile);
    const WaitCursor wait;
    const ProgramLauncher::Result result =
        ProgramLauncher::Run(converter, arguments, {}, {}, TimeoutMinutes(QueryFileSize(fileName)) * MinuteMs);
    m_exitCode = result.aborted ? -1 : result.exitCode;
    if (m_exitCode != 0 || QueryFileSize(outputFile) <= 0)
        return false;
    CopyFileWithProgress(outputFile, fileName);
    return true;
}

bool ConvertXvlFile(const QString &fileName, const TMapStrToStr &params)
{
    TPlayerSDKHelper helper;
    helper.FilePassword = params.GetValueDef(u"FilePassword"_s);
    helper.AccessControlUser = params.GetValueDef(u"AccessControlUser"_s);
    helper.AccessControlPassword = params.GetValueDef(u"AccessControlPassword"_s);
    return helper.Convert(fileName);
}

QString MakeConvertedXvlCopy(const QString &fileName, const TMapStrToStr &params)
{
    if (GetXvlConverterChecksums().isEmpty())
        return fileName;
    const QString copy = MakeTempFileName(GetFileExtWithoutDot(fileName));
    auto deleteCopy = qScopeGuard([&] { UniDeleteFile(copy); });
    CopyFileWithProgress(fileName, copy);
    if (!ConvertXvlFile(copy, params))
        return {};
    deleteCopy.dismiss();
    return copy;
}
