/*
 * Edits the places where the viewer starts. The panel keeps a whole start point in m_start: the
 * dialogs change its module and positions, the fields show these as captions, and the check boxes
 * and the list of languages hold the rest until GetStartPoint puts everything together. The list
 * works in the same way on its own m_data, in which it records each change at once. SetStartPoint
 * or LoadFromConfig has to come first, and nothing reaches the configuration before SaveToConfig.
 */
#include "serialstart/start_nodes.h"

#include "serialstart/selection_dialogs.h"
#include "ui/data_tree.h"
#include "ui/form_helpers.h"
#include "ui/message_dialogs.h"
#include "ui/value_edits.h"

#include "base/html_snippets.h"
#include "base/translation.h"
#include "config/program_settings.h"
#include "db/module_heading.h"
#include "db/plugin_filter.h"

#include <QCheckBox>
#include <QGroupBox>
#include <QShortcut>

namespace
{
TDokuKapitelPosition RootOf(const QString &language)
{
    TDokuKapitelPosition root;
    root.SetRootNode(language);
    return root;
}
} // namespace

TFormSelectDokuStartKnoten::TFormSelectDokuStartKnoten(QObject *owner)
    : TVakForm(owner), m_tree(Named(u"TreeView"_s, new DataTree))
{
    setObjectName(u"FormSelectDokuStartKnoten"_s);
    m_tree->setRootIsDecorated(false);
    // The order counts, as SetData and ShowRow address the columns by number: 0 has the box and
    // the language of the row, 1 the caption of the start node, 2 the language of that node, 3 the
    // link.
    m_tree->SetColumns({{.caption = u"!!Sprache"_s, .width = 12},
                        {.caption = u"!!Startknoten"_s, .width = 30},
                        {.caption = u"!!Sprache"_s, .width = 10},
                        {.caption = u"!!Ändern"_s, .width = 10, .alignment = Qt::AlignHCenter}});
    SetMainPanel(m_tree);
    PrepareLayout();

    // The row number serves as the index into m_data. This holds because SetData adds the rows in
    // the order of the data; sorting the tree would break it.
    const auto rowOf = [this](DataTreeItem &item) { return m_tree->indexOfTopLevelItem(&item); };
    m_tree->OnCheck = [=, this](DataTreeItem &item, int) {
        // Only the check state is new: the position is written back as it was, so a language that
        // is switched off keeps its start node.
        const TDokuKapitelPositionForKnotenData entry = m_data.GetItem(rowOf(item));
        m_data.SetStartPosition(entry.language, item.checkState(0) == Qt::Checked, entry.position);
    };
    m_tree->OnLink = [=, this](DataTreeItem &item, int, const QString &) { EditStart(rowOf(item)); };
    // Opens the same dialog as the link, for use without a mouse. The shortcut is limited to the
    // tree, so the key keeps its meaning in other controls.
    connect(new QShortcut(Qt::Key_Right, m_tree, nullptr, nullptr, Qt::WidgetShortcut), &QShortcut::activated, this,
            Guarded([=, this] {
                if (DataTreeItem *item = m_tree->GetSelectedItem())
                    EditStart(rowOf(*item));
            }));
}

void TFormSelectDokuStartKnoten::SetData(const TDokuRootKnotenData &data)
{
    const ViewUpdate update(m_tree);
    // Has to be replaced before the rows are made, because ShowRow reads m_data and not the
    // argument.
    m_data = data;
    m_tree->clear();
    for (int i = 0; i < data.GetCount(); ++i) {
        DataTreeItem *item = m_tree->Add(nullptr, data.GetItem(i).language);
        item->SetCheck(data.GetItem(i).Enabled ? Qt::Checked : Qt::Unchecked);
        // OnLink ignores the target of the link, so "change" serves only to make the image
        // clickable.
        item->setText(
            3, EncloseInHtml(u"<a href=\"change\">"_s + StripHtmlEnvelope(ImageHtmlSnippet(u"ImgLink"_s)) + u"</a>"_s));
        ShowRow(i);
    }
}

// Refreshes just the columns that depend on the position. The box and the language of the row stay
// as SetData made them.
void TFormSelectDokuStartKnoten::ShowRow(int index)
{
    const TDokuKapitelPosition &position = m_data.GetItem(index).position;
    m_tree->TopItem(index)->setText(1, position.GetCaption(GetDbs()));
    m_tree->TopItem(index)->setText(2, position.GetPositionSprache());
}

void TFormSelectDokuStartKnoten::SelectRow(int index)
{
    // A row past the end is ignored, and then the focus does not move either.
    if (index >= m_tree->topLevelItemCount())
        return;
    m_tree->Reveal(*m_tree->TopItem(index));
    FocusControlSafe(m_tree);
}

void TFormSelectDokuStartKnoten::EditStart(int index)
{
    // Works on copies, so a cancelled dialog leaves m_data alone. The tree starts at the root of
    // the row's language, and the entry keeps its enabled state whatever is chosen.
    const TDokuKapitelPositionForKnotenData entry = m_data.GetItem(index);
    TDokuKapitelPosition position = entry.position;
    if (!SelectDokuKapitel(this, position, {.root = RootOf(entry.language)}))
        return;
    m_data.SetStartPosition(entry.language, entry.Enabled, position);
    ShowRow(index);
}

// The groups are made from the edits, and members are initialised in the order of their
// declaration in the class. The three edits must therefore stay declared before the groups, or
// NewGroup would get pointers that are not set yet.
TFormSelectStartNodePanel::TFormSelectStartNodePanel(QObject *owner)
    : TVakForm(owner), m_assembly(new TextFieldEdit), m_schematic(new TextFieldEdit), m_chapter(new TextFieldEdit),
      m_parts(NewGroup(u"GroupBoxParts"_s, u"!!Startknoten der Stückliste"_s, m_assembly, u"ComboStueckliste"_s,
                       [this] { ChooseAssembly(); })),
      m_schematics(NewGroup(u"GroupBoxEDocu"_s, u"!!Startknoten der Schaltpläne"_s, m_schematic, u"ComboEDocu"_s,
                            [this] { ChooseSchematic(); })),
      m_documentation(NewGroup(u"GroupBoxDoku"_s, u"!!Startknoten der Dokumentation"_s, m_chapter, u"ComboDoku"_s,
                               [this] { ChooseChapter(); })),
      m_perLanguage(Named(u"cb_DokuStartKnotenForEachLanguage"_s,
                          new QCheckBox(u"!!Dokumentations-Startknoten für jede Sprache einzeln angeben"_s))),
      m_languagePanel(Named(u"PanelDokuSelect"_s, new QWidget)), m_languages(new TFormSelectDokuStartKnoten(this))
{
    setObjectName(u"FormSelectStartNodePanel"_s);
    m_languages->EmbedInto(m_languagePanel);
    // NewGroup has given the group a vertical layout that holds the edit. The box and the list of
    // languages go below it.
    m_documentation->layout()->addWidget(m_perLanguage);
    m_documentation->layout()->addWidget(m_languagePanel);

    auto *panel = Named(u"PanelMain"_s, new QWidget);
    auto *layout = new QVBoxLayout(panel);
    layout->setContentsMargins({});
    layout->addWidget(m_parts);
    layout->addWidget(m_schematics);
    layout->addWidget(m_documentation);
    layout->addStretch();
    SetMainPanel(panel);
    PrepareLayout();
    connect(m_perLanguage, &QCheckBox::toggled, this, [this] { ShowDokuPerLanguage(); });
    // The box starts unchecked without having sent toggled, so the list of languages is hidden by
    // this call.
    ShowDokuPerLanguage();
}

QGroupBox *TFormSelectStartNodePanel::NewGroup(const QString &name, const QString &caption, TextFieldEdit *edit,
                                               const QString &editName, const std::function<void()> &choose)
{
    edit->setObjectName(editName);
    // The text is a caption from which no key could be read back. The place changes only through
    // the button.
    edit->GetLine().setReadOnly(true);
    edit->AddButton({}, u"!!Auswählen"_s, choose);
    auto *group = new QGroupBox(caption);
    group->setObjectName(name);
    group->setCheckable(true);
    (new QVBoxLayout(group))->addWidget(edit);
    return group;
}

void TFormSelectStartNodePanel::LoadFromConfig(TVakConfig &config)
{
    TVakViewerStartPoint start;
    start.LoadFromConfig(config, GetDokuLanguage());
    SetStartPoint(start);
}

void TFormSelectStartNodePanel::SetStartPoint(const TVakViewerStartPoint &start)
{
    // Kept whole, since the controls show the module and the positions only as text and could not
    // return them.
    m_start = start;
    m_parts->setChecked(start.PartsEnabled);
    m_schematics->setChecked(start.EDocuEnabled);
    m_documentation->setChecked(start.DokuEnabled);
    // Sends toggled only when the state changes. If it does not, the right field is already
    // visible from the constructor or the last change.
    m_perLanguage->setChecked(start.LanguageDependentDoku);
    m_languages->SetData(start.DokuRootData);
    // A hidden group keeps its check state and its place, so GetStartPoint returns both unchanged
    // even where the user cannot see them.
    m_schematics->setVisible(IsEDocuSupported(GetConfig()));
    m_documentation->setVisible(GetConfig().Read(Settings::withDocuments));
    ShowNodes();
}

TVakViewerStartPoint TFormSelectStartNodePanel::GetStartPoint() const
{
    // The copy brings the chosen module and positions along, and the controls then replace the
    // rest. The start nodes of the languages are taken even while their list is hidden, so
    // switching the option off does not lose them.
    TVakViewerStartPoint start = m_start;
    start.PartsEnabled = m_parts->isChecked();
    start.EDocuEnabled = m_schematics->isChecked();
    start.DokuEnabled = m_documentation->isChecked();
    start.LanguageDependentDoku = m_perLanguage->isChecked();
    start.DokuRootData = m_languages->GetData();
    return start;
}

void TFormSelectStartNodePanel::ShowNodes()
{
    const VersionedKey &module = m_start.Module;
    const QString missing = module.IsRoot() ? GetRootNodeCaption({}) : module.number;
    m_assembly->SetValue(GetModuleHeadingLineIfHead(GetDbs(), GetVisObject(), GetFilterWrapper(), module, missing,
                                                    GetViewerLanguage(), GetDataBaseLanguage(), true));
    // The root of the documentation is described in words; any other position has a caption of its
    // own.
    m_chapter->SetValue(m_start.DokuPosition.IsRootNode() ? TranslateText(u"!!gesamte Dokumentation"_s)
                                                          : m_start.DokuPosition.GetCaption(GetDbs()));
    // Without support for circuit diagrams the group is hidden, so the field can stay as it is.
    if (IsEDocuSupported(GetConfig()))
        m_schematic->SetValue(m_start.EDocuPosition.GetTitle(GetDbs(), GetDataBaseLanguage()));
}

// The box switches between two ways to enter the same thing: one field for all languages or the
// list with a row for each.
void TFormSelectStartNodePanel::ShowDokuPerLanguage()
{
    m_languagePanel->setVisible(m_perLanguage->isChecked());
    m_chapter->setVisible(!m_perLanguage->isChecked());
}

void TFormSelectStartNodePanel::ChooseAssembly()
{
    // m_start can be passed directly, as the dialog writes to it only with OK.
    if (SelectBaugruppe(this, m_start.Module))
        ShowNodes();
}

void TFormSelectStartNodePanel::ChooseChapter()
{
    const QString language = GetDokuLanguage();
    // A copy, unlike in the other two choices, because the result can still be refused after OK.
    TDokuKapitelPosition position = m_start.DokuPosition;
    position.SetSprache(language);
    if (!SelectDokuKapitel(this, position, {.root = RootOf(language)}))
        return;
    // The chosen chapter may belong to another language than the tree was opened for. If the
    // language is "de" and the choice comes back with "en", the message appears and the former
    // start node stays.
    if (position.GetPositionSprache() != language) {
        ShowErrorMessage(TranslateText(u"!!Kapitel nicht auswählbar, da es nicht für alle Sprachen erreichbar ist!"_s));
        return;
    }
    m_start.DokuPosition = position;
    ShowNodes();
}

void TFormSelectStartNodePanel::ChooseSchematic()
{
    if (SelectSchematic(this, m_start.EDocuPosition))
        ShowNodes();
}

bool TFormSelectStartNodePanel::Validate(QString &message)
{
    // Checks what the controls show now, not what was last loaded or saved.
    const StartProblem problem = FindStartProblem(GetStartPoint(), GetDbs());
    // Written in every case, so a former text of the caller does not survive a successful check.
    message = problem.text;
    // The language of the problem is used as a row number, so it has to count the languages in the
    // order of the list. Other problems lead to one of the three fields, with the chapter for what
    // is neither parts nor schematics.
    if (problem.place == StartProblem::DocumentationOfLanguage)
        m_languages->SelectRow(problem.language);
    else if (problem.place != StartProblem::None)
        FocusControlSafe(problem.place == StartProblem::Parts        ? m_assembly
                         : problem.place == StartProblem::Schematics ? m_schematic
                                                                     : m_chapter);
    return problem.place == StartProblem::None;
}

#include "moc_start_nodes.cpp"
