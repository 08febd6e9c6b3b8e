/*
 * Shows the dialogs and controls for printing with sample content. Most samples put a control or
 * an embedded form into a local dialog and block until it is closed; the list goes straight to the
 * printer class, and the font dialog is shown as it is. Where several local objects work together,
 * the order of their declarations decides which of them is destroyed first.
 */
#include "forms/print_samples.h"

#include "print/forms/print_controls.h"
#include "print/forms/printer_panel.h"
#include "print/forms/property_list.h"
#include "print/list_printer.h"
#include "print/simple_properties.h"
#include "ui/dialog_frame.h"
#include "ui/form_helpers.h"

namespace
{
class SampleObject : public TPrintConfigBaseObject
{
public:
    QString GetClassName() const override { return u"SampleObject"_s; }

protected:
    // Adds one property of each of six types, so that the form shows an editor for each.
    // AddProperty returns the new property, which is how the width gets 1234 while the others keep
    // their initial values.
    void CreateProperties() override
    {
        AddProperty<TPrintPropertyFont>(u"Font"_s, u"!!Schriftart auswählen"_s);
        AddProperty<TPrintPropertyDimension>(u"Width"_s, u"!!Breite"_s).Value = 1234;
        AddProperty<TPrintPropertyInteger>(u"Copies"_s, u"!!Exemplare"_s);
        AddProperty<TPrintPropertyBool>(u"Active"_s, u"!!Aktiv"_s);
        AddProperty<TPrintPropertyMassSystem>(u"MassSystem"_s, u"!!Einheit"_s);
        AddProperty<TPrintPropertyColor>(u"Color"_s, u"!!Farbe:"_s);
    }
};

void ShowProperties()
{
    // The form for the properties edits this object, and the dialog holds the panel it is embedded
    // in. Declared in this order, the dialog goes first, then the list and at last the object.
    const auto object = MakePrintObject<SampleObject>();
    const std::unique_ptr<TPrintPropertyForm> list(CreateEditForm(*object, GetMainWindow()));
    TCVForm form(GetMainWindow());
    auto *panel = new QWidget;
    // The stretch factor of 1 gives the panel the height that is left over when the dialog grows.
    LayOutDialog(&form, nullptr, new TCVButtonPanel(dsDialog, {btOK, btAbbrechen}))->addWidget(panel, 1);
    list->EmbedInto(panel);
    // The embedded form shows no title bar of its own, so its title is passed on to the dialog.
    form.setWindowTitle(list->windowTitle());
    form.ResizeToText(80, 18);
    form.PrepareLayout();
    form.ShowModal();
}

void ShowControls()
{
    TCVForm form(GetMainWindow());
    form.setWindowTitle(u"Katalog"_s);
    QVBoxLayout *layout = LayOutDialog(&form, nullptr, new TCVButtonPanel(dsDialog, {btOK, btAbbrechen}));
    auto *widths = new TPenWidthCombo;
    widths->setObjectName(u"PenWidthCombo"_s);
    widths->addItems({u"Keine Linie"_s, u"1"_s, u"2"_s, u"5"_s, u"10"_s});
    // Index 3 is the entry "5", as "Keine Linie" has index 0.
    widths->setCurrentIndex(3);
    layout->addWidget(widths);
    auto *labels = new QGridLayout;
    // Counts through the shadow styles as numbers, which needs their values to follow each other
    // without gaps. Each style is turned by 45 degrees more than the one before, and three stand
    // in a row: the fifth has offset 4, so it gets 180 degrees and the middle of the second row.
    for (int style = ssRaised; style <= ssThickShadow; ++style) {
        auto *label = new TCVLabel(u"Beispiel"_s);
        QFont font = label->font();
        font.setPointSize(20);
        label->setFont(font);
        label->setMinimumSize(150, 120);
        label->setAlignment(Qt::AlignHCenter);
        label->SetVerticalAlignment(vaCenter);
        label->SetShadowStyle(TShadowStyle(style));
        label->SetAngle((style - ssRaised) * 45);
        labels->addWidget(label, (style - ssRaised) / 3, (style - ssRaised) % 3);
    }
    layout->addLayout(labels);
    form.PrepareLayout();
    form.ShowModal();
}

void ShowList()
{
    TCVSimplePrinter list;
    list.Title = u"Verschleißteile"_s;
    // The printer and the table must have the same number of columns, and the array of captions
    // below needs an entry for each.
    list.SetColumnCount(3);
    T2DStringArray table;
    table.SetColCount(3);
    const std::pair<QString, int> columns[] = {{u"Nummer"_s, 1}, {u"Benennung"_s, 3}, {u"Hinweis"_s, 2}};
    for (int column = 0; column < list.GetColumnCount(); ++column) {
        list.SetColumnCaption(column, columns[column].first);
        list.SetColumnWidth(column, columns[column].second);
    }
    // The second column repeats its text one to four times, so row heights vary. Row 20 alone has
    // a note of 60 sentences, nearly 2000 characters, which makes one very tall row.
    for (int row = 0; row < 60; ++row)
        table.AddRow({u"47.%1"_s.arg(row), u"Schlauch mit Schellen, "_s.repeated(row % 4 + 1),
                      row == 20 ? u"Vor dem Einbau auf Risse prüfen. "_s.repeated(60) : QString()});
    list.Execute(table, true);
}

void ChoosePrinter()
{
    TCVForm form(GetMainWindow());
    auto *panel = new QWidget;
    LayOutDialog(&form, nullptr, new TCVButtonPanel(dsDialog, {btOK, btAbbrechen}))->addWidget(panel);
    // Declared after the dialog that is its parent, so it is destroyed first and leaves the
    // parent's list of children. The other way round, the parent would try to delete an object
    // that is on the stack.
    TFormPanelSelectPrinter printers(&form);
    printers.EmbedInto(panel);
    form.PrepareLayout();
    form.ShowModal();
}
} // namespace

std::vector<FormSample> PrintSamples()
{
    return {
        {u"print-properties"_s, ShowProperties},
        {u"print-controls"_s, ShowControls},
        {u"print-font"_s, [] { TCVFontDialog(GetMainWindow(), {}).ShowModal(); }},
        {u"print-list"_s, ShowList},
        {u"printers"_s, ChoosePrinter},
    };
}
