package catalogue;

import java.io.IOException;
import java.io.InputStream;
import java.util.ArrayList;
import java.util.List;
import org.apache.pdfbox.cos.COSDictionary;
import org.apache.pdfbox.cos.COSName;
import org.apache.pdfbox.pdmodel.PDDocument;
import org.apache.pdfbox.pdmodel.PDPage;
import org.apache.pdfbox.pdmodel.PDResources;
import org.apache.pdfbox.pdmodel.font.PDFont;
import org.apache.pdfbox.pdmodel.font.PDType0Font;
import org.apache.pdfbox.pdmodel.interactive.annotation.PDAnnotation;
import org.apache.pdfbox.pdmodel.interactive.form.PDAcroForm;
import org.apache.pdfbox.pdmodel.interactive.form.PDField;
import org.apache.pdfbox.pdmodel.interactive.form.PDVariableText;

/** Draws notes and filled-in fields of a PDF document whose program has left that to the viewer. */
public final class PdfNotes {
    /** PDFBox has it with it. */
    private static final String FONT_FILE = "/org/apache/pdfbox/resources/ttf/LiberationSans-Regular.ttf";
    private static final COSName FONT_NAME = COSName.getPDFName("AllLetters");
    private static final String USUAL_STYLE = "/Helv 12 Tf 0 g";

    private final PDDocument document;
    private final PDAcroForm form;
    private PDFont font;

    private PdfNotes(PDDocument document) {
        this.document = document;
        PDAcroForm given = document.getDocumentCatalog().getAcroForm(null);
        form = given == null ? new PDAcroForm(document) : given;
        document.getDocumentCatalog().setAcroForm(form);
        if (form.getDefaultResources() == null) {
            form.setDefaultResources(new PDResources());
        }
    }

    /** Writes a copy for the eyes of whoever can open the document. It is protected no longer. */
    public static void draw(String pdfFile, String target) throws IOException {
        try (PDDocument document = PdfText.open(pdfFile)) {
            document.setAllSecurityToBeRemoved(true);
            PdfNotes notes = new PdfNotes(document);
            notes.drawFields();
            for (PDPage page : document.getPages()) {
                for (PDAnnotation note : page.getAnnotations()) {
                    if (note.getAppearance() == null) {
                        notes.draw(note);
                    }
                }
            }
            document.save(target);
        }
    }

    private void drawFields() throws IOException {
        if (!form.getNeedAppearances()) {
            return;
        }
        form.setNeedAppearances(false);
        List<PDField> fields = new ArrayList<>();
        for (PDField field : form.getFieldTree()) {
            if (field instanceof PDVariableText text && !text.getValueAsString().isEmpty()) {
                useFontFor(text.getValueAsString(), text.getCOSObject(), text.getDefaultAppearance());
                fields.add(field);
            }
        }
        for (PDField field : fields) {
            try {
                form.refreshAppearances(List.of(field));
            } catch (IOException | RuntimeException e) {
                // Damaged, or in a writing that the font does not have. The others are shown.
            }
        }
    }

    private void draw(PDAnnotation note) throws IOException {
        if ("FreeText".equals(note.getSubtype()) && note.getContents() != null) {
            useFontFor(note.getContents(), note.getCOSObject(), note.getCOSObject().getString(COSName.DA));
        }
        try {
            note.constructAppearances(document);
        } catch (RuntimeException e) {
            // A damaged one. The others are shown.
        }
    }

    /** The fonts of notes and forms know western letters only. */
    private void useFontFor(String text, COSDictionary owner, String style) throws IOException {
        if (text.chars().allMatch(letter -> letter <= 0xFF)) {
            return;
        }
        if (font == null) {
            try (InputStream file = PDDocument.class.getResourceAsStream(FONT_FILE)) {
                font = PDType0Font.load(document, file, false);
            }
            form.getDefaultResources().put(FONT_NAME, font);
        }
        String own = style == null || !style.contains("Tf") ? USUAL_STYLE : style;
        owner.setString(COSName.DA, own.replaceAll("/\\S+(?=\\s+\\S+\\s+Tf)", "/" + FONT_NAME.getName()));
    }
}
