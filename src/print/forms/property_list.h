#pragma once

#include "print/print_property.h"
#include "ui/vak_form.h"

#include <QDoubleSpinBox>

class DataGrid;
class TFlyer;

// Base of the forms that edit print objects. They can be shown within others, see EmbedInto.
class TPrintPropertyForm : public TVakForm
{
    Q_OBJECT

public:
    using TVakForm::TVakForm;
    // After the objects were changed elsewhere.
    virtual void RefreshProperties() = 0;
    std::function<void()> OnPropertyChanged;
};

// The form for an object, or null when it has nothing to edit: the one that is registered for its class, else the list
// of its properties. The owner frees it; the object must live as long as the form shows it.
TPrintPropertyForm *CreateEditForm(TPrintConfigBaseObject &object, QObject *owner);
using PrintEditFormFactory = std::function<TPrintPropertyForm *(TPrintConfigBaseObject &object, QObject *owner)>;
void RegisterPrintEditForm(const QString &className, PrintEditFormFactory factory);

// All visible properties with their values. A click on a value changes it, in its place or in a dialog. Several objects
// are edited together, as far as they have the same properties.
class TFormPrintObjectProperties : public TPrintPropertyForm
{
    Q_OBJECT

public:
    explicit TFormPrintObjectProperties(QObject *owner);

    void SetObject(TPrintConfigBaseObject &object) { SetObjects({&object}); }
    void SetObjects(const std::vector<TPrintConfigBaseObject *> &objects);
    void RefreshProperties() override;

private:
    TPrintProperty &GetShownProperty(int row) const { return *m_objects.front()->FindProperty(m_names.at(row)); }
    bool IsShown(const TPrintProperty &property) const;
    QString GetCellText(int row, int column) const;
    QString GetValueText(const TPrintProperty &property) const;
    void FillHint(TFlyer &hint, int row) const;
    void EditValue(int row);
    QWidget *NewEditor(QWidget *parent, int row);
    void TakeText(int row, const QString &text);
    // The change answers whether there was one.
    void Change(TPrintProperty &property, const std::function<bool()> &change);

    std::vector<TPrintConfigBaseObject *> m_objects; // the first one is the model of the others
    QStringList m_names;                             // of the properties, row by row
    DataGrid *const m_list;
};

// A number with a fixed count of decimals.
class TCVFloatSpinEdit : public QDoubleSpinBox
{
    Q_OBJECT

public:
    explicit TCVFloatSpinEdit(QWidget *parent = nullptr);
    void SetDecimal(int decimals);
    void SetValue(double value) { setValue(value); }
    // Numbers have no groups here: each of the two signs is the decimal one, whatever the language has.
    QValidator::State validate(QString &input, int &pos) const override;
};

// A length in the unit of a configuration. One that was only looked at keeps all its decimals.
class PrintLengthEdit : public TCVFloatSpinEdit
{
    Q_OBJECT

public:
    // Everything but massSystem counts in its unit.
    struct Range {
        double smallest = 0;
        double largest = 10'000;
        double step = 0.1;
        double largeStep = 10; // of the keys that turn pages
    };
    PrintLengthEdit(quint8 massSystem, const Range &range, QWidget *parent = nullptr);

    // In tenths of a millimetre.
    void SetLength(double length);
    double GetLength() const;

    void stepBy(int steps) override;

private:
    const quint8 m_massSystem;
    const double m_largeStep;
    double m_length = 0;
    double m_shown = 0; // the value that stands for it
};
