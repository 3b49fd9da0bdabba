#pragma once

#include <QLabel>

// One line of plain text that takes the room it gets. Where that ends, so does the text, with an
// ellipsis; the tip then has all of it.
class ElidedLabel : public QLabel
{
public:
    explicit ElidedLabel(QWidget* parent = nullptr);

    void setFullText(const QString& text);

protected:
    void resizeEvent(QResizeEvent* event) override;

private:
    void showWhatFits();

    QString fullText;
};
