/*
 * Two edits for dates, one for a whole date and one for a search in which digits can stay open.
 * Both take and give values as eight characters, year, month and day, while the user sees the
 * configured form; Init reads that form and has to come before a value is set. In the first edit
 * the calendar and the arrow keys meet in GetDate and SetDate, and typed text goes through
 * ParseDateText. In the second the mask guides the typing, and the validator and GetValue both
 * rest on TextToPattern.
 */
#include "ui/date_edits.h"

#include "ui/guarded.h"

#include "base/number_date_text.h"
#include "base/translation.h"
#include "config/config_facade.h"
#include "db/price_text.h"

TDateTypeConfig ReadDateEntryFormat(TVakConfig &config, const QString &language)
{
    TDateTypeConfig format;
    config.ReadDateConfiguration(format);
    // A form with month and year alone, for example, cannot name a single day, so it is not kept
    // for entering dates.
    if (!format.HasDay(language) || !format.HasMonth(language) || !format.HasYear(language))
        format.formats.SetText(language, {});
    return format;
}

TCVDateTimePicker::TCVDateTimePicker(QWidget *parent) : QCalendarWidget(parent)
{
    setLocale(QLocale(LowerCaseText(GetTranslationLanguage())));
    // Has to follow setLocale, which brings the first day of the week of that locale.
    setFirstDayOfWeek(Qt::Monday);
    setVerticalHeaderFormat(QCalendarWidget::NoVerticalHeader);
    // Two pixels for each of the seven columns. The hint depends on the locale and the header, so
    // both are set before.
    setMinimumWidth(sizeHint().width() + 7 * 2); // else the widest name of a day does not quite fit
}

TCVDateEdit::TCVDateEdit(QWidget *parent) : TextFieldEdit(parent)
{
    AddButton({}, u"!!Kalender öffnen"_s, [this] { OpenCalendar(); })->setArrowType(Qt::DownArrow);
}

void TCVDateEdit::Init(TVakConfig &config, const QString &language)
{
    m_language = language;
    m_format = ReadDateEntryFormat(config, language);
    setToolTip(m_format.GetDateMaskText(language));
    // Any text still there was written in the previous form. Values therefore have to be set after
    // Init.
    SetValue({});
}

QString TCVDateEdit::TextOfValue(const QString &value) const
{
    return FormatStoredDate(&m_format, value, m_language);
}

QString TCVDateEdit::GetError(const QString &text) const
{
    if (text.isEmpty())
        return {};
    // Only the exception matters here, the parsed date is dropped. Empty text counts as no date
    // and is no error.
    try {
        ParseDateText(text, m_language, m_format);
        return {};
    } catch (const CVException &) {
        return TranslateText(u"!!Kein Datum"_s);
    }
}

// Throws where GetError has a message, so check the text first, as GetDate does.
QString TCVDateEdit::ValueOfText(const QString &text) const
{
    return text.isEmpty() ? text : DateToYYYYMMDD(ParseDateText(text, m_language, m_format));
}

QDate TCVDateEdit::GetDate() const
{
    // Text such as "29.02.2024" does not fit yyyyMMdd and gets a second try through ValueOfText;
    // IsValid comes before it because that call can throw.
    QDate date = QDate::fromString(GetValue(), u"yyyyMMdd"_s);
    if (!date.isValid() && !GetText().isEmpty() && IsValid()) // a cell may have given the text that it shows
        date = QDate::fromString(ValueOfText(GetText()), u"yyyyMMdd"_s);
    return date.isValid() ? date : QDate::currentDate();
}

void TCVDateEdit::SetDate(const QDate &date)
{
    SetText(FormatDateText(m_language, &m_format, ToDateTime(date)));
}

bool TCVDateEdit::HandleKey(QKeyEvent &event)
{
    const int days = event.key() == Qt::Key_Up ? 1 : event.key() == Qt::Key_Down ? -1 : 0;
    if (days == 0 || IsReadOnly())
        return TextFieldEdit::HandleKey(event);
    // Alt with either arrow opens the calendar. Otherwise an empty edit first gets today without a
    // step, and 31 December with Up becomes 1 January. Text that is no date stays, but the key
    // still counts as handled.
    if (event.modifiers() == Qt::AltModifier)
        OpenCalendar();
    else if (IsValid())
        SetDate(GetText().isEmpty() ? GetDate() : GetDate().addDays(days));
    return true;
}

// Where a popup of that size fits on the screen, below the edit or else above it.
static QPoint PlaceBelow(const QWidget &edit, const QSize &size)
{
    const QRect screen = edit.screen()->availableGeometry();
    // With a screen that ends at 1079, an edit from 976 to 1000 and a popup 200 high, 1001 + 200
    // is too far down, so the popup starts at 976 - 200 = 776.
    QPoint place = edit.mapToGlobal(edit.rect().bottomLeft() + QPoint(0, 1));
    if (place.y() + size.height() > screen.bottom())
        place.setY(edit.mapToGlobal(QPoint()).y() - size.height());
    // The inner max keeps the upper bound from falling below the lower one when the popup is wider
    // than the screen, which std::clamp does not allow.
    place.setX(std::clamp(place.x(), screen.left(), std::max(screen.left(), screen.right() - size.width())));
    return place;
}

void TCVDateEdit::OpenCalendar()
{
    auto *popup = new QFrame(this, Qt::Popup);
    popup->setAttribute(Qt::WA_DeleteOnClose);
    popup->setFrameStyle(QFrame::StyledPanel);
    auto *calendar = new TCVDateTimePicker;
    calendar->setSelectedDate(GetDate());
    auto *today = new QPushButton(TranslateText(u"!!Heute"_s));
    auto *none = new QPushButton(TranslateText(u"!!Kein Datum"_s));
    auto *layout = new QGridLayout(popup);
    layout->addWidget(calendar, 0, 0, 1, 2);
    layout->addWidget(today, 1, 0);
    layout->addWidget(none, 1, 1);

    // An invalid date stands for none and empties the edit. Closing only schedules the deletion of
    // the popup, so the button or calendar that sent the signal outlives this call.
    const auto take = [this, popup](const QDate &date) {
        popup->close();
        if (date.isValid())
            SetDate(date);
        else
            SetText({});
    };
    connect(calendar, &QCalendarWidget::activated, this, take); // by Enter or a double click
    connect(calendar, &QCalendarWidget::clicked, this, take);
    connect(today, &QPushButton::clicked, this, [take] { take(QDate::currentDate()); });
    connect(none, &QPushButton::clicked, this, [take] { take({}); });
    // The size has to be final before PlaceBelow can choose the side.
    popup->adjustSize();
    popup->move(PlaceBelow(*this, popup->size()));
    popup->show();
    calendar->setFocus();
}

namespace
{
constexpr int CompactLength = 8;

// Whether digits and open places can still become a number from 1 to the largest.
bool CanBeNumber(QStringView digits, int largest)
{
    // "1?" can be month 10, but "2?" fits nothing from 01 to 12. "00" fails because counting
    // starts at 1.
    for (int number = 1; number <= largest; ++number) {
        if (MatchesWildcard(QString::number(number).rightJustified(2, u'0'), digits, 0, true))
            return true;
    }
    return false;
}
} // namespace

// Takes back what can be no date.
class TCVSearchDateEdit::Validator : public QValidator
{
public:
    explicit Validator(TCVSearchDateEdit *edit) : QValidator(edit), m_edit(*edit) {}

    State validate(QString &input, int &) const override
    {
        // Month and day are tested apart and the year not at all, so day 31 passes with any month.
        // Invalid makes the line edit refuse the key.
        const QString pattern = m_edit.TextToPattern(input);
        const bool possible =
            pattern.isEmpty() || (CanBeNumber(pattern.mid(4, 2), 12) && CanBeNumber(pattern.right(2), 31));
        return possible ? Acceptable : Invalid;
    }

private:
    const TCVSearchDateEdit &m_edit;
};

TCVSearchDateEdit::TCVSearchDateEdit(QWidget *parent) : FieldEdit(parent), m_line(new QLineEdit)
{
    AddControl(m_line);
    connect(m_line, &QLineEdit::textChanged, this, [this] { Changed(); });
}

void TCVSearchDateEdit::Init(TVakConfig &config, const QString &language)
{
    m_language = language;
    config.ReadDateConfiguration(m_format);
    setToolTip(m_format.GetDateMaskText(language));
    // TextToPattern removes the separators, so an open place must not look like one.
    m_placeholder = m_format.GetDateSeparator(language) == "-"_L1 ? u'_' : u'-';
    // The mask is changed without a validator, since text of the old mask measured against the new
    // form could make TextToPattern throw.
    m_line->setValidator(nullptr);
    // In a mask "9" stands for a digit that is needed, "0" for one that can be left out.
    m_line->setInputMask(m_format.GetEditMask(language).replace(u'9', u'0') + u';' + m_placeholder);
    m_line->setValidator(new Validator(this));
}

// Empty while all digits are open.
QString TCVSearchDateEdit::TextToPattern(const QString &text) const
{
    QString digits = text;
    digits.remove(m_format.GetDateSeparator(m_language)).replace(m_placeholder, u'?');
    if (digits.size() != m_format.GetDigitOrder(m_language).size())
        throw CVException(u"Search: Invalid date control"_s);
    // Positions count from 1. A part that the form does not have stays open.
    const auto part = [&](int pos, int length) {
        return pos > 0 ? digits.mid(pos - 1, length) : QString(length, u'?');
    };
    const int yearPos = m_format.YearPos(m_language);
    const QString year = m_format.HasFourDigitYear(m_language) ? part(yearPos, 4) : u"??"_s + part(yearPos, 2);
    const QString pattern = year + part(m_format.MonthPos(m_language), 2) + part(m_format.DayPos(m_language), 2);
    return pattern.count(u'?') == pattern.size() ? QString() : pattern;
}

QString TCVSearchDateEdit::GetValue() const
{
    // displayText keeps the placeholders, which text() leaves out under a mask. Before Init there
    // is no mask.
    return m_line->inputMask().isEmpty() ? m_line->text() : TextToPattern(m_line->displayText());
}

void TCVSearchDateEdit::SetValue(const QString &value)
{
    if (value.size() != CompactLength) {
        m_line->clear();
        return;
    }
    const QString text = QString(value).replace(u'?', m_placeholder);
    const QString year = m_format.HasFourDigitYear(m_language) ? text.left(4) : text.mid(2, 2);
    m_line->setText(m_format.MaskTextWith(m_language, text.right(2), year, text.mid(4, 2)));
}

#include "moc_date_edits.cpp"
