<?xml version="1.0" encoding="utf-8"?>
<!DOCTYPE TS>
<TS version="2.1" language="en">
<context>
    <name>CandyPage</name>
    <message numerus="yes">
        <source>%n month(s)</source>
        <translation>
            <numerusform>%n month</numerusform>
            <numerusform>%n months</numerusform>
        </translation>
    </message>
</context>
<context>
    <name>FeeSection</name>
    <message numerus="yes">
        <source>Estimated to begin confirmation within %n block(s).</source>
        <translation>
            <numerusform>Estimated to begin confirmation within %n block.</numerusform>
            <numerusform>Estimated to begin confirmation within %n blocks.</numerusform>
        </translation>
    </message>
</context>
<context>
    <name>MainStatusBar</name>
    <message numerus="yes">
        <source>%n active connection(s) to Kova network</source>
        <translation>
            <numerusform>%n active connection to Kova network</numerusform>
            <numerusform>%n active connections to Kova network</numerusform>
        </translation>
    </message>
    <message numerus="yes">
        <source>Processed %n block(s) of transaction history.</source>
        <translation>
            <numerusform>Processed %n block of transaction history.</numerusform>
            <numerusform>Processed %n blocks of transaction history.</numerusform>
        </translation>
    </message>
</context>
<context>
    <name>MixingProgress</name>
    <message numerus="yes">
        <source>%n Rounds</source>
        <translation>
            <numerusform>%n Round</numerusform>
            <numerusform>%n Rounds</numerusform>
        </translation>
    </message>
    <message numerus="yes">
        <source>Denominated inputs have %5 of %n rounds on average</source>
        <translation>
            <numerusform>Denominated inputs have %5 of %n round on average</numerusform>
            <numerusform>Denominated inputs have %5 of %n rounds on average</numerusform>
        </translation>
    </message>
</context>
<context>
    <name>QObject</name>
    <message numerus="yes">
        <source>%n second(s)</source>
        <translation>
            <numerusform>%n second</numerusform>
            <numerusform>%n seconds</numerusform>
        </translation>
    </message>
    <message numerus="yes">
        <source>%n minute(s)</source>
        <translation>
            <numerusform>%n minute</numerusform>
            <numerusform>%n minutes</numerusform>
        </translation>
    </message>
    <message numerus="yes">
        <source>%n hour(s)</source>
        <translation>
            <numerusform>%n hour</numerusform>
            <numerusform>%n hours</numerusform>
        </translation>
    </message>
    <message numerus="yes">
        <source>%n day(s)</source>
        <translation>
            <numerusform>%n day</numerusform>
            <numerusform>%n days</numerusform>
        </translation>
    </message>
    <message numerus="yes">
        <source>%n week(s)</source>
        <translation>
            <numerusform>%n week</numerusform>
            <numerusform>%n weeks</numerusform>
        </translation>
    </message>
    <message numerus="yes">
        <source>%n year(s)</source>
        <translation>
            <numerusform>%n year</numerusform>
            <numerusform>%n years</numerusform>
        </translation>
    </message>
</context>
<context>
    <name>SendTexts</name>
    <message numerus="yes">
        <source>Locked for %n month(s). Nothing frees it earlier.</source>
        <translation>
            <numerusform>Locked for %n month. Nothing frees it earlier.</numerusform>
            <numerusform>Locked for %n months. Nothing frees it earlier.</numerusform>
        </translation>
    </message>
</context>
<context>
    <name>TransactionDesc</name>
    <message numerus="yes">
        <source>Open for %n more block(s)</source>
        <translation>
            <numerusform>Open for %n more block</numerusform>
            <numerusform>Open for %n more blocks</numerusform>
        </translation>
    </message>
    <message numerus="yes">
        <source>, broadcast through %n node(s)</source>
        <translation>
            <numerusform>, broadcast through %n node</numerusform>
            <numerusform>, broadcast through %n nodes</numerusform>
        </translation>
    </message>
    <message numerus="yes">
        <source>matures in %n more block(s)</source>
        <translation>
            <numerusform>matures in %n more block</numerusform>
            <numerusform>matures in %n more blocks</numerusform>
        </translation>
    </message>
    <message numerus="yes">
        <source>for %n month(s) from the payment on</source>
        <translation>
            <numerusform>for %n month from the payment on</numerusform>
            <numerusform>for %n months from the payment on</numerusform>
        </translation>
    </message>
</context>
<context>
    <name>TransactionTableModel</name>
    <message numerus="yes">
        <source>Open for %n more block(s)</source>
        <translation>
            <numerusform>Open for %n more block</numerusform>
            <numerusform>Open for %n more blocks</numerusform>
        </translation>
    </message>
    <message numerus="yes">
        <source> [locked %n month(s)]</source>
        <translation>
            <numerusform> [locked %n month]</numerusform>
            <numerusform> [locked %n months]</numerusform>
        </translation>
    </message>
</context>
</TS>
