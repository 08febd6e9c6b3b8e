/*
 * Turns the name of a function in a text into its current value. GetRunValue answers for the page
 * and the catalogue itself and leaves other names to the date functions, where an unknown name
 * ends as an empty string.
 */
#include "catalogprint/run_values.h"

#include "base/number_date_text.h"
#include "db/catalogue_db.h"

static QString GetDateFunctionValue(const QString &name)
{
    // Built at the first call, so the short date format stays as it was then. In March "M" gives 3
    // and "MM" gives 03.
    static const QHash<QString, QString> formats = {{u"DateDay"_s, u"d"_s},           {u"DateMonth"_s, u"M"_s},
                                                    {u"DateDay2Digits"_s, u"dd"_s},   {u"DateYear"_s, u"yyyy"_s},
                                                    {u"DateMonth2Digits"_s, u"MM"_s}, {u"DateYearShort"_s, u"yy"_s},
                                                    {u"Date"_s, ShortDateFormat()}};
    if (name == "Time"_L1)
        return QLocale().toString(QTime::currentTime(), LongTimeFormat());
    const QString format = formats.value(name);
    return format.isEmpty() ? QString() : QLocale().toString(QDate::currentDate(), format);
}

QString GetRunValue(const TPrintDataObjectBase &data, const QString &function, bool placeholder)
{
    // The placeholder does not ask for page numbers at all.
    if (function == "Page"_L1)
        return placeholder ? u"1000"_s : data.GetPageNumberText(data.GetActPage());
    if (function == "AllPages"_L1)
        return placeholder ? u"1000"_s : data.GetPageCountText(data.GetActPage());
    if (function == "CD_Kennung"_L1 || function == "CD_KennungLang"_L1)
        return data.GetDbs().GetConfig().GetKennung(function == "CD_KennungLang"_L1);
    return GetDateFunctionValue(function);
}
