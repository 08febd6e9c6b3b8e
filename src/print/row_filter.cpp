#include "print/row_filter.h"

#include "base/text_table.h"
#include "base/translation.h"
#include "base/wide_text.h"

namespace
{
using Operator = TBooleanFunction::Operator;

constexpr std::array<const char *, 14> OperatorTexts = {"",   "and", "or", "not", "(",  ")",    "=",
                                                        "<>", ">",   ">=", "<",   "<=", "like", "not like"};

bool Compare(const QString &left, const QString &right, Operator comparison)
{
    const auto order = [&] { return MakeNaturalSortKey(left).compare(MakeNaturalSortKey(right)); };
    switch (comparison) {
    case TBooleanFunction::Equal:
        return left == right;
    case TBooleanFunction::Unequal:
        return left != right;
    case TBooleanFunction::Greater:
        return order() > 0;
    case TBooleanFunction::GreaterOrEqual:
        return order() >= 0;
    case TBooleanFunction::Less:
        return order() < 0;
    case TBooleanFunction::LessOrEqual:
        return order() <= 0;
    case TBooleanFunction::Like:
        return MatchesWildcard(left, right, 1, true);
    default:
        return !MatchesWildcard(left, right, 1, true);
    }
}

// Thrown out of the evaluation; value is what the expression is worth all the same.
struct SyntaxError {
    bool value = true;
};

using Token = std::variant<Operator, bool>;

bool IsOperator(const Token &token, Operator code)
{
    const Operator *found = std::get_if<Operator>(&token);
    return found && *found == code;
}

// The truth value at the index; anything else is an error.
bool ValueAt(const std::vector<Token> &tokens, size_t index, bool worth = true)
{
    const bool *value = index < tokens.size() ? std::get_if<bool>(&tokens[index]) : nullptr;
    if (!value)
        throw SyntaxError{worth};
    return *value;
}

// Without parentheses.
bool EvaluateFlat(std::vector<Token> tokens)
{
    if (tokens.empty())
        throw SyntaxError();
    for (size_t i = 0; i < tokens.size(); ++i) {
        if (!IsOperator(tokens[i], TBooleanFunction::Not))
            continue;
        tokens[i] = !ValueAt(tokens, i + 1);
        tokens.erase(tokens.begin() + i + 1);
    }
    for (size_t i = 1; i + 1 < tokens.size();) {
        if (!IsOperator(tokens[i], TBooleanFunction::And)) {
            ++i;
            continue;
        }
        const bool right = ValueAt(tokens, i + 1);
        tokens[i - 1] = ValueAt(tokens, i - 1) && right;
        tokens.erase(tokens.begin() + i, tokens.begin() + i + 2);
    }
    bool result = ValueAt(tokens, 0);
    for (size_t i = 1; i < tokens.size(); i += 2) {
        if (!IsOperator(tokens[i], TBooleanFunction::Or) && !IsOperator(tokens[i], TBooleanFunction::And))
            throw SyntaxError{result};
        const bool next = ValueAt(tokens, i + 1, result);
        result = IsOperator(tokens[i], TBooleanFunction::Or) ? result || next : result && next;
    }
    return result;
}

bool EvaluateList(const std::vector<Token> &tokens)
{
    std::vector<std::vector<Token>> levels(1);
    for (const Token &token : tokens) {
        if (IsOperator(token, TBooleanFunction::Open)) {
            levels.emplace_back();
        } else if (IsOperator(token, TBooleanFunction::Close) && levels.size() > 1) {
            const bool value = EvaluateFlat(std::move(levels.back()));
            levels.pop_back();
            levels.back().push_back(value);
        } else {
            levels.back().push_back(token);
        }
    }
    if (levels.size() > 1)
        throw SyntaxError();
    return EvaluateFlat(std::move(levels.front()));
}
} // namespace

quint8 TBooleanFunction::OperatorFromText(const QString &text)
{
    const auto found =
        std::ranges::find_if(OperatorTexts, [&](const char *own) { return text == QLatin1StringView(own); });
    return found == OperatorTexts.end() ? quint8(None) : quint8(found - OperatorTexts.begin());
}

QString TBooleanFunction::OperatorText(quint8 code)
{
    return code < OperatorTexts.size() ? QString::fromLatin1(OperatorTexts[code]) : QString();
}

bool TBooleanFunction::Evaluate(QString &errorText) const
{
    errorText.clear();
    try {
        std::vector<Token> tokens;
        for (size_t i = 0; i < m_items.size(); ++i) {
            if (const bool *value = std::get_if<bool>(&m_items[i])) {
                tokens.emplace_back(*value);
            } else if (const Operator *code = std::get_if<Operator>(&m_items[i])) {
                if (IsComparison(*code))
                    throw SyntaxError();
                tokens.emplace_back(*code);
            } else {
                const Operator *comparison = i + 2 < m_items.size() ? std::get_if<Operator>(&m_items[i + 1]) : nullptr;
                const QString *right = comparison ? std::get_if<QString>(&m_items[i + 2]) : nullptr;
                if (!right || !IsComparison(*comparison))
                    throw SyntaxError();
                tokens.emplace_back(Compare(std::get<QString>(m_items[i]), *right, *comparison));
                i += 2;
            }
        }
        return EvaluateList(tokens);
    } catch (const SyntaxError &error) {
        errorText = TranslateText(u"!!Syntaxfehler"_s);
        return error.value;
    }
}

bool TPrintPropertyRowFilter::Matches() const
{
    QString message;
    return Items.empty() || Evaluate(message);
}

bool TPrintPropertyRowFilter::Evaluate(QString &message) const
{
    TBooleanFunction function;
    for (const Item &item : Items) {
        if (const auto *field = std::get_if<TPrintPropertyTextDataField>(&item))
            function.AddStringField(field->DataValue.Text);
        else
            function.AddOperator(
                TBooleanFunction::OperatorFromText(std::get<TPrintPropertyRowFilterOperator>(item).OperatorText));
    }
    return function.Evaluate(message);
}

std::vector<TPrintPropertyTextDataField *> TPrintPropertyRowFilter::GetFields()
{
    std::vector<TPrintPropertyTextDataField *> fields;
    for (Item &item : Items) {
        if (auto *field = std::get_if<TPrintPropertyTextDataField>(&item))
            fields.push_back(field);
    }
    return fields;
}

bool TPrintPropertyRowFilter::IsEqual(const TPrintProperty &other) const
{
    return std::ranges::equal(Items, Same(other).Items, [](const Item &a, const Item &b) {
        const auto *fieldA = std::get_if<TPrintPropertyTextDataField>(&a);
        const auto *fieldB = std::get_if<TPrintPropertyTextDataField>(&b);
        if (fieldA && fieldB)
            return fieldA->IsEqual(*fieldB);
        return !fieldA && !fieldB &&
               std::get<TPrintPropertyRowFilterOperator>(a) == std::get<TPrintPropertyRowFilterOperator>(b);
    });
}

void TPrintPropertyRowFilter::LoadFromConfig(TVakConfig &config, const QString &key)
{
    Items.clear();
    for (const QString &name : config.ReadSubKeys(key + "\\Values"_L1)) {
        const QString item = key + "\\Values\\"_L1 + name;
        const QString type = config.ReadString(item + "\\Typ"_L1);
        if (type == "Operator"_L1) {
            Items.emplace_back(TPrintPropertyRowFilterOperator{config.ReadString(item + "\\Value"_L1)});
        } else if (type == "Feld"_L1) {
            TPrintPropertyTextDataField field;
            field.LoadFromConfig(config, item);
            Items.emplace_back(field);
        }
    }
}

void TPrintPropertyRowFilter::SaveToConfig(TVakConfig &config, const QString &key) const
{
    for (size_t i = 0; i < Items.size(); ++i) {
        const QString item = key + "\\Values\\No"_L1 + QString::number(i + 1);
        if (const auto *field = std::get_if<TPrintPropertyTextDataField>(&Items[i])) {
            config.WriteString(item + "\\Typ"_L1, u"Feld"_s);
            field->SaveToConfig(config, item);
        } else {
            config.WriteString(item + "\\Typ"_L1, u"Operator"_s);
            config.WriteString(item + "\\Value"_L1, std::get<TPrintPropertyRowFilterOperator>(Items[i]).OperatorText);
        }
    }
}
