/*
 * Loads, edits and saves the ordered list of search pages, each with its titles. Loading falls
 * back to the pages that the catalogue has switched on when the key is missing, and in both cases
 * then drops pages that are not available. The edit dialog works on an item of the list directly,
 * and the list checks for a page that is already there after the dialog has closed. Saving passes
 * the page names on to the search pages before it writes the entries.
 */
#include "search/forms/search_page_list.h"

#include "base/translation.h"
#include "ui/choice_edits.h"
#include "ui/dialog_frame.h"
#include "ui/form_helpers.h"
#include "ui/language_edits.h"

namespace
{
// Picks a page and its titles. The item is written in Save alone, so leaving the dialog any other
// way keeps it as it was.
class TPageConfigurationEdit : public TConfigItemEdit
{
public:
    // Of the pages offered; the one that is edited stays, too.
    TPageConfigurationEdit(TVakForm &owner, const QStringList &offered)
        : TConfigItemEdit(&owner), m_page(new DropDownList), m_captions(new TCVSprachEdit)
    {
        setObjectName(u"PageConfigurationEdit"_s);
        setWindowTitle(u"!!Auswahl"_s);
        m_page->setObjectName(u"cbxPageId"_s);
        m_captions->setObjectName(u"EditTitle"_s);
        for (const TAvailSearchPageItem &page : AvailSearchPages) {
            if (IsSearchPageAvailable(GetConfig(), page) && (offered.isEmpty() || offered.contains(page.Name)))
                m_page->addItem(TranslateText(page.Caption), page.Name);
        }
        // A combo box selects the first entry it gets. Without this a new item would seem to have
        // that page chosen, and the check in Save would not find an empty field.
        m_page->setCurrentIndex(-1);
        ShowCaptions({});

        auto *buttons = new TCVButtonPanel(dsDialog, {btOK, btAbbrechen});
        buttons->OnClickOk = [this] { Save(); };
        auto *fields = new QFormLayout;
        fields->addRow(u"!!Registerkarte:"_s, m_page);
        fields->addRow(u"!!Titel:"_s, m_captions);
        LayOutDialog(this, new TCVTitle(u"!!Konfiguration Registerkarte"_s), buttons)->addLayout(fields);
        PrepareLayout();
        ResizeToText(60, 10);
        // The signal comes when a person picks an entry, not from setCurrentIndex, so SetEditItem
        // can select the page without replacing the stored titles by the standard ones.
        connect(m_page, &QComboBox::activated, this, Guarded([this] {
                    TVakMultiSprache captions;
                    GetConfig().TranslateToMultiSprache(captions, GetSearchPage(GetPageId())->MenuCaption);
                    ShowCaptions(captions);
                }));
    }

    void SetEditItem(TConfigItem &item) override
    {
        TConfigItemEdit::SetEditItem(item);
        const auto &page = static_cast<const TPageConfigurationItem &>(item);
        // A new item has no page yet, so findData gives -1 and the box stays open for a choice. If
        // the page is found, the box is locked and just the titles can be changed.
        m_page->setCurrentIndex(m_page->findData(page.PageId));
        m_page->setEnabled(m_page->currentIndex() < 0);
        ShowCaptions(page.Captions);
    }

private:
    QString GetPageId() const { return m_page->currentData().toString(); }

    void ShowCaptions(TVakMultiSprache captions)
    {
        // Fills up a copy, so that the item does not get the added languages before Save.
        captions.AddMissingLanguages(GetConfig().GetViewerLanguages());
        m_captions->AssignValue(captions);
        m_captions->SelectLanguage(GetViewerLanguage());
    }

    void Save()
    {
        if (m_page->currentIndex() < 0) {
            ShowErrorMessage(TranslateText(u"!!Das Feld darf nicht leer sein"_s));
            FocusControlSafe(m_page);
            return;
        }
        auto &page = static_cast<TPageConfigurationItem &>(*EditedItem);
        page.PageId = GetPageId();
        page.Captions = m_captions->GetMultiSprache();
        accept();
    }

    QComboBox *const m_page;
    TCVSprachEdit *const m_captions;
};
} // namespace

void TPageConfigurationItem::LoadFromConfig(TVakConfig &config, const QString &key)
{
    PageId = config.ReadString(key + "\\PageId"_L1);
    config.ReadMultiSprache(key + "\\Captions"_L1, Captions);
}

void TPageConfigurationItem::SaveToConfig(TVakConfig &config, const QString &key) const
{
    config.WriteString(key + "\\PageId"_L1, PageId);
    config.WriteMultiSprache(key + "\\Captions"_L1, Captions);
}

QString TPageConfigurationItem::GetCellText(int, const QString &language) const
{
    // A page that the program does not know is shown by its stored name. With a language, the
    // title follows: "name -> title".
    const TAvailSearchPageItem *page = GetSearchPage(PageId);
    const QString name = page ? TranslateText(page->Caption) : PageId;
    return language.isEmpty() ? name : name + " -> "_L1 + Captions.GetText(language);
}

void TPageConfigurationItem::Assign(const TConfigItem &source)
{
    const auto *other = dynamic_cast<const TPageConfigurationItem *>(&source);
    if (!other)
        throw CVException(u"TConfigItem of wrong type"_s);
    PageId = other->PageId;
    Captions = other->Captions;
}

void TPageConfigurationList::LoadFromConfig(TVakConfig &config, const QString &key)
{
    TConfigList::LoadFromConfig(config, key);
    // Asks for the key, not for the number of entries: a list that was stored without pages does
    // not get the default ones.
    if (!config.KeyExists(key))
        BuildDefault(config);
    RemoveUnavailable(config);
}

void TPageConfigurationList::SaveToConfig(TVakConfig &config, const QString &key) const
{
    QStringList pages;
    for (int i = 0; i < GetCount(); ++i)
        pages << GetItem(i).PageId;
    ConfigCache bracket(config);
    // Switching and writing share one bracket, and Finish is reached only when neither of them has
    // thrown.
    SwitchSearchPages(config, pages);
    TConfigList::SaveToConfig(config, key);
    bracket.Finish();
}

void TPageConfigurationList::BuildDefault(TVakConfig &config)
{
    const QStringList translated = GetLanguageCodesW();
    for (const TAvailSearchPageItem &page : AvailSearchPages) {
        if (!IsSearchPageOn(config, page))
            continue;
        auto &item = static_cast<TPageConfigurationItem &>(AddItem());
        item.PageId = page.Name;
        config.TranslateToMultiSprache(item.Captions, page.MenuCaption);
        for (const QString &language : item.Captions.GetLanguages()) {
            if (!translated.contains(language))
                item.Captions.SetText(language, {}); // would be in another one
        }
    }
    if (!config.ReadBool(u"VIEWER\\VolltextSucheStart"_s, false))
        return;
    // Moves the page to the front by swapping neighbours, so that the others keep their order: A,
    // B, Documentation becomes A, Documentation, B and then Documentation, A, B. At index 0, or at
    // -1 for a missing page, the loop does not run.
    for (int i = IndexOfPage(u"Documentation"_s); i > 0; --i)
        Exchange(i, i - 1);
}

void TPageConfigurationList::RemoveUnavailable(TVakConfig &config)
{
    // Goes backwards because Delete moves up what follows; forwards, the entry after a deleted one
    // would be skipped.
    for (int i = GetCount() - 1; i >= 0; --i) {
        const TAvailSearchPageItem *page = GetSearchPage(GetItem(i).PageId);
        if (!page || !IsSearchPageAvailable(config, *page))
            Delete(i);
    }
}

int TPageConfigurationList::IndexOfPage(const QString &pageId) const
{
    for (int i = 0; i < GetCount(); ++i) {
        if (GetItem(i).PageId == pageId)
            return i;
    }
    return -1;
}

bool TPageConfigurationList::EditItem(TConfigItem &item, TVakForm &owner)
{
    const QString edited = static_cast<const TPageConfigurationItem &>(item).PageId;
    // An item without a page can get one of those offered; one that has a page is offered just
    // that.
    TPageConfigurationEdit form(owner, edited.isEmpty() ? OfferedPages : QStringList(edited));
    form.SetEditItem(item);
    const bool changed = form.ShowModal();
    // The first entry with this page must be the item itself. If page A is at 0 and the item at 2
    // was given A too, 0 differs from 2 and the edit is refused. The dialog has written into the
    // item by then; false does not take that back.
    if (IndexOfPage(static_cast<const TPageConfigurationItem &>(item).PageId) == IndexOf(item))
        return changed;
    ShowErrorMessage(TranslateText(u"!!Registerkarte schon vorhanden"_s));
    return false;
}

void TPageConfigurationList::Assign(const TConfigList &source)
{
    const auto *other = dynamic_cast<const TPageConfigurationList *>(&source);
    if (!other)
        throw CVException(u"TConfigList of wrong type"_s);
    // Clear would otherwise empty the source before it is copied.
    if (other == this)
        return;
    Clear();
    for (int i = 0; i < other->GetCount(); ++i)
        AddItem().Assign(other->GetItem(i));
}
