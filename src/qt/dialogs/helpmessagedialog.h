#pragma once

#include <QDialog>

// The about box, the help on the command line, and the page on mixing. Complete once it is built.
class HelpMessageDialog : public QDialog
{
    Q_OBJECT

public:
    enum HelpMode { AboutMode, CommandLineMode, MixingInfoMode };

    HelpMessageDialog(QWidget* parent, HelpMode mode);

    // What -version and -help print; empty for the page on mixing. Needs no display.
    static QString plainText(HelpMode mode);

private:
    static QString versionLine();
    static QString usage();
    static QString optionsText();
    static QString aboutHtml();
    static QString mixingHtml();
    static QWidget* optionTables();
};
