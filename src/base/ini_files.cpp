#include "base/ini_files.h"

#include "base/file_system.h"
#include "base/text_files.h"

#include <QLocale>

TBigIniFile::TBigIniFile(const QString &fileName, bool saveUnicode) : m_saveUnicode(saveUnicode)
{
    SetFileName(fileName);
}

TBigIniFile::~TBigIniFile()
{
    try {
        UpdateFile();
    } catch (const std::exception &e) {
        qWarning("%s: %s", qUtf8Printable(m_fileName), e.what());
    }
}

void TBigIniFile::SetFileName(const QString &fileName)
{
    UpdateFile();
    Clear();
    m_readUnicode = false;
    m_changed = false;
    m_fileName = fileName;
    LoadFromFile(fileName);
}

void TBigIniFile::LoadFromFile(const QString &fileName)
{
    if (!IsExistingFile(fileName))
        return;
    TUnicodeFileReader reader(fileName);
    m_readUnicode = reader.IsUtf16() || reader.IsUtf8();
    QStringList *lines = &m_leadingLines;
    while (!reader.Eof()) {
        const QString line = reader.ReadLine();
        if (line.isEmpty() || line == u'\x1A')
            continue;
        if (!line.startsWith('[') || !line.endsWith(']')) {
            lines->append(line);
            continue;
        }
        const QString name = line.mid(1, line.size() - 2);
        if (const int known = FindSection(name); known >= 0) {
            m_sections[size_t(known)].keys.clear();
            lines = &m_sections[size_t(known)].lines;
            m_changed = true; // the file is written back with one section
        } else {
            lines = &m_sections.emplace_back(Section{name, {}, {}}).lines;
        }
    }
}

void TBigIniFile::Clear()
{
    m_leadingLines.clear();
    m_sections.clear();
}

QStringList TBigIniFile::ReadAllLines() const
{
    QStringList lines = m_leadingLines;
    if (!lines.isEmpty())
        lines << QString();
    for (const Section &section : m_sections) {
        if (!LinesOf(section).isEmpty())
            lines << '[' + section.name + ']' << section.lines << QString();
    }
    return lines;
}

void TBigIniFile::UpdateFile()
{
    if (!m_changed || m_fileName.isEmpty())
        return;
    const bool unicode = m_saveUnicode || m_readUnicode;
    SaveTextToFile(m_fileName, ReadAllLines().join("\r\n"_L1), unicode ? ekUtf16Le : ekAnsi);
    m_changed = false;
}

// The search begins where the last one ended, since keys are mostly read section by section.
int TBigIniFile::FindSection(const QString &name) const
{
    const int count = int(m_sections.size());
    for (int i = 0; i < count; ++i) {
        const int index = (m_lastFound + i) % count;
        if (SameTextNoCase(m_sections[size_t(index)].name, name))
            return m_lastFound = index;
    }
    return -1;
}

TBigIniFile::Section &TBigIniFile::SectionForWriting(const QString &name)
{
    const int index = FindSection(name);
    return index >= 0 ? m_sections[size_t(index)] : m_sections.emplace_back(Section{name, {}, {}});
}

const QStringList &TBigIniFile::LinesOf(const Section &section)
{
    if (std::exchange(section.hasDeleted, false)) {
        section.lines.removeIf([](const QString &line) { return line.isNull(); });
        section.keys.clear();
        section.hasEqualKeys = false;
    }
    return section.lines;
}

qsizetype TBigIniFile::FindKey(const Section &section, const QString &key)
{
    if (section.keys.isEmpty()) {
        for (qsizetype i = LinesOf(section).size(); i-- > 0;) { // of equal keys the first one counts
            const qsizetype equals = section.lines[i].indexOf('=');
            if (equals < 0)
                continue;
            const QString name = UpperCaseText(section.lines[i].left(equals));
            section.hasEqualKeys |= section.keys.contains(name);
            section.keys[name] = i;
        }
    }
    return section.keys.value(UpperCaseText(key), -1);
}

bool TBigIniFile::ValueExists(const QString &section, const QString &key) const
{
    return ReadSection(section).contains(key);
}

void TBigIniFile::EraseSection(const QString &section)
{
    const int index = FindSection(section);
    if (index < 0)
        return;
    m_sections.erase(m_sections.begin() + index);
    m_changed = true;
}

int TBigIniFile::DeleteKey(const QString &section, const QString &key)
{
    Section &found = SectionForWriting(section);
    const qsizetype line = FindKey(found, key);
    if (line >= 0) {
        found.lines[line] = QString(); // the others keep their places, so that thousands can go
        found.hasDeleted = true;
        found.keys.remove(UpperCaseText(key));
        if (found.hasEqualKeys) // another one may count now
            LinesOf(found);
        m_changed = true;
    }
    return int(line);
}

QStringList TBigIniFile::ReadSections() const
{
    QStringList names;
    for (const Section &section : m_sections)
        names << section.name;
    return names;
}

QStringList TBigIniFile::ReadSection(const QString &section) const
{
    QStringList keys;
    for (const QString &line : ReadSectionValues(section)) {
        if (const qsizetype equals = line.indexOf('='); equals > 0)
            keys << line.left(equals);
    }
    return keys;
}

QStringList TBigIniFile::ReadSectionValues(const QString &section) const
{
    const int index = FindSection(section);
    return index >= 0 ? LinesOf(m_sections[size_t(index)]) : QStringList();
}

QString TBigIniFile::ReadString(const QString &section, const QString &key, const QString &fallback) const
{
    const int index = FindSection(section);
    if (index < 0)
        return fallback;
    const Section &found = m_sections[size_t(index)];
    const qsizetype line = FindKey(found, key);
    return line >= 0 ? found.lines[line].mid(found.lines[line].indexOf('=') + 1) : fallback;
}

int TBigIniFile::ReadInteger(const QString &section, const QString &key, int fallback) const
{
    int value = fallback;
    TryTextToInteger(ReadString(section, key), value);
    return value;
}

bool TBigIniFile::ReadBool(const QString &section, const QString &key, bool fallback) const
{
    return ReadInteger(section, key, fallback) != 0;
}

double TBigIniFile::ReadFloat(const QString &section, const QString &key, double fallback) const
{
    double value = 0;
    return TryTextToFloatDot(ReadString(section, key), value) ? value : fallback;
}

static const QString timeFormat = u"hh:mm:ss"_s;

TDateTime TBigIniFile::ReadDate(const QString &section, const QString &key, TDateTime fallback) const
{
    const QDate date = QLocale().toDate(ReadString(section, key), ShortDateFormat());
    return date.isValid() ? ToDateTime(date) : fallback;
}

TDateTime TBigIniFile::ReadDateTime(const QString &section, const QString &key, TDateTime fallback) const
{
    const QDateTime time = QLocale().toDateTime(ReadString(section, key), ShortDateFormat() + ' ' + timeFormat);
    return time.isValid() ? ToDateTime(time) : fallback;
}

TDateTime TBigIniFile::ReadTime(const QString &section, const QString &key, TDateTime fallback) const
{
    const QTime time = QTime::fromString(ReadString(section, key), timeFormat);
    return time.isValid() ? time.msecsSinceStartOfDay() / 86'400'000.0 : fallback;
}

void TBigIniFile::WriteString(const QString &section, const QString &key, const QString &value)
{
    if (key.isEmpty()) {
        section.isEmpty() && value.isEmpty() ? UpdateFile() : EraseSection(section);
        return;
    }
    Section &found = SectionForWriting(section);
    const QString text = key + '=' + value;
    const qsizetype line = FindKey(found, key);
    if (line >= 0 && found.lines[line] == text)
        return;
    if (line >= 0) {
        found.lines[line] = text;
    } else {
        found.keys[UpperCaseText(key)] = found.lines.size();
        found.lines << text;
    }
    m_changed = true;
}

void TBigIniFile::WriteBool(const QString &section, const QString &key, bool value)
{
    WriteString(section, key, BoolToDigitText(value));
}

void TBigIniFile::WriteInteger(const QString &section, const QString &key, int value)
{
    WriteString(section, key, QString::number(value));
}

void TBigIniFile::WriteFloat(const QString &section, const QString &key, double value)
{
    WriteString(section, key, ToLocaleDecimalText(FloatToTextDot(value)));
}

void TBigIniFile::WriteDate(const QString &section, const QString &key, TDateTime value)
{
    WriteString(section, key, QLocale().toString(FromDateTime(value).date(), ShortDateFormat()));
}

void TBigIniFile::WriteDateTime(const QString &section, const QString &key, TDateTime value)
{
    WriteString(section, key, QLocale().toString(FromDateTime(value), ShortDateFormat() + ' ' + timeFormat));
}

void TBigIniFile::WriteTime(const QString &section, const QString &key, TDateTime value)
{
    WriteString(section, key, FromDateTime(value).time().toString(timeFormat));
}

int TBiggerIniFile::ReadHexInteger(const QString &section, const QString &key, int fallback) const
{
    const QString text = ReadString(section, key, IntToHexText(quint32(fallback), 8));
    int value = 0;
    if (!TryTextToInteger('$' + text, value))
        throw EConvertError(u"'%1' ist keine gültige Hexadezimalzahl"_s.arg(text));
    return value;
}

void TBiggerIniFile::ReadFont(const QString &section, const QString &key, TFontData &font) const
{
    const QString text = ReadString(section, key);
    if (text.isEmpty())
        return;
    TCSIFont info;
    info.SetCommaText(text);
    font = info.GetFont();
}

static QString CountKey(const QString &prefix, bool countWithPrefix)
{
    return countWithPrefix ? prefix + "Count"_L1 : u"Count"_s;
}

QStringList TBiggerIniFile::ReadNumberedList(const QString &section, const QString &fallback, const QString &prefix,
                                             int firstIndex, bool countWithPrefix) const
{
    QStringList list;
    const int count = ReadInteger(section, CountKey(prefix, countWithPrefix), 0);
    for (int i = 0; i < count; ++i)
        list << ReadString(section, prefix + QString::number(firstIndex + i), fallback);
    return list;
}

void TBiggerIniFile::RenameKey(const QString &section, const QString &oldKey, const QString &newKey)
{
    const QString value = ReadString(section, oldKey);
    if (oldKey != newKey && DeleteKey(section, oldKey) >= 0)
        WriteString(section, newKey, value);
}

void TBiggerIniFile::RenameSection(const QString &oldName, const QString &newName)
{
    if (oldName == newName)
        return;
    if (const int index = FindSection(oldName); index >= 0)
        m_sections[size_t(index)].name = newName;
    m_changed = true;
}

void TBiggerIniFile::WriteBoolOrDelete(const QString &section, const QString &key, bool value, bool fallback)
{
    if (value == fallback)
        DeleteKey(section, key);
    else
        WriteBool(section, key, value);
}

void TBiggerIniFile::WriteHexInteger(const QString &section, const QString &key, int value)
{
    WriteString(section, key, IntToHexText(quint32(value), 8));
}

void TBiggerIniFile::WriteFont(const QString &section, const QString &key, const TFontData &font)
{
    TCSIFont info;
    info.SetFont(font);
    WriteString(section, key, info.GetCommaText());
}

void TBiggerIniFile::WriteNumberedList(const QString &section, const QStringList &strings, const QString &prefix,
                                       int firstIndex, bool countWithPrefix)
{
    const bool wasChanged = m_changed;
    const QStringList before = ReadSectionValues(section);
    const QString countKey = CountKey(prefix, countWithPrefix);
    const int oldCount = ReadInteger(section, countKey, 0);
    WriteInteger(section, countKey, int(strings.size()));
    for (int i = 0; i < oldCount; ++i)
        DeleteKey(section, prefix + QString::number(firstIndex + i));
    for (int i = 0; i < strings.size(); ++i)
        WriteString(section, prefix + QString::number(firstIndex + i), strings[i]);
    m_changed = wasChanged || ReadSectionValues(section) != before;
}

void TBiggerIniFile::WriteSectionValues(const QString &section, const QStringList &strings)
{
    const bool existed = SectionExists(section);
    Section &found = SectionForWriting(section);
    if (existed && LinesOf(found) == strings)
        return;
    found.lines = strings;
    found.keys.clear();
    m_changed = true;
}

// Blanks and everything before them in the character set.
static bool IsBlank(QChar ch)
{
    return ch <= ' ';
}

QString TCommaSeparatedInfo::GetCommaText() const
{
    if (m_elements == QStringList{QString()})
        return u"\"\""_s;
    QStringList parts;
    for (const QString &element : m_elements) {
        const bool needsQuotes =
            std::any_of(element.begin(), element.end(), [](QChar ch) { return IsBlank(ch) || ch == ',' || ch == '"'; });
        parts << (needsQuotes ? UniQuotedStr(element, '"') : element);
    }
    return parts.join(',');
}

void TCommaSeparatedInfo::SetCommaText(const QString &text)
{
    m_elements.clear();
    qsizetype i = 0;
    const auto skipBlanks = [&] {
        while (i < text.size() && IsBlank(text[i]))
            ++i;
    };
    skipBlanks();
    while (i < text.size()) {
        QString element;
        if (text[i] == '"') {
            for (++i; i < text.size(); ++i) {
                if (text[i] == '"' && (++i == text.size() || text[i] != '"'))
                    break;
                element += text[i];
            }
        } else {
            while (i < text.size() && !IsBlank(text[i]) && text[i] != ',')
                element += text[i++];
        }
        m_elements << element;
        skipBlanks();
        if (i < text.size() && text[i] == ',') {
            ++i;
            skipBlanks();
            if (i == text.size())
                m_elements << QString();
        }
    }
}

int TCommaSeparatedInfo::GetInteger(int index) const
{
    int value = -1;
    TryTextToInteger(GetText(index), value);
    return value;
}

TColor TCommaSeparatedInfo::GetColor(int index) const
{
    TColor color = -1;
    TryTextToInteger('$' + GetText(index), color);
    if (color == -1 && !TryTextToColor(GetText(index), color))
        return 0;
    return color;
}

void TCommaSeparatedInfo::SetText(int index, const QString &value)
{
    while (m_elements.size() <= index)
        m_elements << QString();
    m_elements[index] = value;
}

TFontData TCSIFont::GetFont() const
{
    return {.name = GetText(0),
            .size = GetInteger(1),
            .bold = GetBool(2),
            .italic = GetBool(3),
            .underline = GetBool(4),
            .strikeOut = GetBool(5),
            .color = GetColor(6),
            .charSet = GetInteger(7),
            .pitch = GetInteger(8)};
}

void TCSIFont::SetFont(const TFontData &font)
{
    SetText(0, font.name);
    SetInteger(1, font.size);
    SetBool(2, font.bold);
    SetBool(3, font.italic);
    SetBool(4, font.underline);
    SetBool(5, font.strikeOut);
    SetColor(6, font.color);
    SetInteger(7, font.charSet);
    SetInteger(8, font.pitch);
}
