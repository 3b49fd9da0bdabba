#include "qt/util/guiutil.h"

#include "keys/address.h"
#include "mempool/settings.h"
#include "primitives/transaction.h"
#include "script/standard.h"

#include <QAbstractItemView>
#include <QApplication>
#include <QClipboard>
#include <QEvent>
#include <QFontDatabase>
#include <QLineEdit>
#include <QTextDocument>

#include <algorithm>

namespace GUIUtil
{
void setValidInput(QWidget* field, bool valid)
{
    const QString look = valid ? "" : "background:#FF8080";
    if (field->styleSheet() != look) field->setStyleSheet(look);
}

bool invalidInput(QLineEdit* field)
{
    const bool empty = field->text().trimmed().isEmpty();
    // What else is wrong with the text, its tool tip says.
    setValidInput(field, !empty && field->toolTip().isEmpty());
    return empty;
}

QFont fixedPitchFont()
{
    // Only its family, so that fields keep their size. A bare desktop names none.
    const QFont fixed = QFontDatabase::systemFont(QFontDatabase::FixedFont);
    QFont font;
    font.setFamily(QFontInfo(fixed).fixedPitch() ? fixed.family() : "monospace");
    return font;
}

QFont interfaceFont(int points)
{
    QFont font;
    font.setPixelSize(points);
    return font;
}

QString HtmlEscape(const QString& text, bool multiLine)
{
    QString escaped = HtmlEscape2(text).replace(' ', "&nbsp;");
    return multiLine ? escaped.replace('\n', "<br>\n") : escaped;
}

QString HtmlEscape(const std::string& text, bool multiLine)
{
    return HtmlEscape(QString::fromStdString(text), multiLine);
}

QString HtmlEscape2(const QString& text)
{
    return text.toHtmlEscaped();
}

ToolTipToRichTextFilter::ToolTipToRichTextFilter(int sizeThreshold, QObject* parent)
    : QObject(parent), sizeThreshold(sizeThreshold)
{
}

bool ToolTipToRichTextFilter::eventFilter(QObject* object, QEvent* event)
{
    if (event->type() != QEvent::ToolTipChange || !object->isWidgetType()) return false;
    auto* const widget = static_cast<QWidget*>(object);
    QString tip = widget->toolTip();
    if (tip.size() <= sizeThreshold || tip.startsWith("<qt")) return false;

    if (!Qt::mightBeRichText(tip)) tip = HtmlEscape(tip, true);
    widget->setToolTip("<qt style='white-space:pre'>" + tip + "</qt>");
    return true;
}

void setClipboard(const QString& text)
{
    QClipboard* const clipboard = QApplication::clipboard();
    clipboard->setText(text, QClipboard::Clipboard);
    if (clipboard->supportsSelection()) clipboard->setText(text, QClipboard::Selection);
}

void copyEntryData(QAbstractItemView* view, int column, int role)
{
    const QModelIndexList cells = getEntryData(view, column);
    if (!cells.isEmpty()) setClipboard(cells.first().data(role).toString());
}

QModelIndexList getEntryData(QAbstractItemView* view, int column)
{
    if (!view || !view->selectionModel()) return {};
    return view->selectionModel()->selectedRows(column);
}

bool isDust(const QString& address, CAmount amount)
{
    const CTxDestination destination = CQuenaryAddress(address.toStdString()).Get();
    return CTxOut(amount, GetScriptForDestination(destination)).IsDustAt(minRelayTxFee);
}

bool isObscured(QWidget* window)
{
    // On a scaled screen the outermost points can be rounded to beyond the window.
    const QRect area = window->rect().adjusted(2, 2, -2, -2);
    const QPoint probes[] = {area.topLeft(), area.topRight(), area.bottomLeft(), area.bottomRight(),
                             area.center()};
    return std::ranges::any_of(probes, [window](const QPoint& probe) {
        const QWidget* const found = QApplication::widgetAt(window->mapToGlobal(probe));
        return !found || found->window() != window;
    });
}
}  // namespace GUIUtil
