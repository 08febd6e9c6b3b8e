/*
 * Ties order layouts and print runs to an order adapter. A layout makes its own adapter when it is
 * loaded, to offer fields and to build default content, while a run's data object owns another one
 * and loads the order into it in PrepareData. Positions and Charges hold the places reached in the
 * two lists. Field values are read at these places, page conditions test them, and data states
 * store them, so code that moves an index changes what all of these see.
 */
#include "catalogprint/orders/order_print_config.h"

#include "catalogprint/orders/order_print_objects.h"
#include "catalogprint/run_values.h"

#include "base/translation.h"
#include "db/plugin_hooks.h"
#include "print/print_forms.h"

namespace
{
// Page conditions hold these names as text: GetPageMarkerNames offers them and PageFlowAllows
// compares with them, so both have to use the same strings.
const QString startOfList = u"BeginOfOrderList"_s;
const QString endOfList = u"EndOfOrderList"_s;

struct OrderState : TPrintDataObjectDataStateObject {
    TPrintDataObjectBestell::List positions;
    TPrintDataObjectBestell::List charges;
    int continuedTexts = 0;

    bool IsEqual(const TPrintDataObjectDataStateObject &other) const override
    {
        // The cast is unchecked, so only states made by CreateDataState may be compared here.
        const auto &state = static_cast<const OrderState &>(other);
        return positions == state.positions && charges == state.charges && continuedTexts == state.continuedTexts;
    }
};
} // namespace

// The reference ends with the next LoadFromConfig, which replaces the adapter.
TVakBestellListeBase &TPrintConfigBestell::GetAdapter() const
{
    if (!m_adapter)
        throw CVException(u"Programmfehler: Das Layout der Bestellungen ist nicht geladen"_s);
    return *m_adapter;
}

void TPrintConfigBestell::LoadFromConfig(TVakConfig &config, const QString &path)
{
    // The adapter has to be complete before the base class loads the children, since objects in
    // the layout reach it through GetAdapter, such as the order type property for its list of
    // types.
    m_adapter = NewOrderListAdapter(config);
    m_adapter->ProviderTable = ProviderTable;
    m_adapter->Prepare(config);
    SinglePrintLayout::LoadFromConfig(config, path);
    // Default content is built only when nothing was loaded, so a stored layout is not mixed with
    // it.
    if (GetChildCount() == 0)
        m_adapter->BuildLayout(*this);
}

// A plain section is accepted by its exact name; being derived from TPrintSection is not enough.
// Pages and order type sections are accepted by class.
bool TPrintConfigBestell::AcceptsChildClass(const QString &registeredName) const
{
    return registeredName == "TPrintSection"_L1 || IsRegisteredPrintClassOf<TPrintPage>(registeredName) ||
           IsRegisteredPrintClassOf<TPrintBestellFormatTypSection>(registeredName);
}

QString TPrintConfigBestell::EditDatabaseField(const QStringList &, const QString &current, quint16, int level)
{
    return PrintForms::Call(&PrintForms::chooseOrderField, GetAdapter(), GetAdapter().GetFieldKey(current), level);
}

void TPrintConfigBestell::GetPageMarkerNames(QStringList &names) const
{
    names = {startOfList, endOfList};
}

QString TPrintConfigBestell::GetPageMarkerCaption(const QString &name) const
{
    return name == startOfList ? TranslateText(u"!!Anfang der Bestell-Liste"_s)
           : name == endOfList ? TranslateText(u"!!Ende der Bestell-Liste"_s)
                               : QString();
}

bool TPrintConfigBestell::PrintContent()
{
    // Success of the child pages is not enough: with a page number below zero the run counts as
    // not printed.
    return PrintChildPages(*this) && GetDataObject()->GetActPage() >= 0;
}

TPrintDataObjectBestell::TPrintDataObjectBestell(const PrintServices &services,
                                                 std::unique_ptr<TVakBestellListeBase> adapter)
    : TPrintDataObjectBase(services), m_adapter(std::move(adapter))
{
}

QString TPrintDataObjectBestell::GetFunctionValue(const QString &name, bool placeholder)
{
    return GetRunValue(*this, name, placeholder);
}

QString TPrintDataObjectBestell::GetPluginFieldValue(const QString &table, const QString &field)
{
    QString value;
    TPluginApiWrapper *plugins = GetPlugins();
    const TVakRecord none;
    // The loop does not stop at a match, so when several plugins know the field, the last one
    // wins. Without plugins the value stays empty.
    for (int plugin = 0; plugins && plugin < plugins->GetPluginCount(); ++plugin) {
        if (plugins->IsPluginField(plugin, table, field))
            value = plugins->GetFieldValue(
                plugin, {.table = table, .field = field, .configKind = 2, .record = none, .language = Language});
    }
    return value;
}

void TPrintDataObjectBestell::FillFieldValues(const std::vector<TPrintPropertyTextDataField *> &fields)
{
    for (TPrintPropertyTextDataField *field : fields) {
        // Clears first, so that a field of a kind not handled below does not keep the value of the
        // item before.
        field->DataValue = {};
        if (field->Kind == fkDatabaseField)
            field->DataValue = m_adapter->GetFieldValue(Positions.index, Charges.index, field->Value, Language);
        else if (field->Kind == fkFunction)
            field->DataValue.SetText(GetFunctionValue(field->Value, false));
        else if (field->Kind == fkControlFile)
            field->DataValue.SetText(GetNamedValue(field->Value));
        else if (field->Kind == fkFixedText)
            field->DataValue.SetText(field->GetText(GetLanguageCodeByNumber(field->UserLanguage)));
    }
}

// What was agreed, and the amounts.
bool TPrintDataObjectBestell::NeedsWholeLine(const TPrintPropertyTextDataField &field) const
{
    return field.Value.startsWith("MISC."_L1);
}

void TPrintDataObjectBestell::PrepareData()
{
    // A repeated run with the same object starts at the first item again.
    Positions.index = Charges.index = 0;
    m_adapter->LoadOrder(OrderKey, AsOrder, GetDbs());
}

// A marker is true, false or, for an unknown or empty name, without an answer; then it neither
// forbids nor restricts the page. With three items, a page only for the end of the list is allowed
// at index 3 but not at 1. In an empty list index 0 is both start and end.
bool TPrintDataObjectBestell::PageFlowAllows(const TPageDataFlowValue &dataFlow)
{
    const auto isAt = [this](const QString &marker) -> std::optional<bool> {
        if (marker == startOfList)
            return Positions.index == 0;
        return marker == endOfList ? std::optional(Positions.index >= GetPositionCount()) : std::nullopt;
    };
    return !isAt(dataFlow.DoNotPrintCondition).value_or(false) && isAt(dataFlow.DoOnlyPrintCondition).value_or(true);
}

std::unique_ptr<TPrintDataObjectDataStateObject> TPrintDataObjectBestell::CreateDataState()
{
    auto state = std::make_unique<OrderState>();
    state->positions = Positions;
    state->charges = Charges;
    state->continuedTexts = ContinuedTexts;
    return state;
}

void TPrintDataObjectBestell::RestoreDataState(const TPrintDataObjectDataStateObject &state)
{
    const auto &saved = static_cast<const OrderState &>(state);
    Positions = saved.positions;
    Charges = saved.charges;
}
