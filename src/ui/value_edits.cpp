/*
 * Turns stored values into text that people edit in one line, and reads them back. SetValue
 * remembers the value together with its text; while the line still shows that text, GetValue
 * returns the remembered value, and otherwise it converts what was typed. Derived edits supply the
 * two conversions and the check, and the base class decides when they run. Text is converted only
 * if the check finds no error, so a faulty one comes out as it stands. When the focus leaves, a
 * valid text is put into its regular form.
 */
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
    // No limit to begin with; QLineEdit by itself would stop at 32767 characters.
    SetMaxLength(0);
    connect(m_line, &QLineEdit::textEdited, this, &TextFieldEdit::TextEdited);
    connect(m_line, &QLineEdit::textChanged, this, [this] {
        // While someone types, a half-finished text gets no new mark; that waits for FocusLeft. An
        // existing mark is checked again with each change.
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
    // An untouched text is not converted back, since the two conversions need not be exact
    // inverses and could alter the value.
    if (text == m_shown)
        return m_value;
    return FindError().isEmpty() ? ValueOfText(text) : text;
}

void TextFieldEdit::SetValue(const QString &value)
{
    // Both are stored before the line changes, because textChanged runs at once and its listeners
    // may ask for the value.
    m_value = value;
    m_shown = TextOfValue(value);
    // Comes before setText, which would cut a text longer than the line's maximum.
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

QString TextFieldEdit::FindError() const
{
    const QString text = GetText();
    // A stored value longer than the limit is no length error while it stands unchanged. Once
    // edited, it must fit.
    const QString error = text == m_shown ? QString() : GetLengthError(text);
    return error.isEmpty() ? GetError(text) : error;
}

void TextFieldEdit::SetMaxLength(int length)
{
    FieldEdit::SetMaxLength(length);
    ApplyMaxLength(GetText());
}

void TextFieldEdit::ApplyMaxLength(const QString &text)
{
    const int limit = GetMaxLength() > 0 ? GetMaxLength() : std::numeric_limits<int>::max();
    const int cursor = m_line->cursorPosition(); // it would go to the end
    // With a limit of 10, a text of 15 characters gets a maximum of 15, so that it is not cut, and
    // one of 4 gets 10.
    m_line->setMaxLength(std::max(limit, int(text.size())));
    m_line->setCursorPosition(cursor);
}

void TextFieldEdit::SetChoices(const QStringList &texts)
{
    auto *menu = new QMenu(this);
    for (const QString &text : texts) {
        // A single & would mark a shortcut letter, so "Nut & bolt" becomes "Nut && bolt" in the
        // menu. SetText gets the original.
        const QAction *action = menu->addAction(QString(text).replace(u'&', "&&"_L1));
        connect(action, &QAction::triggered, this, [=, this] { SetText(text); });
    }
    // F4 presses button 0, so this has to be the first button added.
    QToolButton *button = AddButton({}, u"!!Werte anzeigen"_s, [=, this] {
        menu->setMinimumWidth(width());
        menu->popup(mapToGlobal(rect().bottomLeft()));
    });
    button->setArrowType(Qt::DownArrow);
}

bool TextFieldEdit::HandleKey(QKeyEvent &event)
{
    const bool isF4 = event.key() == Qt::Key_F4 && event.modifiers() == Qt::NoModifier;
    if (isF4 ? PressButton(0) : FieldEdit::HandleKey(event))
        return true;
    const std::optional<QString> clean = CleanKey(event);
    if (clean)
        m_line->insert(*clean); // unlike a later correction it can be undone
    return clean.has_value();
}

// Also what was pasted or dropped.
void TextFieldEdit::TextEdited(const QString &text)
{
    // With a limit of 10 and a stored text of 15, deleting down to 12 lowers the line's maximum to
    // 12; at 8 characters it settles at 10.
    if (GetMaxLength() > 0 && m_line->maxLength() > GetMaxLength())
        ApplyMaxLength(text); // the longer value has become shorter
    const QString clean = CleanText(text);
    if (clean == text)
        return;
    // setText moves the cursor to the end, which would disturb typing in the middle. It emits no
    // textEdited, so this method is not entered again.
    const int cursor = m_line->cursorPosition();
    m_line->setText(clean);
    m_line->setCursorPosition(cursor);
}

void TextFieldEdit::FocusLeft()
{
    if (IsValid()) {
        // In an integer edit that may not be empty, a lone "-" has the value "0" and is replaced
        // by it here. A faulty text stays for the user to correct.
        if (const QString shown = TextOfValue(GetValue()); shown != GetText())
            SetText(shown);
    }
    MarkInvalid(FindError());
    m_line->setCursorPosition(0); // so that a long text shows its beginning
}

TCVStringEditAutoComplete::TCVStringEditAutoComplete(QWidget *parent)
    : TextFieldEdit(parent), m_texts(new QStringListModel(this))
{
    auto *completer = new QCompleter(m_texts, this);
    // OnGetList has already chosen what fits, so the completer must not filter by prefix again.
    completer->setCompletionMode(QCompleter::UnfilteredPopupCompletion);
    completer->setMaxVisibleItems(15);
    static_cast<QListView *>(completer->popup())->setUniformItemSizes(true);
    // Comes before the line looks into the list.
    connect(&GetLine(), &QLineEdit::textEdited, this, [this](const QString &text) { FillList(text); });
    GetLine().setCompleter(completer);
}

void TCVStringEditAutoComplete::AddListButton()
{
    AddButton({}, u"!!Werte anzeigen"_s, [this] { ShowList({}); })->setArrowType(Qt::DownArrow);
}

bool TCVStringEditAutoComplete::FillList(const QString &text)
{
    QStringList texts;
    bool shown = false;
    // Without OnGetList, or when it returns false, the list is emptied, even if texts were added,
    // so that old offers do not stay.
    if (OnGetList)
        Guarded([&] { shown = OnGetList(texts, text); })();
    m_texts->setStringList(shown ? texts : QStringList());
    return m_texts->rowCount() > 0;
}

void TCVStringEditAutoComplete::ShowList(const QString &text)
{
    if (!FillList(text))
        return;
    // The prefix is what the line holds, while OnGetList was asked about the parameter, which is
    // empty when the button requests all texts.
    GetLine().completer()->setCompletionPrefix(GetText());
    GetLine().completer()->complete();
}

bool TCVStringEditAutoComplete::HandleKey(QKeyEvent &event)
{
    if (event.key() != Qt::Key_Down || event.modifiers() != Qt::NoModifier ||
        GetLine().completer()->popup()->isVisible())
        return TextFieldEdit::HandleKey(event);
    ShowList(GetText());
    return true;
}

bool TCVStringEditAutoComplete::eventFilter(QObject *watched, QEvent *event)
{
    if (watched == &GetLine() && event->type() == QEvent::MouseButtonRelease && GetText().isEmpty())
        ShowList({});
    return TextFieldEdit::eventFilter(watched, event);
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
        // Lets the text stand while it is typed; without it "-5" could not be begun. Invalid makes
        // the line refuse the change.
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
    // Replaces the present value, so call this before SetValue.
    SetValue({});
}

void TCVIntegerEdit::SetValue(const QString &value)
{
    const QString text = TrimText(value);
    // An empty value becomes "0" unless empty is allowed, and GetValue then returns "0" even if
    // nobody types.
    TextFieldEdit::SetValue(text.isEmpty() ? EmptyValue() : text);
}

QString TCVIntegerEdit::GetError(const QString &text) const
{
    const QString number = TrimText(text);
    // The validator holds back typing but not what SetValue puts in, so a stored value that is no
    // number is found here.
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
    QToolButton *select = AddButton({}, u"!!Bild auswählen"_s, [this] {
        QString names = GetText();
        if (SelectPicture(this, m_table, m_field, names))
            SetText(names);
    });
    // Looked at once, so SelectPicture must be set before the edit is made.
    select->setVisible(bool(SelectPicture));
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
    // Drops the settings of an earlier field; a field that is not found keeps these defaults.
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
    // The conversion raises on a text that is no price, so callers check GetError first. A zero
    // goes on as 0.00 whatever number of decimals the field has.
    const bool isZero = PriceTextToCurrency(price) == 0;
    return NormalizePriceText(isZero ? u"0.00"_s : PadPriceDecimals(price, m_price.decimals), separator);
}

QString TCVPriceEdit::GetError(const QString &text) const
{
    const QString price = WithoutCurrency(text);
    if (!price.isEmpty() && !IsPrice(price))
        return TranslateText(u"!!Kein Preis"_s);
    if (!price.isEmpty() && !CheckPriceLength(PadPriceDecimals(price, m_price.decimals), &m_price)) {
        // The size named includes the separator: 6 digits before it and 2 after it give 6 + 2 + 1
        // = 9.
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
    return ValidateAndFormat(text, u'.');
}

void TCVPriceEdit::SetValue(const QString &value)
{
    // Brings the value into the stored form at once, so GetValue may return another spelling than
    // was set, even without typing.
    TextFieldEdit::SetValue(GetError(value).isEmpty() ? ValueOfText(value) : value);
}

PathEdit::PathEdit(Kind kind, QWidget *parent) : TextFieldEdit(parent), m_kind(kind)
{
    AddButton(u"ImgFolderOpen"_s, kind == File ? u"!!Datei auswählen"_s : u"!!Ordner auswählen"_s,
              [this] { Choose(); });
}

QString PathEdit::TextOfValue(const QString &value) const
{
    // Web addresses bypass the conversion here and in ValueOfText, so they survive both
    // directions.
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
            path = m_dialog.initialDir;
        chosen = UserInteraction::Current().ChooseFolder(TranslateText(m_dialog.title), path);
    } else {
        const FileRequest request{.title = TranslateText(m_dialog.title),
                                  .filter = TranslateText(m_dialog.filter),
                                  .filterIndex = m_dialog.filterIndex,
                                  .initialDir = path.isEmpty() ? m_dialog.initialDir : UniExtractFileDir(path)};
        chosen = UserInteraction::Current().ChooseFile(request, path);
    }
    // The chosen path has the stored form and must become text before it enters the line.
    if (chosen)
        SetText(TextOfValue(path));
}

#include "moc_value_edits.cpp"
