/*
 * Stores which bookmarks a PDF gets and builds them from the table of contents. The settings form
 * one property that is loaded, compared and saved as a whole and passes its owner on to the texts
 * inside it. BuildPdfBookmarks empties the bookmarks of the engine and runs a BookmarkBuilder for
 * each chosen language. The builder moves the current contents entry of the shared data object
 * forward and hangs marks below the root as it goes. Captions come from copies of the configured
 * texts, filled for the current entry, so that position must be right before a caption is made.
 */
#include "catalogprint/pdf_bookmarks.h"

#include "catalogprint/catalogue_config.h"
#include "catalogprint/catalogue_data.h"

#include "base/translation.h"
#include "db/module_heading.h"
#include "print/page_engine.h"

#include <QRegularExpression>

void TNamedTextData::Assign(const TPrintProperty &source)
{
    TPrintPropertyTextData::Assign(source);
    Name = Same(source).Name;
}

bool TNamedTextData::IsEqual(const TPrintProperty &other) const
{
    return Name == Same(other).Name && TPrintPropertyTextData::IsEqual(other);
}

void TNamedTextData::LoadFromConfig(TVakConfig &config, const QString &key)
{
    Name = config.ReadString(key + "\\Name"_L1);
    TPrintPropertyTextData::LoadFromConfig(config, key + "\\Values"_L1);
}

void TNamedTextData::SaveToConfig(TVakConfig &config, const QString &key) const
{
    config.WriteString(key + "\\Name"_L1, Name);
    TPrintPropertyTextData::SaveToConfig(config, key + "\\Values"_L1);
}

QString TNamedTextData::GetDisplayText() const
{
    return Name + u" - "_s + TPrintPropertyTextData::GetDisplayText();
}

void TPrintPropertyPDFBookMarks::Clear()
{
    Languages = {1};
    RootNodeActive = SectionsActive = UserModuleTextsActive = false;
    RootNodeText = {};
    SectionText.Clear();
    UserModuleTexts.clear();
}

TNamedTextData &TPrintPropertyPDFBookMarks::AddNew()
{
    // The reference points into the vector and holds only until the next AddNew, which may move
    // the elements.
    TNamedTextData &text = UserModuleTexts.emplace_back();
    text.SetOwner(GetOwner());
    return text;
}

void TPrintPropertyPDFBookMarks::SetOwner(TPrintConfigBaseObject *owner)
{
    TPrintProperty::SetOwner(owner);
    SectionText.SetOwner(owner);
    for (TNamedTextData &text : UserModuleTexts)
        text.SetOwner(owner);
}

void TPrintPropertyPDFBookMarks::Assign(const TPrintProperty &source)
{
    const TPrintPropertyPDFBookMarks &other = Same(source);
    Languages = other.Languages;
    RootNodeActive = other.RootNodeActive;
    RootNodeText = other.RootNodeText;
    SectionsActive = other.SectionsActive;
    SectionText.Assign(other.SectionText);
    UserModuleTextsActive = other.UserModuleTextsActive;
    UserModuleTexts = other.UserModuleTexts;
    // The elements of the vector have just been replaced, so they get the owner of this property,
    // not one that belongs to the source.
    SetOwner(GetOwner());
}

// What is switched off does not count.
bool TPrintPropertyPDFBookMarks::IsEqual(const TPrintProperty &other) const
{
    const TPrintPropertyPDFBookMarks &marks = Same(other);
    const auto isSameText = [](const TNamedTextData &a, const TNamedTextData &b) { return a.IsEqual(b); };
    // The texts for assemblies are compared pair by pair, so the same texts in another order count
    // as different.
    return Languages == marks.Languages && RootNodeActive == marks.RootNodeActive &&
           SectionsActive == marks.SectionsActive && UserModuleTextsActive == marks.UserModuleTextsActive &&
           (!RootNodeActive || RootNodeText.Equals(marks.RootNodeText)) &&
           (!SectionsActive || SectionText.IsEqual(marks.SectionText)) &&
           (!UserModuleTextsActive || std::ranges::equal(UserModuleTexts, marks.UserModuleTexts, isSameText));
}

bool TPrintPropertyPDFBookMarks::UsesField(const QString &field) const
{
    // Unlike in IsEqual, texts that are switched off count here too.
    return SectionText.UsesField(field) ||
           std::ranges::any_of(UserModuleTexts, [&](const TNamedTextData &text) { return text.UsesField(field); });
}

void TPrintPropertyPDFBookMarks::ValidateFields(TVakConfig &config)
{
    SectionText.ValidateFields(config);
    for (TNamedTextData &text : UserModuleTexts)
        text.ValidateFields(config);
}

void TPrintPropertyPDFBookMarks::LoadFromConfig(TVakConfig &config, const QString &key)
{
    // Clear drops the user texts, because AddNew below appends to what is there. The language it
    // sets is removed again, since ReadString brings the default 1 itself.
    Clear();
    Languages.clear();
    for (const QString &number : config.ReadString(key + "\\Languages"_L1, u"1"_s).split(u';')) {
        // Pieces that are not whole numbers are skipped: "1;;x;3" gives 1 and 3.
        if (static const QRegularExpression digits(u"^-?\\d+$"_s); digits.match(number).hasMatch())
            Languages << number.toInt();
    }
    config.ReadMultiSprache(key + "\\RootNode\\Text"_L1, RootNodeText);
    RootNodeActive = config.ReadBool(key + "\\RootNode\\Active"_L1, false);
    SectionsActive = config.ReadBool(key + "\\Sections\\Active"_L1, false);
    SectionText.LoadFromConfig(config, key + "\\Sections\\Values"_L1);
    UserModuleTextsActive = config.ReadBool(key + "\\UserModuleTexts\\Active"_L1, false);
    const QString texts = key + "\\UserModuleTexts\\Values"_L1;
    for (const QString &item : config.ReadSubKeys(texts))
        AddNew().LoadFromConfig(config, texts + u'\\' + item);
}

void TPrintPropertyPDFBookMarks::SaveToConfig(TVakConfig &config, const QString &key) const
{
    QStringList numbers;
    for (int language : Languages)
        numbers << QString::number(language);
    config.WriteString(key + "\\Languages"_L1, numbers.join(u';'));
    config.WriteMultiSprache(key + "\\RootNode\\Text"_L1, RootNodeText);
    config.WriteBool(key + "\\RootNode\\Active"_L1, RootNodeActive);
    config.WriteBool(key + "\\Sections\\Active"_L1, SectionsActive);
    SectionText.SaveToConfig(config, key + "\\Sections\\Values"_L1);
    config.WriteBool(key + "\\UserModuleTexts\\Active"_L1, UserModuleTextsActive);
    const QString texts = key + "\\UserModuleTexts\\Values"_L1;
    // Without this, items of a longer list saved earlier would remain: after going from three
    // texts to two, Item3 would be loaded again.
    config.DeleteSubKeys(texts);
    for (size_t i = 0; i < UserModuleTexts.size(); ++i)
        UserModuleTexts[i].SaveToConfig(config, texts + "\\Item"_L1 + QString::number(i + 1));
}

QString TPrintPropertyPDFBookMarks::GetDisplayText() const
{
    return TranslateText(u"!!Einstellungen..."_s);
}

namespace
{
// Makes the bookmarks of one language.
class BookmarkBuilder
{
public:
    BookmarkBuilder(TPrintConfig &config, TPrintDataObjectCatalog &data, const QString &language)
        : m_config(config), m_settings(*config.PDFBookMarks), m_data(data), m_language(language)
    {
    }

    void Build(TCVVPBookMark &root)
    {
        // Without a root node the entries hang directly below the root, next to those of the other
        // languages.
        TCVVPBookMark &parent =
            m_settings.RootNodeActive ? Add(root, m_settings.RootNodeText.GetText(m_language), 0) : root;
        const TPrintPropertySortInhalt &order = *m_config.InhaltSort;
        // The contents either follow the sorting of the assemblies, and then its structure setting
        // counts, or have a setting of their own.
        const bool isTree = order.SameAsBaugruppe ? m_config.BaugruppenSortStruct->Value : order.SortWithStruct;
        TCVVPBookMark *last = &parent;
        // Every language walks the whole contents again, so the position goes back to before the
        // first entry.
        m_data.SetTocIndex(-1);
        for (m_data.NextTocEntry(); !m_data.TocDone(); m_data.NextTocEntry()) { // begins with the first that is shown
            const TPrintTOCData &entry = *m_data.GetCurrentTocData();
            if (!entry.Module) {
                // An entry without a module is a section. Its mark goes straight below the parent
                // and leaves "last" alone, so the climb below meets only marks of modules.
                if (m_settings.SectionsActive)
                    Add(parent, GetSectionText(entry), entry.Section->FirstPage);
                continue;
            }
            TCVVPBookMark *above = isTree ? last : &parent;
            // The other path must be strictly shorter, so an assembly listed twice in a row
            // becomes a sibling of itself, not its own child.
            const auto contains = [&](const TPrintBaugruppenDaten &other) {
                return other.Path.size() < entry.Module->Path.size() && entry.Module->PathStartsWith(other);
            };
            // Climbs from the last module to the nearest one that contains the new one. After A,
            // A/B and A/B/C, the path A/D climbs from C past B and ends below A. The parent is
            // tested first because it carries no module that could be dereferenced.
            while (above != &parent && !contains(*ModuleOf(*above)))
                above = above->GetParent();
            // Pages are kept by module, and sections take up places in the contents too, so the
            // index has to be converted.
            const int page = m_data.GetModulePage(m_data.TocToModuleIndex(m_data.GetTocIndex()));
            last = &Add(*above, GetModuleText(*entry.Module), page);
            // Lets later entries compare their path with this one while climbing. The mark only
            // points to the module and does not own it.
            last->SetData(&*entry.Module);
        }
    }

private:
    static TCVVPBookMark &Add(TCVVPBookMark &parent, const QString &caption, int page)
    {
        TCVVPBookMark &mark = parent.AddChild(std::make_unique<TCVVPBookMark>());
        mark.Caption = caption;
        mark.Page = page;
        return mark;
    }
    static const TPrintBaugruppenDaten *ModuleOf(const TCVVPBookMark &mark)
    {
        return static_cast<const TPrintBaugruppenDaten *>(mark.GetData());
    }

    template <typename Text>
    QString FillText(const Text &definition, const PrintFieldSource &source)
    {
        // Language and values are written into the fields, so this works on a copy and leaves the
        // settings untouched for the next entry and language. The collected field pointers lead
        // into this copy and must not outlive it.
        Text text = definition;
        text.SetOwner(&m_config);
        const PrintFields fields = text.Fields.GetFields();
        for (TPrintPropertyTextDataField *field : fields)
            field->Language = m_language;
        m_data.FillValues(source, fields, true);
        m_data.FillSectionColumns(*m_data.GetCurrentTocData(), fields);
        m_data.FillTocPageFields(fields, m_data.GetTocIndex());
        return text.GetText({m_language}, m_language);
    }

    // A section has no record of its own, hence the empty source; its values come from the current
    // contents entry.
    QString GetSectionText(const TPrintTOCData &) { return FillText(m_settings.SectionText, {}); }

    QString GetModuleText(const TPrintBaugruppenDaten &module)
    {
        // The first text serves as the default, and one named like the level of the module
        // replaces it. If several have that name, the last wins: with X, Y, Y the level Y takes
        // the third and the level Z takes X.
        const TNamedTextData *definition = nullptr;
        for (const TNamedTextData &text : m_settings.UserModuleTexts) {
            if (!definition || text.Name == module.GetLevel())
                definition = &text;
        }
        if (m_settings.UserModuleTextsActive && definition) {
            return FillText(*definition,
                            {.row = &module.Header, .image = nullptr, .levels = m_data.GetLevels(module), .lines = {}});
        }
        // Reached when the user texts are switched off or none is defined.
        constexpr bool fallback = true;
        return GetModuleHeadingLine(m_data.GetDbs(), m_data.GetVisObject(), m_data.GetPlugins(), {}, module.GetKey(),
                                    m_language, m_language, fallback);
    }

    TPrintConfig &m_config;
    const TPrintPropertyPDFBookMarks &m_settings;
    TPrintDataObjectCatalog &m_data;
    const QString m_language;
};
} // namespace

void BuildPdfBookmarks(TPrintConfig &config, TPrintDataObjectCatalog &data, TCVVPEngine &engine)
{
    // Cleared once before the loop, since all languages add to the same root. With no language
    // chosen the document ends up without bookmarks.
    engine.GetBookMarks().Clear();
    data.SetStatusText(TranslateText(u"!!Lesezeichen erstellen..."_s));
    for (int language : config.PDFBookMarks->Languages)
        BookmarkBuilder(config, data, data.GetLanguageCodeByNumber(language)).Build(engine.GetBookMarks());
}
