#pragma once

#include "print/print_tree.h"

// Sections that steer the print of a catalogue and show no data of their own.

// Lets the keyword index be printed once more, in another order.
class TPrintDataControlSection : public TPrintSection
{
public:
    QString GetClassName() const override { return u"TPrintDataControlSection"_s; }
    QString GetTypeCaption() const override;
    bool AcceptsChildClass(const QString &) const override { return false; }
    bool PrintObject() override;

    TPrintPropertyBool *StichWortRewind = nullptr;
    TPrintPropertyBool *StichWortReReadAllItems = nullptr; // also what was not printed
    TPrintPropertySort *StichWortSort = nullptr;
    TPrintPropertyGrouping *StichWortGrouping = nullptr;

protected:
    void CreateProperties() override;
};

// Counts pages anew from here.
class TPrintPageNumberConfigSection : public TPrintSection
{
public:
    QString GetClassName() const override { return u"TPrintPageNumberConfigSection"_s; }
    QString GetTypeCaption() const override;
    bool AcceptsChildClass(const QString &) const override { return false; }

protected:
    void CreateProperties() override;
};

// Prints its pages in each of the first languages.
class TPrintMultiLanguageSection : public TPrintSection
{
public:
    QString GetClassName() const override { return u"TPrintMultiLanguageSection"_s; }
    QString GetTypeCaption() const override;
    bool PrintObject() override;

    TPrintPropertyInteger *MultiLangCount = nullptr;

protected:
    void CreateProperties() override;
};
