#pragma once

#include <QAbstractSpinBox>
#include <QLineEdit>

#include <optional>

// A box for a number, with arrows. What is typed stays as it is; the box is red while that is no
// number that it takes, and writes the number out in full when it is left.
class NumberBox : public QAbstractSpinBox
{
    Q_OBJECT
    Q_PROPERTY(qint64 value READ value WRITE setValue NOTIFY valueChanged USER true)

public:
    // Hides that of the toolkit, which shows the end of a line as a blank: two lines are no number.
    QString text() const { return lineEdit()->text(); }
    // 0 when the text is no number that the box takes.
    qint64 value() const { return parse(text()).value_or(0); }
    void setValue(qint64 value);
    void clear() override;
    // What is wrong with the text; nothing with that of an empty box for amounts.
    QString fault() const;
    void setSingleStep(qint64 newStep) { step = newStep; }

    QValidator::State validate(QString& text, int& pos) const override;
    void fixup(QString& text) const override;
    void stepBy(int steps) override;

Q_SIGNALS:
    void valueChanged();

protected:
    NumberBox(qint64 step, QWidget* parent);
    StepEnabled stepEnabled() const override;

    virtual qint64 least() const = 0;
    virtual qint64 most() const = 0;
    virtual std::optional<qint64> parse(const QString& text) const = 0;
    virtual QString format(qint64 value) const = 0;
    virtual QString describeFault() const = 0;

private:
    qint64 step;
};

// Takes a whole number.
class CountBox : public NumberBox
{
    Q_OBJECT

public:
    CountBox(qint64 least, qint64 most, QWidget* parent = nullptr);

protected:
    qint64 least() const override { return smallest; }
    qint64 most() const override { return largest; }
    std::optional<qint64> parse(const QString& text) const override;
    QString format(qint64 value) const override;
    QString describeFault() const override;

private:
    const qint64 smallest;
    const qint64 largest;
};
