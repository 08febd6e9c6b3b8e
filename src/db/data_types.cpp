/*
 * Turns stored field values into display text, HTML and print text, guided by the settings of the
 * field's type. Calls come in through the virtual methods of TDataType, whose defaults pass from
 * the more special form to the plainer one, so an override also changes the forms that fall back
 * on it. Pictures of truth values travel as references or coded names inside the text and are
 * resolved from these later. Expressions compiled for format strings are kept between calls until
 * Reload.
 */
#include "db/data_types.h"

#include "base/html_snippets.h"
#include "base/number_date_text.h"
#include "base/paths.h"
#include "db/price_text.h"
#include "imaging/mixed_text.h"

namespace
{
QString Centered(const QString &html)
{
    return "<p align=\"center\">"_L1 + html + "</p>"_L1;
}

// The named pictures of the visual variants, true first.
const std::array<std::array<QString, 2>, 4> booleanPictures = {{{u"ImgBoolTrue"_s, {}},
                                                                {u"ImgBoolTrueCb"_s, u"ImgBoolFalseCB"_s},
                                                                {u"ImgBoolTruePoint"_s, u"ImgBoolFalsePoint"_s},
                                                                {u"ImgBoolFalsePoint"_s, u"ImgBoolTruePoint"_s}}};
const QString booleanMark = u"BOOL_"_s;

// In front of names that the ANSI code page cannot hold.
const QByteArray utf8Mark = "\xEF\xBB\xBF";
} // namespace

QString TDataType::EncodedHtml(const QString &text, bool enclose)
{
    return EncloseInHtml(HtmlEncodeText(text, true, true), enclose);
}

double TDataType::ValueToNumber(const FieldValue &)
{
    return qQNaN();
}

QString TDataType::ValueToHtml(const FieldValue &v, bool enclose)
{
    return EncodedHtml(v.value, enclose);
}

QString TDataType::ValueToImageHtmlShort(const FieldValue &v, bool enclose)
{
    // The list of pictures is dropped here, so this form suits callers that write no picture
    // files.
    HtmlPictures unused;
    return ValueToImageHtml(v, enclose, unused);
}

QString TDataType::FieldValueToPrintText(const FieldValue &v)
{
    // Mixed texts also carry names coded between "#" characters, so a plain value is escaped
    // before it goes into one.
    return EscapeMixedStringText(v.value);
}

QString TDataType::MakeCodedValue(const QString &name)
{
    const QByteArray ansi = TextToAnsi(name);
    // The ANSI bytes are used only if they convert back to the same name; otherwise the UTF-8
    // bytes follow the mark, by which HexToWideText tells the two apart. The name "AB" becomes
    // "#4142#".
    const QByteArray bytes = AnsiToText(ansi) == name ? ansi : utf8Mark + name.toUtf8();
    return u'#' + QString::fromLatin1(BytesToHex(bytes)) + u'#';
}

QString HexToWideText(const QString &hex)
{
    const QByteArray bytes = HexToBytes(hex.toLatin1());
    return bytes.startsWith(utf8Mark) ? QString::fromUtf8(bytes.sliced(utf8Mark.size())) : AnsiToText(bytes);
}

QString TDataTypePrice::FormatPrice(const FieldValue &v) const
{
    return FormatPriceText(v.value, &m_config, v.ConfigOf<TPriceTypeConfig>());
}

double TDataTypePrice::ValueToNumber(const FieldValue &v)
{
    // The currency code has to go first, because the validity test and the conversion work on the
    // bare price.
    const QString price = StripCurrencyCode(v.value, m_config);
    if (!v.ConfigOf<TPriceTypeConfig>() || !IsValidPriceText(price))
        return qQNaN();
    // The currency value counts ten-thousandths, so 125000 gives 12.5.
    return double(PriceTextToCurrency(price)) / 10000;
}

QString TDataTypePrice::PriceToHtml(const FieldValue &v, bool enclose) const
{
    const auto *config = v.ConfigOf<TPriceTypeConfig>();
    if (v.value.isEmpty() || !config)
        return EncloseInHtml({}, enclose);
    const QString price = FormatPrice(v);
    const QString text = config->bold ? "<b>"_L1 + price + "</b>"_L1 : price;
    // Alignment 1 centers and 2 sets the price to the right; any other number sets it to the left.
    const auto alignment = config->alignment == 1 ? "center"_L1 : config->alignment == 2 ? "right"_L1 : "left"_L1;
    return EncloseInHtml("<p align=\""_L1 + alignment + "\">"_L1 + text + "</p>"_L1, enclose);
}

QString TDataTypePrice::ValueToPrintHtml(const FieldValue &v, bool enclose)
{
    const auto *config = v.ConfigOf<TPriceTypeConfig>();
    if (v.value.isEmpty() || !config)
        return v.value;
    const QString price = FormatPrice(v);
    return EncloseInHtml(config->bold ? "<b>"_L1 + price + "</b>"_L1 : price, enclose);
}

bool TDataTypeBoolean::IsTrueValue(const QString &value)
{
    // Accepts both a stored value and the marked one that BoolToHtml puts into a reference, so the
    // mark is cut off before the text is read.
    return TextToBool(value.startsWith(booleanMark) ? QStringView(value).sliced(booleanMark.size()) : value);
}

TPicture TDataTypeBoolean::GetBoolPicture(const FieldValue &v)
{
    const auto *config = v.ConfigOf<TBooleanTypeConfig>();
    // The variant indexes booleanPictures, so a number outside the table gives an empty picture
    // instead of a read past its end.
    if (!config || config->visualVariant < 0 || config->visualVariant >= int(booleanPictures.size()))
        return {};
    // Index 0 holds the picture for true and 1 the one for false. Variant 0 has no name for false
    // and so yields an empty picture; variant 3 swaps the two pictures of variant 2.
    const QString &name = booleanPictures[config->visualVariant][IsTrueValue(v.value) ? 0 : 1];
    return name.isEmpty() ? TPicture() : GetNamedPicture(name);
}

QString TDataTypeBoolean::BoolToHtml(const FieldValue &v, bool centered)
{
    // Works on a copy whose value is reduced to the mark and a digit, so all stored spellings of
    // the same truth value lead to the same reference within a field.
    FieldValue reference = v;
    reference.value = booleanMark + BoolToDigitText(IsTrueValue(v.value));
    const QString image = ImageTag(reference.PictureReference());
    return centered ? Centered(image) : image;
}

QString TDataTypeBoolean::FieldValueToHtml(const FieldValue &v, bool enclose)
{
    // Only a text that stands alone is centered; without the envelope the bare image tag can be
    // put into other HTML.
    return EncloseInHtml(BoolToHtml(v, enclose), enclose);
}

QString TDataTypeBoolean::FieldValueToPrintHtml(const FieldValue &v, bool enclose)
{
    return EncloseInHtml(BoolToHtml(v, false), enclose);
}

QString TDataTypeBoolean::FieldValueToImageHtml(const FieldValue &v, bool enclose, HtmlPictures &pictures)
{
    // The name depends on table, field and truth value only, so equal truth values of a field
    // share one file.
    const QString file = v.table + u',' + v.field + u',' + BoolToDigitText(TextToBool(v.value)) + u".png"_s;
    pictures.names = pictures.files = {file};
    // Trailing delimiters are stripped first, so exactly one backslash stands between folder and
    // file name.
    const QString source = pictures.folder.isEmpty() ? file : StripTrailingDelimiters(pictures.folder) + u'\\' + file;
    return EncloseInHtml(Centered(ImageTag(source)), enclose);
}

QString TDataTypeDate::ValueToHtml(const FieldValue &v, bool enclose)
{
    const auto *config = v.ConfigOf<TDateTypeConfig>();
    // FormatStoredDate is reached only with date settings and a valid YYYYMMDD text; anything else
    // is shown as stored.
    if (!config || !IsValidYYYYMMDD(v.value))
        return EncloseInHtml(v.value, enclose);
    return EncodedHtml(FormatStoredDate(config, v.value, v.language), enclose);
}

QString TDataTypeDate::FieldValueToPrintText(const FieldValue &v)
{
    return EscapeMixedStringText(FormatStoredDate(v.ConfigOf<TDateTypeConfig>(), v.value, v.language));
}

bool TDataTypeFormatString::Apply(const QString &expression, const QString &replacement, QString &value)
{
    // try_emplace compiles an expression only when it is not in the map yet; later calls with the
    // same text reuse it.
    TCVRegExpr &compiled = m_expressions.try_emplace(expression, expression).first->second;
    compiled.SetInputText(value);
    // The expression has to cover the whole value. Without a match, value stays untouched, which
    // lets FormatValue try the next expression on the same text.
    if (!compiled.MatchesWhole(false))
        return false;
    value = compiled.ReplaceMatches(replacement, true);
    return true;
}

QString TDataTypeFormatString::FormatValue(const FieldValue &v)
{
    QString value = v.value;
    const auto *config = v.ConfigOf<TFormatStringTypeConfig>();
    if (!config)
        return value;
    const auto isFilled = [](const QString &text) { return !TrimText(text).isEmpty(); };
    if (isFilled(config->storedValueExpression)) {
        const QString visual = config->visualFormat.GetText(v.language);
        if (isFilled(visual)) {
            // A filled pair of stored expression and visual format takes precedence: the list
            // below is then not consulted, even if the expression does not match and the value
            // comes back unchanged.
            Apply(config->storedValueExpression, visual, value);
            return value;
        }
    }
    for (int i = 0; i < config->FormatCount(); ++i) {
        const QString expression = config->GetFormatInDb(i);
        const QString visual = config->GetFormatVis(i)->GetText(v.language);
        // Pairs with a blank half are passed over. The loop ends at the first match, so a value
        // already replaced is not formatted again by a later pair.
        if (isFilled(expression) && isFilled(visual) && Apply(expression, visual, value))
            break;
    }
    return value;
}

QString TDataTypeFormatString::FieldValueToHtml(const FieldValue &v, bool enclose)
{
    return EncodedHtml(FormatValue(v), enclose);
}

QString TDataTypeFormatString::FieldValueToPrintText(const FieldValue &v)
{
    return EscapeMixedStringText(FormatValue(v));
}

QString TDataTypeFormatString::EditTextToFieldValue(const FieldValue &v)
{
    // The envelope goes first, since removing characters such as "<" beforehand would destroy the
    // tags it is recognized by. With "-" and a space to remove, "12-34 5" is stored as "12345".
    QString text = StripHtmlEnvelope(v.value);
    if (const auto *config = v.ConfigOf<TFormatStringTypeConfig>()) {
        for (const QChar ch : config->charsToRemove)
            text.remove(ch);
    }
    return text;
}
