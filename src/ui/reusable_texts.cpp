/*
 * Two modal forms stand behind the functions at the end: an editor for one text in all its
 * languages, and a search grid over the table SPRACHE that opens this editor to make or change
 * entries. After the editor has stored something, the grid reads that record again to bring its
 * rows up to date. The editor stores before it closes, so cancelling the search afterwards doesn't
 * take back a text that was made or changed from there.
 */
#include "ui/reusable_texts.h"

#include "ui/data_grid.h"
#include "ui/dialog_frame.h"
#include "ui/guarded.h"
#include "ui/language_edits.h"
#include "ui/search_grid.h"

#include "base/wide_text.h"

namespace
{
const QString textIdField = u"S_TEXTID"_s;

// It closes with OK only after storing has reported no problems. The callers take a true ShowModal
// as the sign that the text is stored.
class TFormEditTextId : public TVakForm
{
public:
    TFormEditTextId(TVakForm &owner, EditCharCase charCase, const QString &title, const QString &textId)
        : TVakForm(&owner), m_edit(new TCVSprachEdit(MemoCtrl)), m_textId(textId)
    {
        setObjectName(u"FormEditTextId"_s);
        setWindowTitle(u"!!Wiederverwendbarer Text"_s);
        m_edit->setObjectName(u"edtText"_s);
        m_edit->SetCharCase(charCase);
        auto *label = new QLabel(u"!!Text"_s);
        label->setBuddy(m_edit);
        auto *buttons = new TCVButtonPanel(dsDialog, {btOK, btAbbrechen});
        buttons->OnClickOk = [this] { Store(); };
        QLayout *layout = LayOutDialog(this, new TCVTitle(title), buttons);
        layout->addWidget(label);
        layout->addWidget(m_edit);
        PrepareLayout();
        ResizeToText(70, 0);
        m_edit->setFocus();

        // The languages are completed before the edit gets the texts, so that those without a
        // translation can be filled in as well.
        TVakMultiSprache texts;
        GetDbs().ReadMultiSpracheByTextId(texts, textId);
        texts.AddMissingLanguages(GetConfig().GetDataBaseLanguages());
        m_edit->AssignValue(texts);
        m_edit->SelectLanguage(GetDataBaseLanguage());
    }

    // Replaces the wording in one language only. The constructor has already filled the edit, so
    // this wins over what was read.
    void SetText(const QString &text) { m_edit->SetLanguageText(GetDataBaseLanguage(), text); }

private:
    void Store()
    {
        TVakMultiSprache texts = m_edit->GetMultiSprache();
        // Whatever id the value of the edit carries, the texts belong to the one this form was
        // opened for.
        texts.SetTextId(m_textId);
        QStringList problems;
        // With a problem the form stays open and keeps the input, so the user can correct it and
        // press OK again.
        StoreTextIdTexts(GetDbs(), m_textId, texts, &problems);
        if (problems.isEmpty())
            accept();
        else
            ShowErrorMessage(problems.first());
    }

    TCVSprachEdit *const m_edit;
    const QString m_textId;
};

class TSearchTextIDGrid : public TFormSimpleSelectSearchGrid
{
public:
    TSearchTextIDGrid(TVakForm &owner, EditCharCase charCase, bool allowEdit)
        : TFormSimpleSelectSearchGrid(&owner), m_charCase(charCase), m_allowEdit(allowEdit),
          m_newButton(new QPushButton(u"!!Neuer Text"_s)), m_edit(MenuGrid->addAction(u"!!Text bearbeiten"_s))
    {
        setObjectName(u"SearchTextIDGrid"_s);
        m_newButton->setObjectName(u"btnNewText"_s);
        AddSearchButton(m_newButton);
        connect(m_edit, &QAction::triggered, this, Guarded([this] { Edit(); }));
        m_edit->setObjectName(u"miEdit"_s);
        MenuGrid->addAction(u"!!Neuer Text"_s, this, Guarded([this] { Create(); }))->setObjectName(u"miNew"_s);
        connect(m_newButton, &QPushButton::clicked, this, Guarded([this] { Create(); }));

        SetTitle(u"!!Wiederverwendbare Texte"_s);
        SetSearchLabel(u"!!Text"_s);
        TableName = u"SPRACHE"_s;
        SearchField = u"S_BENENN"_s;
        // The base form counts the trimmed input: "Rad" with 3 characters gets only a note, "Rade"
        // is searched.
        MinSearchLength = 4;
        SetFixedFilter(u"S_SPRACH"_s, GetDataBaseLanguage());
        TStuecklistenFelder columns;
        const auto add = [&](const QString &name, const QString &caption, int width) {
            auto column = std::make_unique<TStuecklistenFeld>(name);
            GetConfig().TranslateToMultiSprache(column->Text, caption);
            column->Breite = width;
            // The id stays in the grid as an invisible first column, because GetSelectedValue
            // returns the value of column 0.
            column->Visible = name != "SPRACHE.S_TEXTID"_L1;
            columns.AddFeld(std::move(column));
        };
        add(u"SPRACHE.S_TEXTID"_s, u"!!Text-ID"_s, 10);
        add(u"SPRACHE.S_BENENN"_s, u"!!Gefundene Texte"_s, 40);
        SetColumns(columns);
        PrepareLayout();
    }

protected:
    void AddSearchConditions(TSqlCondition &condition) override
    {
        condition.AddValueCompare(u"and"_s, TableName, textIdField, u"<>"_s, {});
        // The fixed captions of the navigation have ids, too.
        condition.AddValueCompare(u"and"_s, TableName, u"S_FELD"_s, u"<>"_s, u"STRUKT.S_TEXT"_s);
    }

    void StartSearch() override
    {
        // Ids left from the search before would make AcceptRecord refuse texts that were found
        // then, and they would be missing now.
        m_seen.clear();
        TFormSimpleSelectSearchGrid::StartSearch();
    }

    // Several rows can share a text; the first one stands for all.
    void AcceptRecord(const TVakRecord &record, bool &accept) override
    {
        const QString &textId = record.Value(textIdField);
        // Rows with the ids A, B, A give two rows in the grid. The base version isn't called, so
        // OnFilterRecord has no effect in this form.
        accept = !m_seen.contains(textId);
        m_seen.insert(textId);
    }

    void UpdateControls() override
    {
        TFormSimpleSelectSearchGrid::UpdateControls();
        // Both buttons lie in the same cell of the layout, so only one may show. isHidden also
        // gives the right answer before the form itself is visible.
        m_newButton->setVisible(ButtonCancelSearch->isHidden());
        m_edit->setEnabled(m_allowEdit && IsSelectionValid());
    }

private:
    // Reads the row in the database language, like the search, so that it fits into the grid as a
    // found one does. On false the callers leave the grid as it is.
    bool Read(const QString &textId, TVakRecord &record)
    {
        return GetDbs().GetRecord(record, TableName, {u"S_SPRACH"_s, textIdField}, {GetDataBaseLanguage(), textId});
    }

    void Create()
    {
        QString textId;
        TVakRecord record;
        if (!CreateReusableText(*this, m_charCase, GetSearchText(), textId) || !Read(textId, record))
            return;
        AddRow(record);
        // Selected at once, so that OK takes the new text without another search.
        Grid->SelectRow(Grid->RowCount() - 1);
    }

    void Edit()
    {
        const QString textId = GetSelectedValue();
        TVakRecord record;
        // The row keeps its place, even if the new wording no longer fits the search text.
        if (EditReusableText(*this, m_charCase, textId) && Read(textId, record))
            UpdateCurrentRow(record);
    }

    const EditCharCase m_charCase;
    const bool m_allowEdit;
    QPushButton *const m_newButton;
    QAction *const m_edit;
    QSet<QString> m_seen; // text ids of this search
};
} // namespace

QString ShowReusableTextSearch(TVakForm &owner, EditCharCase charCase, bool allowEdit)
{
    TSearchTextIDGrid form(owner, charCase, allowEdit);
    return form.ShowModal() ? form.GetSelectedValue() : QString();
}

bool CreateReusableText(TVakForm &owner, EditCharCase charCase, const QString &initialText, QString &newTextId)
{
    // The editor stores under this id, so it must exist before the form opens. The caller's
    // newTextId is written only after OK and keeps its value when the user cancels.
    const QString textId = NewGuidText();
    TFormEditTextId form(owner, charCase, u"!!Wiederverwendbaren Text anlegen"_s, textId);
    form.SetText(initialText);
    if (!form.ShowModal())
        return false;
    newTextId = textId;
    return true;
}

bool EditReusableText(TVakForm &owner, EditCharCase charCase, const QString &textId)
{
    return TFormEditTextId(owner, charCase, u"!!Wiederverwendbaren Text bearbeiten"_s, textId).ShowModal();
}
