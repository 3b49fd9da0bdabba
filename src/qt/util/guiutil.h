// The small functions that all windows share. Window thread only, unless a comment says otherwise.
//
// More of this namespace: message boxes (util/messagebox.h), the login item (platform/desktop.h),
// address fields (widgets/addressvalidators.h), small widgets (widgets/clickable.h)
// and payment URIs (payments/uri.h).
#pragma once

#include "primitives/amount.h"

#include <QFont>
#include <QModelIndexList>
#include <QObject>
#include <QString>

#include <filesystem>
#include <string>

class QAbstractItemView;
class QDateTime;
class QIcon;
class QLineEdit;
class QSize;
class QWidget;

// The asset name that stands for the coin itself.
inline const QString gStrKova = QStringLiteral("KOVA");

namespace GUIUtil
{
// --- Marking input ---

// Paints the field red, or normal again.
void setValidInput(QWidget* field, bool valid);
// Marks the field by whether it holds more than white space. True when it does not.
bool invalidInput(QLineEdit* field);

// --- Numbers as text (formats.cpp); any thread ---

// "yyyy/MM/dd hh:mm:ss" in local time.
QString dateTimeStr(const QDateTime& dateTime);
QString dateTimeStr(qint64 unixTime);
// "1 d 2 h 3 m 4 s"
QString formatDurationStr(int seconds);
// "NETWORK & BLOOM"
QString formatServicesStr(quint64 mask);
QString formatPingTime(double seconds);
QString formatTimeOffset(qint64 seconds);
// An age in its one fitting unit: "3 hours", "1 year and 2 weeks".
QString formatNiceTimeOffset(qint64 seconds);

// --- Fonts ---

// The system's font of equally wide characters, in the size of the interface font. For addresses,
// in which nobody must take l, I and 1 for each other, and for whatever comes in columns.
QFont fixedPitchFont();
// The interface font in a size. The design counts in points of 72 to the inch, so a point is a
// pixel.
QFont interfaceFont(int points);

// --- Markup; any thread ---

// Escapes markup and makes spaces unbreakable; multiLine also keeps the line breaks.
QString HtmlEscape(const QString& text, bool multiLine = false);
QString HtmlEscape(const std::string& text, bool multiLine = false);
// Escapes markup only, so that the text can still wrap.
QString HtmlEscape2(const QString& text);

// Installed on the application, it turns every long tool tip into rich text.
class ToolTipToRichTextFilter : public QObject
{
    Q_OBJECT

public:
    explicit ToolTipToRichTextFilter(int sizeThreshold, QObject* parent = nullptr);

protected:
    bool eventFilter(QObject* object, QEvent* event) override;

private:
    const int sizeThreshold;
};

// --- Clipboard and selections; a null view has no selection ---

void setClipboard(const QString& text);
// Copies one cell of the first selected row.
void copyEntryData(QAbstractItemView* view, int column, int role = Qt::EditRole);
// That column's cells of all selected rows.
QModelIndexList getEntryData(QAbstractItemView* view, int column);

// --- Files (files.cpp) ---

// Both give an empty name when the user cancels. An empty folder stands for the user's documents.
// A name to save under gets the suffix of the chosen filter when it has none, and the user has
// agreed to replace the file of that completed name.
QString getSaveFileName(QWidget* parent, const QString& caption, const QString& folder,
                        const QString& filter, QString* selectedSuffix = nullptr);
QString getOpenFileName(QWidget* parent, const QString& caption, const QString& folder,
                        const QString& filter, QString* selectedSuffix = nullptr);

// The desktop opens these. A box tells the user when it cannot.
void openDebugLogfile();
void openConfigfile();
void openMNConfigfile();
void showBackups();

// Paths are UTF-8. Any thread.
std::filesystem::path qstringToBoostPath(const QString& path);
QString boostPathToQString(const std::filesystem::path& path);

// --- Payments ---

// Whether paying that many base units of the coin to the address would make dust.
bool isDust(const QString& address, CAmount amount);
// When a transaction leaves that no peer has yet, for the end of a sentence. Any thread.
QString whenSent();

// --- Windows ---

// Whether a corner or the centre of the window is covered.
bool isObscured(QWidget* window);

// --- Settings and theme (settings.cpp) ---

// Once for each settings store: forgets what older versions stored about theme and main window.
void migrateQtSettings();
// For its hideEvent: later the desktop forgets that the window was maximised, and may move it.
void saveWindowGeometry(const QString& name, QWidget* window);
// A window without a stored place on some screen gets the default size and place.
void restoreWindowGeometry(const QString& name, const QSize& defaultSize, QWidget* window);
QString getThemeName();
// The theme's icon of that name: ":/icons/light/NAME".
QIcon themeIcon(const QString& name);
}  // namespace GUIUtil
