#pragma once

#include "db/picture_types.h"

class TVakDbsBase;
class TVakRecords;

// Enumerations: named lists of tokens, each with a text per language and perhaps an icon. A field holds one token or a
// set of them (see enum_set.h); the tables ENUM and ENUMLINK say which enumerations there are and which field uses
// which. They exist from data version 4.0 on.

// One token.
struct TEnumEntry {
    QString token;
    TVakMultiSprache texts;
    TPictureElement icon;
    QString showIcon = u"0"_s; // "1" icon alone, "2" icon and text, else text alone

    bool HasPicture() const { return icon.HasPicture(); }
};

class TEnumValue
{
public:
    explicit TEnumValue(const QString &name) : m_name(name) {}

    const QString &GetName() const { return m_name; }
    int EntryCount() const { return int(m_entries.size()); }
    // In the order of the tokens. An index outside the list raises.
    const TEnumEntry &GetEntry(int index) const { return m_entries.at(index); }
    int IndexOfToken(const QString &token) const { return m_indexes.value(token, -1); }
    bool HasToken(const QString &token) const { return m_indexes.contains(token); }
    // Null when there is no such token.
    const TEnumEntry *FindEntry(const QString &token) const;
    qint64 PictureSize() const;

    // Empty without an icon. Where the icon stands for the text, the picture carries the texts as its hint.
    void GetTokenPng(TCVPng &png, int index, bool icon, int height);
    void GetTokenPngByToken(TCVPng &png, const QString &token, bool icon, int height)
    {
        GetTokenPng(png, IndexOfToken(token), icon, height);
    }

    // The entry holds its place until the next one is added.
    TEnumEntry &AddEntry(const QString &token);

private:
    QString m_name;
    std::vector<TEnumEntry> m_entries;
    QHash<QString, int> m_indexes;
};

// Stays usable for those who hold it when the enumerations are read anew.
using TRefEnumValue = std::shared_ptr<TEnumValue>;

// What was read of the enumerations of a database. Both data types share one.
class TEnums
{
public:
    void Clear();
    // For a name that is about to be read: drops everything when the icons have become too many.
    void TrimFor(const QString &name);

    // Null when it was not read yet; a field without enumeration has an empty name.
    const QString *FindField(const QString &table, const QString &field) const;
    void AddField(const QString &table, const QString &field, const QString &name);
    TRefEnumValue GetValue(const QString &name) const { return m_values.value(name); }
    void AddValue(const TRefEnumValue &value) { m_values.insert(value->GetName(), value); }
    void DeleteValue(const QString &name) { m_values.remove(name); }

private:
    QHash<QString, QHash<QString, QString>> m_fields; // names by table and field
    QHash<QString, TRefEnumValue> m_values;
};

// A field that holds one token. Without a token of its enumeration a value is shown as it is.
class TDataTypeEnum : public TDataType
{
public:
    TDataTypeEnum(TVakConfig &config, std::shared_ptr<TEnums> enums) : m_config(config), m_enums(std::move(enums)) {}
    void SetDbs(TVakDbs *dbs) { m_dbs = dbs; }
    void Reload() override;

    // Null for a field without enumeration; an unknown name gives an enumeration without entries.
    TRefEnumValue GetEnumValueOfField(const QString &table, const QString &field);
    TRefEnumValue GetEnumValueByName(const QString &name);
    // Has it read again, after a change.
    void RemoveEnumValue(const QString &name) { m_enums->DeleteValue(name); }
    bool ReadIconData(const QString &name, const QString &token, QIODevice &stream);
    bool ExportIconData(const QString &name, const QString &token, const QString &fileName);

    void GetTokenPng(TCVPng &png, const FieldValue &v, const PictureRequest &request);
    // Appends to the list.
    virtual void AddTokenPngs(TCVPngs &pngs, const FieldValue &v, const PictureRequest &request);
    // Refers to the picture as "ENUM,name,token". Without always only for tokens that are shown with their icon.
    QString TokenIconHtml(const QString &name, const QString &token, bool always);
    QString GetTokenText(const QString &name, const QString &token, const QString &language,
                         const QString &defaultText);
    // Both append to the lists.
    void ListTokens(const QStringList &names, QStringList &tokens, QStringList &texts, const QString &language,
                    bool useFallback);
    // Texts that begin with the mask, which can have wildcards.
    void FindTokensByText(QStringList &tokens, const QString &name, const QString &mask, const QString &language);

    QString FieldValueToText(const FieldValue &v) override;
    QString FieldValueToHtml(const FieldValue &v, bool enclose) override;
    QString FieldValueToPrintHtml(const FieldValue &v, bool) override { return FieldValueToHtml(v, true); }
    QString FieldValueToImageHtml(const FieldValue &v, bool enclose, HtmlPictures &pictures) override;
    QString FieldValueToPrintText(const FieldValue &v) override;

private:
    bool IsConnected() const;
    void LoadEnumValue(TEnumValue &value);
    void LoadTokenIcon(TCVPng &png, const QString &name, const TEnumEntry &entry);

    TVakConfig &m_config;
    TVakDbs *m_dbs = nullptr;
    std::shared_ptr<TEnums> m_enums;
    RecentMisses m_missingFields;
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

// The tokens of an enumeration with their texts, one row for each token and language (E_TOKEN, S_BENENN, S_SPRACH,
// E_SHOWICON); with a language one for each token, without the last two fields.
void SelectEnumRecords(TVakRecords &records, TVakDbsBase &database, const QString &name, const QString &language);
// For lists that people choose from: sorted by text.
void SelectEnumRecordsSorted(TVakRecords &records, TVakDbsBase &database, const QString &name, bool sorted,
                             const QString &language);
