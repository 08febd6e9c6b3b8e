/*
 * Edits two lists of fields and one check box, all stored below a common configuration key. The
 * key has to be set first, since loading and saving go through the settings it creates. Loading
 * also marks the lists as unchanged, which gives HasChanges its starting point.
 */
#include "catalog/forms/part_search_setup.h"

#include "catalog/forms/column_editor.h"

#include <QCheckBox>
#include <QGroupBox>

namespace
{
// Gives each field type its own bit, so that types can be joined with |. The result has 16 bits,
// so the value of a type must lie between 0 and 15.
constexpr quint16 TypeBit(DbFieldType type)
{
    return quint16(1 << type);
}
} // namespace

TFormSearchPartSetup::TFormSearchPartSetup(QObject *owner)
    : TVakForm(owner), m_substitutions(new QCheckBox(u"!!Auch in Substitution suchen"_s))
{
    setObjectName(u"FormSearchPartSetup"_s);
    m_substitutions->setObjectName(u"CheckBoxSubst"_s);
    auto *panel = new QWidget;
    panel->setObjectName(u"PanelMain"_s);
    auto *layout = new QVBoxLayout(panel);
    layout->setContentsMargins({});
    SetMainPanel(panel);
    m_searched = AddEditor(u"!!Suchfelder"_s, TypeBit(dtDate));
    m_shown = AddEditor(u"!!Felder, welche angezeigt werden sollen"_s,
                        TypeBit(dtPrice) | TypeBit(dtDate) | TypeBit(dtPicture));
    layout->addWidget(m_substitutions);
    // Below version 5.1 the box is only hidden; its setting is still loaded and stored with the
    // others.
    m_substitutions->setVisible(GetConfig().GetDataBaseVersion() >= 5.1);
    PrepareLayout();
}

TFormStkListeFelderIntern *TFormSearchPartSetup::AddEditor(const QString &caption, quint16 typeMask)
{
    const double version = GetConfig().GetDataBaseVersion();
    auto *group = new QGroupBox(caption);
    new QVBoxLayout(group);
    GetMainPanel()->layout()->addWidget(group);
    auto *editor = new TFormStkListeFelderIntern(this);
    editor->SetRows({frFeldName, frText, frBreite});
    editor->SetAllowedTables({u"MAT"_s});
    editor->AddTypeMask(typeMask);
    // The version of the database adds further types to the given mask. At 4.1 these are dtEnum
    // and dtEnumSet, at 4.3 dtInteger as well.
    if (version >= 4)
        editor->AddTypeMask(TypeBit(dtEnum) | TypeBit(dtEnumSet));
    if (version >= 4.3)
        editor->AddTypeMask(TypeBit(dtInteger));
    editor->EmbedInto(group);
    return editor;
}

void TFormSearchPartSetup::SetSearchConfigKey(const QString &key)
{
    m_settings.Add(Setting<bool>{key + u"\\SearchInSubst"_s}, m_substitutions);
    m_searched->SetConfigKey(key + u"\\Fields"_s);
    m_shown->SetConfigKey(key + u"\\DisplayFields"_s);
}

void TFormSearchPartSetup::LoadSettings()
{
    m_settings.Load(GetConfig());
    for (TFormStkListeFelderIntern *columns : {m_searched, m_shown}) {
        columns->LoadSettings();
        // Filling the lists must not count as a change by the user.
        columns->SetChanged(false);
    }
}

void TFormSearchPartSetup::SaveSettings()
{
    // Encloses all three writes; Finish is reached only when none of them has thrown.
    ConfigCache bracket(GetConfig());
    m_settings.Store(GetConfig());
    m_searched->Save();
    m_shown->Save();
    bracket.Finish();
}

bool TFormSearchPartSetup::HasChanges() const
{
    return m_searched->GetChanged() || m_shown->GetChanged() || m_settings.HasChanges();
}

#include "moc_part_search_setup.cpp"
