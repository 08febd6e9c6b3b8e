/*
 * Describes the columns of a parts list, in which a column can name a different database field for
 * each kind of list. LoadFromConfig reads kinds, headings and columns and then completes them from
 * the database description, or converts columns of the older form, which know a field for
 * lkMechanik only. Searching, hiding and merging go by the field names, with or without the level
 * of a usage column. FindColumnByKey also finds the most similar column when the exact one does
 * not exist.
 */
#include "catalog/parts_list_type.h"

#include "base/number_date_text.h"
#include "config/program_settings.h"

// The position is the value of TListKind, in both directions, and the names are also keys in the
// configuration. Order and spelling must therefore stay as they are.
static const QStringList ListKindNames = {u"Mechanik"_s, u"EDocu"_s, u"Kit"_s, u"Variant"_s};

QString ListKindName(int kind)
{
    return ListKindNames.value(kind);
}

TListKind ListKindFromName(const QString &name)
{
    // The basket's field has room for the first characters.
    const auto isMeant = [&](const QString &known) { return known.startsWith(name); };
    // The given name has to be the beginning of a known one: "ED" gives lkEDocu. An empty name
    // fits the first entry, and one that fits none, such as "EDocuX", gives lkMechanik.
    const auto found = std::ranges::find_if(ListKindNames, isMeant);
    return found == ListKindNames.end() ? lkMechanik : TListKind(found - ListKindNames.begin());
}

// Type and Delimiter are not part of the text, so columns that differ only in these have the same
// key.
QString TConfigDataFromHigherLevel::GetLevelText() const
{
    return BoolToDigitText(Enabled) + QString::number(EbenenNo) + TypName + QString::number(LevelCorrection) +
           BoolToDigitText(IsPath);
}

void TConfigDataFromHigherLevel::LoadFromConfig(TVakConfig &config, const QString &key)
{
    Enabled = config.ReadBool(key + "\\Enabled"_L1, true);
    Type = quint8(config.ReadInteger(key + "\\Type"_L1, 1));
    EbenenNo = config.ReadInteger(key + "\\EbenenNo"_L1, 1);
    TypName = config.ReadString(key + "\\TypName"_L1);
    LevelCorrection = config.ReadInteger(key + "\\LevelCorrection"_L1, 0);
    IsPath = config.ReadBool(key + "\\IsPath"_L1, false);
    const QString delimiter = config.ReadString(key + "\\Delimiter"_L1);
    // Only the first character counts; without a value it is the semicolon.
    Delimiter = delimiter.isEmpty() ? u';' : delimiter.front();
}

// A usage column of the mechanical list may show the same field as a plain one and is told apart
// by a suffix: KATALOG.K_MENGE becomes KATALOG.K_MENGE.V with type 1, and otherwise carries the
// level text after the dot. Other kinds never get a suffix, and a kind out of range gives an empty
// name.
QString TStuecklistenFeldTyp::GetKindFieldName(int kind, bool withLevel) const
{
    if (kind < 0 || kind >= ListKindCount)
        return {};
    const QString &name = TypNamen[kind].name;
    if (kind != lkMechanik || !withLevel || !Verwendungsfeld)
        return name;
    return name + u'.' + (ExtendedBaugruppe.Type == 1 ? u"V"_s : ExtendedBaugruppe.GetLevelText());
}

bool TStuecklistenFeldTyp::IsQuantityField(int kind) const
{
    // Without the level, so that a usage column of the quantity counts as well.
    const QString name = GetKindFieldName(kind, false);
    return name == "KATALOG.K_MENGE"_L1 || name == "EPARTLINK.EP_QUANT"_L1;
}

// A plain quantity column gives KATALOG.K_MENGE|EPARTLINK.EP_QUANT. For a usage column .V& and the
// level text follow the first name; FindColumnByKey relies on the & to cut the level off. The
// other two kinds do not enter, so a column that has a field only for them gives just the bar.
QString TStuecklistenFeldTyp::GetKey() const
{
    return TypNamen[lkMechanik].name + (Verwendungsfeld ? u".V&"_s + ExtendedBaugruppe.GetLevelText() : QString()) +
           u'|' + TypNamen[lkEDocu].name;
}

QString TStuecklistenFeldTyp::GetAllKindFieldNames() const
{
    QStringList names;
    for (int kind = 0; kind < ListKindCount; ++kind)
        names << GetKindFieldName(kind, true);
    // Kinds without a field leave no gap, so the position in the result does not tell the kind.
    names.removeAll(QString());
    return names.join(u'|');
}

TAddDataInfo &TAddDataInfoList::AddKind(TListKind kind)
{
    const auto known = std::ranges::find(infos, kind, &TAddDataInfo::kind);
    return known != infos.end() ? *known : infos.emplace_back(TAddDataInfo{kind, {}});
}

const TAddDataInfo *TAddDataInfoList::FindByKind(TListKind kind) const
{
    const auto known = std::ranges::find(infos, kind, &TAddDataInfo::kind);
    return known == infos.end() ? nullptr : &*known;
}

// Missing values make an ordinary column: visible, not editable, with width and text from the
// database description. The width of 50 remains only where that description knows no field for it,
// or where StdBreite is off.
static TStuecklistenFeldTyp ReadColumn(TVakConfig &config, const QString &key)
{
    const auto flag = [&](const char *name, bool defaultValue) {
        return config.ReadBool(key + u'\\' + QLatin1StringView(name), defaultValue);
    };
    TStuecklistenFeldTyp column;
    for (int kind = 0; kind < ListKindCount; ++kind)
        column.TypNamen[kind].name = config.ReadString(key + "\\TypName\\"_L1 + ListKindName(kind));
    config.ReadMultiSprache(key + "\\Text"_L1, column.Text);
    column.CharCase = quint8(config.ReadInteger(key + "\\CharCase"_L1, 0));
    column.StdBreite = flag("StdBreite", true);
    column.Breite = config.ReadInteger(key + "\\Breite"_L1, 50);
    column.StdText = flag("StdText", true);
    column.Verwendungsfeld = flag("Verwendungsfeld", false);
    column.Visible = flag("Visible", true);
    column.MussFeld = flag("MussFeld", false);
    column.Editing = flag("Editing", false);
    column.URLParamName = config.ReadString(key + "\\URLParamName"_L1);
    column.InExport = flag("InExport", false);
    column.NoManEdit = flag("NoManEdit", false);
    column.Accumulation = flag("Accumulation", false);
    column.ExportName = config.ReadString(key + "\\ExportName"_L1);
    column.AddData = flag("AddData", false);
    column.ExtendedBaugruppe.LoadFromConfig(config, key + "\\ExtendedBaugruppe"_L1);
    return column;
}

void TStuecklistenFelderTyp::LoadFromConfig(TVakConfig &config, const QString &key, bool registerKinds, bool convertOld)
{
    Columns.clear();
    // Converted columns bring their widths and texts along, so the database description is not
    // applied to them.
    if (convertOld) {
        ConvertColumns(config, key);
        return;
    }
    AddDataInfos.AddDataOCIName = config.ReadString(key + "\\GeneralTypInfo\\AddDataOCIName"_L1);
    AddDataInfos.FontSize = config.ReadInteger(key + "\\GeneralTypInfo\\FontSize"_L1, 12);
    for (const QString &name : config.ReadSubKeys(key + "\\TypInfo"_L1)) {
        const TListKind kind = ListKindFromName(name);
        // Without registerKinds only the headings of kinds that are already known are read again,
        // and no kind is added.
        if (!registerKinds && !AddDataInfos.FindByKind(kind))
            continue;
        TInfoHeader &header = AddDataInfos.AddKind(kind).header;
        const QString info = key + "\\TypInfo\\"_L1 + ListKindName(kind);
        config.ReadMultiSprache(info + "\\Text"_L1, header.caption);
        header.fields = config.ReadStringList(info + "\\Felder"_L1);
    }
    // The columns must be numbered from Feld1 without gaps, as only their count is taken from the
    // configuration. With Feld1, Feld2 and Feld4 the loop would end at Feld3.
    const int count = int(config.ReadSubKeys(key + "\\Felder"_L1).size());
    for (int i = 1; i <= count; ++i)
        Columns.push_back(ReadColumn(config, key + "\\Felder\\Feld"_L1 + QString::number(i)));
    // Comes last because it goes through both the kinds and the columns read above.
    ApplyDataBaseDescription(config);
}

void TStuecklistenFelderTyp::ApplyDataBaseDescription(TVakConfig &config)
{
    const TRefVakDataBaseDescription description = config.GetDataBaseDescription();
    const QStringList languages = config.GetViewerLanguages();
    for (TStuecklistenFeldTyp &column : Columns) {
        // Goes only through the registered kinds. If a column has fields for several of them, the
        // last one found decides the width: 20 from the first and 40 from the second leave 40.
        for (const TAddDataInfo &info : AddDataInfos.infos) {
            const TVakDataBaseField *field =
                description->FindFieldByFullName(column.GetKindFieldName(info.kind, false));
            if (!field)
                continue;
            column.TypNamen[info.kind].isMultiLanguage = field->MehrSprachig;
            if (column.StdBreite)
                column.Breite = field->MehrSprachig ? description->GetBenennungLength() : field->GetSize();
            if (column.StdText)
                field->FillDisplayTexts(column.Text, languages, config.GetLanguagesFallback());
        }
    }
}

void TStuecklistenFelderTyp::ConvertColumns(TVakConfig &config, const QString &key)
{
    TStuecklistenFelder old;
    config.ReadStuecklistenFelder(key, old);
    const QString level = u"DATABASE\\Stueckliste\\Ebenen\\K"_s + config.Read(Settings::defaultPartsListLevel);
    // The columns of the default level serve only to supply URL parameter names below; if that
    // level does not exist, the list stays empty and nothing is overridden.
    TStuecklistenFelder levelColumns;
    if (config.KeyExists(level))
        config.ReadStuecklistenFelder(level, levelColumns);
    AddDataInfos.AddKind(lkMechanik);
    for (int i = 0; i < old.Count(); ++i) {
        const TStuecklistenFeld &source = old.GetFeld(i);
        TStuecklistenFeldTyp column;
        // The other kinds stay without a field, which fits the single kind registered above.
        // AddData and ExtendedBaugruppe keep their initial values too, since nothing is taken over
        // for them.
        column.TypNamen[lkMechanik] = {source.GetName(), source.multiLanguage};
        column.Text = source.Text;
        column.Sprache = source.Sprache;
        column.StdBreite = source.StdBreite;
        column.Breite = source.Breite;
        column.StdText = source.StdText;
        column.Visible = source.Visible;
        column.Verwendungsfeld = source.Verwendungsfeld;
        column.InLinksAnzeigen = source.InLinksAnzeigen;
        column.InFlyerAnzeigen = source.InFlyerAnzeigen;
        column.InRelatedInfoAnzeigen = source.InRelatedInfoAnzeigen;
        column.MussFeld = source.MussFeld;
        column.Editing = source.Editing;
        column.InExport = source.InExport;
        column.NoManEdit = source.NoManEdit;
        column.Accumulation = source.Accumulation;
        column.CharCase = quint8(source.CharCase);
        column.ExportName = source.ExportName;
        const TStuecklistenFeld *levelColumn = levelColumns.FindFeld(source.GetName());
        // The name set at the level wins, but an empty one there does not erase that of the
        // general column.
        column.URLParamName =
            levelColumn && !levelColumn->URLParamName.isEmpty() ? levelColumn->URLParamName : source.URLParamName;
        Columns.push_back(std::move(column));
    }
}

// A negative start counts as 0, and one behind the end gives -1, so a search can go on with the
// last hit plus one. The template is defined here and can be used only in this source file.
template <typename Condition>
int TStuecklistenFelderTyp::Find(int start, Condition condition) const
{
    for (size_t i = size_t(std::max(0, start)); i < Columns.size(); ++i) {
        if (condition(Columns[i]))
            return int(i);
    }
    return -1;
}

int TStuecklistenFelderTyp::IndexOfField(const QString &field, int kind, int start) const
{
    return Find(start, [&](const TStuecklistenFeldTyp &column) { return column.GetKindField(kind) == field; });
}

// Compares with the level, so that a usage column is not taken for the plain column of the same
// field.
int TStuecklistenFelderTyp::IndexOfKindFieldName(const QString &name, int kind, int start) const
{
    return Find(start, [&](const TStuecklistenFeldTyp &column) { return column.GetKindFieldName(kind, true) == name; });
}

int TStuecklistenFelderTyp::IndexOfPriceColumn() const
{
    return Find(0, [](const TStuecklistenFeldTyp &column) { return column.IsPriceField(lkMechanik); });
}

int TStuecklistenFelderTyp::IndexOfQuantityColumn() const
{
    return Find(0, [](const TStuecklistenFeldTyp &column) { return column.IsQuantityField(lkMechanik); });
}

void TStuecklistenFelderTyp::DeleteColumnsByField(const QString &field, int kind)
{
    std::erase_if(Columns, [&](const TStuecklistenFeldTyp &column) { return column.GetKindField(kind) == field; });
}

// Hides without removing, so indexes of columns stay valid, and a column that was hidden already
// is not shown again.
void TStuecklistenFelderTyp::HidePriceColumns()
{
    for (TStuecklistenFeldTyp &column : Columns)
        column.Visible = column.Visible && !column.IsPriceField(lkMechanik);
}

void TStuecklistenFelderTyp::AddMissingColumns(const TStuecklistenFelderTyp &other)
{
    for (const TStuecklistenFeldTyp &column : other.Columns) {
        for (int kind = 0; kind < ListKindCount; ++kind) {
            // A column is missing if it is unknown for at least one kind, and is then taken over
            // as a whole. It is added only once, because the search for the remaining kinds
            // already finds the new copy.
            if (IndexOfKindFieldName(column.GetKindFieldName(kind, true), kind) < 0)
                Columns.push_back(column);
        }
    }
}

const TStuecklistenFeldTyp *TStuecklistenFelderTyp::FindColumnByKey(const QString &key) const
{
    const auto withoutLevel = [](const QString &part) {
        const qsizetype level = part.indexOf(u'&');
        return level > 0 ? part.left(level) : part;
    };
    const QStringList wanted = key.split(u'|');
    const TStuecklistenFeldTyp *best = nullptr;
    int bestScore = 0;
    for (const TStuecklistenFeldTyp &column : Columns) {
        if (column.GetKey() == key)
            return &column;
        const QStringList parts = column.GetKey().split(u'|');
        // The mechanical field counts 15, or 12 when only its level differs, and the one for EDocu
        // 10. For A.V&1|X a column A.V&2|X gets 12 + 10 = 22 and beats A.V&1|Y with 15, so
        // agreement in both fields matters more than the exact level.
        int score = 0;
        for (qsizetype i = 0; i < std::min(wanted.size(), parts.size()); ++i) {
            if (wanted[i].isEmpty()) // a column of one kind of list only
                continue;
            if (wanted[i] == parts[i])
                score += i == 0 ? 15 : 10;
            else if (i == 0 && withoutLevel(wanted[i]) == withoutLevel(parts[i]))
                score += 12;
        }
        // The first of several equally good columns stays. A column with nothing in common has 0
        // and is never chosen, so the result can be null.
        if (score > bestScore) {
            best = &column;
            bestScore = score;
        }
    }
    return best;
}

QString GetVersandartText(TVakConfig &config, const QString &value, const QString &language)
{
    qint32 number = 0;
    if (!TryTextToInteger(value, number))
        return value;
    // The empty name in front makes the numbers count from 1. With two configured names "0" gives
    // an empty text and "2" the second name, while "3", like a text that is no number, comes back
    // unchanged.
    const QStringList names = QStringList{QString()} + config.ReadStringList(Settings::shippingWaysKey + language);
    return number >= 0 && number < names.size() ? names[number] : value;
}
