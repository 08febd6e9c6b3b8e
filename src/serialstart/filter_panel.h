#pragma once

#include "ui/panels.h"

class FieldEdit;
class FilterValueTexts;
class TVakFilter;
class TVakFilterTyp;
class TVakForm;
class TextFieldEdit;

// One criterion of a record filter: the user switches it on and off and chooses its values. What is entered reaches the
// criterion with ApplyToFilter; values that are edited as a list, or picked from a fixed one, do at once.
class TCVFilterPanel : public TCVAdvancedPanel
{
    Q_OBJECT

public:
    // For the first criterion of that name. The filter and the form, whose catalogue and languages the panel uses, must
    // live as long as the panel. A criterion that is read-only keeps its state and its values.
    TCVFilterPanel(TVakForm &form, TVakFilter &filter, const QString &filterName, bool readOnly);
    ~TCVFilterPanel() override;

    void SetActive(bool active);
    // False when what is entered is no value of the criterion; then the user knows and can correct it at once.
    bool ValidateInput();
    void ApplyToFilter();

protected:
    void DoExtTextLinkClick(const QString &link) override;

private:
    TVakFilterTyp &GetCriterion() const;
    void ShowActiveState();
    QStringList GetInput() const;
    bool IsInputValid() const;
    void SetValues(const QStringList &values);

    // These make the control for the values, by how the catalogue offers them.
    FieldEdit *NewEdit();
    FieldEdit *NewLookupEdit();
    FieldEdit *NewFixedList();
    FieldEdit *NewEnumEdit();
    FieldEdit *NewEnumSetEdit();
    FieldEdit *NewBooleanEdit();
    FieldEdit *NewValueListEdit();
    void EditValueList(TextFieldEdit &edit);

    TVakForm &m_form;
    TVakFilter &m_filter;
    const bool m_readOnly;
    std::unique_ptr<FilterValueTexts> m_texts;
    FieldEdit *m_edit = nullptr; // none for some kinds
    bool m_isValueList = false;  // it only shows values that are edited elsewhere
};
