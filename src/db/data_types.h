#pragma once

#include "db/model/type_config.h"
#include "db/text_patterns.h"
#include "imaging/named_pictures.h"

class TVakConfig;

// A stored value with all that the forms in which it is shown can depend on.
struct FieldValue {
    QString table;
    QString field;
    QString value;
    QString language;
    const TTypeConfig *config = nullptr; // of the field; one of another type's class counts as none

    // The settings when they are of the class, else null.
    template <typename Config>
    const Config *ConfigOf() const
    {
        return dynamic_cast<const Config *>(config);
    }
    // Under which HTML texts and prints name the picture of a value; TVisObject finds it again.
    QString PictureReference() const { return table + u',' + field + u',' + value; }
};

// The pictures that an HTML text refers to when they are files beside it.
struct HtmlPictures {
    QString folder;    // in front of the file names; empty when they lie beside the text
    QStringList names; // what each picture shows: its name or reference
    QStringList files; // the name of its file, which the caller writes
};

// Turns stored values into the forms in which they are shown. This class shows them as they are; the classes below and
// in picture_types.h and enumerations.h serve the field types that need more. TVisObject has one of each and picks the
// right one for a field.
//
// HTML texts have their special characters encoded; with enclose they stand between "<html>" and "</html>". The
// operations for values alone leave table and field aside.
class TDataType
{
public:
    virtual ~TDataType() = default;
    // Drops what was read from the database.
    virtual void Reload() {}

    virtual QString ValueToText(const FieldValue &v) { return v.value; }
    virtual QString FieldValueToText(const FieldValue &v) { return ValueToText(v); }
    virtual double ValueToNumber(const FieldValue &v); // NaN when there is none
    virtual QString ValueToHtml(const FieldValue &v, bool enclose);
    virtual QString FieldValueToHtml(const FieldValue &v, bool enclose) { return ValueToHtml(v, enclose); }
    virtual QString ValueToPrintHtml(const FieldValue &v, bool enclose) { return ValueToHtml(v, enclose); }
    virtual QString FieldValueToPrintHtml(const FieldValue &v, bool enclose) { return FieldValueToHtml(v, enclose); }
    virtual QString ValueToImageHtml(const FieldValue &v, bool enclose, HtmlPictures &)
    {
        return ValueToHtml(v, enclose);
    }
    virtual QString FieldValueToImageHtml(const FieldValue &v, bool enclose, HtmlPictures &pictures)
    {
        return ValueToImageHtml(v, enclose, pictures);
    }
    virtual QString ValueToImageHtmlShort(const FieldValue &v, bool enclose);
    // For the print engine's mixed texts, see imaging/mixed_text.h.
    virtual QString FieldValueToPrintText(const FieldValue &v);
    // The stored form of an entered text.
    virtual QString EditTextToFieldValue(const FieldValue &v) { return v.value; }

    // A picture's name as it stands in a mixed text.
    static QString MakeCodedValue(const QString &name);

protected:
    static QString ImageTag(const QString &source) { return "<img src=\""_L1 + source + "\">"_L1; }
    static QString EncodedHtml(const QString &text, bool enclose);
};

// The name again, of the text between the two "#".
QString HexToWideText(const QString &hex);

class TDataTypePrice : public TDataType
{
public:
    explicit TDataTypePrice(TVakConfig &config) : m_config(config) {}

    QString FormatPrice(const FieldValue &v) const;

    QString FieldValueToText(const FieldValue &v) override { return FormatPrice(v); }
    double ValueToNumber(const FieldValue &v) override;
    QString ValueToHtml(const FieldValue &v, bool enclose) override { return PriceToHtml(v, enclose); }
    QString ValueToPrintHtml(const FieldValue &v, bool enclose) override;
    QString ValueToImageHtmlShort(const FieldValue &v, bool enclose) override { return PriceToHtml(v, enclose); }
    QString FieldValueToPrintText(const FieldValue &v) override { return FormatPrice(v); }

private:
    QString PriceToHtml(const FieldValue &v, bool enclose) const;

    TVakConfig &m_config;
};

// Values are shown as pictures; their plain text stays as stored.
class TDataTypeBoolean : public TDataType
{
public:
    // Also for the value of a picture reference.
    static bool IsTrueValue(const QString &value);
    // Empty when the settings show nothing for the value.
    static TPicture GetBoolPicture(const FieldValue &v);

    QString FieldValueToHtml(const FieldValue &v, bool enclose) override;
    QString FieldValueToPrintHtml(const FieldValue &v, bool enclose) override;
    QString FieldValueToImageHtml(const FieldValue &v, bool enclose, HtmlPictures &pictures) override;
    QString FieldValueToPrintText(const FieldValue &v) override { return MakeCodedValue(v.PictureReference()); }

private:
    static QString BoolToHtml(const FieldValue &v, bool centered);
};

// Raises CVException for a date that cannot be shown.
class TDataTypeDate : public TDataType
{
public:
    QString ValueToHtml(const FieldValue &v, bool enclose) override;
    QString FieldValueToPrintText(const FieldValue &v) override;
};

// Texts, which regular expressions can turn into another form.
class TDataTypeFormatString : public TDataType
{
public:
    void Reload() override { m_expressions.clear(); }

    // The first expression that matches the whole value gives the form.
    QString FormatValue(const FieldValue &v);

    QString FieldValueToText(const FieldValue &v) override { return FormatValue(v); }
    QString FieldValueToHtml(const FieldValue &v, bool enclose) override;
    QString FieldValueToPrintText(const FieldValue &v) override;
    QString EditTextToFieldValue(const FieldValue &v) override;

private:
    bool Apply(const QString &expression, const QString &replacement, QString &value);

    std::unordered_map<QString, TCVRegExpr> m_expressions; // compiled
};
