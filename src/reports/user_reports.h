#pragma once

#include "base/containers.h"
#include "base/text_table.h"

class TVakConfig;
class TVakDbsBase;

// Reports on the catalogue that its authors define. They are kept in the catalogue's configuration.

// A question with parameters, and the table that answers it. Parameters, columns and rows count from 0.
class TReportsQueryObject
{
public:
    virtual ~TReportsQueryObject() = default;

    virtual QString GetCaption() const = 0;
    virtual int GetParamCount() const = 0;
    virtual QString GetParamName(int index) const = 0;
    // Kept from one run to the next.
    virtual QString GetParamValue(int index) const = 0;
    virtual void SetParamValue(int index, const QString &value) = 0;

    // Shows how far it is. False when the user cancelled; raises what the database reports. Changes nothing.
    virtual bool Execute(TVakDbsBase &database) = 0;
    virtual void Reset() {} // forgets the answer
    virtual int GetColCount() const = 0;
    virtual int GetRowCount() const = 0;
    virtual QString GetColumnName(int column) const = 0;
    virtual QString GetCell(int column, int row) const = 0;
};
using TReportsQueryObjectList = std::vector<std::unique_ptr<TReportsQueryObject>>;

// One in SQL, see report_statement.h.
class TReportQuerySQL : public TReportsQueryObject
{
public:
    QString Caption;

    const QString &GetSQL() const { return m_sql; }
    void SetSQL(const QString &sql); // with new parameters
    // Caption and SQL; the parameters are empty then.
    void Assign(const TReportQuerySQL &other);

    QString GetCaption() const override { return Caption; }
    int GetParamCount() const override { return m_params.Count(); }
    QString GetParamName(int index) const override { return m_params.GetKeyAt(index); }
    QString GetParamValue(int index) const override { return m_params.GetValueAt(index); }
    void SetParamValue(int index, const QString &value) override { m_params.SetValue(GetParamName(index), value); }

    bool Execute(TVakDbsBase &database) override;
    void Reset() override { m_result = {}; }
    int GetColCount() const override { return m_result.ColCount(); }
    int GetRowCount() const override { return std::max(0, m_result.RowCount() - 1); }
    QString GetColumnName(int column) const override;
    QString GetCell(int column, int row) const override { return m_result.GetCell(column, row + 1); }

private:
    QString m_sql;
    TMapStrToStr m_params;
    T2DStringArray m_result; // the names of the columns, then the rows; without rows it is empty
};

TReportsQueryObjectList LoadUserReports(TVakConfig &config);
void SaveUserReports(const TReportsQueryObjectList &reports, TVakConfig &config);
