#pragma once

#include <QAbstractItemView>
#include <QItemSelectionModel>

// Lets the user go on composing text, such as accents, while this list of proposals is open.
inline void keepComposing(QAbstractItemView* proposals)
{
    const auto enable = [proposals] { proposals->setAttribute(Qt::WA_InputMethodEnabled); };
    enable();
    // The view takes it back when the arrow keys leave the list.
    QObject::connect(proposals->selectionModel(), &QItemSelectionModel::currentChanged, proposals,
                     enable);
}
