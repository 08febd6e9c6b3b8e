#pragma once

#include "db/enumerations.h"
#include "db/model/database_description.h"
#include "db/model/record.h"

// The type of a field with its settings.
struct FieldType {
    quint8 type = dtString; // DbFieldType
    // Null where values are shown as they are stored. Holds until the settings change.
    const TTypeConfig *config = nullptr;
};

// Shows the values of fields: knows the type of every field and turns a stored value into text, HTML, pictures or the
// text of a print. The one object that grids, forms, searches and prints ask; plain texts, numbers and tokens that were
// read before cost no more than a look-up. Fields that are not described count as plain texts.
//
// Results are empty until configuration and database are there. Neither is owned. User-interface thread.
class TVisObject
{
public:
    TVisObject();
    ~TVisObject();

    void Init(TVakConfig *config, TVakDbsBase *dbs);
    void SetConfig(TVakConfig *config);
    void SetDbs(TVakDbsBase *dbs);
    // Call it when the database was changed or replaced, or another program changed the settings. What this program
    // changes in them is noticed without it.
    void Reload();
    bool IsReady() const { return m_types && m_dbs; }

    quint8 GetFieldType(const QString &table, const QString &field) { return PrepareField(table, field).type; }
    // As a description has it; without one as the catalogue has it.
    FieldType PrepareField(const QString &table, const QString &field,
                           const TVakDataBaseDescription *description = nullptr);

    // Decimal numbers with the sign that people write on this computer; they are stored with a point. Others stay.
    QString WithDecimalSign(const QString &table, const QString &field, const QString &value);
    // Boolean values, dates and picture lists stay as they are stored; they have other forms in HTML and prints.
    QString GetValueDisplayText(const QString &table, const QString &field, const QString &value,
                                const QString &language);
    QString GetFieldDisplayText(const QString &table, const TVakField &field, const QString &language)
    {
        return GetValueDisplayText(table, field.GetName(), field.GetAsString(), language);
    }
    // Pictures in it are named for GetCodedValuePicture.
    QString GetHtml(const QString &table, const QString &field, const QString &value, const QString &language,
                    bool enclose = true, const TVakDataBaseDescription *description = nullptr);
    // A mixed text (imaging/mixed_text.h) with pictures for GetCodedValueImage; the value itself until all is there.
    QString GetPrintText(const QString &table, const QString &field, const QString &value, const QString &language);
    // The stored form of what was typed, also into a search.
    QString EditTextToFieldValue(const QString &table, const QString &field, const QString &text,
                                 const QString &language);

    // Null when the catalogue has no enumerations; one that does not exist has no entries.
    TRefEnumValue GetEnumValue(const QString &name);
    QString GetEnumTokenText(const QString &name, const QString &token, const QString &language,
                             const QString &defaultText);
    // Appends to the lists.
    void ListEnumTokens(const QStringList &names, QStringList &tokens, QStringList &texts, const QString &language,
                        bool useFallback);
    // Moves the rectangle past the icon. False when the token has none.
    bool DrawEnumIcon(const QString &name, const QString &token, bool backwards, QRect &rect, QPainter &canvas);

    // The picture that a value stands for, for the screen. Pictures that are shown again and again are kept ready.
    // Heights count pixels; pictures are only made smaller.
    TPicture GetValuePicture(const QString &table, const QString &field, const QString &value, int height = -1,
                             bool icon = false);
    TPicture GetNamedPicture(const QString &name, int height = -1, bool icon = false)
    {
        return GetValuePicture({}, {}, name, height, icon);
    }
    // By the source of an image in an HTML text.
    TPicture GetCodedValuePicture(const QString &reference, int height = -1, bool icon = false);
    // False when there is none. size is that on the screen, also of a finer picture for printing.
    bool GetValuePng(TCVPng &png, QSize &size, const QString &table, const QString &field, const QString &value,
                     const PictureRequest &request = {});
    // By the name between two "#" of a print text, for printing.
    bool GetCodedValueImage(const QString &codedText, TCVPng &png, QSize &size, bool existsOnly = false);
    // All pictures of a value.
    void GetValuePngs(TCVPngs &pngs, const QString &table, const QString &field, const QString &value, int height = -1,
                      bool icon = false);
    // The field as "TABLE.FIELD"; without one the value is a list of picture names.
    void GetQualifiedValuePngs(TCVPngs &pngs, const QString &fullFieldName, const QString &value, int height = -1,
                               bool icon = false);

private:
    struct Types;

    void CheckSettings();

    TVakConfig *m_config = nullptr;
    TVakDbsBase *m_dbs = nullptr;
    std::unique_ptr<Types> m_types; // while there is a configuration
};

// -1 when the table or field is not described.
int GetDescribedFieldType(const TVakDataBaseDescription &description, const QString &table, const QString &field);
// Two or three parts separated by ","; with two the value stays as it was.
bool SplitCodedValue(const QString &text, QString &table, QString &field, QString &value);
