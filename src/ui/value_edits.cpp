#include "ui/value_edits.h"

#include "ui/guarded.h"

#include "base/number_date_text.h"
#include "base/path_map.h"
#include "base/paths.h"
#include "base/translation.h"
#include "config/config_facade.h"
#include "db/price_text.h"

TextFieldEdit::TextFieldEdit(QWidget *parent) : FieldEdit(parent), m_line(new QLineEdit)
{
    AddControl(m_line);
    SetMaxLength(0);
    connect(m_line, &QLineEdit::textEdited, this, &TextFieldEdit::TextEdited);
    connect(m_line, &QLineEdit::textChanged, this, [this] {
        if (IsMarked())
            MarkInvalid(FindError());
        Changed();
    });
}

QString TextFieldEdit::GetText() const
{
    return m_line->text();
}

QString TextFieldEdit::GetValue() const
{
    const QString text = GetText();
    if (text == m_shown)
        return m_value;
    return FindError().isEmpty() ? ValueOfText(text) : text;
}

void TextFieldEdit::SetValue(const QString &value)
{
    m_value = value;
    m_shown = TextOfValue(value);
    ApplyMaxLength(m_shown);
    m_line->setText(m_shown);
    m_line->setCursorPosition(0);
    MarkInvalid(FindError());
}

void TextFieldEdit::SetText(const QString &text)
{
    ApplyMaxLength(text);
    m_line->selectAll();
    m_line->insert(text); // unlike setText it can be undone
    MarkInvalid(FindError());
}

bool TextFieldEdit::IsValid() const
{
    return FindError().isEmpty();
}

QString TextFieldEdit::GetError(const QString &text) const
{
    for (const QChar ch : text) {
        if (m_forbiddenChars.contains(ch))
            return WideFormatText(TranslateText(u"!!Das Zeichen \"%s\" ist hier nicht erlaubt"_s), {QString(ch)});
    }
    return {};
}

QString TextFieldEdit::FindError() const
{
    const QString text = GetText();
    if (m_maxLength > 0 && text.size() > m_maxLength && text != m_shown)
        return WideFormatText(TranslateText(u"!!Höchstens %d Zeichen"_s), {m_maxLength});
    return GetError(text);
}

void TextFieldEdit::SetMaxLength(int length)
{
    m_maxLength = length;
    ApplyMaxLength(GetText());
}

void TextFieldEdit::ApplyMaxLength(const QString &text)
{
    const int limit = m_maxLength > 0 ? m_maxLength : std::numeric_limits<int>::max();
    m_line->setMaxLength(std::max(limit, int(text.size())));
}

QToolButton *TextFieldEdit::AddButton(const TPicture &picture, const QString &hint, std::function<void()> onClick)
{
    auto *button = new QToolButton;
    button->setFocusPolicy(Qt::NoFocus);
    button->setToolTip(hint);
    TranslateComponentProperties(button);
    if (picture.IsEmpty())
        button->setText(u"..."_s);
    else
        button->setIcon(picture.Icon());
    button->setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Expanding);
    AddControl(button);
    connect(button, &QToolButton::clicked, this, Guarded([call = std::move(onClick)] { call(); }));
    if (!m_button)
        m_button = button;
    return button;
}

void TextFieldEdit::UpdateReadOnly()
{
    FieldEdit::UpdateReadOnly();
    for (QToolButton *button : findChildren<QToolButton *>(Qt::FindDirectChildrenOnly))
        button->setEnabled(!IsReadOnly());
}

QString TextFieldEdit::CleanText(const QString &text) const
{
    QString clean = GetCharCase() == ecUpperCase   ? UpperCaseText(text)
                    : GetCharCase() == ecLowerCase ? LowerCaseText(text)
                                                   : text;
    return clean.removeIf([this](QChar ch) { return m_forbiddenChars.contains(ch); });
}

bool TextFieldEdit::HandleKey(QKeyEvent &event)
{
    if (event.key() == Qt::Key_F4 && event.modifiers() == Qt::NoModifier && m_button) {
        m_button->click();
        return true;
    }
    const QString typed = event.text();
    const bool isCommand = event.modifiers() & (Qt::ControlModifier | Qt::AltModifier | Qt::MetaModifier);
    if (typed.isEmpty() || !typed.front().isPrint() || isCommand || IsReadOnly())
        return false;
    const QString clean = CleanText(typed);
    if (clean == typed)
        return false;
    m_line->insert(clean);
    return true;
}

// Also what was pasted or dropped.
void TextFieldEdit::TextEdited(const QString &text)
{
    const QString clean = CleanText(text);
    if (clean == text)
        return;
    const int cursor = m_line->cursorPosition();
    m_line->setText(clean);
    m_line->setCursorPosition(cursor);
}

void TextFieldEdit::FocusLeft()
{
    MarkInvalid(FindError());
}

namespace
{
class IntegerValidator : public QValidator
{
public:
    using QValidator::QValidator;

    State validate(QString &input, int &) const override
    {
        const QString text = TrimText(input);
        if (text.isEmpty() || text == "-"_L1)
            return Intermediate;
        return IsIntegerText(text) ? Acceptable : Invalid;
    }
};
} // namespace

TCVIntegerEdit::TCVIntegerEdit(QWidget *parent) : TextFieldEdit(parent)
{
    GetLine().setValidator(new IntegerValidator(this));
    SetValue({});
}

void TCVIntegerEdit::SetAllowEmpty(bool allowEmpty)
{
    m_allowEmpty = allowEmpty;
    SetValue({});
}

void TCVIntegerEdit::SetValue(const QString &value)
{
    const QString text = TrimText(value);
    TextFieldEdit::SetValue(text.isEmpty() ? EmptyValue() : text);
}

QString TCVIntegerEdit::GetError(const QString &text) const
{
    const QString number = TrimText(text);
    const bool readable = number.isEmpty() || number == "-"_L1 || IsIntegerText(number);
    return readable ? QString() : TranslateText(u"!!Keine ganze Zahl"_s);
}

QString TCVIntegerEdit::ValueOfText(const QString &text) const
{
    const QString number = TrimText(text);
    return number.isEmpty() || number == "-"_L1 ? EmptyValue() : number;
}

std::function<bool(QWidget *owner, const QString &table, const QString &field, QString &names)>
    TCVPictureEdit::SelectPicture;

TCVPictureEdit::TCVPictureEdit(QWidget *parent) : TextFieldEdit(parent)
{
    AddButton({}, {}, [this] {
        QString names = GetText();
        if (SelectPicture && SelectPicture(this, m_table, m_field, names))
            SetText(names);
    });
}

void TCVPictureEdit::SetField(const QString &table, const QString &field)
{
    m_table = table;
    m_field = field;
}

TCVPriceEdit::TCVPriceEdit(QWidget *parent) : TextFieldEdit(parent), m_currency(new QLabel)
{
    GetLine().setAlignment(Qt::AlignRight);
    AddControl(m_currency);
}

void TCVPriceEdit::Init(const QString &table, const QString &field, TVakConfig &config)
{
    m_config = &config;
    m_price = {};
    const auto description = config.GetDataBaseDescription();
    if (const TVakDataBaseField *described = description->FindField(table, field))
        m_price.Assign(described->GetTypeConfig());
    const QString code = m_price.useDefaultCurrency ? config.GetCurrency() : GetCurrencyCode(m_price.landCode, &config);
    m_currency->setText(code.isEmpty() ? code : u' ' + code);
    SetValue({});
}

static bool IsPrice(const QString &text)
{
    if (!IsNumberChars(text) || !IsValidPriceText(text))
        return false;
    try {
        PriceTextToCurrency(text);
        return true;
    } catch (const CVException &) {
        return false; // too large
    }
}

QString TCVPriceEdit::WithoutCurrency(const QString &text) const
{
    return IsValidPriceText(text) || !m_config ? text : StripCurrencyCode(text, *m_config);
}

// Only for what has no error.
QString TCVPriceEdit::ValidateAndFormat(const QString &text, QChar separator) const
{
    if (text.isEmpty())
        return text;
    const QString price = WithoutCurrency(text);
    const bool isZero = PriceTextToCurrency(price) == 0;
    return NormalizePriceText(isZero ? u"0.00"_s : PadPriceDecimals(price, m_price.decimals), separator);
}

QString TCVPriceEdit::GetError(const QString &text) const
{
    const QString price = WithoutCurrency(text);
    if (!price.isEmpty() && !IsPrice(price))
        return TranslateText(u"!!Kein Preis"_s);
    if (!CheckPriceLength(price, &m_price)) {
        return WideFormatText(TranslateText(u"!!Preis größer als Feldgröße (%s)"_s),
                              {QString::number(m_price.integerWidth + m_price.decimals + 1)});
    }
    return {};
}

QString TCVPriceEdit::TextOfValue(const QString &value) const
{
    return GetError(value).isEmpty() ? ValidateAndFormat(value, GetPriceSeparator(m_price)) : value;
}

QString TCVPriceEdit::ValueOfText(const QString &text) const
{
    return NormalizePriceForStorage(ValidateAndFormat(text, u'.'), m_config);
}

void TCVPriceEdit::FocusLeft()
{
    TextFieldEdit::FocusLeft();
    const QString text = GetText();
    const QString shown = TextOfValue(text);
    if (shown != text)
        SetText(shown);
}

PathEdit::PathEdit(Kind kind, QWidget *parent) : TextFieldEdit(parent), m_kind(kind)
{
    AddButton(GetNamedPicture(u"ImgFolderOpen"_s), kind == File ? u"!!Datei auswählen"_s : u"!!Ordner auswählen"_s,
              [this] { Choose(); });
}

QString PathEdit::TextOfValue(const QString &value) const
{
    return IsHttpUrl(value) ? value : PathMap::ToNative(value);
}

QString PathEdit::ValueOfText(const QString &text) const
{
    return IsHttpUrl(text) ? text : PathMap::FromNative(text);
}

void PathEdit::Choose()
{
    QString path = GetValue();
    bool chosen = false;
    if (m_kind == Folder) {
        if (path.isEmpty())
            path = InitialDir;
        chosen = UserInteraction::Current().ChooseFolder(TranslateText(Title), path);
    } else {
        const FileRequest request{.title = TranslateText(Title),
                                  .filter = Filter,
                                  .filterIndex = FilterIndex,
                                  .initialDir = path.isEmpty() ? InitialDir : UniExtractFileDir(path)};
        chosen = UserInteraction::Current().ChooseFile(request, path);
    }
    if (chosen)
        SetText(TextOfValue(path));
}

#include "moc_value_edits.cpp"
