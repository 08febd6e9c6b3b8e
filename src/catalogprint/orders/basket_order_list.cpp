/*
 * Supplies the texts of a printed order from its header record, its basket and its addresses, and
 * builds a first layout for it. Values are addressed by keys made of a group, a dot and a field.
 * Prepare sets the configuration and collects the keys, so it has to run before the other methods;
 * LoadOrder calls it and then reads the order. GetFieldValue finds a value by its group, after
 * which providers registered from outside can replace it. BuildLayout places texts that use the
 * same keys.
 */
#include "catalogprint/orders/basket_order_list.h"

#include "catalogprint/orders/order.h"
#include "catalogprint/orders/order_layout.h"
#include "catalogprint/orders/order_print_objects.h"

#include "base/file_system.h"
#include "base/number_date_text.h"
#include "base/translation.h"
#include "config/medium_identity.h"
#include "config/order_settings.h"
#include "config/program_settings.h"
#include "db/field_types.h"

namespace
{
// A name for use in keys and its caption. The pair also describes the groups and fields that
// providers offer.
struct BasketField {
    QString name;
    QString caption;
};

// The fields of the group MISC. Each name needs its branch in GetMiscValue, or it prints nothing.
// The first entry also lends its caption to unknown names in GetFieldCaption, so the order matters
// there.
const std::vector<BasketField> basketFields = {
    {u"TYPE"_s, u"!!Typ"_s},
    {u"OFFERX"_s, u"!!Anfrage (X)"_s},
    {u"ORDERX"_s, u"!!Bestellung (X)"_s},
    {u"QUOTEX"_s, u"!!Angebot (X)"_s},
    {u"DELIVDATE"_s, u"!!Lieferdatum"_s},
    {u"ORDERDATE"_s, u"!!Bestelldatum"_s},
    {u"SHIPPING"_s, u"!!Versandart"_s},
    {u"REF"_s, u"!!Betreff"_s},
    {u"PRICE"_s, u"!!Gesamtpreis Bestellposition"_s},
    {u"TOTAL-PRICE"_s, u"!!Gesamtpreis Bestellung"_s},
    {u"CURRENCY"_s, u"!!Währung"_s},
    {u"POS-NO"_s, u"!!Bestellpositionsnummer"_s},
};

// Address groups are named by the XML tags of their kinds, compared exactly. No match means that
// the group belongs to someone else.
std::optional<AdressKind> FindAddressGroup(const QString &group)
{
    for (int kind = 0; kind < AdressKindCount; ++kind) {
        if (GetAdressKindXmlTag(AdressKind(kind)) == group)
            return AdressKind(kind);
    }
    return std::nullopt;
}
} // namespace

// Asks each provider for each of its rows and hands over the provider's number, which is needed to
// ask it for a value later. The visits follow the order of the providers, so where a visitor
// overwrites its result, the last match wins.
template <typename Visit>
void TVakBestellListeNormal::ForEachProviderField(const QString &language, const Visit &visit) const
{
    for (int provider = 0; provider < GetOrderListCallbackCount(ProviderTable); ++provider) {
        for (int i = 0; i < CallOrderListRowCountCallback(ProviderTable, provider); ++i) {
            QString fieldCaption, groupCaption, field, group;
            CallOrderListTextCallback(ProviderTable, provider, i, group, field, fieldCaption, groupCaption, language);
            visit(provider, BasketField{group, groupCaption}, BasketField{field, fieldCaption});
        }
    }
}

void TVakBestellListeNormal::Prepare(TVakConfig &config)
{
    // Only the pointer is kept, so the configuration has to outlive this object.
    m_config = &config;
    m_basket.LoadColumns(config);
    config.ReadStuecklistenFelder(u"DATABASE\\BestellfelderAllgemein"_s, m_generalFields);
    // The keys are collected afresh, so Prepare can be called again for another order. Their order
    // here is the order in which groups and fields are offered.
    m_keys.clear();
    for (const TStuecklistenFeldTyp &column : m_basket.GetColumns().Columns)
        m_keys << "POS."_L1 + column.GetKey();
    // Older databases do not offer the additional data as a field.
    if (config.GetDataBaseVersion() >= 4.9)
        m_keys << u"ADD.DATA"_s;
    // These names contain a dot themselves, as in ALL.BEST_H.B_DATUM. Keys are therefore split at
    // the first dot only.
    for (int i = 0; i < m_generalFields.Count(); ++i)
        m_keys << "ALL."_L1 + m_generalFields.GetFeld(i).GetName();
    for (int kind = 0; kind < AdressKindCount; ++kind) {
        for (int field = 0; field < AdressFieldCount; ++field)
            m_keys << GetAdressKindXmlTag(AdressKind(kind)) + u'.' + GetAdressFieldName(field);
    }
    for (const BasketField &field : basketFields)
        m_keys << "MISC."_L1 + field.name;
    ForEachProviderField(config.GetViewerLanguage(), [&](int, const BasketField &group, const BasketField &field) {
        m_keys << group.name + u'.' + field.name;
    });
    // A provider may offer a key that exists already. It is then listed once, at its first place,
    // while the provider can still change its caption and value.
    m_keys.removeDuplicates();
}

void TVakBestellListeNormal::LoadOrder(const QString &orderKey, bool, TVakDbs &database)
{
    // Has to come first, as the user is read from the configuration set here.
    Prepare(database.GetConfig());
    const QString user = GetOrderUser(*m_config);
    // Emptied before reading, so that no field of an earlier order remains if the header is not
    // found.
    m_order.Clear();
    database.ReadOrderHeader(m_order, user, orderKey);
    m_basket.Load(database, user, orderKey);
    for (int kind = 0; kind < AdressKindCount; ++kind) {
        if (m_order.FieldCount() > 0)
            m_addresses[size_t(kind)].LoadFromRecord(AdressKind(kind), m_order);
    }
}

// Gives -1 if the type is missing or not a number, which keeps it apart from a stored 0.
int TVakBestellListeNormal::GetOrderType() const
{
    bool isNumber = false;
    const int type = m_order.ValueOrEmpty(u"B_ART"_s).toInt(&isNumber);
    return isNumber ? type : -1;
}

TBestellTypen TVakBestellListeNormal::GetOrderTypes() const
{
    TBestellTypen types;
    LoadFromConfig(types, *m_config);
    return types;
}

QStringList TVakBestellListeNormal::GetFieldGroups(int) const
{
    QStringList groups;
    for (const QString &key : m_keys)
        groups << key.section(u'.', 0, 0);
    // Removes repeats but keeps the first of each, so the groups stay in the order in which
    // Prepare added them.
    groups.removeDuplicates();
    return groups;
}

QStringList TVakBestellListeNormal::GetGroupFields(const QString &group, int) const
{
    QStringList fields;
    for (const QString &key : m_keys) {
        if (key.section(u'.', 0, 0) == group)
            fields << key.section(u'.', 1);
    }
    return fields;
}

// Looks among the fixed groups first, then the addresses, then the providers, so a provider cannot
// rename a built-in group. Unknown groups give an empty text.
QString TVakBestellListeNormal::GetGroupCaption(const QString &group) const
{
    const std::map<QString, QString> captions = {{u"POS"_s, u"!!Bestellpositionen"_s},
                                                 {u"ADD"_s, u"!!Zusatzdaten"_s},
                                                 {u"ALL"_s, u"!!Allgemeine Bestellfelder"_s},
                                                 {u"MISC"_s, u"!!sonstige Bestellfelder"_s}};
    if (const auto caption = captions.find(group); caption != captions.end())
        return TranslateText(caption->second);
    if (const auto kind = FindAddressGroup(group))
        return GetAdressKindCaption(*kind, false);
    QString provided;
    ForEachProviderField(GetTranslationLanguage(), [&](int, const BasketField &offered, const BasketField &) {
        if (offered.name == group)
            provided = offered.caption;
    });
    return provided;
}

// Finds the caption by the group, then lets the providers replace it. The given language serves
// the basket columns and the general fields, which carry their own texts in several languages; the
// rest follow the language of the translation.
QString TVakBestellListeNormal::GetFieldCaption(const QString &group, const QString &field,
                                                const QString &language) const
{
    QString caption;
    if (group == "POS"_L1) {
        const TStuecklistenFeldTyp *column = m_basket.GetColumns().FindColumnByKey(field);
        caption = column ? column->Text.GetText(language) : QString();
    } else if (group == "ALL"_L1) {
        const TStuecklistenFeld *general = m_generalFields.FindFeld(field);
        caption = general ? general->Text.GetText(language) : QString();
    } else if (group == "ADD"_L1) {
        caption = TranslateText(u"!!Zusatzdaten"_s);
    } else if (FindAddressGroup(group)) {
        caption = GetAdressFieldCaption(IndexOfAdressField(field), GetTranslationLanguage());
    } else if (group == "MISC"_L1) {
        const auto found = std::ranges::find(basketFields, field, &BasketField::name);
        caption = TranslateText((found == basketFields.end() ? basketFields.front() : *found).caption);
    }
    // Runs for built-in groups, too, so a provider's caption takes the place of the one found
    // above.
    ForEachProviderField(GetTranslationLanguage(), [&](int, const BasketField &itsGroup, const BasketField &itsField) {
        if (itsGroup.name == group && itsField.name == field)
            caption = itsField.caption;
    });
    return caption;
}

// Brings a basket key into the form that the column itself uses, so that it matches the keys from
// Prepare. Other texts, and those without a column, come back unchanged.
QString TVakBestellListeNormal::GetFieldKey(const QString &text) const
{
    const TStuecklistenFeldTyp *column =
        text.startsWith("POS."_L1) ? m_basket.GetColumns().FindColumnByKey(text.section(u'.', 1)) : nullptr;
    return column ? "POS."_L1 + column->GetKey() : text;
}

TPrintDatabaseTextValue TVakBestellListeNormal::GetFieldValue(int position, int, const QString &key,
                                                              const QString &language) const
{
    const QString group = key.section(u'.', 0, 0);
    const QString field = key.section(u'.', 1);
    // Pages also ask for values while no position is meant, so an index outside the basket is
    // allowed. Only the fields of a position then stay empty.
    const bool isPosition = position >= 0 && position < GetPositionCount();
    TPrintDatabaseTextValue value;
    // For ALL.BEST_H.B_DATUM the header is read under B_DATUM, while the field name keeps its
    // table in front. Address fields have to be among the collected keys, so that an unknown field
    // name is not looked up. Where nothing fits, the value stays empty.
    if (group == "POS"_L1 && isPosition)
        value = GetPositionValue(position, field);
    else if (group == "ADD"_L1 && isPosition)
        value.Text = m_basket.GetEntry(position).AddData;
    else if (group == "ALL"_L1 && m_generalFields.FindFeld(field))
        value = {.Text = m_order.ValueOrEmpty(field.section(u'.', 1)), .FieldName = field};
    else if (const auto kind = FindAddressGroup(group); kind && m_keys.contains(key))
        value.Text = m_addresses[*kind].GetField(IndexOfAdressField(field));
    else if (group == "MISC"_L1)
        value.Text = GetMiscValue(position, field, language);
    // Providers are given the record of a position, so without a valid one they are not asked.
    if (!isPosition || ProviderTable.isEmpty())
        return value;
    const TVakRecord entry = m_basket.FillRecord(position);
    // The text found so far is handed on, so a provider can replace it; with several for the same
    // key, each gets the text left by the one before.
    ForEachProviderField(language, [&](int provider, const BasketField &itsGroup, const BasketField &itsField) {
        if (itsGroup.name == group && itsField.name == field)
            CallOrderListValueCallback(ProviderTable, provider, group, field, m_order, entry, false, value.Text);
    });
    return value;
}

TPrintDatabaseTextValue TVakBestellListeNormal::GetPositionValue(int position, const QString &field) const
{
    // Layouts for quotations print baskets, too.
    if (field == "ORDERITEM.OI_QITEMPRICE"_L1 || field == "ORDERITEM.OI_OITEMPRICE"_L1) {
        const QString &text = m_basket.GetEntry(position).Price;
        double price = 0;
        // A price that cannot be read as a number is printed as it was entered.
        return {.Text = TryTextToFloatDot(text, price) ? UnitPriceText(price) : text};
    }
    const TStuecklistenFeldTyp *column = m_basket.GetColumns().FindColumnByKey(field);
    if (!column)
        return {};
    // One column can draw on different fields, depending on the kind of list from which the entry
    // came.
    const int kind = m_basket.GetEntry(position).ListKind;
    const QString name = column->GetKindFieldName(kind, true);
    const QString text = m_basket.GetEntryValue(position, name);
    // Only quantities are turned into the local way of writing decimals; applied to other texts,
    // such as part numbers, that could alter them.
    return {.Text = IsQuantityField(name) ? ToLocaleDecimalText(text) : text,
            .FieldName = column->GetKindFieldName(kind, false)};
}

// Works out the fields of the group MISC. The position matters only to the price and number of an
// entry; the others belong to the whole order. Names without a branch give an empty text.
QString TVakBestellListeNormal::GetMiscValue(int position, const QString &field, const QString &language) const
{
    const auto text = [this](const QString &name) { return m_order.ValueOrEmpty(name); };
    const auto mark = [](bool isSet) { return isSet ? u"X"_s : QString(); };
    if (field == "TYPE"_L1)
        return GetBestellTypText(*m_config, text(u"B_ART"_s), language);
    if (field == "OFFERX"_L1)
        return mark(IsRequest());
    if (field == "ORDERX"_L1)
        return mark(IsOrder());
    if (field == "QUOTEX"_L1)
        return mark(IsQuote());
    if (field == "DELIVDATE"_L1)
        return OrderDateText(text(u"B_DATUM"_s));
    if (field == "ORDERDATE"_L1)
        return OrderDateText(text(u"B_BDATUM"_s));
    // With the buyer's own shipping ways the header holds the text itself, otherwise a value for
    // which the configuration has the text.
    if (field == "SHIPPING"_L1)
        return m_config->Read(Settings::ownShippingWay)
                   ? text(u"B_VERSAND"_s)
                   : GetVersandartText(*m_config, text(u"B_VERSAND"_s), m_config->GetViewerLanguage());
    if (field == "REF"_L1)
        return text(u"B_BETREFF"_s);
    // Checked here because GetFieldValue passes on positions outside the basket for this group.
    if (field == "PRICE"_L1)
        return position >= 0 && position < GetPositionCount() ? FormatPrice(m_basket.GetEntry(position).Total, language)
                                                              : QString();
    if (field == "TOTAL-PRICE"_L1 || field == "TOTAL-NOTAX"_L1) // baskets know no tax
        return FormatPrice(m_basket.GetTotalSum(), language);
    if (field == "CURRENCY"_L1)
        return m_config->GetCurrency();
    // Positions count from 0 inside and from 1 on paper, so position 0 prints as 1.
    return field == "POS-NO"_L1 ? QString::number(position + 1) : QString();
}

QString TVakBestellListeNormal::FormatPrice(const QString &value, const QString &language) const
{
    // Rounded as people do it, not cut.
    double price = 0;
    // Empty texts and those that are no number are passed through, as is every price when there is
    // no object to format it.
    if (!VisObject || value.isEmpty() || !TryTextToFloatDot(value, price))
        return value;
    // 12.346 becomes 12.35 and 7 becomes 7.00. A decimal comma is turned into a dot, so the
    // formatting that follows gets one form whatever the local settings are.
    const QString rounded = FormatFloatText('f', 0, 2, price).replace(u',', u'.');
    return VisObject->GetPrintText(u"PREISE"_s, u"P_PREIS"_s, rounded, language);
}

// The first layout

namespace
{
// Places the supplier's lines below each other at the right of the header. Each call returns its
// text object, so that more fields or a prefix can be added to it.
void AddSender(const OrderLayout &builder, TPrintBand &header)
{
    const auto add = [&](double top, const QString &field, int size, bool isBold) -> TPrintDataTextObject & {
        const quint8 style = isBold ? TCVPrintFont::Bold : 0;
        return builder.CreateFieldText(header, {.left = 1900, .top = top, .width = 800}, "Supplier."_L1 + field,
                                       {.size = size, .style = style});
    };
    add(270, u"Name"_s, 11, true);
    add(320, u"Name2"_s, 11, true);
    add(375, u"Contact"_s, 10, false);
    add(425, u"Street"_s, 10, false);
    TPrintDataTextObject &city = add(475, u"Zip"_s, 10, true);
    // The second field of the same text. The format takes the fields in the order in which they
    // were added, so %1 is the postcode and %2 the city.
    AddDatabaseField(*city.Text, u"Supplier.City"_s);
    builder.SetFormat(city, u"%1 %2"_s);
    builder.SetCaptionPrefix(add(525, u"Phone"_s, 10, false), u"!!Tel:"_s);
    builder.SetCaptionPrefix(add(575, u"Fax"_s, 10, false), u"!!Fax:"_s);
    builder.SetCaptionPrefix(add(625, u"Email"_s, 10, false), u"!!E-Mail:"_s);
}

void AddLogo(TPrintBand &header, TVakConfig &config)
{
    const QString file = config.ReadFileName(u"DATABASE\\Bestellung\\Logo"_s);
    // Without an existing file no drawing object is made, so the layout holds no empty frame.
    if (!IsExistingFile(file))
        return;
    auto &logo = header.AddChild<TPrintStaticDrawingObject>();
    logo.FileName->FileName = file;
    logo.Scale->Value = true;
    TPrintPosition &position = logo.Pos->Position;
    position.X = 2300;
    position.Y = 140;
    position.Width = position.Height = 400;
    constexpr quint8 topRight = 2;
    logo.Align->Alignment = topRight;
}
} // namespace

// Builds one page with a header, a table of the positions and, if set, a total at the end. It
// reads the configuration, the basket columns and the general fields, so Prepare must have run.
void TVakBestellListeNormal::BuildLayout(TPrintConfigBestell &layout)
{
    // Parts of the layout that are not set in the configuration are left out.
    const auto isOn = [this](const QString &name) {
        return m_config->ReadBool("DATABASE\\Bestellung\\"_L1 + name, false);
    };
    const OrderLayout builder(*this, *m_config);
    auto &page = layout.AddChild<TPrintPage>();
    page.UseDataState->Value = false;
    TPrintBand &area = builder.CreateBand(page, u"!!Druckbereich"_s, {.height = 1900, .max = 1900});
    TPrintBand &header = builder.CreateBand(area, u"!!Kopfbereich"_s, {});
    // Prints the addresses and general fields only where the list begins, not again on the pages
    // that follow.
    header.BandDataControl->Value = TPrintPropertyBandDataControl::AtListStart;
    builder.CreateFieldText(header, {.left = 100, .top = 130, .width = 1300, .height = 90}, u"MISC.TYPE"_s,
                            {.size = 18});

    // Moves on by 600 with each address that is added, so one that is switched off leaves no gap.
    // The buyer stands at 100; the billing address stands at 1300 after a delivery address, or at
    // 700 without one. The supplier's column begins at 1900, just where a fourth block would.
    double left = 100;
    const auto addAddress = [&](AdressKind kind, const QString &title) {
        builder.AddAddressBlock(header, {.kind = kind,
                                         .title = title,
                                         .left = left,
                                         .top = 400,
                                         .secondName = u"Name2"_s,
                                         .hasNumber = kind == akBuyer});
        left += 600;
    };
    addAddress(akBuyer, u"!!Besteller:"_s);
    if (isOn(u"Lieferadresse"_s))
        addAddress(akDeliver, u"!!Lieferadresse:"_s);
    if (isOn(u"Rechnungsadresse"_s))
        addAddress(akBill, u"!!Rechnungsadresse:"_s);
    AddSender(builder, header);
    AddLogo(header, *m_config);
    builder.CreatePageNumberText(page);
    AddGeneralFields(builder, header);

    builder.CreateBand(area, u"!!Abstandhalter"_s, {.isAutomatic = false, .max = 100});
    TPrintBand &detail = builder.CreateBand(area, u"!!Detail"_s, {});
    auto &table = detail.AddChild<TPrintViewerBestellLstObject>();
    table.Pos->Position = {.X = 100, .Width = 2600, .Height = 200, .MaxHeight = 3000, .MinHeight = 200};
    table.Pos->Position.AutoHeight = true;
    // Returns where the column with the prices of the positions lies, so that the total can be set
    // below it.
    const auto total = table.BuildColumnsFromBasketType(m_basket.GetColumns(), u"MISC.PRICE"_s);
    // Ends the layout here when no total is wanted; whatever has to be in each layout must be
    // added before this line.
    if (!isOn(u"Gesamtpreis"_s))
        return;
    TPrintBand &end = builder.CreateBand(page, u"!!Endbereich"_s, {.isAutomatic = false, .max = 100, .min = 100});
    end.BandDataControl->Value = TPrintPropertyBandDataControl::AtListEnd;
    constexpr quint8 middleRight = 5;
    // The column is measured from the edge of the table, but the total is placed in the band, so
    // the table's own offset of 100 is added. A column at 2000 puts the total at 2100 and its
    // label from 1600 to 2100.
    const double totalLeft = total.left + table.Pos->Position.X;
    builder.CreateFixedText(end, {.left = totalLeft - 500, .top = 50, .width = 500}, u"!!Gesamtsumme:"_s,
                            {.alignment = middleRight});
    builder.CreateFieldText(end, {.left = totalLeft, .top = 50, .width = total.width}, u"MISC.TOTAL-PRICE"_s,
                            {.alignment = middleRight});
}

// Adds a line with label and value for each general field, below the addresses.
void TVakBestellListeNormal::AddGeneralFields(const OrderLayout &builder, TPrintBand &header) const
{
    constexpr quint8 bottomLeft = 6;
    // The header stores these fields in raw form. Their MISC keys lead through GetMiscValue, which
    // formats the dates and finds the text for the shipping way.
    const std::map<QString, QString> computed = {{u"BEST_H.B_DATUM"_s, u"MISC.DELIVDATE"_s},
                                                 {u"BEST_H.B_BDATUM"_s, u"MISC.ORDERDATE"_s},
                                                 {u"BEST_H.B_VERSAND"_s, u"MISC.SHIPPING"_s}};
    // Shared by all calls of the function below, which moves it on by 50: the first line stands at
    // 1020, the second at 1070.
    double top = 1020;
    const auto add = [&](const TVakMultiSprache &caption, const QString &key) -> TPrintDataTextObject & {
        auto &label =
            builder.CreateFixedText(header, {.left = 100, .top = top, .width = 450}, {},
                                    {.style = TCVPrintFont::Bold | TCVPrintFont::Underline, .alignment = bottomLeft});
        // The name is fixed in the viewer's language, while the printed text keeps all languages
        // for the choice at printing.
        label.Name->Value = caption.GetText(m_config->GetViewerLanguage());
        label.Text->FormatStringMulti = caption;
        auto &value = builder.CreateFieldText(header, {.left = 600, .top = top, .width = 1500}, key,
                                              {.alignment = bottomLeft, .hasBottomLine = true});
        top += 50;
        return value;
    };
    if (m_config->Read(Settings::hasIdentifier)) {
        TVakMultiSprache caption;
        m_config->TranslateToMultiSprache(caption, u"!!Katalogkennung"_s);
        // The function for adding a line needs a database key, so the field is made with one and
        // then turned into a program function. Kind and value have to change together, since the
        // kind decides how the value is read.
        TPrintPropertyTextDataField &field = add(caption, u"MISC.TYPE"_s).Text->Fields.GetField(0);
        field.Kind = fkFunction;
        field.Value = u"CD_KennungLang"_s;
    }
    for (int i = 0; i < m_generalFields.Count(); ++i) {
        const TStuecklistenFeld &field = m_generalFields.GetFeld(i);
        const auto mapped = computed.find(field.GetName());
        // The type of the order already stands as the title of the header. Fields without a
        // computed form are printed as stored, under their ALL key.
        if (field.GetName() != "BEST_H.B_ART"_L1)
            add(field.Text, mapped == computed.end() ? "ALL."_L1 + field.GetName() : mapped->second);
    }
}
