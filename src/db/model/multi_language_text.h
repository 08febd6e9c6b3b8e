#pragma once

#include "base/wide_text.h"

#include <functional>
#include <map>
#include <vector>

// A text in several languages, each named by its upper-case code; codes are turned into upper case where they come in.
// Copying leaves the event of the target alone.
class TVakMultiSprache
{
public:
    TVakMultiSprache() = default;
    TVakMultiSprache(const TVakMultiSprache &source);
    TVakMultiSprache &operator=(const TVakMultiSprache &source);
    virtual ~TVakMultiSprache() = default;

    // The text number in the language table; empty when the text is stored nowhere.
    const QString &GetTextId() const { return m_textId; }
    void SetTextId(const QString &id);
    // Whether the texts are file names, one for each language.
    bool GetFileMode() const { return m_fileMode; }
    void SetFileMode(bool fileMode) { m_fileMode = fileMode; }

    int LanguageCount() const { return int(m_languages.size()); }
    const QStringList &GetLanguages() const { return m_languages; }
    // In the order of the languages.
    const QStringList &GetTexts() const { return m_texts; }
    bool HasLanguage(const QString &code) const { return IndexOfLanguage(code) >= 0; }
    // Empty when the language is missing.
    QString GetText(const QString &code) const;
    // The first text that is not empty: of the code, of the fallback codes, then of EN, DE and FR.
    QString GetTextWithFallback(const QString &code, const QStringList &fallbackCodes = {}) const;
    bool AllTextsEmpty() const;

    void SetText(const QString &code, const QString &text);
    // Starts anew with these languages and empty texts.
    void SetLanguages(const QStringList &codes);
    // Does not count as a change.
    void AddMissingLanguages(const QStringList &codes);
    // Languages, texts and text id; the file mode stays.
    void Clear();
    void ClearLanguages(); // the text id stays too
    void ClearTexts();     // the languages stay too

    void Assign(const TVakMultiSprache &source) { *this = source; }
    // These take over the text id; languages that only this text has stay.
    void MergeTexts(const TVakMultiSprache &source);
    void MergeNonEmptyTexts(const TVakMultiSprache &source);
    // Takes over only the languages that this text has, and no text id.
    void UpdateExistingLanguages(const TVakMultiSprache &source);

    // Text id, languages in any order, and texts.
    bool Equals(const TVakMultiSprache &other) const;
    // The same, but a missing language equals an empty text.
    bool SameTexts(const TVakMultiSprache &other) const;

    std::function<void(TVakMultiSprache &sender)> OnChange;

protected:
    virtual void Changed();

private:
    int IndexOfLanguage(const QString &code) const;
    void StoreText(const QString &code, const QString &text);

    QString m_textId;
    QStringList m_languages;
    QStringList m_texts;
    bool m_fileMode = false;
};

using TVakMultiSpracheList = std::vector<TVakMultiSprache>;

// A heading: a caption and the fields, each "TABLE.FIELD", whose values follow it.
struct TInfoHeader {
    TVakMultiSprache caption;
    QStringList fields;
};

// Settings that are only held, not stored. Keys are sorted by code unit.
class TVakMemoryConfig
{
public:
    void WriteString(const QString &key, const QString &value) { m_values[key] = value; }
    QString ReadString(const QString &key, const QString &defaultValue = {}) const;
    QStringList GetKeys() const;
    bool IsEmpty() const { return m_values.empty(); }
    void Clear() { m_values.clear(); }
    void Assign(const TVakMemoryConfig &source) { *this = source; }

private:
    std::map<QString, QString> m_values;
};
