/*
 * Provides the dialogs in which the appearance of printed texts is edited: font, colour, fill
 * characters and page counter. Each dialog works on m_copy, a copy of the property. The font and
 * colour dialogs write changes into it as soon as a control reports them, while the other two
 * collect their values in TakeControls. Two dialogs also serve a derived property that can be
 * switched off, which they recognise by a dynamic_cast of the copy. RegisterAppearanceEditors ties
 * the dialogs to their property classes and has to run before these can be edited.
 */
#include "base/translation.h"
#include "print/forms/print_controls.h"
#include "print/forms/property_dialog.h"
#include "print/forms/property_dialogs.h"
#include "print/forms/property_list.h"
#include "print/print_data.h"
#include "ui/form_helpers.h"
#include "ui/message_dialogs.h"
#include "ui/program_colors.h"

#include <QCheckBox>
#include <QFormLayout>
#include <QSpinBox>

namespace
{
// Also for headings, which can have the font of the other texts.
class TFormPrintPropertyDlgFont : public PropertyDialog<TPrintPropertyFont>
{
public:
    explicit TFormPrintPropertyDlgFont(TPrintPropertyFont &property)
        : PropertyDialog(property, u"FormPrintPropertyDlgFont"_s, u"!!Schriftart auswählen..."_s),
          m_headline(dynamic_cast<TPrintPropertyFontHeadline *>(&m_copy)),
          m_active(Named(u"cb_Active"_s, new QCheckBox(u"!!Für Überschriften andere Schrift verwenden"_s))),
          m_name(Named(u"lb_name"_s, new QLabel)), m_size(Named(u"lb_size"_s, new QLabel)),
          m_style(Named(u"lb_Style"_s, new QLabel)), m_rowHeight(Named(u"EditZeilenAbstand"_s, new TCVFloatSpinEdit)),
          m_select(Named(u"ButtonSelectFont"_s, new QPushButton(u"!!Schriftart wählen..."_s))),
          m_systemFont(Named(u"cb_SysFont"_s, new QCheckBox(u"!!Systemschriftart verwenden"_s))),
          m_sample(Named(u"LabelBeispiel"_s, new QLabel(u"!!Beispiel"_s)))
    {
        // Has to exist before ShowActive runs, which enables or disables this button too.
        m_standard = m_buttons->AddCustomButton(u"ButtonSetToStandardFont"_s, u"!!Standardschriftart übernehmen..."_s,
                                                [this] { TakeInheritedFont(); });
        m_buttons->SetCustomButtonsLeft(true);
        m_active->setVisible(m_headline);
        // For an ordinary font the box is hidden but checked, so that ShowActive leaves all
        // controls usable.
        m_active->setChecked(!m_headline || m_headline->IsActive);
        m_layout->addWidget(m_active);
        m_layout->addWidget(NewSettings());
        m_layout->addWidget(m_sample);
        PrepareLayout();

        ShowFont();
        // Set before valueChanged is connected: the spin box rounds and limits its value, and
        // merely opening the dialog must not write that back into the copy.
        m_rowHeight->SetValue(m_copy.RowHeight);
        ShowActive();
        connect(m_rowHeight, &QDoubleSpinBox::valueChanged, this, [this](double value) { m_copy.RowHeight = value; });
        connect(m_systemFont, &QCheckBox::toggled, this, Guarded([this](bool on) {
                    m_copy.PrintFont.UseSystemFont = on;
                    ShowFont();
                }));
        connect(m_select, &QPushButton::clicked, this, Guarded([this] { SelectFont(); }));
        connect(m_active, &QCheckBox::toggled, this, Guarded([this](bool on) {
                    // m_headline is not null here, because the box is hidden for other fonts and
                    // cannot be clicked.
                    m_headline->IsActive = on;
                    ShowActive();
                }));
    }

private:
    QWidget *NewSettings()
    {
        constexpr double largest = 15;
        constexpr int sampleHeight = 14;
        m_rowHeight->setMaximum(largest);
        m_rowHeight->setSingleStep(0.1);
        // Otherwise Enter in the row height field could press this button and open the font
        // selection.
        m_select->setAutoDefault(false);
        for (QLabel *label : {m_name, m_size, m_style}) {
            QFont bold = label->font();
            bold.setBold(true);
            label->setFont(bold);
        }
        m_sample->setAlignment(Qt::AlignCenter);
        m_sample->setAutoFillBackground(true);
        // Fixed height and ignored width keep a large sample font from resizing the dialog.
        m_sample->setFixedHeight(TextWidth(*this, sampleHeight));
        m_sample->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Fixed);

        auto *box = new QGroupBox(u"!!Aktuelle Einstellung:"_s);
        auto *layout = new QFormLayout(box);
        layout->addRow(u"!!Name:"_s, m_name);
        layout->addRow(u"!!Grösse:"_s, m_size);
        layout->addRow(u"!!Stil:"_s, m_style);
        layout->addRow(u"!!Zeilenabstand:"_s, m_rowHeight);
        layout->addRow(m_select);
        layout->addRow(m_systemFont);
        return box;
    }

    // Brings all displays in line with the font in the copy, and is to be called after each change
    // of it.
    void ShowFont()
    {
        const TCVPrintFont &font = m_copy.PrintFont;
        QStringList styles;
        for (int i = 0; i < PrintFontStyleNames.size(); ++i) {
            if (font.Style & 1 << i)
                styles << TranslateText(PrintFontStyleNames[i]);
        }
        m_name->setText(font.UseSystemFont ? u"---"_s : font.Name);
        m_size->setText(QString::number(font.Size));
        m_style->setText(styles.isEmpty() ? TranslateText(u"!!Normal"_s) : styles.join(u", "_s));
        // Without the blocker, setChecked would fire toggled, whose handler calls ShowFont again.
        const QSignalBlocker blocker(m_systemFont);
        m_systemFont->setChecked(font.UseSystemFont);
        // The sample shows the family that will be printed, whereas the label above keeps the
        // stored name, even of a font that is not installed.
        m_sample->setFont(ToScreenFont(font, font.GetFamily()));
        // The sample stands for paper, so its background is white whatever colours the program
        // uses.
        QPalette paper(Qt::white);
        paper.setColor(QPalette::Window, Qt::white);
        paper.setColor(QPalette::WindowText, ResolveColor(font.Color));
        m_sample->setPalette(paper);
    }

    // Only the controls change here; the font in the copy stays, so checking the box again brings
    // back the former settings.
    void ShowActive()
    {
        const bool active = m_active->isChecked();
        for (QWidget *control : std::initializer_list<QWidget *>{m_systemFont, m_select, m_rowHeight, m_standard})
            control->setEnabled(active);
        for (QWidget *control : {m_name, m_size, m_style, m_sample})
            control->setVisible(active);
    }

    void SelectFont()
    {
        TCVFontDialog dialog(this, m_copy.PrintFont);
        if (!dialog.ShowModal())
            return;
        m_copy.PrintFont = dialog.GetFont();
        // A font picked by name would have no effect while the system font is on, as GetFamily
        // then ignores the name.
        m_copy.PrintFont.UseSystemFont = false;
        ShowFont();
    }

    void TakeInheritedFont()
    {
        // Searched from the property itself, not from the copy. If there is none above, the button
        // does nothing.
        const auto *above = static_cast<const TPrintPropertyFont *>(m_property.FindInheritedProperty());
        if (!above)
            return;
        m_copy.PrintFont = above->PrintFont;
        ShowFont();
        // SetValue triggers the handler that stores the spin box's value, so the exact one has to
        // be assigned afterwards. An inherited 16 is shown as 15, the largest allowed, but the
        // copy still gets 16.
        m_rowHeight->SetValue(above->RowHeight);
        m_copy.RowHeight = above->RowHeight; // with all its decimals
    }

    TPrintPropertyFontHeadline *const m_headline; // the copy, when it is one
    QCheckBox *const m_active;
    QLabel *const m_name;
    QLabel *const m_size;
    QLabel *const m_style;
    TCVFloatSpinEdit *const m_rowHeight;
    QPushButton *const m_select;
    QCheckBox *const m_systemFont;
    QLabel *const m_sample;
    QPushButton *m_standard = nullptr;
};

// Also for every second row of a table, which can have the colour of the others.
class TFormPrintPropertyDlgColor : public PropertyDialog<TPrintPropertyColor>
{
public:
    explicit TFormPrintPropertyDlgColor(TPrintPropertyColor &property)
        : PropertyDialog(property, u"FormPrintPropertyDlgColor"_s, u"!!Farbe wählen"_s),
          m_secondRow(dynamic_cast<TPrintPropertyColorSecondRow *>(&m_copy)),
          m_active(Named(u"cb_Active"_s, new QCheckBox(u"!!Alternierende Farben in der Tabelle aktivieren"_s))),
          m_transparent(Named(u"CheckBoxTrans"_s, new QCheckBox(u"!!Transparenter Hintergrund"_s))),
          m_color(Named(u"ColorBtn"_s, new TColorButton(u"!!Hier Farbe wählen"_s)))
    {
        m_active->setVisible(m_secondRow);
        // The boxes have to show the copy's state before ShowColor runs, because it writes their
        // state back into the copy.
        m_active->setChecked(!m_secondRow || m_secondRow->Active());
        m_transparent->setChecked(m_copy.Value.Transparent);
        m_layout->addWidget(m_active);
        m_layout->addWidget(m_transparent);
        m_layout->addWidget(m_color);
        PrepareLayout();
        ShowColor();
        // Both boxes share one handler, since ShowColor reads them afresh and needs no argument.
        for (QCheckBox *box : {m_active, m_transparent})
            connect(box, &QCheckBox::toggled, this, Guarded([this] { ShowColor(); }));
        connect(m_color, &QPushButton::clicked, this, Guarded([this] {
                    if (ExecuteColorDialog(m_copy.Value.Color, this))
                        ShowColor();
                }));
    }

private:
    // Works in both directions: it first takes the state of the boxes into the copy and then
    // adapts the controls to it.
    void ShowColor()
    {
        constexpr TColor white = 0xFFFFFF;
        constexpr TColor silver = 0xC0C0C0;
        const bool active = m_active->isChecked();
        const bool transparent = m_transparent->isChecked();
        if (m_secondRow)
            m_secondRow->Active() = active;
        m_copy.Value.Transparent = transparent;
        // The former colour is lost here; when transparency is switched off again, the choice
        // starts from white.
        if (transparent)
            m_copy.Value.Color = white;
        m_transparent->setEnabled(active);
        m_color->setEnabled(!transparent);
        // Keeps the caption readable on black; on any other colour it is black. A transparent
        // background shows it in silver, to look disabled.
        const TColor text = m_copy.Value.Color == clBlack ? white : clBlack;
        m_color->SetColors(m_copy.Value.Color, transparent ? silver : text);
    }

    TPrintPropertyColorSecondRow *const m_secondRow; // the copy, when it is one
    QCheckBox *const m_active;
    QCheckBox *const m_transparent;
    TColorButton *const m_color;
};

// Edits the characters that fill the space in a line, with their spacing. The controls are read
// only in TakeControls, so the copy stays unchanged until then.
class TFormPrintPropertyDlgFillChar : public PropertyDialog<TPrintPropertyFillChar>
{
public:
    explicit TFormPrintPropertyDlgFillChar(TPrintPropertyFillChar &property)
        : PropertyDialog(property, u"FormPrintPropertyDlgFillChar"_s, u"!!Füllzeichen..."_s),
          m_active(Named(u"cb_FillChar"_s, new QGroupBox(u"!!Füllzeichen aktivieren"_s))),
          m_text(Named(u"ComboFillChar"_s, new QComboBox)),
          m_spacing(Named(u"EditSpace"_s, new PrintLengthEdit(property.GetMassSystem(), {.largest = 1, .step = 0.01})))
    {
        QFont bold = m_text->font();
        bold.setBold(true);
        m_text->setFont(bold);
        // The six entries are mere suggestions. Being editable also lets setCurrentText show a
        // stored text that is not among them.
        m_text->setEditable(true);
        m_text->addItems({u"."_s, u"-"_s, u"_"_s, u"*"_s, u"\""_s, u"="_s});
        // An unchecked group box disables its contents but keeps them, so text and spacing are
        // still stored when filling is off.
        m_active->setCheckable(true);
        auto *layout = new QFormLayout(m_active);
        layout->addRow(u"!!Füllzeichen:"_s, m_text);
        layout->addRow(u"!!Abstand:"_s, m_spacing);
        m_layout->addWidget(m_active);
        PrepareLayout();
        m_active->setChecked(m_copy.Value.Active);
        m_text->setCurrentText(m_copy.Value.FillText);
        m_spacing->SetLength(m_copy.Value.Spacing);
    }

protected:
    void TakeControls() override
    {
        m_copy.Value.Active = m_active->isChecked();
        m_copy.Value.FillText = m_text->currentText();
        m_copy.Value.Spacing = m_spacing->GetLength();
    }

private:
    QGroupBox *const m_active;
    QComboBox *const m_text;
    PrintLengthEdit *const m_spacing;
};

// Edits the first number, the restart and the number style of a page counter. The styles are
// offered as samples that follow the first number while it is being changed.
class TFormPrintPropertyDlgPageCounter : public PropertyDialog<TPrintPropertyPageCounter>
{
public:
    explicit TFormPrintPropertyDlgPageCounter(TPrintPropertyPageCounter &property)
        : PropertyDialog(property, u"FormPrintPropertyDlgPageCounter"_s, u"!!Seitenzähler Einstellungen ..."_s),
          m_start(Named(u"EditStartNum"_s, new QSpinBox)),
          m_restart(Named(u"cb_newPagecounter"_s, new QCheckBox(u"!!Seitenummer beginnt neu"_s))),
          m_style(Named(u"RG_PageNr"_s, new TRadioGroup(u"!!Seitennummerformat"_s)))
    {
        constexpr int smallest = -10;
        constexpr int largest = 10'000;
        auto *start = new QFormLayout;
        start->addRow(u"!!Die Nummerierung beginnt mit"_s, m_start);
        m_layout->addLayout(start);
        m_layout->addWidget(m_restart);
        m_layout->addWidget(m_style);
        PrepareLayout();
        // The range is widened to hold a stored number outside it. With 20000 stored the upper
        // limit becomes 20000; otherwise the spin box would cut it to 10000 and TakeControls would
        // save that.
        m_start->setRange(std::min(smallest, m_copy.Value.StartNumber), std::max(largest, m_copy.Value.StartNumber));
        m_start->setValue(m_copy.Value.StartNumber);
        m_restart->setChecked(m_copy.Value.Restart);
        // The group needs its entries before one of them can be selected.
        ShowSamples();
        m_style->SetItemIndex(m_copy.Value.NumberStyle);
        connect(m_start, &QSpinBox::valueChanged, this, Guarded([this] { ShowSamples(); }));
    }

protected:
    void TakeControls() override
    {
        // The index is negative when nothing is selected; the style then stays as it was.
        if (m_style->GetItemIndex() >= 0)
            m_copy.Value.NumberStyle = quint8(m_style->GetItemIndex());
        m_copy.Value.Restart = m_restart->isChecked();
        m_copy.Value.StartNumber = m_start->value();
    }

private:
    // Builds one entry for each style, in the order of the style numbers, so that the index of an
    // entry is its style. With 3 as first number, a style of plain digits reads "3, 4, 5, 6, ...".
    void ShowSamples()
    {
        constexpr int shown = 4;
        QStringList samples;
        for (quint8 style = 0; style < PrintCounterStyleNames.size(); ++style) {
            QString sample;
            for (int i = 0; i < shown; ++i)
                sample += PageNumberInStyle(m_start->value() + i, style) + u", "_s;
            samples << sample + u"..."_s;
        }
        m_style->SetItems(samples);
    }

    QSpinBox *const m_start;
    QCheckBox *const m_restart;
    TRadioGroup *const m_style;
};
} // namespace

void RegisterAppearanceEditors()
{
    RegisterPropertyDialog<TFormPrintPropertyDlgFont>();
    // The derived classes are registered as well, with the same dialogs, which then show their
    // additional check box.
    RegisterPropertyDialog<TFormPrintPropertyDlgFont, TPrintPropertyFontHeadline>();
    RegisterPropertyDialog<TFormPrintPropertyDlgColor>();
    RegisterPropertyDialog<TFormPrintPropertyDlgColor, TPrintPropertyColorSecondRow>();
    RegisterPropertyDialog<TFormPrintPropertyDlgFillChar>();
    RegisterPropertyDialog<TFormPrintPropertyDlgPageCounter>();
    // A plain text needs no dialog class: the input query gets the Value of the property itself,
    // not of a copy. The cast relies on the editor being registered for this class name.
    RegisterPropertyEditor(u"TPrintPropertyString"_s, [](TPrintProperty &property, QPoint) {
        return ExecuteInputQuery(TranslateText(property.Caption), TranslateText(u"!!Ändern des Wertes"_s),
                                 static_cast<TPrintPropertyString &>(property).Value);
    });
}
