#pragma once

#include <QDialog>

class QValidatedLineEdit;

// Asks for a payment URI or the file of a payment request. It reads and fetches nothing.
class OpenURIDialog : public QDialog
{
    Q_OBJECT

public:
    explicit OpenURIDialog(QWidget* parent);

    // As it was typed.
    QString getURI() const;

protected:
    // The dialog stays open over a text that is no payment URI.
    void accept() override;

private:
    void selectFile();

    QValidatedLineEdit* uriEdit;
};
