#pragma once

#include <QDialog>

// Asks for a payment URI or the file of a payment request.
class OpenURIDialog : public QDialog
{
    Q_OBJECT

public:
    explicit OpenURIDialog(QWidget* parent);

    // After an accepted run.
    QString getURI() const;
};
