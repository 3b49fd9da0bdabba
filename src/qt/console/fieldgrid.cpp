#include "qt/console/fieldgrid.h"

#include "qt/util/forms.h"

using namespace GUIUtil;

FieldGrid::FieldGrid()
{
    setColumnStretch(1, 1);
    setHorizontalSpacing(16);
    setVerticalSpacing(3);
}

void FieldGrid::addHeading(const QString& name, const QString& text)
{
    auto* const heading = withRole("heading", named<QLabel>(name, text));
    heading->setContentsMargins(0, nextRow ? 10 : 0, 0, 2);
    addWidget(heading, nextRow++, 0, 1, 2);
}

QLabel* FieldGrid::addField(const QString& captionName, const QString& caption,
                            const QString& valueName)
{
    QLabel* const value = plainLabel(valueName);
    value->setText(notAvailable());
    value->setTextInteractionFlags(Qt::TextSelectableByMouse | Qt::TextSelectableByKeyboard);
    value->setCursor(Qt::IBeamCursor);
    value->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Preferred);
    addWidget(withRole("caption", named<QLabel>(captionName, caption)), nextRow, 0, Qt::AlignTop);
    addWidget(value, nextRow++, 1);
    return value;
}
