#pragma once

#include "unit/qt/payments/merchant.h"

#include <QMap>
#include <QSslKey>
#include <QSslSocket>
#include <QTcpServer>
#include <QTimer>

// A merchant's web server on the loopback address; with an identity, it speaks TLS.
class WebShop : private QTcpServer
{
public:
    struct Visit {
        QByteArray head;
        QByteArray body;
    };

    explicit WebShop(const Identity* identity = nullptr) : identity(identity)
    {
        listen(QHostAddress::LocalHost);
    }

    QString url(const QString& path) const
    {
        return QString("%1://127.0.0.1:%2%3")
            .arg(identity ? "https" : "http", QString::number(serverPort()), path);
    }

    // The head is the status and further lines. Gives the URL.
    QString offer(const QString& path, const std::string& body, const QByteArray& head = "200 OK")
    {
        answers[path] = "HTTP/1.1 " + head + "\r\nConnection: close\r\nContent-Length: " +
                        QByteArray::number(qint64(body.size())) + "\r\n\r\n" +
                        QByteArray::fromStdString(body);
        return url(path);
    }

    // "/endless" answers for ever, and a path that was not offered never does.
    QList<Visit> visits;
    int openConnections = 0;

private:
    void incomingConnection(qintptr descriptor) override
    {
        auto* const socket = new QSslSocket(this);
        socket->setSocketDescriptor(descriptor);
        ++openConnections;
        connect(socket, &QSslSocket::disconnected, this, [this] { --openConnections; });
        connect(socket, &QSslSocket::readyRead, this, [this, socket] { serve(socket); });
        if (!identity) return;
        socket->setLocalCertificate(
            QSslCertificate(QByteArray::fromStdString(identity->der()), QSsl::Der));
        socket->setPrivateKey(
            QSslKey(QByteArray::fromStdString(identity->keyDer()), QSsl::Ec, QSsl::Der));
        socket->startServerEncryption();
    }

    void serve(QSslSocket* socket)
    {
        const QByteArray bytes = socket->peek(socket->bytesAvailable());
        const int end = bytes.indexOf("\r\n\r\n");
        if (end < 0) return;
        const Visit visit{bytes.left(end + 2), bytes.mid(end + 4)};
        const QString length =
            QString(visit.head).section("Content-Length: ", 1).section('\r', 0, 0);
        if (visit.body.size() < length.toInt()) return;
        socket->readAll();
        visits.append(visit);

        const QString path = visit.head.split(' ').at(1);
        if (path == "/endless") {
            // No faster than a network: the toolkit reads on for as long as it finds more.
            connect(socket, &QSslSocket::bytesWritten, socket, [socket] {
                QTimer::singleShot(1, socket, [socket] {
                    if (socket->bytesToWrite() == 0) socket->write(QByteArray(8000, 'x'));
                });
            });
        }
        socket->write(answers.value(path));
    }

    const Identity* const identity;
    QMap<QString, QByteArray> answers{{"/endless", "HTTP/1.1 200 OK\r\n\r\n"}};
};
