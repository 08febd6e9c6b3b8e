/*
 * Builds the composite operations of a settings store from its basic ones: file names, fonts,
 * floating-point numbers, typed attributes and whole subtrees come down to the string, integer,
 * attribute and sub-key calls that a concrete store supplies. File names pass through one base
 * folder in both directions, so a relative name in the store comes back as a full one. Subtrees
 * are copied through the interface alone, so source and target may be different kinds of store.
 */
#include "config/config_native.h"

#include "base/file_system.h"
#include "base/number_date_text.h"
#include "base/paths.h"
#include "base/registry.h"
#include "config/medium_identity.h"
#include "config/program_settings.h"
#include "config/user_folder.h"

namespace
{
// Empty text gives the default, as does text that is no number. The point is the decimal sign
// whatever the locale: "1.5" gives 1.5, "1,5" the default.
double TextToFloat(const QString &text, double defaultValue)
{
    bool valid = false;
    const double value = text.toDouble(&valid);
    return valid ? value : defaultValue;
}

// The folder that file names of the key are relative to, without a delimiter at its end.
QString BaseFolder(IVakConfigNat &config, const QString &key)
{
    const QString root = config.GetRootDirectoryForWriteFileName();
    return StripTrailingDelimiters(root.isEmpty() ? UniExtractFileDir(config.GetFileNameForKey(key)) : root);
}
} // namespace

QString ChildKey(const QString &key, const QString &child)
{
    // Without this case a child of the root would be "\USER", which does not begin with the file
    // prefix "USER".
    return key.isEmpty() ? child : key + u'\\' + child;
}

QString ConfigStoreBase::ReadFileName(const QString &key, const QString &defaultValue)
{
    const QString value = ReadString(key, defaultValue);
    // Empty text stands for no file name and stays empty, so that callers can test for it. A
    // default is expanded like a stored name.
    return value.isEmpty() ? value : ExpandFileName(key, value);
}

QStringList ConfigStoreBase::ReadFileNameList(const QString &key)
{
    QStringList list = ReadStringList(key);
    for (QString &fileName : list)
        fileName = ExpandFileName(key, fileName);
    return list;
}

void ConfigStoreBase::WriteFileName(const QString &key, const QString &fileName)
{
    WriteString(key, MakeRelativeFileName(key, fileName));
}

void ConfigStoreBase::WriteFileNameList(const QString &key, const QStringList &list)
{
    QStringList relative;
    for (const QString &fileName : list)
        relative.append(MakeRelativeFileName(key, fileName));
    WriteStringList(key, relative);
}

void ConfigStoreBase::DeleteSubKeys(const QString &key)
{
    WriteSubKeys(key, {});
}

QStringList ConfigStoreBase::ReadSubKeysRecursive(const QString &key)
{
    QStringList paths;
    for (const QString &child : ReadSubKeys(key)) {
        paths.append(child);
        // The inner call returns paths relative to the child, so the child's name goes in front
        // again: A with a child B gives "A", then "A\B".
        for (const QString &path : ReadSubKeysRecursive(ChildKey(key, child)))
            paths.append(ChildKey(child, path));
    }
    return paths;
}

double ConfigStoreBase::ReadFloat(const QString &key, double defaultValue)
{
    return TextToFloat(ReadString(key, FloatToTextDot(defaultValue)), defaultValue);
}

void ConfigStoreBase::WriteFloat(const QString &key, double value)
{
    WriteString(key, FloatToTextDot(value));
}

void ConfigStoreBase::WriteFont(const QString &key, const TFontData &font)
{
    // The base ends with a backslash, so names are appended directly: for the key "A" the size
    // lies at "A\TFont\Size".
    const QString base = ChildKey(key, u"TFont\\"_s);
    WriteInteger(base + u"CharSet"_s, font.charSet);
    WriteString(base + u"Color"_s, ColorToText(font.color));
    WriteString(base + u"Name"_s, font.name);
    WriteInteger(base + u"Pitch"_s, font.pitch);
    WriteInteger(base + u"Size"_s, font.size);
    WriteInteger(base + u"Style"_s, font.StyleBits());
}

TFontData ConfigStoreBase::ReadFont(const QString &key, const TFontData &defaultFont)
{
    const QString base = ChildKey(key, u"TFont\\"_s);
    TFontData font = defaultFont;
    font.charSet = ReadInteger(base + u"CharSet"_s, font.charSet);
    TryTextToColor(ReadString(base + u"Color"_s), font.color);
    font.name = ReadString(base + u"Name"_s, font.name);
    font.pitch = ReadInteger(base + u"Pitch"_s, font.pitch);
    font.size = ReadInteger(base + u"Size"_s, font.size);
    font.SetStyleBits(ReadInteger(base + u"Style"_s, font.StyleBits()));
    return font;
}

int ConfigStoreBase::ReadIntegerAttribute(const QString &key, const QString &name, int defaultValue)
{
    const QString value = ReadAttribute(key, name);
    // toInt alone would give 0 for text that is no number and so hide the default.
    return IsIntegerText(value) ? value.toInt() : defaultValue;
}

void ConfigStoreBase::WriteIntegerAttribute(const QString &key, const QString &name, int value)
{
    WriteAttribute(key, name, QString::number(value));
}

bool ConfigStoreBase::ReadBoolAttribute(const QString &key, const QString &name, bool defaultValue)
{
    const QString value = ReadAttribute(key, name);
    return value.isEmpty() ? defaultValue : TextToBool(value);
}

void ConfigStoreBase::WriteBoolAttribute(const QString &key, const QString &name, bool value)
{
    WriteAttribute(key, name, BoolToDigitText(value));
}

double ConfigStoreBase::ReadFloatAttribute(const QString &key, const QString &name, double defaultValue)
{
    return TextToFloat(ReadAttribute(key, name), defaultValue);
}

void ConfigStoreBase::WriteFloatAttribute(const QString &key, const QString &name, double value)
{
    WriteAttribute(key, name, FloatToTextDot(value));
}

void ConfigStoreBase::CopyFrom(IVakConfigNat &source, const QString &key)
{
    // CopyConfigSubtree sets children only where the source has some, so old ones would outlive
    // the copy of a childless key. The source must not be this store itself, or its children would
    // be gone before they are read.
    DeleteSubKeys(key);
    CopyConfigSubtree(source, key, *this, key);
}

QString ConfigStoreBase::ExpandFileName(const QString &key, const QString &fileName)
{
    return ExpandRelativePath(fileName, BaseFolder(*this, key));
}

QString ConfigStoreBase::MakeRelativeFileName(const QString &key, const QString &fileName)
{
    // The backslash is part of the comparison: with the base "C:\Cat", "C:\Cat\a.jpg" becomes
    // "a.jpg", while "C:\Catalogue\a.jpg" stays whole. Case is ignored, but the result keeps its
    // spelling.
    const QString base = BaseFolder(*this, key) + u'\\';
    return UpperCaseText(fileName).startsWith(UpperCaseText(base)) ? fileName.mid(base.size()) : fileName;
}

QString ConfigStoreBase::GetUserDirectory()
{
    QString folder = Read(Settings::programFolder);
    // The folder is hung below the personal directory, so a drive, leading delimiters and parts
    // that begin with a dot drop out: "C:\Shop\..\Data" gives "Shop\Data" there.
    if (folder.size() >= 2 && folder[1] == u':')
        folder.remove(0, 2);
    QStringList parts = folder.replace(u'/', u'\\').split(u'\\', Qt::SkipEmptyParts);
    parts.removeIf([](const QString &part) { return part.startsWith(u'.'); }); // a medium names them
    return (QStringList(GetPersonalDirectory()) + parts).join(u'\\');
}

QString ConfigStoreBase::GetPersonalDirectory()
{
    if (UserFolder::IsSample(GetMainConfigFile())) // what belongs to its user lies beside it
        return UniExtractFileDir(UserFolder::GetSampleFolder());
    return StripTrailingDelimiters(ReadPersonalDirSetting(GetPersonalFolder(), GetUseLocalPath()));
}

bool ConfigStoreBase::GetUseLocalPath()
{
    return Read(Settings::useLocalFolder);
}

QString CatalogueFolderName(IVakConfigNat &config)
{
    const QString name = ReplaceInvalidFileNameChars(config.ReadString(Settings::catalogueIdentifier.key, u"QVD"_s));
    return name.startsWith(u'.') ? u'_' + name : name; // never a hidden one, or the one above
}

// Remembers whether a file is bound to "USER", so that the destructor switches it on again only
// then. Do not nest these: the inner one would enable the file while the outer one still lives.
// The store must outlive the object.
WithoutUserFile::WithoutUserFile(IVakConfigNat &config)
    : m_config(config), m_isDisabled(config.SetFileDisabled(u"USER"_s, true))
{
}

WithoutUserFile::~WithoutUserFile()
{
    if (m_isDisabled)
        m_config.SetFileDisabled(u"USER"_s, false);
}

// Values and attributes that only the target has are left as they are; those of the source
// overwrite their namesakes.
void CopyConfigSubtree(IVakConfigNat &source, const QString &sourceKey, IVakConfigNat &target, const QString &targetKey)
{
    int type = 0;
    QString value;
    if (source.ReadRawData(sourceKey, type, value))
        target.WriteRawData(targetKey, type, value);
    for (const QString &line : source.ReadAttributeList(sourceKey)) {
        // Cut at the first bar, so that a value may contain more of them: "Note|a|b" gives the
        // name "Note" and the value "a|b".
        const qsizetype separator = line.indexOf(u'|');
        target.WriteAttribute(targetKey, line.left(separator), line.mid(separator + 1));
    }
    const QStringList children = source.ReadSubKeys(sourceKey);
    if (!children.isEmpty())
        target.WriteSubKeys(targetKey, children); // also those that hold nothing
    for (const QString &child : children)
        CopyConfigSubtree(source, ChildKey(sourceKey, child), target, ChildKey(targetKey, child));
}
