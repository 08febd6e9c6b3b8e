package catalogue;

import java.net.Socket;
import java.security.GeneralSecurityException;
import java.security.KeyStore;
import java.security.MessageDigest;
import java.security.cert.CertificateException;
import java.security.cert.X509Certificate;
import java.util.Collections;
import java.util.HashSet;
import java.util.HexFormat;
import java.util.Set;
import javax.net.ssl.SSLContext;
import javax.net.ssl.SSLEngine;
import javax.net.ssl.TrustManager;
import javax.net.ssl.TrustManagerFactory;
import javax.net.ssl.X509ExtendedTrustManager;

/**
 * Lets the user decide about servers that the system does not know, as H2 servers mostly are: their certificate is one
 * that they have made themselves.
 */
public final class ServerTrust extends X509ExtendedTrustManager {
    private static final Set<String> ACCEPTED = Collections.synchronizedSet(new HashSet<>());
    private static boolean isInstalled;
    private static volatile String[] refused;

    private final X509ExtendedTrustManager system;

    private ServerTrust(X509ExtendedTrustManager system) {
        this.system = system;
    }

    /** Before the first connection of this Java machine that is enciphered. */
    static synchronized void install() {
        if (isInstalled) {
            return;
        }
        isInstalled = true;
        try {
            TrustManagerFactory factory = TrustManagerFactory.getInstance(TrustManagerFactory.getDefaultAlgorithm());
            factory.init((KeyStore) null);
            for (TrustManager manager : factory.getTrustManagers()) {
                if (manager instanceof X509ExtendedTrustManager system) {
                    SSLContext context = SSLContext.getInstance("TLS");
                    context.init(null, new TrustManager[] {new ServerTrust(system)}, null);
                    SSLContext.setDefault(context);
                    return;
                }
            }
        } catch (GeneralSecurityException e) {
            throw new IllegalStateException(e);
        }
    }

    /** The certificate that was refused since this was asked last: its digest, issuer and subject. */
    public static String[] takeRefused() {
        String[] certificate = refused;
        refused = null;
        return certificate;
    }

    public static void accept(String digest) {
        ACCEPTED.add(digest);
    }

    private interface Check {
        void run() throws CertificateException;
    }

    private static void check(X509Certificate[] chain, Check check) throws CertificateException {
        try {
            check.run();
        } catch (CertificateException e) {
            String digest = digestOf(chain[0]);
            if (!ACCEPTED.contains(digest)) {
                refused = new String[] {
                    digest, chain[0].getIssuerX500Principal().getName(), chain[0].getSubjectX500Principal().getName()
                };
                throw e;
            }
        }
    }

    private static String digestOf(X509Certificate certificate) throws CertificateException {
        try {
            return HexFormat.of().formatHex(MessageDigest.getInstance("SHA-256").digest(certificate.getEncoded()));
        } catch (GeneralSecurityException e) {
            throw new CertificateException(e);
        }
    }

    @Override
    public void checkServerTrusted(X509Certificate[] chain, String type) throws CertificateException {
        check(chain, () -> system.checkServerTrusted(chain, type));
    }

    @Override
    public void checkServerTrusted(X509Certificate[] chain, String type, Socket socket) throws CertificateException {
        check(chain, () -> system.checkServerTrusted(chain, type, socket));
    }

    @Override
    public void checkServerTrusted(X509Certificate[] chain, String type, SSLEngine engine) throws CertificateException {
        check(chain, () -> system.checkServerTrusted(chain, type, engine));
    }

    @Override
    public void checkClientTrusted(X509Certificate[] chain, String type) throws CertificateException {
        system.checkClientTrusted(chain, type);
    }

    @Override
    public void checkClientTrusted(X509Certificate[] chain, String type, Socket socket) throws CertificateException {
        system.checkClientTrusted(chain, type, socket);
    }

    @Override
    public void checkClientTrusted(X509Certificate[] chain, String type, SSLEngine engine) throws CertificateException {
        system.checkClientTrusted(chain, type, engine);
    }

    @Override
    public X509Certificate[] getAcceptedIssuers() {
        return system.getAcceptedIssuers();
    }
}
