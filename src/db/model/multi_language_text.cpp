/*
 * Holds one text per language in two lists of equal length, where the same index gives a code and
 * its text, and keeps unstored settings in a sorted map. Single texts are written through
 * StoreText, which keeps the lists in step and the codes unique. It reports nothing itself, so its
 * callers can announce a whole merge with one call of Changed. Lookups go through IndexOfLanguage,
 * which accepts codes in either case.
 */
#include "db/model/multi_language_text.h"

// OnChange is not in the list, so the copy starts without a handler.
TVakMultiSprache::TVakMultiSprache(const TVakMultiSprache &source)
    : m_textId(source.m_textId), m_languages(source.m_languages), m_texts(source.m_texts), m_fileMode(source.m_fileMode)
{
}

TVakMultiSprache &TVakMultiSprache::operator=(const TVakMultiSprache &source)
{
    m_textId = source.m_textId;
    m_languages = source.m_languages;
    m_texts = source.m_texts;
    m_fileMode = source.m_fileMode;
    Changed();
    return *this;
}

void TVakMultiSprache::Changed()
{
    if (OnChange)
        OnChange(*this);
}

int TVakMultiSprache::IndexOfLanguage(const QString &code) const
{
    const auto index = m_languages.indexOf(code);
    // The exact search comes first and spares the conversion for codes already in upper case; "de"
    // is found on the second try as "DE".
    return int(index >= 0 ? index : m_languages.indexOf(UpperCaseText(code)));
}

void TVakMultiSprache::StoreText(const QString &code, const QString &text)
{
    const int index = IndexOfLanguage(code);
    if (index >= 0) {
        m_texts[index] = text;
        return;
    }
    m_languages.append(UpperCaseText(code));
    m_texts.append(text);
}

void TVakMultiSprache::SetTextId(const QString &id)
{
    m_textId = id;
    Changed();
}

QString TVakMultiSprache::GetText(const QString &code) const
{
    // A missing language gives index -1, for which value returns an empty string.
    return m_texts.value(IndexOfLanguage(code));
}

QString TVakMultiSprache::GetTextWithFallback(const QString &code, const QStringList &fallbackCodes) const
{
    for (const QStringList &codes : {QStringList{code}, fallbackCodes, QStringList{u"EN"_s, u"DE"_s, u"FR"_s}})
        for (const QString &candidate : codes)
            if (const QString text = GetText(candidate); !text.isEmpty())
                return text;
    return {};
}

bool TVakMultiSprache::AllTextsEmpty() const
{
    // Also true when there are no languages.
    return std::all_of(m_texts.begin(), m_texts.end(), [](const QString &text) { return text.isEmpty(); });
}

void TVakMultiSprache::SetText(const QString &code, const QString &text)
{
    StoreText(code, text);
    Changed();
}

void TVakMultiSprache::SetLanguages(const QStringList &codes)
{
    m_textId.clear();
    m_languages.clear();
    m_texts.clear();
    // Looks each code up first, so one given twice, even as "de" and "DE", is entered once.
    AddMissingLanguages(codes);
    Changed();
}

void TVakMultiSprache::AddMissingLanguages(const QStringList &codes)
{
    for (const QString &code : codes)
        if (!HasLanguage(code))
            StoreText(code, {});
}

void TVakMultiSprache::Clear()
{
    SetLanguages({});
}

void TVakMultiSprache::ClearLanguages()
{
    m_languages.clear();
    m_texts.clear();
    Changed();
}

void TVakMultiSprache::ClearTexts()
{
    m_texts.fill({});
    Changed();
}

void TVakMultiSprache::MergeTexts(const TVakMultiSprache &source)
{
    m_textId = source.m_textId;
    for (int i = 0; i < source.LanguageCount(); ++i)
        StoreText(source.m_languages[i], source.m_texts[i]);
    Changed();
}

void TVakMultiSprache::MergeNonEmptyTexts(const TVakMultiSprache &source)
{
    m_textId = source.m_textId;
    for (int i = 0; i < source.LanguageCount(); ++i)
        if (!source.m_texts[i].isEmpty())
            StoreText(source.m_languages[i], source.m_texts[i]);
    Changed();
}

void TVakMultiSprache::UpdateExistingLanguages(const TVakMultiSprache &source)
{
    for (int i = 0; i < source.LanguageCount(); ++i)
        if (HasLanguage(source.m_languages[i]))
            StoreText(source.m_languages[i], source.m_texts[i]);
    Changed();
}

bool TVakMultiSprache::Equals(const TVakMultiSprache &other) const
{
    if (m_textId != other.m_textId || LanguageCount() != other.LanguageCount())
        return false;
    // The counts are equal and the codes unique, so looking in one direction is enough.
    for (int i = 0; i < LanguageCount(); ++i) {
        const int index = other.IndexOfLanguage(m_languages[i]);
        if (index < 0 || other.m_texts[index] != m_texts[i])
            return false;
    }
    return true;
}

bool TVakMultiSprache::SameTexts(const TVakMultiSprache &other) const
{
    const auto hasTextsOf = [](const TVakMultiSprache &a, const TVakMultiSprache &b) {
        for (int i = 0; i < b.LanguageCount(); ++i)
            if (a.GetText(b.m_languages[i]) != b.m_texts[i])
                return false;
        return true;
    };
    // Both directions are needed. If only other has EN with "b", the first pass finds the
    // difference, because GetText gives an empty text here; if only this object has it, the second
    // pass does.
    return m_textId == other.m_textId && hasTextsOf(*this, other) && hasTextsOf(other, *this);
}

QString TVakMemoryConfig::ReadString(const QString &key, const QString &defaultValue) const
{
    const auto entry = m_values.find(key);
    // A key stored with an empty value gives that value, not the default.
    return entry == m_values.end() ? defaultValue : entry->second;
}

QStringList TVakMemoryConfig::GetKeys() const
{
    QStringList keys;
    for (const auto &[key, value] : m_values)
        keys.append(key);
    return keys;
}
