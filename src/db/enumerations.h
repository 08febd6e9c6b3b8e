#pragma once

#include "db/picture_types.h"

class TVakDbs;
class TVakRecords;

// Enumerations: named lists of tokens, each with a text per language and perhaps an icon. A field holds one token or a
// set of them (see enum_set.h); the tables ENUM and ENUMLINK say which enumerations there are and which field uses
// which. They exist from data version 4.0 on.

// One token.
struct TEnumEntry {
    QString token;
    TVakMultiSprache texts;
    TPictureElement icon; // only of tokens that are shown with it
    QString showIcon = u"0"_s;

    bool IsIconOnly() const { return showIcon == "1"_L1; }
    bool HasIconAndText() const { return showIcon == "2"_L1 && icon.HasPicture(); }
};

class TEnumValue
{
public:
    explicit TEnumValue(const QString &name = {}) : m_name(name) {}

    const QString &GetName() const { return m_name; }
    int EntryCount() const { return int(m_entries.size()); }
    // In the order of the tokens. The index must be one of the list.
    const TEnumEntry &GetEntry(int index) const { return m_entries.at(index); }
    int IndexOfToken(const QString &token) const { return m_indexes.value(token, -1); }
    bool HasToken(const QString &token) const { return m_indexes.contains(token); }
    // Null when there is no such token.
    const TEnumEntry *FindEntry(const QString &token) const;
    qint64 PictureSize() const; // in bytes

    // Empty without an icon. Where the icon stands for the text, the picture carries the texts as its hint.
    void GetTokenPng(TCVPng &png, int index, const PictureRequest &request);

    void AddEntry(TEnumEntry entry);

private:
    QString m_name;
    std::vector<TEnumEntry> m_entries;
    QHash<QString, int> m_indexes;
};

// Stays usable for those who hold it when the enumerations are read anew.
using TRefEnumValue = std::shared_ptr<TEnumValue>;

// What was read of the enumerations of a database. Both data types share it.
class TEnums
{
public:
    void Clear();
    // Before an enumeration is read: drops everything when the icons have become too many.
    void Trim();

    // Null when it was not read yet.
    TRefEnumValue GetValue(const QString &name) const { return m_values.value(name); }
    TRefEnumValue GetValueOfField(const QString &table, const QString &field) const;
    void AddValue(const TRefEnumValue &value) { m_values.insert(value->GetName(), value); }
    void AddField(const QString &table, const QString &field, const TRefEnumValue &value)
    {
        m_fields[table][field] = value;
    }
    void DeleteValue(const QString &name);

    RecentMisses missing; // fields without enumeration, and enumerations that could not be read

private:
    QHash<QString, TRefEnumValue> m_values;
    QHash<QString, QHash<QString, TRefEnumValue>> m_fields;
};

// A field that holds one token, shown by its text, its icon or both. Other values are shown as they are.
class TDataTypeEnum : public TDataType
{
public:
    TDataTypeEnum(TVakConfig &config, std::shared_ptr<TEnums> enums) : m_config(config), m_enums(std::move(enums)) {}
    void SetDbs(TVakDbsBase *dbs);
    void Reload() override { m_enums->Clear(); }

    // Null when it cannot be read. An enumeration that does not exist has no entries.
    TRefEnumValue GetEnumValueByName(const QString &name);
    TRefEnumValue GetEnumValueOfField(const QString &table, const QString &field);
    // After a change: has it read again.
    void RemoveEnumValue(const QString &name) { m_enums->DeleteValue(name); }
    bool ReadIconData(const QString &name, const QString &token, QIODevice &stream);
    bool ExportIconData(const QString &name, const QString &token, const QString &fileName);

    void GetTokenPng(TCVPng &png, const FieldValue &v, const PictureRequest &request);
    virtual void AddTokenPngs(TCVPngs &pngs, const FieldValue &v, const PictureRequest &request);
    // Names the picture "ENUM,name,token". Without always only for tokens that are shown with their icon.
    QString TokenIconHtml(const QString &name, const QString &token, bool always);
    QString GetTokenText(const QString &name, const QString &token, const QString &language,
                         const QString &defaultText);
    // These append to the lists.
    void ListTokens(const QStringList &names, QStringList &tokens, QStringList &texts, const QString &language,
                    bool useFallback);
    // Whose text begins with the mask, which can have wildcards.
    void FindTokensByText(QStringList &tokens, const QString &name, const QString &mask, const QString &language);

    QString FieldValueToText(const FieldValue &v) override;
    QString FieldValueToHtml(const FieldValue &v, bool enclose) override;
    QString FieldValueToPrintHtml(const FieldValue &v, bool) override { return FieldValueToHtml(v, true); }
    QString FieldValueToImageHtml(const FieldValue &v, bool enclose, HtmlPictures &pictures) override;
    QString FieldValueToPrintText(const FieldValue &v) override;

private:
    // Null when there is none; holds until the next enumeration is read.
    const TEnumEntry *FindEntry(const QString &name, const QString &token);
    const TEnumEntry *FindEntryOfField(const FieldValue &v);
    bool IsConnected() const;
    void LoadEnumValue(TEnumValue &value);
    void LoadTokenIcon(const QString &name, TEnumEntry &entry);
    QString TextWithFallback(const TEnumEntry &entry, const QString &language, bool always);

    TVakConfig &m_config;
    TVakDbs *m_dbs = nullptr;
    std::shared_ptr<TEnums> m_enums;
};

// A field that holds a set of tokens: each is shown as above, with the configured separator between them.
class TDataTypeSetOfEnum : public TDataTypeEnum
{
public:
    using TDataTypeEnum::TDataTypeEnum;

    void AddTokenPngs(TCVPngs &pngs, const FieldValue &v, const PictureRequest &request) override;

    QString FieldValueToText(const FieldValue &v) override;
    QString FieldValueToHtml(const FieldValue &v, bool enclose) override;
    QString FieldValueToPrintHtml(const FieldValue &v, bool enclose) override { return FieldValueToHtml(v, enclose); }
    QString FieldValueToImageHtml(const FieldValue &v, bool enclose, HtmlPictures &pictures) override;
    QString FieldValueToPrintText(const FieldValue &v) override;
};

// The tokens of an enumeration with their texts: E_TOKEN and S_BENENN in the language; without a language a row for
// each, with S_SPRACH and E_SHOWICON.
void SelectEnumRecords(TVakRecords &records, TVakDbsBase &database, const QString &name, const QString &language);
// For lists that people choose from: by text.
void SelectEnumRecordsSorted(TVakRecords &records, TVakDbsBase &database, const QString &name, bool sorted,
                             const QString &language);
