#include "qt/res/look.h"

#include <QApplication>
#include <QComboBox>
#include <QFile>
#include <QFont>
#include <QMessageBox>
#include <QPalette>
#include <QProxyStyle>
#include <QPushButton>
#include <QStyledItemDelegate>

namespace
{

// Fusion, with the few things that a style sheet cannot set.
class Style : public QProxyStyle
{
public:
    Style() : QProxyStyle("Fusion") {}

    // The style sheet does not reach the rows of a combo box through the box's own delegate.
    using QProxyStyle::polish;
    void polish(QWidget* widget) override
    {
        QProxyStyle::polish(widget);
        auto* const box = qobject_cast<QComboBox*>(widget);
        if (box && box->itemDelegate()->inherits("QComboBoxDelegate")) {
            box->setItemDelegate(new QStyledItemDelegate(box));
        }
    }

    int pixelMetric(PixelMetric metric, const QStyleOption* option,
                    const QWidget* widget) const override
    {
        switch (metric) {
            case PM_MessageBoxIconSize:
                return 36;
            case PM_HeaderDefaultSectionSizeVertical:
                return 34;
            default:
                return QProxyStyle::pixelMetric(metric, option, widget);
        }
    }

    int styleHint(StyleHint hint, const QStyleOption* option, const QWidget* widget,
                  QStyleHintReturn* result) const override
    {
        return hint == SH_UnderlineShortcut ? 0
                                            : QProxyStyle::styleHint(hint, option, widget, result);
    }
};

QFont InterfaceFont()
{
    const QString family = "Microsoft YaHei";
    QFont::insertSubstitutions(family, {"Open Sans", "WenQuanYi Micro Hei"});
    QFont font(family);
    font.setPixelSize(12);
    return font;
}

// For whatever the style sheet does not reach, such as painted widgets and rich text.
QPalette Colours()
{
    QPalette palette{QColor(Qt::white), QColor(Qt::white)};
    for (const auto role :
         {QPalette::WindowText, QPalette::Text, QPalette::ButtonText, QPalette::ToolTipText}) {
        palette.setColor(role, QColor(0x1c2b3a));
        palette.setColor(QPalette::Disabled, role, QColor(0xa3aebb));
    }
    palette.setColor(QPalette::AlternateBase, QColor(0xf9fafd));
    palette.setColor(QPalette::Highlight, QColor(0x3c6b9d));
    palette.setColor(QPalette::HighlightedText, Qt::white);
    palette.setColor(QPalette::Link, QColor(0x16508d));
    palette.setColor(QPalette::Mid, QColor(0xdde4ee));
    palette.setColor(QPalette::Dark, QColor(0xb9c7d8));
    palette.setColor(QPalette::ToolTipBase, Qt::white);
    return palette;
}

// KDE gives each running program another style when the user chooses a theme.
void KeepStyle()
{
    QApplication::setStyle(new Style);
    // With a new style, labels, tables and buttons have the desktop's font again.
    QApplication::setFont(InterfaceFont());
    // The first button of an open question has become its default, and Return would choose it.
    for (QWidget* const window : QApplication::topLevelWidgets()) {
        auto* const box = qobject_cast<QMessageBox*>(window);
        if (box && box->defaultButton()) box->setDefaultButton(box->defaultButton());
    }
    QObject::connect(QApplication::style(), &QObject::destroyed, [] {
        if (!QApplication::closingDown()) KeepStyle();
    });
}

}  // namespace

void ApplyLook()
{
    Q_INIT_RESOURCE(images);
    Q_INIT_RESOURCE(texts);

    QApplication::setAttribute(Qt::AA_UseHighDpiPixmaps);
    QApplication::setAttribute(Qt::AA_DontShowIconsInMenus);
    QApplication::setPalette(Colours());
    // KDE gives each running program other colours when the user chooses a dark scheme.
    QObject::connect(qApp, &QGuiApplication::paletteChanged, [](const QPalette& palette) {
        if (palette != Colours()) QApplication::setPalette(Colours());
    });
    // qt5ct gives each program the user's font once it runs, KDE when the user chooses another one.
    QObject::connect(qApp, &QGuiApplication::fontChanged, [](const QFont& font) {
        if (font != InterfaceFont()) QApplication::setFont(InterfaceFont());
    });

    QFile sheet(":/css/light");
    sheet.open(QFile::ReadOnly);
    qApp->setStyleSheet(QString::fromLatin1(sheet.readAll()));
    KeepStyle();
}
