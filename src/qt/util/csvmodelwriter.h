#pragma once

#include <QList>
#include <QObject>
#include <QString>

class QAbstractItemModel;

// Exports columns of a table as comma-separated values in UTF-8, every field quoted.
class CSVModelWriter : public QObject
{
    Q_OBJECT

public:
    explicit CSVModelWriter(const QString& filename, QObject* parent = nullptr);

    // Not owned.
    void setModel(const QAbstractItemModel* model);
    void addColumn(const QString& title, int column, int role = Qt::EditRole);
    // For texts that strangers may have chosen (labels, names, units, remarks): a spreadsheet must
    // not run them, so they pass through guardFormula.
    void addTextColumn(const QString& title, int column, int role = Qt::EditRole);

    // False when the file could not be written in full; what was written stays.
    bool write();

    // Puts an apostrophe before whatever a spreadsheet would take for a formula, also if it splits
    // the text at other separators than ours.
    static QString guardFormula(const QString& text);

private:
    struct Column {
        QString title;
        int column;
        int role;
        bool guarded;
    };

    QString filename;
    const QAbstractItemModel* model = nullptr;
    QList<Column> columns;
};
