#include "qt/console/transcript.h"

#include "qt/util/guiutil.h"

#include <QAbstractTextDocumentLayout>
#include <QIcon>
#include <QMimeData>
#include <QPainter>
#include <QScrollBar>
#include <QTextBlock>
#include <QTime>

#include <algorithm>
#include <utility>

namespace
{
// In characters. Wrapping a word takes a time that grows with the square of its length.
constexpr int LONGEST_PIECE = 4096;
constexpr int SLICE = 16384;
// From here on a block for each line would take more memory than the text.
constexpr int LONG_REPLY = 1 << 20;
// A block's state is twice its number of lines, and one more when the first began in the block
// before.
constexpr int CONTINUES_LINE = 1;

constexpr int GAP = 6;
constexpr QRgb TIME_COLOUR = 0x808080;
constexpr QRgb REQUEST_COLOUR = 0x006060;

// Held by the first block of a row.
struct RowStart : QTextBlockUserData {
    RowStart(ConsoleCategory category, const QString& time, bool secret = false)
        : category(category), time(time), secret(secret)
    {
    }

    const ConsoleCategory category;
    const QString time;
    bool secret;
};

QString TimeOfDay()
{
    return QTime::currentTime().toString("HH:mm:ss");
}

QTextCharFormat FormatOf(ConsoleCategory category)
{
    QTextCharFormat format;
    if (category == ConsoleCategory::Request) format.setForeground(QColor(REQUEST_COLOUR));
    if (category == ConsoleCategory::Error) format.setForeground(Qt::red);
    return format;
}

bool ContinuesLine(const QTextBlock& block)
{
    return block.isValid() && block.userState() > 0 && block.userState() & CONTINUES_LINE;
}
}  // namespace

Transcript::Transcript() : margin(new QWidget(this))
{
    setReadOnly(true);
    setUndoRedoEnabled(false);
    setWordWrapMode(QTextOption::WrapAtWordBoundaryOrAnywhere);
    setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    setMinimumHeight(100);
    document()->setDefaultStyleSheet("b { color: " + QColor(REQUEST_COLOUR).name() + "; }");

    margin->installEventFilter(this);
    connect(this, &QPlainTextEdit::updateRequest, margin, [this] { margin->update(); });
    nextSlice.setSingleShot(true);
    connect(&nextSlice, &QTimer::timeout, this, &Transcript::writeSlice);
}

void Transcript::addRow(const ConsoleMessage& message)
{
    pending.push_back({message.category, TimeOfDay(), message.secret,
                       message.text.size() > LONG_REPLY, message.text});
    if (pending.size() == 1) writeSlice();
}

void Transcript::concealSecrets()
{
    std::erase_if(pending, [](const PendingRow& row) { return row.secret; });
    for (QTextBlock block = document()->firstBlock(); block.isValid(); block = block.next()) {
        auto* const row = static_cast<RowStart*>(block.userData());
        if (!row || !std::exchange(row->secret, false)) continue;
        const auto [category, time] = std::pair(row->category, row->time);
        QTextBlock last = block;
        while (last.next().isValid() && !last.next().userData()) last = last.next();
        QTextCursor cursor(block);
        cursor.setPosition(last.position() + last.length() - 1, QTextCursor::KeepAnchor);
        cursor.insertText(QString::fromUtf8("(\xE2\x80\xA6)"));
        // What is left of the row is its last block.
        block = cursor.block();
        block.setUserState(-1);
        block.setUserData(new RowStart(category, time));
    }
}

void Transcript::startOver(const QString& html)
{
    pending.clear();
    clear();
    QTextCursor(document()).insertHtml(html);
    document()->firstBlock().setUserData(new RowStart(ConsoleCategory::Reply, TimeOfDay()));
}

void Transcript::writeSlice()
{
    const bool follows = verticalScrollBar()->value() == verticalScrollBar()->maximum();
    QTextCursor cursor(document());
    cursor.beginEditBlock();
    cursor.movePosition(QTextCursor::End);
    for (int left = SLICE; left > 0 && !pending.empty();) {
        PendingRow& row = pending.front();
        left -= writePiece(cursor, row);
        if (row.written == row.text.size()) pending.pop_front();
    }
    cursor.endEditBlock();
    if (follows) scrollToEnd();
    // Not at once, which would keep the window from being painted.
    if (!pending.empty()) nextSlice.start(1);
}

int Transcript::writePiece(QTextCursor& cursor, PendingRow& row)
{
    const bool begins = !std::exchange(row.begun, true);
    const QStringRef rest = row.text.midRef(row.written);
    const bool afterBreak = !begins && rest.startsWith('\n');
    QStringRef piece = rest.mid(afterBreak, LONGEST_PIECE);
    if (afterBreak + piece.size() < rest.size()) {
        // Up to the last line that fits; one that does not is cut, but not inside a character.
        const int lastBreak = piece.lastIndexOf('\n');
        piece.truncate(lastBreak > 0 ? lastBreak : piece.size() - piece.back().isHighSurrogate());
    }
    QString text = piece.toString();
    if (row.isLong) text.replace('\n', QChar::LineSeparator);

    cursor.insertBlock();
    if (begins) {
        cursor.block().setUserData(new RowStart(row.category, row.time, row.secret));
    }
    const int lines = row.isLong ? text.count(QChar::LineSeparator) + 1 : 1;
    const bool continues = !begins && !afterBreak;
    cursor.block().setUserState(2 * lines + (continues ? CONTINUES_LINE : 0));
    cursor.insertText(text, FormatOf(row.category));
    cursor.block().setLineCount(lines);
    row.written += afterBreak + text.size();
    return text.size() + 1;
}

void Transcript::setFontSize(int size)
{
    QScrollBar* const bar = verticalScrollBar();
    const double place = bar->maximum() ? static_cast<double>(bar->value()) / bar->maximum() : 0;
    QFont font = GUIUtil::fixedPitchFont();
    font.setPointSize(size);
    setFont(font);
    countLines();
    iconSide = 2 * size;
    placeMargin();
    bar->setValue(static_cast<int>(place * bar->maximum()));
}

void Transcript::scrollToEnd()
{
    verticalScrollBar()->setValue(verticalScrollBar()->maximum());
}

QMimeData* Transcript::createMimeDataFromSelection() const
{
    const int start = textCursor().selectionStart();
    const int end = textCursor().selectionEnd();
    QString text;
    for (QTextBlock block = document()->findBlock(start);
         block.isValid() && block.position() <= end; block = block.next()) {
        if (block.position() > start && !ContinuesLine(block)) text += '\n';
        text +=
            block.text().left(end - block.position()).mid(std::max(start - block.position(), 0));
    }
    auto* const data = new QMimeData;
    data->setText(text.replace(QChar::LineSeparator, '\n'));
    return data;
}

// A word is chosen whole, also where it runs through several pieces.
void Transcript::mouseDoubleClickEvent(QMouseEvent* event)
{
    QPlainTextEdit::mouseDoubleClickEvent(event);
    QTextCursor word = textCursor();
    if (!word.hasSelection()) return;
    const auto inWord = [this](int position) {
        return document()->characterAt(position).isLetterOrNumber();
    };
    const auto isSeam = [this](int position) {
        const QTextBlock next = document()->findBlock(position + 1);
        return ContinuesLine(next) && next.position() == position + 1;
    };
    int start = word.selectionStart();
    int end = word.selectionEnd();
    while (inWord(start - 1) || isSeam(start - 1)) --start;
    while (inWord(end) || isSeam(end)) ++end;
    if (start == word.selectionStart() && end == word.selectionEnd()) return;

    const int place = verticalScrollBar()->value();
    word.setPosition(start);
    word.setPosition(end, QTextCursor::KeepAnchor);
    setTextCursor(word);
    verticalScrollBar()->setValue(place);
}

void Transcript::resizeEvent(QResizeEvent* event)
{
    const int top = cursorForPosition({}).position();
    QPlainTextEdit::resizeEvent(event);
    placeMargin();
    countLines();
    showAtTop(top);
}

void Transcript::countLines()
{
    for (QTextBlock block = document()->firstBlock(); block.isValid(); block = block.next()) {
        if (block.userState() > 0 && block.layout()->lineCount() == 0) {
            block.setLineCount(block.userState() / 2);
        }
    }
    QAbstractTextDocumentLayout* const layout = document()->documentLayout();
    Q_EMIT layout->documentSizeChanged(layout->documentSize());
}

void Transcript::showAtTop(int position)
{
    const QTextBlock block = document()->findBlock(position);
    blockBoundingRect(block);  // lays it out
    const QTextLine line = block.layout()->lineForTextPosition(position - block.position());
    verticalScrollBar()->setValue(block.firstLineNumber() + line.lineNumber());
}

bool Transcript::eventFilter(QObject* watched, QEvent* event)
{
    if (watched != margin || event->type() != QEvent::Paint) {
        return QPlainTextEdit::eventFilter(watched, event);
    }
    paintMargin();
    return true;
}

int Transcript::timeWidth() const
{
    return GAP + fontMetrics().horizontalAdvance("00:00:00") + GAP;
}

void Transcript::placeMargin()
{
    const int width = timeWidth() + iconSide + GAP;
    if (viewportMargins().left() != width) setViewportMargins(width, 0, 0, 0);
    margin->setGeometry(viewport()->x() - width, viewport()->y(), width, viewport()->height());
}

void Transcript::paintMargin()
{
    const QIcon request = GUIUtil::themeIcon("tx_input");
    const QIcon answer = GUIUtil::themeIcon("tx_output");
    const QMargins border = QMargins() + iconSide / 5;
    QPainter painter(margin);
    painter.setFont(font());
    painter.setPen(QColor(TIME_COLOUR));
    for (QTextBlock block = firstVisibleBlock(); block.isValid(); block = block.next()) {
        const int top = qRound(blockBoundingGeometry(block).top() + contentOffset().y());
        if (top > margin->height()) break;
        const auto* const row = static_cast<const RowStart*>(block.userData());
        if (!row) continue;
        painter.drawText(GAP, top + fontMetrics().ascent(), row->time);
        const int iconTop = top + (fontMetrics().height() - iconSide) / 2;
        // With a border, or the icons of neighbouring rows would touch.
        const QRect square = QRect(timeWidth(), iconTop, iconSide, iconSide) - border;
        (row->category == ConsoleCategory::Request ? request : answer).paint(&painter, square);
    }
}
