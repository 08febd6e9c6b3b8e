#pragma once

#include "base/font_data.h"
#include "base/number_date_text.h"

// An INI file held in memory. Keys and section names ignore case. Sections of equal name are read as one; lines before
// the first section are kept. What was changed reaches the disk with Finish, which callers must call; the destructor
// saves too but can only log a failure.
class TBigIniFile
{
public:
    // saveUnicode: UTF-16; so is a file that had a mark when it was read. Else the ANSI code page.
    explicit TBigIniFile(const QString &fileName = {}, bool saveUnicode = false);
    ~TBigIniFile();
    TBigIniFile(const TBigIniFile &) = delete;
    TBigIniFile &operator=(const TBigIniFile &) = delete;

    // Saves the current file first.
    void SetFileName(const QString &fileName);
    const QString &FileName() const { return m_fileName; }
    void LoadFromFile(const QString &fileName); // a missing file adds nothing
    void Clear();
    bool Changed() const { return m_changed; }
    // Writes the file, whole or not at all, when something changed.
    void UpdateFile();
    void FlushFile() { UpdateFile(); }
    void Finish() { UpdateFile(); }

    bool SectionExists(const QString &section) const { return FindSection(section) >= 0; }
    bool HasSection(const QString &section) const { return SectionExists(section); }
    bool ValueExists(const QString &section, const QString &key) const; // in exactly this letter case
    void EraseSection(const QString &section);
    int DeleteKey(const QString &section, const QString &key); // negative when there was none

    QStringList ReadSections() const;
    QStringList ReadSection(const QString &section) const;       // the keys
    QStringList ReadSectionValues(const QString &section) const; // the lines
    QStringList ReadAllLines() const;

    // The fallback stands for a missing or unreadable value. Numbers and dates have the form of the user's locale.
    QString ReadString(const QString &section, const QString &key, const QString &fallback = {}) const;
    bool ReadBool(const QString &section, const QString &key, bool fallback) const;
    int ReadInteger(const QString &section, const QString &key, int fallback) const; // also "0x1F" and "$1F"
    double ReadFloat(const QString &section, const QString &key, double fallback) const;
    TDateTime ReadDate(const QString &section, const QString &key, TDateTime fallback) const;
    TDateTime ReadDateTime(const QString &section, const QString &key, TDateTime fallback) const;
    TDateTime ReadTime(const QString &section, const QString &key, TDateTime fallback) const;

    // An empty key erases the section; all three empty write the file.
    void WriteString(const QString &section, const QString &key, const QString &value);
    void WriteBool(const QString &section, const QString &key, bool value);
    void WriteInteger(const QString &section, const QString &key, int value);
    void WriteFloat(const QString &section, const QString &key, double value);
    void WriteDate(const QString &section, const QString &key, TDateTime value);
    void WriteDateTime(const QString &section, const QString &key, TDateTime value);
    void WriteTime(const QString &section, const QString &key, TDateTime value);

protected:
    struct Section {
        QString name;
        mutable QStringList lines; // a deleted one is null until LinesOf removes it
        mutable bool hasDeleted = false;
        // Upper-cased keys and their lines, made when first needed. Whoever moves lines clears it.
        mutable QHash<QString, qsizetype> keys;
        mutable bool hasEqualKeys = false;
    };

    int FindSection(const QString &name) const;
    Section &SectionForWriting(const QString &name);
    static qsizetype FindKey(const Section &section, const QString &key);
    static const QStringList &LinesOf(const Section &section);

    std::vector<Section> m_sections;
    bool m_changed = false;

private:
    QString m_fileName;
    QStringList m_leadingLines;
    mutable int m_lastFound = 0;
    bool m_saveUnicode;
    bool m_readUnicode = false;
};

// The same with hexadecimal numbers, fonts, numbered lists and whole sections.
class TBiggerIniFile : public TBigIniFile
{
public:
    using TBigIniFile::TBigIniFile;

    int ReadHexInteger(const QString &section, const QString &key, int fallback) const; // raises EConvertError
    // A missing value leaves the font alone.
    void ReadFont(const QString &section, const QString &key, TFontData &font) const;
    // The values of prefix + number, as many as "Count" (or prefix + "Count") says.
    QStringList ReadNumberedList(const QString &section, const QString &fallback, const QString &prefix, int firstIndex,
                                 bool countWithPrefix) const;

    void RenameKey(const QString &section, const QString &oldKey, const QString &newKey);
    void RenameSection(const QString &oldName, const QString &newName);
    void WriteBoolOrDelete(const QString &section, const QString &key, bool value, bool fallback);
    void WriteHexInteger(const QString &section, const QString &key, int value);
    void WriteFont(const QString &section, const QString &key, const TFontData &font);
    void WriteNumberedList(const QString &section, const QStringList &strings, const QString &prefix, int firstIndex,
                           bool countWithPrefix);
    void WriteSectionValues(const QString &section, const QStringList &strings);
};

// Values in one text, separated by commas; one with a blank, comma or quote stands in quotes.
class TCommaSeparatedInfo
{
public:
    QString GetCommaText() const;
    void SetCommaText(const QString &text);

    QString GetText(int index) const { return m_elements.value(index); }
    int GetInteger(int index) const; // -1 when missing or no number
    bool GetBool(int index) const { return GetText(index) == QLatin1String("1"); }
    TColor GetColor(int index) const; // 0 when unreadable
    void SetText(int index, const QString &value);
    void SetInteger(int index, int value) { SetText(index, QString::number(value)); }
    void SetBool(int index, bool value) { SetText(index, BoolToDigitText(value)); }
    void SetColor(int index, TColor value) { SetText(index, ColorToText(value)); }

private:
    QStringList m_elements;
};

// A font as such a text: name, size, bold, italic, underline, strike-out, colour, character set, pitch.
class TCSIFont : public TCommaSeparatedInfo
{
public:
    TFontData GetFont() const;
    void SetFont(const TFontData &font);
};
