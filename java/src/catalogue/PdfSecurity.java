package catalogue;

import java.io.File;
import java.io.IOException;
import java.nio.file.Files;
import java.nio.file.Path;
import java.nio.file.StandardCopyOption;
import org.apache.pdfbox.io.MemoryUsageSetting;
import org.apache.pdfbox.pdmodel.PDDocument;
import org.apache.pdfbox.pdmodel.encryption.AccessPermission;
import org.apache.pdfbox.pdmodel.encryption.StandardProtectionPolicy;

/** Says what readers of a PDF document may do with it. It opens without a password. */
public final class PdfSecurity {
    private static final long MAX_MEMORY = 64L << 20;

    private PdfSecurity() {}

    /** The target may be the source; it is replaced only by a whole document. */
    public static void protect(String source, String target, String ownerPassword, int permissions) throws IOException {
        Path result = Path.of(target);
        Path unfinished = Files.createTempFile(result.toAbsolutePath().getParent(), "pdf", ".tmp");
        try {
            try (PDDocument document = PDDocument.load(new File(source), MemoryUsageSetting.setupMixed(MAX_MEMORY))) {
                if (document.isEncrypted()) {
                    throw new IOException("The document is protected already");
                }
                StandardProtectionPolicy policy =
                        new StandardProtectionPolicy(ownerPassword, "", permissionsOf(permissions));
                policy.setEncryptionKeyLength(128);
                document.protect(policy);
                document.save(unfinished.toFile());
            }
            Files.move(unfinished, result, StandardCopyOption.REPLACE_EXISTING);
        } finally {
            Files.deleteIfExists(unfinished);
        }
    }

    /** What a document permits to those who do not know its password, in the bits of permissionsOf. */
    public static int permissions(String file) throws IOException {
        try (PDDocument document = PdfText.open(file)) {
            AccessPermission permission = document.getCurrentAccessPermission();
            return (permission.canExtractContent() ? 1 : 0) | (permission.canPrint() ? 128 : 0);
        }
    }

    private static AccessPermission permissionsOf(int bits) {
        AccessPermission permission = new AccessPermission();
        permission.setCanExtractContent((bits & 1) != 0);
        permission.setCanModify((bits & 2) != 0);
        permission.setCanPrintFaithful((bits & 4) != 0);
        permission.setCanModifyAnnotations((bits & 8) != 0);
        permission.setCanFillInForm((bits & 16) != 0);
        permission.setCanExtractForAccessibility((bits & 32) != 0);
        permission.setCanAssembleDocument((bits & 64) != 0);
        permission.setCanPrint((bits & 128) != 0);
        return permission;
    }
}
