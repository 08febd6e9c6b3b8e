#pragma once

#include "db/enumerations.h"
#include "db/model/database_description.h"
#include "db/model/record.h"

// The type of a field with its settings, which hold as long as the description that they come from.
struct FieldType {
    quint8 type = dtString; // DbFieldType
    const TTypeConfig *config = nullptr;
};

// Shows the values of fields: knows the type of every field and turns a stored value into text, HTML, pictures or the
// text of a print. The one object that grids, forms, searches and prints ask; plain texts, numbers and tokens that were
// read before cost no more than a look-up. Fields that are not described count as plain texts.
//
// Operations give empty results until configuration and database are there. Neither is owned. User-interface thread.
class TVisObject
{
public:
    TVisObject();
    ~TVisObject();

    void Init(TVakConfig *config, TVakDbsBase *dbs);
    void SetConfig(TVakConfig *config);
    void SetDbs(TVakDbsBase *dbs);
    // Call it when the database was changed or replaced. Changed settings are noticed without it.
    void Reload();
    bool IsReady() const { return m_types && m_dbs; }

    // DbFieldType
    quint8 GetFieldType(const QString &table, const QString &field);
    // Of the given description or, without one, the current settings.
    FieldType PrepareField(const QString &table, const QString &field,
                           const TVakDataBaseDescription *description = nullptr);

    // Boolean values, dates and picture lists stay as stored; their other forms are HTML, pictures and prints.
    QString GetValueDisplayText(const QString &table, const QString &field, const QString &value,
                                const QString &language);
    QString GetFieldDisplayText(const QString &table, const TVakField &field, const QString &language)
    {
        return GetValueDisplayText(table, field.GetName(), field.GetAsString(), language);
    }
    // Pictures in it are named by references for GetCodedValuePicture.
    QString GetHtml(const QString &table, const QString &field, const QString &value, const QString &language,
                    bool enclose = true, const TVakDataBaseDescription *description = nullptr);
    // A mixed text (imaging/mixed_text.h) with pictures for GetCodedValueImage. The value itself until all is there.
    QString GetPrintText(const QString &table, const QString &field, const QString &value, const QString &language);
    // The stored form of what was typed, also into a search.
    QString EditTextToFieldValue(const QString &table, const QString &field, const QString &text,
                                 const QString &language);

    // Enumerations by name. Null when there are none in this catalogue.
    TRefEnumValue GetEnumValue(const QString &name);
    QString GetEnumTokenText(const QString &name, const QString &token, const QString &language,
                             const QString &defaultText);
    // Both append to the lists.
    void ListEnumTokens(const QStringList &names, QStringList &tokens, QStringList &texts, const QString &language,
                        bool useFallback);
    // False when the token has no icon; else the rectangle is moved past it.
    bool DrawEnumIcon(const QString &name, const QString &token, bool backwards, QRect &rect, QPainter &canvas);

    // The picture that a value stands for. Pictures that are shown again and again are kept ready.
    TPicture GetValuePicture(const QString &table, const QString &field, const QString &value, int height = -1,
                             bool icon = false);
    TPicture GetNamedPicture(const QString &name, int height = -1, bool icon = false)
    {
        return GetValuePicture({}, {}, name, height, icon);
    }
    // By the source of an image in an HTML text.
    TPicture GetCodedValuePicture(const QString &reference, int height = -1, bool icon = false);
    // size is that on the screen, also of a finer picture for printing. False when there is none.
    bool GetValuePng(TCVPng &png, QSize &size, const QString &table, const QString &field, const QString &value,
                     const PictureRequest &request = {});
    // By a name between two "#" in a print text.
    bool GetCodedValueImage(const QString &codedText, TCVPng &png, QSize &size, bool existsOnly = false);
    // All pictures of a value; replaces the list.
    void GetValuePngs(TCVPngs &pngs, const QString &table, const QString &field, const QString &value, int height = -1,
                      bool icon = false);
    // The field as "TABLE.FIELD"; without one the value names pictures.
    void GetQualifiedValuePngs(TCVPngs &pngs, const QString &fullFieldName, const QString &value, int height = -1,
                               bool icon = false);

private:
    struct Types;

    TVakConfig *m_config = nullptr;
    TVakDbsBase *m_dbs = nullptr;
    std::unique_ptr<Types> m_types;
};

// -1 when the table or field is not described.
int GetDescribedFieldType(const TVakDataBaseDescription &description, const QString &table, const QString &field);
// Two or three parts separated by ","; with two the value stays as it was.
bool SplitCodedValue(const QString &text, QString &table, QString &field, QString &value);
