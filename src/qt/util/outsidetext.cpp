#include "qt/util/outsidetext.h"

#include <QRegularExpression>
#include <QStringList>
#include <QVector>

namespace
{
constexpr uint LEFT_TO_RIGHT_MARK = 0x200E;
constexpr uint FIRST_STRONG_ISOLATE = 0x2068;
constexpr uint END_OF_ISOLATE = 0x2069;
// More accents on one letter would cover the lines above and below.
constexpr int MAX_ACCENTS = 4;

// Characters that embed, override or isolate a direction of writing: an open one would reach beyond
// the text.
bool Directs(uint c)
{
    return (c >= 0x202A && c <= 0x202E) || (c >= 0x2066 && c <= 0x2069);
}

bool RunsLeft(uint c)
{
    const QChar::Direction direction = QChar::direction(c);
    return direction == QChar::DirR || direction == QChar::DirAL || direction == QChar::DirAN;
}

// For the text of one line.
QString KeptInPlace(const QVector<uint>& text)
{
    QVector<uint> kept;
    bool runsLeft = false;
    int accents = 0;
    for (const uint c : text) {
        accents = QChar::isMark(c) ? accents + 1 : 0;
        if (accents > MAX_ACCENTS) continue;
        runsLeft |= RunsLeft(c);
        const bool misplaced = Directs(c) || QChar::category(c) == QChar::Other_Control;
        kept.append(misplaced ? uint{QChar::ReplacementCharacter} : c);
    }
    if (runsLeft) {
        // The mark is for rich text, which takes its direction from the first letter, isolated or
        // not.
        kept.prepend(FIRST_STRONG_ISOLATE);
        kept.prepend(LEFT_TO_RIGHT_MARK);
        kept.append(END_OF_ISOLATE);
    }
    return QString::fromUcs4(kept.constData(), kept.size());
}
}  // namespace

namespace OutsideText
{
QString line(const QString& text, int longest)
{
    QVector<uint> letters = text.simplified().toUcs4();
    if (letters.size() > longest) {
        letters.resize(longest - 1);
        letters.append(0x2026);
    }
    return KeptInPlace(letters);
}

QString quoted(const QString& text, int longest)
{
    static const QRegularExpression quotationMarks(QStringLiteral("[\u201C\u201D]"));
    return "\u201C" + line(QString(text).replace(quotationMarks, "\""), longest) + "\u201D";
}

QString box(const QString& text)
{
    static const QRegularExpression lineBreak("\\r\\n|[\\n\\v\\f\\r\\x{85}\\x{2028}\\x{2029}]");
    QStringList lines = text.split(lineBreak);
    // The marks are for a copy of the text, the box for lines that wrap.
    for (QString& line : lines) line = "&gt;&nbsp;" + KeptInPlace(line.toUcs4()).toHtmlEscaped();
    return "<table bgcolor='#eef2f9' cellspacing='0' cellpadding='6'><tr>"
           "<td style='white-space: pre-wrap'>" +
           lines.join("<br>") + "</td></tr></table>";
}

QString toolTip(const QString& text)
{
    return text.isEmpty() ? text : "<qt>" + text.toHtmlEscaped() + "</qt>";
}
}  // namespace OutsideText
