/*
 * Supplies the customer's print fields for a record of KATALOG and offers them to the print system
 * through TBrannokApiWrapper. CustomerPrintFields::GetValue splits requests into texts and the
 * picture; what the record does not hold itself is searched upwards, with ReadUses leading from an
 * assembly to those that contain it. Plants and logos are cached during a print, and Clear drops
 * both caches together with the temporary logo files. The recursive searches carry a set of
 * visited keys, so that they end even where assemblies contain each other.
 */
#include "catalogprint/customer_print_fields.h"

#include "base/file_system.h"
#include "db/catalogue_db.h"
#include "db/field_types.h"
#include "print/viewer_print_configs.h"

namespace
{
constexpr quint8 catalogueAndPartsList = 3; // a bit for each kind of layout
enum FieldType { TextField = 0, PictureField = 1 };

TPluginPrintFieldDef Field(const QString &name, const QString &caption, int type = TextField)
{
    return {u"Brannok"_s, name, u"Brannok"_s, caption, type, catalogueAndPartsList};
}

bool IsHeader(const TVakRecord &row)
{
    // K_VARI and K_VER name the containing assembly, K_SACH and K_SVER the contained one. An entry
    // in which both are the same describes the assembly itself and leads no further up.
    return row.GetKey(u"K_VARI"_s, u"K_VER"_s) == row.GetKey(u"K_SACH"_s, u"K_SVER"_s);
}

// "ABCDE" is printed as "ABDE".
QString ShortSeries(const QString &code)
{
    return code.size() == 5 ? code.left(2) + code.right(2) : code;
}

QString TextInBrackets(const QString &text)
{
    // "Serie 12 (AB)" has its brackets at 9 and 12, so that two characters from 10 on remain:
    // "AB". A missing closing bracket gives -1, which is less than open, and the text stays whole.
    const qsizetype open = text.indexOf(u'(');
    const qsizetype close = text.indexOf(u')');
    return open < 0 || close < open ? text : text.mid(open + 1, close - open - 1);
}
} // namespace

// The position here is the fieldIndex of the wrapper. GetText and GetValue compare the names
// literally, and in FindSeriesValue the prefix "M_" decides which table is read, so a renamed
// field needs changes there too.
const std::vector<TPluginPrintFieldDef> CustomerPrintFields::Fields = {
    Field(u"Series"_s, u"Baureihe (Kurzform)"_s),
    Field(u"Series_Long"_s, u"Baureihe (Textform)"_s),
    Field(u"LogoWerk"_s, u"Logo des Werks"_s, PictureField),
    Field(u"Werk"_s, u"Werk"_s),
    Field(u"Sprache"_s, u"Sprache"_s),
    Field(u"K_Baureihe"_s, u"K_Baureihe"_s),
    Field(u"K_SerieVon"_s, u"K_SerieVon"_s),
    Field(u"K_SerieBis"_s, u"K_SerieBis"_s),
    Field(u"M_BestNr"_s, u"M_BestNr"_s),
};

void CustomerPrintFields::Clear()
{
    m_plants.clear();
    m_logos.clear();
    // The list is emptied before the first file is deleted, so that a second Clear, such as the
    // one in the destructor, does not meet the same names again.
    for (const QString &fileName : std::exchange(m_tempFiles, {}))
        UniDeleteFile(fileName);
}

QString CustomerPrintFields::GetValue(const PluginFieldRequest &request)
{
    const bool isOffered = request.configKind == 0 || request.configKind == 1;
    // The record must be one of KATALOG, since its K_ columns are read below.
    if (request.table != "Brannok"_L1 || !isOffered || request.recordTable != "KATALOG"_L1)
        return {};
    if (request.valueKind == TextField)
        return GetText(request);
    if (request.valueKind != PictureField || request.field != "LogoWerk"_L1)
        return {};
    const QString fileName = GetLogo(request.record.GetKey(u"K_VARI"_s, u"K_VER"_s));
    // The name can come from the configuration instead of a file just written, hence the test that
    // it exists.
    return IsExistingFile(fileName) ? fileName : QString();
}

QString CustomerPrintFields::GetText(const PluginFieldRequest &request)
{
    const VersionedKey assembly = request.record.GetKey(u"K_VARI"_s, u"K_VER"_s);
    const QString code = request.record.ValueOrEmpty(u"K_BAUREIHE"_s);
    if (request.field == "Series"_L1)
        return ShortSeries(code);
    if (request.field == "Series_Long"_L1)
        return TextInBrackets(
            m_visObject.GetValueDisplayText(request.recordTable, u"K_BAUREIHE"_s, code, request.language));
    if (request.field == "Werk"_L1)
        return GetPlant(assembly);
    if (request.field == "Sprache"_L1)
        return request.language;
    // Fields not handled above are values of the series, which can stand several levels higher.
    // Each search starts with an empty set.
    std::set<VersionedKey> visited;
    return FindSeriesValue(request.field, assembly, request.language, visited);
}

// Its own header and the entries that open it.
TVakRecords CustomerPrintFields::ReadUses(const VersionedKey &assembly) const
{
    TVakRecords rows;
    m_dbs.GetRecords(rows, u"KATALOG"_s, {u"K_SACH"_s, u"K_SVER"_s}, assembly.Values());
    return rows;
}

// Plants

QString CustomerPrintFields::GetPlant(const VersionedKey &assembly)
{
    // An empty result is cached as well, so that an assembly without a plant is searched for just
    // once per print.
    const auto [known, isNew] = m_plants.try_emplace(assembly);
    if (isNew) {
        std::set<VersionedKey> visited;
        known->second = FindPlant(assembly, visited);
    }
    return known->second;
}

// That of the assembly or else of one above it. Those that contain themselves have none.
QString CustomerPrintFields::FindPlant(const VersionedKey &assembly, std::set<VersionedKey> &visited) const
{
    // The set is shared by all branches of the search: an assembly reached on two ways is read
    // once, and a loop ends here.
    if (!visited.insert(assembly).second)
        return {};
    const TVakRecords uses = ReadUses(assembly);
    // All direct entries are asked before the search climbs, so that the nearest plant wins over
    // one further up.
    for (const TVakRecord &row : uses) {
        const bool isTop = row.ValueOrEmpty(u"K_VARI"_s) == "0"_L1; // below it stand the plants
        // An entry directly below "0" is itself a plant and gives its own K_SACH; any other names
        // its plant in K_WERK.
        const QString plant = row.ValueOrEmpty(isTop ? u"K_SACH"_s : u"K_WERK"_s);
        if (!plant.isEmpty())
            return plant;
    }
    for (const TVakRecord &row : uses) {
        const QString plant = IsHeader(row) ? QString() : FindPlant(row.GetKey(u"K_VARI"_s, u"K_VER"_s), visited);
        if (!plant.isEmpty())
            return plant;
    }
    return {};
}

QString CustomerPrintFields::GetLogo(const VersionedKey &assembly)
{
    const QString plant = GetPlant(assembly);
    const auto known = m_logos.find(plant);
    // Assemblies of the same plant share one file. The assignment evaluates ReadLogo first, so
    // that a failed read leaves no entry behind.
    return known != m_logos.end() ? known->second : m_logos[plant] = ReadLogo(plant);
}

// The catalogue's own logo where the plant has none.
QString CustomerPrintFields::ReadLogo(const QString &plant)
{
    const QString fileName = MakeTempFileName(u"png"_s);
    // Noted before the read, so that Clear also removes a file that was only begun. The configured
    // logo below is not noted and thus survives Clear.
    m_tempFiles << fileName;
    if (m_dbs.ReadBlobToFile(u"ENUM"_s, {u"E_NAME"_s, u"E_TOKEN"_s}, {u"Werk"_s, plant}, u"E_ICONDATA"_s, fileName))
        return fileName;
    return m_dbs.GetConfig().ReadFileName(u"VIEWER\\Logos\\LogoOben"_s);
}

// Series

// The value stands with the entry that opens the series to which the assembly belongs; the name of the series stands in
// its header, the fields of MAT in its part.
QString CustomerPrintFields::FindSeriesValue(const QString &field, const VersionedKey &assembly,
                                             const QString &language, std::set<VersionedKey> &visited)
{
    if (!visited.insert(assembly).second)
        return {};
    const TVakRecords uses = ReadUses(assembly);
    const bool isSeriesName = field == "K_Baureihe"_L1;
    for (const TVakRecord &row : uses) {
        if (!IsHeader(row)) {
            // Entries that are no headers lead up to the containing assembly; an empty answer lets
            // the next entry have its turn.
            const QString value = FindSeriesValue(field, row.GetKey(u"K_VARI"_s, u"K_VER"_s), language, visited);
            if (!value.isEmpty())
                return value;
            continue;
        }
        if (row.ValueOrEmpty(u"K_EBENE"_s) != "Serie"_L1)
            continue;
        // IsHeader serves as projection: for the name of the series this finds the header (true),
        // for other fields the first entry that is none (false), which is the one that opens the
        // series.
        const auto source = std::ranges::find(uses, isSeriesName, IsHeader);
        if (source == uses.end())
            continue;
        if (isSeriesName)
            return m_visObject.GetEnumTokenText(u"Baureihe"_s, source->ValueOrEmpty(u"K_BAUREIHE"_s), language, {});
        if (!field.startsWith("M_"_L1))
            return source->ValueOrEmpty(field);
        TVakRecord part;
        // The key of the part comes from the header in row, not from source.
        m_dbs.GetRecord(part, u"MAT"_s, {u"M_MATNR"_s, u"M_VER"_s}, row.GetKey(u"K_MATNR"_s, u"K_MVER"_s).Values());
        return part.ValueOrEmpty(field);
    }
    return {};
}

bool TBrannokApiWrapper::IsTableAvailable(int, int fieldIndex, int usage, int fieldType, int configKind)
{
    return PluginPrintFieldApplies(CustomerPrintFields::Fields, fieldIndex, usage, fieldType, configKind);
}

TPluginPrintFieldDef TBrannokApiWrapper::GetTableInfo(int, int fieldIndex, const QString &)
{
    const std::vector<TPluginPrintFieldDef> &fields = CustomerPrintFields::Fields;
    // Nine fields make 0 to 8 valid; -1 or 9 gives an empty definition.
    return fieldIndex >= 0 && fieldIndex < int(fields.size()) ? fields[size_t(fieldIndex)] : TPluginPrintFieldDef();
}

bool TBrannokApiWrapper::CopyPluginDataToCD(const QString &targetFolder, QStringList &messages)
{
    return CopyViewerPrintConfigurations(targetFolder, m_fields.GetDbs().GetConfig(), messages);
}

QString TBrannokApiWrapper::GetHeaderText(const HeaderTextRequest &request)
{
    const bool isFunction = request.field == "HeaderText"_L1;
    if (request.assembly.IsEmpty() || !(isFunction || request.field == "HeaderText2"_L1))
        return {};
    try {
        TVakRecord header;
        if (!m_fields.GetDbs().ReadBaugruppenKopf(header, request.assembly))
            return {};
        // K_SERIEVON "100" and K_SERIEBIS "200" become "100-200".
        return isFunction ? header.ValueOrEmpty(u"K_FUNKTION"_s)
                          : header.ValueOrEmpty(u"K_SERIEVON"_s) + u'-' + header.ValueOrEmpty(u"K_SERIEBIS"_s);
    } catch (const std::exception &e) {
        // A print goes on without it.
        qWarning("A heading could not be read: %s", qUtf8Printable(GetExceptionTextW(e)));
        return {};
    }
}

void TBrannokApiWrapper::AdjustPrintLanguages(QStringList &languages)
{
    languages = {u"DE"_s, u"EN"_s, u"ES"_s};
    const QString further = m_fields.GetDbs().GetConfig().GetDataBaseLanguage();
    // The language of the database comes fourth. If it is one of the three, French fills the
    // place: "IT" gives DE, EN, ES, IT, but "EN" gives DE, EN, ES, FR.
    languages << (languages.contains(further) ? u"FR"_s : further);
}
