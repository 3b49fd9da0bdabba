#include "qt/util/csvmodelwriter.h"

#include <QAbstractItemModel>
#include <QFile>
#include <QRegularExpression>
#include <QStringList>

namespace
{
bool WriteLine(QFile& file, QStringList fields)
{
    for (QString& field : fields) field = '"' + field.replace('"', "\"\"") + '"';
    const QByteArray line = fields.join(',').toUtf8() + '\n';
    return file.write(line) == line.size();
}

// The unit behind an asset's amount is its issuer's choice, and stands in quotation marks.
bool IsPlainAmount(const QString& text)
{
    static const QRegularExpression amount(
        R"(\A[-+]?[0-9.\x{2009}]+( \p{L}+| \x{201C}[^-+=@]*\x{201D})?\z)");
    return amount.match(text).hasMatch();
}
}  // namespace

CSVModelWriter::CSVModelWriter(const QString& filename, QObject* parent)
    : QObject(parent), filename(filename)
{
}

void CSVModelWriter::setModel(const QAbstractItemModel* newModel)
{
    model = newModel;
}

void CSVModelWriter::addColumn(const QString& title, int column, int role)
{
    columns.append({title, column, role, false});
}

void CSVModelWriter::addAmounts(const QString& title, int column, int role)
{
    columns.append({title, column, role, true});
}

bool CSVModelWriter::write()
{
    QFile file(filename);
    if (!file.open(QIODevice::WriteOnly | QIODevice::Truncate)) return false;

    QStringList fields;
    for (const Column& column : columns) fields << column.title;
    if (!WriteLine(file, fields)) return false;

    const int rows = model ? model->rowCount() : 0;
    for (int row = 0; row < rows; ++row) {
        fields.clear();
        for (const Column& column : columns) {
            const QString text = model->index(row, column.column).data(column.role).toString();
            fields << (column.hasAmounts && IsPlainAmount(text) ? text : guardFormula(text));
        }
        if (!WriteLine(file, fields)) return false;
    }
    file.close();
    return file.error() == QFile::NoError;
}

QString CSVModelWriter::guardFormula(const QString& text)
{
    static const QRegularExpression formula(
        R"((\A|[,;\t\n\v\f\r\x{85}\x{2028}\x{2029}])([\s"]*)([-+=@]))",
        QRegularExpression::UseUnicodePropertiesOption);
    return QString(text).replace(formula, R"(\1\2'\3)");
}
