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
    // Strangers may have chosen the texts (labels, names, remarks), and a spreadsheet must not run
    // them, so they pass through guardFormula.
    void addColumn(const QString& title, int column, int role = Qt::EditRole);
    // For amounts that the program wrote: their signs stay. Other texts are guarded as well.
    void addAmounts(const QString& title, int column, int role = Qt::EditRole);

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
        bool hasAmounts;
    };

    QString filename;
    const QAbstractItemModel* model = nullptr;
    QList<Column> columns;
};
