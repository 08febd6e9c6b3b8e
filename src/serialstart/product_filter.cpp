#include "serialstart/product_filter.h"

#include "ui/dialog_frame.h"
#include "ui/field_selection.h"
#include "ui/form_helpers.h"
#include "ui/message_dialogs.h"
#include "ui/value_edits.h"

#include "base/translation.h"

void TFilterConfiguration::LoadFromConfig(TVakConfig &config, const QString &key)
{
    DatabaseField = config.ReadString(key + "\\DatabaseField"_L1);
    FilterName = config.ReadString(key + "\\FilterName"_L1);
    Separator = config.ReadString(key + "\\Separator"_L1);
}

void TFilterConfiguration::SaveToConfig(TVakConfig &config, const QString &key) const
{
    config.WriteString(key + "\\DatabaseField"_L1, DatabaseField);
    config.WriteString(key + "\\FilterName"_L1, FilterName);
    config.WriteString(key + "\\Separator"_L1, Separator);
}

QString TFilterConfiguration::GetCellText(int, const QString &language) const
{
    const auto *list = static_cast<const TFilterConfigurationList *>(Owner);
    return DatabaseField + " -> "_L1 + list->GetFilter().GetFilterCaption(FilterName, language);
}

void TFilterConfiguration::Assign(const TConfigItem &source)
{
    const auto &other = static_cast<const TFilterConfiguration &>(source);
    DatabaseField = other.DatabaseField;
    FilterName = other.FilterName;
    Separator = other.Separator;
}

void TFilterConfigurationList::LoadFromConfig(TVakConfig &config, const QString &key)
{
    TConfigList::LoadFromConfig(config, key);
    m_filter.LoadFromConfig(config, nullptr);
}

void TFilterConfigurationList::ApplyRecord(TVakFilter &filter, const TVakRecord &record) const
{
    for (int i = 0; i < GetCount(); ++i) {
        const auto &item = static_cast<const TFilterConfiguration &>(GetItem(i));
        SetFilterValues(filter, item.FilterName, record.ValueOrEmpty(item.DatabaseField), item.Separator);
    }
}

void SetFilterValues(TVakFilter &filter, const QString &name, const QString &value, const QString &separator)
{
    TVakFilterTyp *criterion = filter.FindByName(name);
    if (!criterion)
        return;
    criterion->FilterValue.clear();
    if (value.isEmpty())
        return;
    if (separator.isEmpty())
        criterion->AddValue(value);
    else
        criterion->AddValues(value.split(separator));
    criterion->FilterAktiv = true;
}

bool SelectFilterDialog(const TVakFilter &filter, quint16 typeMask, const QString &language, QString &name)
{
    QStringList names, captions;
    for (int i = 0; i < filter.Count(); ++i) {
        const TVakFilterTyp &criterion = filter.GetFilterTyp(i);
        if (GetFilterKindFieldTypes(criterion.Art) & typeMask) {
            names << criterion.Filtername;
            captions << criterion.GetCaption(language);
        }
    }
    const int chosen =
        ChooseFromList(TranslateText(u"!!Auswahl"_s), TranslateText(u"!!Bitte wählen Sie einen Filter"_s), captions,
                       captions.value(names.indexOf(name)));
    if (chosen < 0)
        return false;
    name = names[chosen];
    return true;
}

namespace
{
const QString separators = u";,:#@|<~&"_s;

class TFilterConfigurationEdit : public TConfigItemEdit
{
public:
    TFilterConfigurationEdit(TVakForm &owner, const TFilterConfigurationList &list)
        : TConfigItemEdit(&owner), m_list(list), m_field(Named(u"EditDataBaseField"_s, new TextFieldEdit)),
          m_filterEdit(Named(u"EditFilter"_s, new TextFieldEdit)), m_separator(Named(u"cbxSeparator"_s, new QComboBox))
    {
        m_filter.LoadFromConfig(GetConfig(), nullptr);
        setObjectName(u"FilterConfigurationEdit"_s);
        setWindowTitle(u"!!Auswahl"_s);
        m_filterEdit->GetLine().setReadOnly(true);
        m_separator->addItem(TranslateText(u"!!(Kein Trenner)"_s));
        for (QChar separator : separators)
            m_separator->addItem(separator);
        m_field->AddButton(u"ImgDb_12"_s, u"!!Feld auswählen"_s, [this] { ChooseField(); });
        m_field->AddButton(u"ImgDelete_12"_s, u"!!Leeren"_s, [this] { m_field->SetValue({}); });
        m_filterEdit->AddButton(u"ImgDb_12"_s, u"!!Filter auswählen"_s, [this] {
            if (SelectFilterDialog(m_filter, m_list.TypeMask, GetViewerLanguage(), m_filterName))
                ShowFilter(m_filterName);
        });
        m_filterEdit->AddButton(u"ImgDelete_12"_s, u"!!Leeren"_s, [this] { ShowFilter({}); });

        auto *buttons = new TCVButtonPanel(dsDialog, {btOK, btAbbrechen});
        auto *fields = new QFormLayout;
        fields->addRow(u"!!Datenbankfeld:"_s, m_field);
        fields->addRow(u"!!Filter:"_s, m_filterEdit);
        fields->addRow(u"!!Trennzeichen:"_s, m_separator);
        LayOutDialog(this, new TCVTitle(u"!!Filterkonfiguration"_s), buttons)->addLayout(fields);
        PrepareLayout();
        ResizeToText(60, 10);
        buttons->OnClickOk = [this] { Save(); };
    }

    void SetEditItem(TConfigItem &item) override
    {
        TConfigItemEdit::SetEditItem(item);
        const auto &configuration = static_cast<const TFilterConfiguration &>(item);
        m_field->SetValue(configuration.DatabaseField);
        m_separator->setCurrentIndex(std::max(0, m_separator->findText(configuration.Separator)));
        ShowFilter(configuration.FilterName);
    }

private:
    void ShowFilter(const QString &name)
    {
        m_filterName = name;
        m_filterEdit->SetValue(m_filter.GetFilterCaption(name, GetViewerLanguage()));
    }

    void ChooseField()
    {
        QString field;
        if (ShowSelectFieldDialog(GetConfig(), {.tables = m_list.Options, .typeMask = m_list.TypeMask},
                                  m_list.Options.value(0) + u'.' + m_field->GetValue(), field, this))
            m_field->SetValue(field.section(u'.', 1));
    }

    void Save()
    {
        if (m_field->GetValue().isEmpty() || m_filterName.isEmpty()) {
            ShowErrorMessage(TranslateText(u"!!Das Feld darf nicht leer sein"_s));
            FocusControlSafe(m_field->GetValue().isEmpty() ? m_field : m_filterEdit);
            return;
        }
        auto &item = static_cast<TFilterConfiguration &>(*EditedItem);
        item.DatabaseField = m_field->GetValue();
        item.FilterName = m_filterName;
        item.Separator = m_separator->currentIndex() > 0 ? m_separator->currentText() : QString();
        accept();
    }

    const TFilterConfigurationList &m_list;
    TVakFilter m_filter;
    QString m_filterName;
    TextFieldEdit *const m_field;
    TextFieldEdit *const m_filterEdit;
    QComboBox *const m_separator;
};
} // namespace

bool TFilterConfigurationList::EditItem(TConfigItem &item, TVakForm &owner)
{
    TFilterConfigurationEdit form(owner, *this);
    form.SetEditItem(item);
    return form.ShowModal();
}
