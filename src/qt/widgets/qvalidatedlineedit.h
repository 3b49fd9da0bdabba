#pragma once

#include <QLineEdit>

// A line edit that turns red when it is left with a text that does not pass, and normal again with
// the next change.
class QValidatedLineEdit : public QLineEdit
{
    Q_OBJECT

public:
    explicit QValidatedLineEdit(QWidget* parent = nullptr);

    void clear();
    // Judges the whole text when the field is left. Not owned.
    void setCheckValidator(const QValidator* validator);
    // The tool tip while the field is red.
    void setFaultTip(const QString& text) { faultTip = text; }
    // True when the check validator accepts the text; otherwise whether the field looks normal.
    bool isValid() const;

public Q_SLOTS:
    void setValid(bool valid);
    // A disabled field is never red; enabling checks it.
    void setEnabled(bool enabled);

protected:
    void focusOutEvent(QFocusEvent* event) override;

private:
    bool checkAccepts() const;
    void checkValidity();

    bool valid = true;
    QString faultTip;
    QString usualTip;  // while the other is shown
    const QValidator* checkValidator = nullptr;
};
