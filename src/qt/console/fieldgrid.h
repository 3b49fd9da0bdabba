#pragma once

#include <QCoreApplication>
#include <QGridLayout>

class QLabel;

// Captions with their values, one below the other.
class FieldGrid : public QGridLayout
{
    Q_DECLARE_TR_FUNCTIONS(RPCConsole)

public:
    FieldGrid();

    static QString notAvailable() { return tr("N/A"); }

    void addHeading(const QString& name, const QString& text);
    // Gives the value: plain text that can be selected, and that never widens the window.
    QLabel* addField(const QString& captionName, const QString& caption, const QString& valueName);

private:
    int nextRow = 0;
};
