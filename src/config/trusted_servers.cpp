/*
 * Decides whether a connection may use a certificate, from the list in the user's settings or by a
 * question. IsTrusted looks for the server together with the digest and asks only if this pair is
 * missing and questions are allowed. A yes is written back to the settings.
 */
#include "config/trusted_servers.h"

#include "base/translation.h"
#include "base/user_interaction.h"

namespace
{
// One for each server: its address, a blank and the digest.
const Setting<QStringList> trustedCertificates{u"USER\\Update\\TrustedCertificates"_s};

bool AskAboutCertificate(const ServerCertificate &certificate)
{
    const auto issuer =
        std::ranges::find_if(certificate.issuer, [](const QString &part) { return part.startsWith("O="_L1); });
    // Of "O=Name" mid(2) leaves "Name"; without such a part the whole issuer is shown.
    const QString name = issuer == certificate.issuer.end() ? certificate.issuer.join(u", "_s) : issuer->mid(2);
    return ConfirmLoss(TranslateWideText(u"!!Der Server hat folgendes Zertifikat geliefert"_s) + u"\r\n\r\n"_s +
                       TranslateWideText(u"!!Aussteller:"_s) + u' ' + name + u"\r\n"_s +
                       TranslateWideText(u"!!Folgende Probleme wurden für das Zertifikat ermittelt:"_s) + u"\r\n"_s +
                       certificate.status + u"\r\n\r\n"_s +
                       TranslateWideText(u"!!Möchen Sie die Verbindung fortsetzen?"_s));
}
} // namespace

bool IsTrusted(const ServerCertificate &certificate, TVakConfig &config, bool canAsk)
{
    // The blank ends the address, so that startsWith below does not hit a server whose longer
    // address begins the same.
    const QString server = certificate.server + u' ';
    const QString entry = server + QString::fromLatin1(certificate.digest.toHex());
    QStringList trusted = config.Read(trustedCertificates);
    if (trusted.contains(entry))
        return true;
    if (!canAsk || !AskAboutCertificate(certificate))
        return false;
    // A new digest replaces the former entry, which keeps one for each server.
    trusted.removeIf([&](const QString &former) { return former.startsWith(server); });
    config.Write(trustedCertificates, trusted << entry);
    return true;
}
