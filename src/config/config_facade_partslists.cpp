#include "config/config_facade.h"

#include "base/string_lists.h"
#include "config/program_settings.h"

namespace
{
const QString levelsKey = u"DATABASE\\Stueckliste\\Ebenen"_s;

// Passes every setting of a column but its name to visit, as the name of its key, the value and the default, in the
// order in which they are stored.
template <typename Feld, typename Visitor>
void VisitSettings(Feld &feld, const Visitor &visit)
{
    visit(u"StdBreite"_s, feld.StdBreite, true);
    visit(u"Breite"_s, feld.Breite, 50);
    visit(u"StdText"_s, feld.StdText, true);
    visit(u"Visible"_s, feld.Visible, true);
    visit(u"InLinksAnzeigen"_s, feld.InLinksAnzeigen, false);
    visit(u"InFlyerAnzeigen"_s, feld.InFlyerAnzeigen, false);
    visit(u"InRelatedInfoAnzeigen"_s, feld.InRelatedInfoAnzeigen, false);
    visit(u"MussFeld"_s, feld.MussFeld, false);
    visit(u"Editing"_s, feld.Editing, false);
    visit(u"ColumnFilterEnabled"_s, feld.ColumnFilterEnabled, false);
    visit(u"SearchDisjunctive"_s, feld.SearchDisjunctive, false);
    visit(u"Sprache"_s, feld.Sprache, QString());
    visit(u"Text"_s, feld.Text, QString());
    visit(u"Verwendungsfeld"_s, feld.Verwendungsfeld, false);
    visit(u"URLParamName"_s, feld.URLParamName, QString());
    visit(u"InExport"_s, feld.InExport, false);
    visit(u"NoManEdit"_s, feld.NoManEdit, false);
    visit(u"Accumulation"_s, feld.Accumulation, false);
    visit(u"CharCase"_s, feld.CharCase, ecNormal);
    visit(u"ExportName"_s, feld.ExportName, QString());
    visit(u"ExactSearch"_s, feld.ExactSearch, false);
    visit(u"OnlyTextIdAllowed"_s, feld.OnlyTextIdAllowed, false);
}

struct SettingReader {
    TVakConfig &config;
    QString key;

    void operator()(const QString &name, bool &value, bool defaultValue) const
    {
        value = config.ReadBool(key + name, defaultValue);
    }
    void operator()(const QString &name, int &value, int defaultValue) const
    {
        value = config.ReadInteger(key + name, defaultValue);
    }
    void operator()(const QString &name, EditCharCase &value, EditCharCase defaultValue) const
    {
        value = EditCharCase(config.ReadInteger(key + name, defaultValue));
    }
    void operator()(const QString &name, QString &value, const QString &) const
    {
        value = config.ReadString(key + name);
    }
    void operator()(const QString &name, TVakMultiSprache &value, const QString &) const
    {
        config.ReadMultiSprache(key + name, value);
    }
};

struct SettingWriter {
    TVakConfig &config;
    QString key;

    void operator()(const QString &name, bool value, bool) const { config.WriteBool(key + name, value); }
    void operator()(const QString &name, int value, int) const { config.WriteInteger(key + name, value); }
    void operator()(const QString &name, const QString &value, const QString &) const
    {
        if (!value.isEmpty())
            config.WriteString(key + name, value);
    }
    void operator()(const QString &name, const TVakMultiSprache &value, const QString &) const
    {
        config.WriteMultiSprache(key + name, value);
    }
};

void ReadFeld(TVakConfig &config, const QString &key, const QString &name, TStuecklistenFelder &felder)
{
    auto feld = std::make_unique<TStuecklistenFeld>(name);
    VisitSettings(*feld, SettingReader{config, key + u'\\'});
    felder.AddFeld(std::move(feld));
}

QString FeldKey(const QString &key, int number)
{
    return key + u"\\Felder\\Feld"_s + QString::number(number);
}

void ApplyDescription(TStuecklistenFeld &feld, const TVakDataBaseDescription &description, const QStringList &languages,
                      const QStringList &fallbackLanguages)
{
    const TVakDataBaseField *field = description.FindFieldByFullName(feld.GetName());
    if (!field)
        return;
    if (feld.StdBreite)
        feld.Breite = field->MehrSprachig ? description.GetBenennungLength() : field->GetSize();
    if (feld.StdText)
        field->FillDisplayTexts(feld.Text, languages, fallbackLanguages);
    feld.multiLanguage = field->MehrSprachig;
}
} // namespace

TRefStuecklistenDescription TVakConfig::GetStuecklistenDescription()
{
    CheckChangeId();
    const double version = GetDataBaseVersion();
    if (m_partsListsVersion != version || m_partsListsAge.hasExpired(MaxCacheAgeMs))
        m_partsLists.clear();
    if (const auto known = m_partsLists.find(ReadVariant); known != m_partsLists.end())
        return known->second;

    auto description = std::make_shared<TStuecklistenDescription>();
    ReadStuecklistenDescription(*description);
    if (m_partsLists.empty()) {
        m_partsListsAge.start();
        m_partsListsVersion = version;
    }
    m_partsLists[ReadVariant] = description;
    return description;
}

void TVakConfig::AssignStuecklistenDescription(TStuecklistenDescription &target)
{
    target = *GetStuecklistenDescription();
}

void TVakConfig::ReadStuecklistenDescription(TStuecklistenDescription &description)
{
    description.Clear();
    description.defaultLevelKey = Read(Settings::defaultPartsListLevel);
    for (const QString &name : ReadSubKeys(levelsKey)) {
        TEbenenDaten ebene;
        ebene.levelKey = name.mid(1);
        ReadEbene(ebene);
        description.AddEbene(ebene);
    }
}

void TVakConfig::ReadEbene(TEbenenDaten &ebene)
{
    const QString root = levelsKey + u"\\K"_s + ebene.levelKey;
    const QString key = root + u'\\';
    ReadMultiSprache(key + "Text"_L1, ebene.Text);
    ReadMultiSprache(key + "UeberschriftText"_L1, ebene.UeberschriftText);
    ebene.UeberschriftFelder = ReadStringList(key + "UeberschriftFelder"_L1);
    ReadMultiSprache(key + "UeberschriftText2"_L1, ebene.UeberschriftText2);
    ebene.UeberschriftFelder2 = ReadStringList(key + "UeberschriftFelder2"_L1);
    ebene.Icon = ReadFileName(key + "Icon"_L1);
    ebene.Transparent = ReadBoolAttribute(key + "Icon"_L1, u"Transparent"_s, true);
    ebene.SortFeld = ReadString(key + "SortFeld"_L1);
    ebene.BlattIndexFeld = ReadString(key + "BlattIndexFeld"_L1);
    for (size_t i = 0; i < ebene.LinkColor.size(); ++i) {
        const QString number = QString::number(i);
        ebene.LinkColor[i] = ReadInteger(key + "LinkColor"_L1 + number, ebene.LinkColor[i]);
        ebene.LinkForm[i] = TLinkStyle(ReadInteger(key + "LinkForm"_L1 + number, ebene.LinkForm[i]));
    }

    const QString columns = key + "Felder"_L1;
    const QStringList names = ReadSubKeys(columns);
    if (names.isEmpty() || names.first().startsWith("Feld"_L1)) {
        ReadStuecklistenFelder(root, ebene);
        return;
    }
    // The older form names the keys after the columns.
    for (const QString &name : names)
        ReadFeld(*this, columns + u'\\' + name, name, ebene);
    ApplyDataBaseDescription(ebene);
}

void TVakConfig::ReadStuecklistenFelder(const QString &key, TStuecklistenFelder &felder)
{
    felder.Clear();
    felder.KeyFeld = ReadString(key + u"\\KeyFeld"_s, u"KATALOG.K_POS"_s);
    felder.KeyFeld3D = ReadString(key + u"\\KeyFeld3D"_s);
    const int count = int(ReadSubKeys(key + u"\\Felder"_s).size());
    for (int number = 1; number <= count; ++number) {
        const QString feldKey = FeldKey(key, number);
        ReadFeld(*this, feldKey, ReadString(feldKey + u"\\Name"_s), felder);
    }

    const QString matrixKey = key + u"\\Matrix\\"_s;
    TStuecklistenFelderMatrixOptionen &matrix = felder.matrix;
    matrix.SetEnabled(ReadBool(matrixKey + "Enabled"_L1, false));
    if (matrix.GetEnabled()) {
        matrix.Width = ReadInteger(matrixKey + "Width"_L1, matrix.Width);
        matrix.Height = ReadInteger(matrixKey + "Height"_L1, matrix.Height);
        matrix.headingFields = ReadStringList(matrixKey + "Heading\\Fields"_L1);
        ReadMultiSprache(matrixKey + "Heading\\Text"_L1, matrix.headingText);
        ReadStuecklistenFelder(matrixKey + "ProductDialog"_L1, *matrix.GetProductDialog());
    }
    ApplyDataBaseDescription(felder);
}

void TVakConfig::WriteStuecklistenFelder(const QString &key, const TStuecklistenFelder &felder)
{
    ConfigCache bracket(*this);
    WriteString(key + u"\\KeyFeld"_s, felder.KeyFeld);
    WriteString(key + u"\\KeyFeld3D"_s, felder.KeyFeld3D);
    DeleteSubKeys(key + u"\\Felder"_s);
    for (int i = 0; i < felder.Count(); ++i) {
        const TStuecklistenFeld &feld = felder.GetFeld(i);
        const QString feldKey = FeldKey(key, i + 1) + u'\\';
        WriteString(feldKey + "Name"_L1, feld.GetName());
        VisitSettings(feld, SettingWriter{*this, feldKey});
    }

    const TStuecklistenFelderMatrixOptionen &matrix = felder.matrix;
    if (matrix.GetEnabled()) {
        const QString matrixKey = key + u"\\Matrix\\"_s;
        WriteBool(matrixKey + "Enabled"_L1, true);
        WriteInteger(matrixKey + "Width"_L1, matrix.Width);
        WriteInteger(matrixKey + "Height"_L1, matrix.Height);
        WriteStringList(matrixKey + "Heading\\Fields"_L1, matrix.headingFields);
        WriteMultiSprache(matrixKey + "Heading\\Text"_L1, matrix.headingText);
        WriteStuecklistenFelder(matrixKey + "ProductDialog"_L1, *matrix.GetProductDialog());
    } else {
        DeleteKey(key + u"\\Matrix"_s);
    }
    bracket.Finish();
}

QStringList TVakConfig::GetCaptionLanguages()
{
    QStringList languages = GetViewerLanguages();
    if (const QString own = GetPelmarIstRunning() ? GetViewerLanguage() : QString();
        !own.isEmpty() && !languages.contains(own))
        languages << own;
    return languages;
}

void TVakConfig::ApplyDataBaseDescription(TStuecklistenFelder &felder)
{
    const auto description = GetDataBaseDescription();
    const QStringList languages = GetCaptionLanguages();
    const QStringList fallbackLanguages = GetLanguagesFallback();
    for (int i = 0; i < felder.Count(); ++i)
        ApplyDescription(felder.GetFeld(i), *description, languages, fallbackLanguages);
}

void TVakConfig::ApplyDataBaseDescriptionToFeld(TStuecklistenFeld &feld)
{
    ApplyDescription(feld, *GetDataBaseDescription(), GetCaptionLanguages(), GetLanguagesFallback());
}

void TVakConfig::ReadStuecklistenFelderEditListe(const QString &key, TStuecklistenFelderEditListe &liste)
{
    liste = {};
    liste.defaultItemKey = ReadString(key + u"\\StdTyp"_s);
    for (const QString &name : ReadSubKeys(key + u"\\Items"_s)) {
        TStuecklistenFelderEdit &item = liste.items.emplace_back();
        item.itemKey = name.mid(1);
        ReadStuecklistenFelder(key + u"\\Items\\K"_s + item.itemKey, item);
    }
}

QStringList TVakConfig::GetStuecklistenEbenenNames(bool withEditSets)
{
    const auto description = GetStuecklistenDescription();
    QStringList names;
    for (int i = 0; i < description->Count(); ++i)
        names << description->GetEbeneByIndex(i).levelKey;
    if (withEditSets) {
        for (const QString &name : ReadSubKeys(u"DATABASE\\Edit\\Stueckliste\\Items"_s)) {
            if (!names.contains(name.mid(1)))
                names << name.mid(1);
        }
    }
    return names;
}

TInfoHeader TVakConfig::ReadInfoHeader(const QString &keyPrefix, const QString &defaultFieldsText,
                                       const QString &defaultMarkedCaption)
{
    TInfoHeader header;
    ReadMultiSprache(keyPrefix + u"Text"_s, header.caption, defaultMarkedCaption);
    header.fields = ReadStringList(keyPrefix + u"Felder"_s);
    if (header.fields.isEmpty())
        header.fields = SplitLines(defaultFieldsText);
    return header;
}
