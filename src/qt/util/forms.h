// For layout code: widgets that are made with their object name and their role in the style sheet.
#pragma once

#include <QLabel>
#include <QVariant>

#include <string_view>
#include <utility>

namespace GUIUtil
{
// The layout that it is added to becomes its owner.
template <typename Widget, typename... Args>
Widget* named(const QString& objectName, Args&&... args)
{
    auto* widget = new Widget(std::forward<Args>(args)...);
    widget->setObjectName(objectName);
    return widget;
}

template <typename Widget>
Widget* withRole(const char* role, Widget* widget)
{
    widget->setProperty("role", role);
    return widget;
}

template <typename Widget>
Widget* withToolTip(const QString& toolTip, Widget* widget)
{
    widget->setToolTip(toolTip);
    return widget;
}

// The grey text before a field; its mnemonic leads there.
inline QLabel* captionFor(QWidget* field, const QString& objectName, const QString& text)
{
    auto* caption = withRole("caption", named<QLabel>(objectName, text));
    caption->setAlignment(Qt::AlignRight | Qt::AlignVCenter);
    caption->setBuddy(field);
    return caption;
}

// A note with a link to one of the web pages in consensus/deployment.h, in place of %1. It is
// hidden when there is no such page.
inline QLabel* noteWithLink(const QString& objectName, const QString& text, std::string_view page)
{
    const QString address =
        QString::fromUtf8(page.data(), static_cast<int>(page.size())).toHtmlEscaped();
    auto* note = withRole("caption", named<QLabel>(objectName));
    note->setTextFormat(Qt::RichText);
    note->setText(text.toHtmlEscaped().arg(QString("<a href=\"%1\">%1</a>").arg(address)));
    note->setWordWrap(true);
    note->setTextInteractionFlags(Qt::TextBrowserInteraction);
    note->setOpenExternalLinks(true);
    if (page.empty()) note->hide();
    return note;
}

// For a text that comes from outside: it is never taken for markup.
inline QLabel* plainLabel(const QString& objectName)
{
    auto* label = named<QLabel>(objectName);
    label->setTextFormat(Qt::PlainText);
    return label;
}
}  // namespace GUIUtil
