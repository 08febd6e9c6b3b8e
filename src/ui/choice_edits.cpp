/*
 * Lets people choose one of several values, or tick a box, and passes the choice on as text. Each
 * choice is a row in an item model with a shown text and a hidden token, and the token is what
 * counts as the value. The drop-down list only views that model, so the rows have to be filled in
 * before a value is set, which looks for its token among them. Derived classes map tokens to what
 * the form expects, such as "--" to an empty text.
 */
#include "ui/choice_edits.h"

#include "ui/program_colors.h"

#include "base/number_date_text.h"
#include "base/translation.h"
#include "config/config_facade.h"
#include "config/language_table.h"
#include "db/model/order_addresses.h"

namespace
{
constexpr int TokenRole = Qt::UserRole;
constexpr int UnlistedRole = Qt::UserRole + 1;
} // namespace

DropDownList::DropDownList()
{
    setSizeAdjustPolicy(AdjustToMinimumContentsLengthWithIcon);
    setMinimumContentsLength(8);
    setMaxVisibleItems(20);
}

void DropDownList::showPopup()
{
    // The scroll bar takes its width from the texts, but only appears from the 21st item on.
    const int scrollBar = count() > maxVisibleItems() ? style()->pixelMetric(QStyle::PM_ScrollBarExtent) : 0;
    const int wanted = view()->sizeHintForColumn(0) + scrollBar + 2 * view()->frameWidth();
    view()->setMinimumWidth(std::min(wanted, screen()->availableSize().width() / 2));
    QComboBox::showPopup();
}

void DropDownList::wheelEvent(QWheelEvent *event)
{
    event->ignore(); // scrolls the form instead
}

ChoiceEdit::ChoiceEdit(QWidget *parent) : FieldEdit(parent), m_items(new QStandardItemModel(this)) {}

void ChoiceEdit::InsertItem(int index, const QString &token, const QString &text)
{
    auto *item = new QStandardItem(text);
    item->setEditable(false);
    item->setData(token, TokenRole);
    m_items->insertRow(index, item);
}

void ChoiceEdit::Clear()
{
    m_items->clear();
}

int ChoiceEdit::GetItemCount() const
{
    return m_items->rowCount();
}

QString ChoiceEdit::GetToken(int index) const
{
    return m_items->index(index, 0).data(TokenRole).toString();
}

int ChoiceEdit::IndexOfToken(const QString &token) const
{
    for (int i = 0; i < GetItemCount(); ++i) {
        if (GetToken(i) == token)
            return i;
    }
    return -1;
}

// The row is looked up as the last one, so unlisted rows always stand behind the regular ones.
int ChoiceEdit::AddUnlisted(const QString &token)
{
    AddItem(token, token);
    QStandardItem *item = m_items->item(GetItemCount() - 1);
    item->setData(true, UnlistedRole);
    item->setForeground(GetReadableRed());
    return item->row();
}

void ChoiceEdit::RemoveUnlisted()
{
    // Backwards, because removing a row moves up those behind it.
    for (int i = GetItemCount() - 1; i >= 0; --i) {
        if (m_items->index(i, 0).data(UnlistedRole).toBool())
            m_items->removeRow(i);
    }
}

// With the tokens "de" and "en", "fr" becomes a third, red row if KeepUnlisted is set; otherwise
// the first row is chosen. An empty value without a row of its own chooses nothing under
// KeepUnlisted.
void ChoiceEdit::SetValue(const QString &value)
{
    RemoveUnlisted();
    int index = IndexOfToken(value);
    const bool unlisted = index < 0 && KeepUnlisted && !value.isEmpty();
    if (unlisted)
        index = AddUnlisted(value);
    else if (index < 0 && !KeepUnlisted && GetItemCount() > 0)
        index = 0;
    SetIndex(index);
    // Has to follow SetIndex, since a change of the row in a TCVComboEdit clears the mark.
    MarkInvalid(unlisted ? TranslateText(u"!!Nicht in der Liste"_s) : QString());
}

TCVComboEdit::TCVComboEdit(QWidget *parent) : ChoiceEdit(parent), m_list(new DropDownList)
{
    m_list->setModel(m_items);
    AddControl(m_list);
    // Comes for changes made by code as well as by the user.
    connect(m_list, &QComboBox::currentIndexChanged, this, [this] {
        MarkInvalid({});
        Changed();
    });
}

void TCVComboTokenTextEdit::SetItems(const QStringList &tokens, const QStringList &texts, const QString &language,
                                     Display display)
{
    // Both checks precede Clear, so a refused call leaves the old items in place. Of two equal
    // tokens IndexOfToken would only ever find the first.
    if (tokens.size() != texts.size())
        throw CVException(TranslateText(u"!!Ungültige Übergabewerte."_s));
    if (QSet<QString>(tokens.begin(), tokens.end()).size() != tokens.size())
        throw CVException(TranslateText(u"!!Die Übergabewerte sind nicht eindeutig."_s));
    Clear();
    m_texts = texts;
    m_display = display;
    for (const QString &token : tokens)
        AddItem(token, {});
    SetLanguage(language);
}

// Starts from the untranslated m_texts, so the language can change repeatedly. Row i belongs to
// text i; an unlisted row behind them keeps its token as text.
void TCVComboTokenTextEdit::SetLanguage(const QString &language)
{
    m_language = language;
    for (int i = 0; i < m_texts.size(); ++i)
        m_items->item(i)->setText(GetDisplayText(i));
}

QString TCVComboTokenTextEdit::GetDisplayText(int index) const
{
    const QString text = TranslateText(m_texts.at(index), m_language);
    switch (m_display) {
    case ShowToken:
        return GetToken(index);
    case ShowTokenAndText:
        return GetToken(index) + u' ' + text;
    default:
        return text;
    }
}

TCVComboSprachEdit::TCVComboSprachEdit(QWidget *parent) : TCVComboTokenTextEdit(parent)
{
    KeepUnlisted = true;
}

static void GetDokuLanguages(TVakConfig &config, QStringList &codes, QStringList &names)
{
    codes = config.GetDokuLanguages();
    for (const QString &code : codes)
        names << GetLanguageCaption(code, false);
}

void TCVComboSprachEdit::FillLanguages(TVakConfig &config)
{
    QStringList codes;
    QStringList names;
    GetDokuLanguages(config, codes, names);
    SetItems(codes, names, {}, ShowTokenAndText);
    // QComboBox picks the first row by itself when an empty list is filled.
    SetIndex(-1);
}

void TCVComboSprachEditP_Sprach::FillLanguages(TVakConfig &config)
{
    QStringList codes;
    QStringList names;
    GetDokuLanguages(config, codes, names);
    codes.prepend(u"--"_s);
    names.prepend(u"!!(Keine Sprache)"_s);
    SetItems(codes, names, {}, ShowTokenAndText);
}

QString TCVComboSprachEditP_Sprach::GetValue() const
{
    const QString value = TCVComboSprachEdit::GetValue();
    return value == "--"_L1 ? QString() : value;
}

// An empty value would otherwise leave the list without a choice; GetValue turns "--" back into
// it.
void TCVComboSprachEditP_Sprach::SetValue(const QString &value)
{
    TCVComboSprachEdit::SetValue(value.isEmpty() ? u"--"_s : value);
}

void TCVComboNrSprachBox::SetTypes(const TBestellTypen &types, const QString &language)
{
    Clear();
    for (const TBestellTyp &type : types.items)
        AddItem(QString::number(type.Nr), type.Texte.GetText(language));
    // Also the row number, as each type has added one row in order.
    m_checked = types.GetCheckedIndex();
    SetIndex(m_checked);
}

QString TCVComboNrSprachBox::GetValue() const
{
    return GetIndex() < 0 ? u"-1"_s : TCVComboEdit::GetValue();
}

// A number that is not listed is kept if KeepUnlisted allows it; other unknown texts lead back to
// the checked type.
void TCVComboNrSprachBox::SetValue(const QString &value)
{
    if (IndexOfToken(value) >= 0 || (KeepUnlisted && IsIntegerText(value)))
        TCVComboEdit::SetValue(value);
    else
        SetIndex(m_checked);
}

TCVBooleanSelect::TCVBooleanSelect(QWidget *parent) : TCVComboEdit(parent)
{
    SetLanguage({}, true);
}

void TCVBooleanSelect::SetLanguage(const QString &language, bool withBlank)
{
    // Clear loses the choice, so it is read first and set again by its token.
    const QString value = GetValue();
    Clear();
    if (withBlank)
        AddItem({}, {});
    AddItem(u"1"_s, TranslateText(u"!!Ja"_s, language));
    AddItem(u"0"_s, TranslateText(u"!!Nein"_s, language));
    SetValue(value);
}

void TCVBooleanSelect::SetValue(const QString &value)
{
    // An empty value is not converted, which keeps "no answer" apart from "0". Without a blank row
    // it chooses nothing.
    SetIndex(IndexOfToken(value.isEmpty() ? value : BoolToDigitText(TextToBool(value))));
}

CheckBoxEdit::CheckBoxEdit(QWidget *parent) : FieldEdit(parent), m_box(new QCheckBox)
{
    AddControl(m_box);
    // Setting the state that the box already has does not raise this.
    connect(m_box, &QCheckBox::toggled, this, [this] { Changed(); });
}

QString CheckBoxEdit::GetValue() const
{
    return BoolToDigitText(m_box->isChecked());
}

void CheckBoxEdit::SetValue(const QString &value)
{
    m_box->setChecked(TextToBool(value));
}

#include "moc_choice_edits.cpp"
