#pragma once

#include "print/data_text.h"

#include <variant>

// Conditions such as: a = b and not (c like "x*"). Comparisons bind first, then "not", then "and", then "or".
class TBooleanFunction
{
public:
    enum Operator : quint8 {
        None = 0, // a text that is no operator
        And,
        Or,
        Not,
        Open,
        Close,
        Equal,
        Unequal,
        Greater, // these four order numbers inside the texts by their value
        GreaterOrEqual,
        Less,
        LessOrEqual,
        Like, // a mask with "*" and "?", without regard to case
        NotLike
    };
    static quint8 OperatorFromText(const QString &text); // the exact text, in lower case
    static QString OperatorText(quint8 code);
    static bool IsComparison(quint8 code) { return code >= Equal && code <= NotLike; }
    static bool IsLogical(quint8 code) { return code == And || code == Or; }

    void AddOperator(quint8 code) { m_items.emplace_back(Operator(code)); }
    void AddStringField(const QString &text) { m_items.emplace_back(text); }
    void AddBoolField(bool value) { m_items.emplace_back(value); }

    // A wrong expression is true, so that what it filters is printed; errorText then says that it is wrong. When only
    // its end is wrong, the part before counts.
    bool Evaluate(QString &errorText) const;

private:
    std::vector<std::variant<Operator, QString, bool>> m_items;
};

// Decides whether something is printed, for the record whose values the fields have.
class TPrintPropertyRowFilter : public PrintPropertyOf<TPrintPropertyRowFilter>
{
public:
    struct TPrintPropertyRowFilterOperator {
        QString OperatorText;

        bool operator==(const TPrintPropertyRowFilterOperator &) const = default;
    };
    using Item = std::variant<TPrintPropertyTextDataField, TPrintPropertyRowFilterOperator>;

    std::vector<Item> Items; // in the order in which they are read

    bool Matches() const;
    bool Evaluate(QString &message) const;
    std::vector<TPrintPropertyTextDataField *> GetFields();

    QString GetClassName() const override { return u"TPrintPropertyRowFilter"_s; }
    void Assign(const TPrintProperty &source) override { Items = Same(source).Items; }
    bool IsEqual(const TPrintProperty &other) const override;
    bool IsDefault() const override { return Items.empty(); }
    void LoadFromConfig(TVakConfig &config, const QString &key) override;
    void SaveToConfig(TVakConfig &config, const QString &key) const override;
    QString GetDisplayText() const override { return u"Filter"_s; }
};
