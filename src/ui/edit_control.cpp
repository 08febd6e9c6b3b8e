/*
 * Picks the widget that suits a database field, fills it, limits its length and later turns its
 * content into search conditions. The constructor first lets NewSpecialEdit decide by the field's
 * name, then NewEditOfType by the type in the database description. The widget belongs to its Qt
 * parent and is only watched from here, so the access methods cope with its absence. Values pass
 * in and out in stored form, apart from fields with texts in several languages, where a number
 * goes in and a text comes out. AddSearchConditions appends matching entries to a column list and
 * a value list.
 */
#include "ui/edit_control.h"

#include "ui/date_edits.h"
#include "ui/enum_edits.h"
#include "ui/language_edits.h"

#include "base/html_snippets.h"
#include "base/number_date_text.h"
#include "base/translation.h"
#include "config/order_settings.h"
#include "config/program_settings.h"
#include "db/catalogue_db.h"
#include "db/edit_fields.h"
#include "db/field_types.h"
#include "db/price_text.h"
#include "db/text_patterns.h"

namespace
{
// The two search modes differ only in completion and list boxes, where the mode itself is tested.
bool IsSearch(EditControlMode mode)
{
    return mode == emSearch || mode == emSearchNoLists;
}

// Stored with a point, whatever people write.
template <class Edit>
class FloatEdit : public Edit
{
protected:
    QString TextOfValue(const QString &value) const override
    {
        // QString::replace works in place, hence the copy. With a decimal comma, 2.5 is shown as
        // 2,5.
        return QString(value).replace(u'.', QLocale().decimalPoint());
    }
    QString ValueOfText(const QString &text) const override
    {
        // The way back: 2,5 becomes 2.5. Where the locale itself uses a point, both directions
        // leave the text alone.
        return QString(text).replace(QLocale().decimalPoint(), u"."_s);
    }
};

QString FulltextHelp()
{
    const QStringList lines = {
        u"!!*,? Platzhalter (Bsp.: *schraube)"_s, u"!!+   Und-Verknüpfung (Bsp.: +Wartung +Motor)"_s,
        u"!!-   Wort nicht enthalten (Bsp.: Motor -Elektro)"_s, u"!!~   Ähnliches Wort (Bsp.: Service~)"_s,
        u"!!\" \" Wortgruppen bilden (Bsp.: \"Motor mit Vergaser\")"_s};
    // The indent is added after translation, so it is not part of the text that is looked up.
    QStringList translated;
    for (const QString &line : lines)
        translated << u"    "_s + TranslateText(line);
    const QString heading = TranslateText(u"!!Folgende Steuerzeichen sind möglich:"_s);
    return EncloseInHtml(u"<b>"_s + HtmlEncodeText(heading, true, true) + u"</b><br>"_s +
                         HtmlEncodeText(translated.join(u"\r\n"_s), true, true));
}
} // namespace

TCVEditControl::TCVEditControl(TVakDbs &dbs, TVisObject &vis, const QString &table, const QString &field,
                               const EditControlOptions &options, QWidget *parent)
    : m_dbs(dbs), m_vis(vis), m_table(table), m_field(field),
      m_language(options.language.isEmpty() ? dbs.GetConfig().GetDataBaseLanguage() : options.language)
{
    NewEdit edit = NewSpecialEdit(options);
    if (!edit)
        edit = NewEditOfType(options);
    // The characters are captured by value because the filter lives on in the edit after this
    // constructor has ended.
    if (const QString forbidden = GetFieldForbiddenChars(table, field); !forbidden.isEmpty())
        edit->SetCharFilter([forbidden](QChar ch) { return !forbidden.contains(ch); });
    // Until release the unique_ptr deletes the edit if something throws; from then on its parent
    // owns it, and the QPointer turns null when the parent deletes it.
    edit->setParent(parent);
    m_edit = edit.release();
    SetValue(options.value);
    ApplyFieldSize(options.mode);
    m_edit->setEnabled(true);
    // Needed because QWidget::setParent hides the widget.
    m_edit->show();
}

QString TCVEditControl::GetValue() const
{
    // The cast gives null for another kind of edit and also for one already deleted, so m_edit is
    // tested again below.
    if (const auto *texts = qobject_cast<TCVSprachEdit *>(m_edit))
        return texts->GetLanguageText(m_language);
    return m_edit ? m_edit->GetValue() : QString();
}

void TCVEditControl::SetValue(const QString &value)
{
    if (auto *texts = qobject_cast<TCVSprachEdit *>(m_edit)) {
        // The value is the number of the texts here, so setting it reads the database. The
        // language is selected afterwards, when the texts are in place.
        texts->AssignValue(ReadMultiLanguageValue(value));
        texts->SelectLanguage(m_language);
    } else if (m_edit) {
        m_edit->SetValue(value);
    }
}

QStringList TCVEditControl::GetValues(const QString &format) const
{
    return m_edit ? m_edit->GetValues(format) : QStringList();
}

void TCVEditControl::SetAutoCompleteHandler(const AutoCompleteHandler &handler)
{
    // Does nothing for an edit without completion, so it can be called for any field.
    if (auto *edit = qobject_cast<TCVStringEditAutoComplete *>(m_edit)) {
        // Handler, table and field are copied and this is not captured, since the edit can outlive
        // this object.
        edit->OnGetList = [=, table = m_table, field = m_field](QStringList &list, const QString &text) {
            // The handler deals in stored values, the edit in shown ones. In a float field with a
            // decimal comma, a typed 2,5 is asked for as 2.5, and an offered 2.55 is listed as
            // 2,55.
            const bool isShown = handler(list, table, edit->ValueOfText(text), field);
            for (QString &value : list)
                value = edit->TextOfValue(value);
            return isShown;
        };
    }
}

// Null for a field whose type alone decides.
TCVEditControl::NewEdit TCVEditControl::NewSpecialEdit(const EditControlOptions &options)
{
    TVakConfig &config = m_dbs.GetConfig();
    // The comparisons below are case-sensitive, so table and field must come in exactly this
    // spelling.
    const QString name = m_table + u'.' + m_field;
    if (config.GetDataBaseDescription()->IsLanguageField(m_table, m_field)) {
        auto edit = std::make_unique<TCVComboSprachEdit>();
        edit->FillLanguages(config);
        return edit;
    }
    if (name == "ENUM.E_SHOWICON"_L1) {
        auto edit = std::make_unique<TCVComboTokenTextEdit>();
        // Tokens and texts go together by position: 1 shows "Icon anzeigen". The empty pair in
        // front allows no choice.
        edit->SetItems({{}, u"0"_s, u"1"_s, u"2"_s},
                       {{}, u"!!Text anzeigen"_s, u"!!Icon anzeigen"_s, u"!!Text und Icon anzeigen"_s});
        return edit;
    }
    if (name == "POOL.P_SPRACH"_L1) {
        auto edit = std::make_unique<TCVComboSprachEditP_Sprach>();
        edit->FillLanguages(config);
        return edit;
    }
    if (name == "BEST_H.B_ART"_L1) {
        TBestellTypen types;
        LoadFromConfig(types, config);
        auto edit = std::make_unique<TCVComboNrSprachBox>();
        // A row can hold a type that is no longer configured, which has to survive editing; a
        // search needs only the configured ones.
        edit->KeepUnlisted = !IsSearch(options.mode);
        edit->SetTypes(types, config.GetViewerLanguage());
        return edit;
    }
    if (IsLevelField(m_table, m_field) || name == "POOL.P_USAGE"_L1) {
        QStringList values;
        FillFixedValueList(config, m_table, m_field, values);
        // Only levels are sorted; the values of P_USAGE keep the order in which FillFixedValueList
        // gives them.
        if (IsLevelField(m_table, m_field))
            values.sort(Qt::CaseInsensitive);
        auto edit = std::make_unique<TextFieldEdit>();
        edit->SetChoices(values);
        return edit;
    }
    // Decided before the type is looked at, so an order date gets the plain date edit in search
    // masks too.
    if (IsOrderDateField(m_table, m_field))
        return NewDateEdit();
    if (name == "DOKU.$$FulltextField$$"_L1)
        return NewFulltextEdit(options.mode);
    if (name == "DOKU.$$WILDCARDOPT$$"_L1) {
        auto edit = std::make_unique<TCVComboTokenTextEdit>();
        edit->SetItems({u"0"_s, u"1"_s, u"2"_s},
                       {u"!!am Wortanfang"_s, u"!!als ganzes Wort"_s, u"!!als Teil eines Wortes"_s});
        return edit;
    }
    // With ownShippingWay switched on, the field falls through to the edit of its type. Otherwise
    // the list depends on the viewer language and each text is its own value, so KeepUnlisted is
    // needed for a way that was chosen in another language.
    if (name == "BEST_H.B_VERSAND"_L1 && !config.Read(Settings::ownShippingWay)) {
        auto edit = std::make_unique<TCVComboEdit>();
        edit->KeepUnlisted = true;
        edit->AddItem({}, {});
        for (const QString &way : config.ReadStringList(Settings::shippingWaysKey + config.GetViewerLanguage()))
            edit->AddItem(way, way);
        return edit;
    }
    return nullptr;
}

// Fields missing from the description, types not listed and cases that break all end in a text
// edit.
TCVEditControl::NewEdit TCVEditControl::NewEditOfType(const EditControlOptions &options)
{
    TVakConfig &config = m_dbs.GetConfig();
    const auto description = config.GetDataBaseDescription();
    const TVakDataBaseField *field = description->FindField(m_table, m_field);
    if (!field)
        return NewTextEdit(options.mode);
    // Tested before the type. In the other modes such a field goes on to the switch and gets an
    // edit for a single text.
    if (field->MehrSprachig && (options.mode == emRecord || options.mode == emFilter))
        return NewLanguageEdit();

    switch (field->GetFieldType()) {
    case dtMemo:
        if (!IsSearch(options.mode))
            return std::make_unique<TCVMemoEdit>();
        break;
    // The exception leaves the constructor before any edit exists.
    case dtBlob:
        throw CVException(u"CVEditControls: Blob Field encountered"_s);
    case dtBoolean:
        return NewBooleanEdit(options.mode);
    case dtInteger: {
        auto edit = std::make_unique<TCVIntegerEdit>();
        // Empty and 0 must stay distinct: in a search, empty adds no condition while 0 does.
        edit->SetAllowEmpty(true);
        return edit;
    }
    case dtFloat:
        if (options.mode == emSearch && config.Read(Settings::autoCompletion))
            return std::make_unique<FloatEdit<TCVStringEditAutoComplete>>();
        return std::make_unique<FloatEdit<TextFieldEdit>>();
    // If the value is that text, the case breaks out to a text edit; an empty value gets the price
    // edit in any case. The decision is made once, from the initial value, and a later SetValue
    // does not exchange the edit.
    case dtPrice:
        // In place of a price of zero there can be a text.
        if (options.value.isEmpty() || options.value != GetActiveCountryText(&config)) {
            auto edit = std::make_unique<TCVPriceEdit>();
            edit->Init(m_table, m_field, config);
            return edit;
        }
        break;
    case dtDate:
        if (IsSearch(options.mode)) {
            auto edit = std::make_unique<TCVSearchDateEdit>();
            edit->Init(config, m_language);
            return edit;
        }
        return NewDateEdit();
    case dtPicture: {
        auto edit = std::make_unique<TCVPictureEdit>();
        edit->SetField(m_table, m_field);
        return edit;
    }
    case dtEnum:
    case dtEnumSet:
        // For older databases the field is edited as plain text.
        if (config.GetDataBaseVersion() >= 4)
            return NewEnumEdit(*field, options);
        break;
    default:
        break;
    }
    return NewTextEdit(options.mode);
}

TCVEditControl::NewEdit TCVEditControl::NewTextEdit(EditControlMode mode)
{
    // Only emSearch completes; emSearchNoLists gets the plain edit whatever the setting says.
    if (mode == emSearch && m_dbs.GetConfig().Read(Settings::autoCompletion))
        return std::make_unique<TCVStringEditAutoComplete>();
    return std::make_unique<TextFieldEdit>();
}

TCVEditControl::NewEdit TCVEditControl::NewLanguageEdit()
{
    if (m_dbs.GetConfig().GetDataBaseVersion() < 5.4)
        return std::make_unique<TCVSprachEdit>(MemoCtrl);
    return std::make_unique<TCVSprachEditWithTextId>(MemoCtrl);
}

TCVEditControl::NewEdit TCVEditControl::NewDateEdit()
{
    auto edit = std::make_unique<TCVDateEdit>();
    edit->Init(m_dbs.GetConfig(), m_language);
    return edit;
}

TCVEditControl::NewEdit TCVEditControl::NewFulltextEdit(EditControlMode mode)
{
    NewEdit edit = NewTextEdit(mode);
    // Relies on every edit that NewTextEdit returns being a TextFieldEdit; a new kind added there
    // must derive from it.
    auto &text = static_cast<TextFieldEdit &>(*edit);
    QToolButton *help = text.AddButton(u"ImgHelp"_s, {});
    help->setToolTip(FulltextHelp());
    // The button is sender and context at once, so the connection ends with it and the captured
    // pointer stays valid.
    QObject::connect(help, &QToolButton::clicked, help, [help] {
        QToolTip::showText(help->mapToGlobal(help->rect().bottomLeft()), help->toolTip(), help);
    });
    return edit;
}

TCVEditControl::NewEdit TCVEditControl::NewBooleanEdit(EditControlMode mode)
{
    // Rows get a check box, which is always either on or off. A search must also be able to leave
    // the field open.
    if (!IsSearch(mode) && mode != emFilter)
        return std::make_unique<CheckBoxEdit>();
    auto edit = std::make_unique<TCVBooleanSelect>();
    edit->SetLanguage(mode == emFilter ? m_language : QString(), mode != emFilter);
    return edit;
}

// Two questions are settled separately: whether several tokens can be ticked, and whether they
// stand in an open list or a drop-down one. An enumeration configured with listBox gets a
// TCVEnumListBox for a row, but a TCVEnumComboBox in a filter.
TCVEditControl::NewEdit TCVEditControl::NewEnumEdit(const TVakDataBaseField &field, const EditControlOptions &options)
{
    const bool isSearch = IsSearch(options.mode);
    const auto *enumConfig = dynamic_cast<const TEnumTypeConfig *>(&field.GetTypeConfig());
    const auto *setConfig = dynamic_cast<const TSoEnumTypeConfig *>(&field.GetTypeConfig());
    const bool asList = options.mode != emSearchNoLists && options.mode != emFilter &&
                        ((enumConfig && enumConfig->listBox) || (setConfig && setConfig->listBox));
    // Has to run before FillByField, which reads IgnoreBlankText while it adds the entries. Only
    // edits for rows keep tokens that are not listed.
    const auto prepare = [&](auto &edit) {
        edit.IgnoreBlankText =
            options.mode == emFilter ||
            (isSearch && m_dbs.GetConfig().ReadBool(u"DATABASE\\Suche\\EnumIgnoreBlankText"_s, false));
        edit.KeepUnlisted = !isSearch && options.mode != emFilter;
    };

    if (setConfig || options.multiSelect) {
        std::unique_ptr<EnumCheckEdit> edit;
        if (asList) {
            auto list = std::make_unique<TCVEnumCheckListBox>();
            list->SetSortMenuVisible(setConfig);
            edit = std::move(list);
        } else {
            auto list = std::make_unique<TCVEnumCheckComboBox>();
            // A plain enumeration with multiSelect can be sorted as well, except in a search.
            list->SetSortButtonVisible(setConfig || !isSearch);
            edit = std::move(list);
        }
        prepare(*edit);
        // Overrides the true set by the constructor of TCVEnumCheckComboBox: under multiSelect a
        // plain enumeration gives bare tokens.
        edit->KeepWrapped = setConfig;
        edit->FillByField(m_dbs, m_language, m_table, m_field);
        return edit;
    }
    // The return type is spelled out so that both branches of the conditional below have the same
    // type.
    const auto fill = [&](auto edit) -> NewEdit {
        prepare(*edit);
        edit->FillByField(m_dbs, m_vis, m_language, m_table, m_field);
        return edit;
    };
    return asList ? fill(std::make_unique<TCVEnumListBox>()) : fill(std::make_unique<TCVEnumComboBox>());
}

void TCVEditControl::ApplyFieldSize(EditControlMode mode)
{
    // What is typed here is a condition, not a stored value, and may be longer than the field, as
    // *abc* is for three characters.
    if (IsSearch(mode) || mode == emFilter)
        return;
    const auto description = m_dbs.GetConfig().GetDataBaseDescription();
    const TVakDataBaseField *field = description->FindField(m_table, m_field);
    // Details and texts in several languages take their limit from another column than the one
    // named by the control. Without a described field there is no limit.
    if (mode == emDetail)
        field = description->FindField(u"SBDETAIL"_s, u"B_VALUE"_s);
    else if (field && field->MehrSprachig)
        field = description->FindField(u"SPRACHE"_s, u"S_BENENN"_s);
    if (field)
        m_edit->SetMaxLength(field->GetMaxLength());
}

TVakMultiSprache TCVEditControl::ReadMultiLanguageValue(const QString &textNumber) const
{
    const QString name = m_table + u'.' + m_field;
    TVakConfig &config = m_dbs.GetConfig();
    TVakMultiSprache texts;
    m_dbs.ReadMultiSprache(texts, name, textNumber);
    // Languages without a stored text are added too. Enumeration texts follow the viewer
    // languages, all others those of the database.
    texts.AddMissingLanguages(name == "ENUM.E_TEXT"_L1 ? config.ReadStringListAllVariants(Settings::viewerLanguages.key)
                                                       : config.GetDataBaseLanguages());
    return texts;
}

void TEditControls::ClearAll()
{
    for (TEditControl &entry : m_entries) {
        // Both pointers are guarded: what has already gone with its parent reads as null, and
        // deleting null does nothing. This must precede Clear, which drops the pointers but leaves
        // the widgets alive.
        delete entry.Label;
        if (entry.Control)
            delete entry.Control->GetEdit();
    }
    Clear();
}

TCVEditControl *TEditControls::FindByKey(int key) const
{
    // The result is also null if the first entry with the key has no control.
    const auto found = std::ranges::find(m_entries, key, &TEditControl::Key);
    return found == m_entries.end() ? nullptr : found->Control.get();
}

bool AddSearchConditions(TStuecklistenFelder &columns, QStringList &values, const TStuecklistenFeld &column,
                         TCVEditControl &control, quint8 fieldType, const SearchConditionOptions &options)
{
    const QString entered = TrimText(control.GetValue());
    if (entered.isEmpty())
        return false;
    // Appends one column and one value per call, which keeps both lists in step. The value is a
    // copy that adjustValue may change; restore counts only if it returns true.
    const auto add = [&](const QString &text, QString value) {
        bool restore = false;
        if (options.adjustValue &&
            options.adjustValue(column.GetTableName(), column.GetFieldName(), text, value, restore) && restore)
            control.SetValue(text);
        columns.AddFeld(std::make_unique<TStuecklistenFeld>(column));
        values << value;
    };

    const bool isSet = fieldType == dtEnumSet;
    // One condition for each ticked token: two tokens in a set add the column twice, each value
    // between asterisks because the stored field can hold further tokens. A plain enumeration does
    // this only for a disjunctive column without singleValue.
    if (isSet || (fieldType == dtEnum && column.SearchDisjunctive && !options.singleValue)) {
        for (const QString &value : control.GetValues(isSet ? u"*%s*"_s : QString()))
            add(value, value);
        return true;
    }
    QString value = entered;
    if (options.vis) {
        value =
            options.vis->EditTextToFieldValue(column.GetTableName(), column.GetFieldName(), entered, column.Sprache);
    }
    // These are compared as a whole; with wildcards around it, a 1 could also find 10. The text
    // handed to add is the entered one, so a restore brings back what the user typed.
    const bool isExact = fieldType == dtBoolean || fieldType == dtInteger || fieldType == dtEnum || column.ExactSearch;
    add(entered, isExact ? value : ApplySearchWildcards(value, options.wildcardFlags));
    return true;
}
