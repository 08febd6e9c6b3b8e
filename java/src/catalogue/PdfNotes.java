package catalogue;

import java.io.IOException;
import java.io.InputStream;
import java.util.ArrayList;
import java.util.List;
import org.apache.pdfbox.cos.COSDictionary;
import org.apache.pdfbox.cos.COSName;
import org.apache.pdfbox.cos.COSString;
import org.apache.pdfbox.pdmodel.PDDocument;
import org.apache.pdfbox.pdmodel.PDPage;
import org.apache.pdfbox.pdmodel.PDResources;
import org.apache.pdfbox.pdmodel.font.PDFont;
import org.apache.pdfbox.pdmodel.font.PDType0Font;
import org.apache.pdfbox.pdmodel.interactive.annotation.PDAnnotation;
import org.apache.pdfbox.pdmodel.interactive.annotation.PDAnnotationMarkup;
import org.apache.pdfbox.pdmodel.interactive.form.PDAcroForm;
import org.apache.pdfbox.pdmodel.interactive.form.PDComboBox;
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
                for (PDAnnotation note : page.getAnnotations(PDAnnotationMarkup.class::isInstance)) { // no links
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
        List<PDVariableText> fields = new ArrayList<>();
        for (PDField field : form.getFieldTree()) {
            if (field instanceof PDVariableText text && !text.getValueAsString().isEmpty()) {
                fields.add(text);
                if (field instanceof PDComboBox box) {
                    useShownText(box);
                }
            }
        }
        for (PDVariableText field : fields) {
            if (!isWestern(field.getValueAsString()) || !hasDrawn(field)) { // its font can also be missing
                useOwnFont(field.getCOSObject(), COSName.V, field.getDefaultAppearance());
                hasDrawn(field); // else it is damaged, and the others are shown
            }
        }
    }

    /** Lists can store other texts than they show. */
    private static void useShownText(PDComboBox box) {
        List<String> value = box.getValue(); // empty where nobody has chosen yet
        List<String> stored = box.getOptionsExportValues();
        List<String> shown = box.getOptionsDisplayValues();
        int chosen = value.isEmpty() ? -1 : stored.indexOf(value.get(0));
        if (chosen >= 0 && shown.size() == stored.size()) { // damaged lists lack some
            box.getCOSObject().setString(COSName.V, shown.get(chosen));
        }
    }

    private boolean hasDrawn(PDField field) {
        try {
            form.refreshAppearances(List.of(field));
            return true;
        } catch (IOException | RuntimeException e) {
            return false;
        }
    }

    private void draw(PDAnnotation note) throws IOException {
        if ("FreeText".equals(note.getSubtype()) && note.getContents() != null && !isWestern(note.getContents())) {
            useOwnFont(note.getCOSObject(), COSName.CONTENTS, note.getCOSObject().getString(COSName.DA));
        }
        try {
            note.constructAppearances(document);
        } catch (RuntimeException e) {
            // A damaged one. The others are shown.
        }
    }

    /** What the fonts of notes and forms know. */
    private static boolean isWestern(String text) {
        return text.chars().allMatch(letter -> letter <= 0xFF);
    }

    private void useOwnFont(COSDictionary owner, COSName text, String style) throws IOException {
        if (font == null) {
            try (InputStream file = PDDocument.class.getResourceAsStream(FONT_FILE)) {
                font = PDType0Font.load(document, file, false);
            }
            form.getDefaultResources().put(FONT_NAME, font);
        }
        String own = style == null || !style.contains("Tf") ? USUAL_STYLE : style;
        owner.setString(COSName.DA, own.replaceAll("/\\S+(?=\\s+\\S+\\s+Tf)", "/" + FONT_NAME.getName()));
        if (owner.getDictionaryObject(text) instanceof COSString value) {
            owner.setString(text, withKnownLetters(value.getString()));
        }
    }

    /** One letter of another writing would take the whole text away. */
    private String withKnownLetters(String text) {
        StringBuilder known = new StringBuilder();
        text.codePoints().forEach(letter -> {
            try {
                if (!Character.isISOControl(letter)) {
                    font.encode(Character.toString(letter));
                }
                known.appendCodePoint(letter);
            } catch (IOException | IllegalArgumentException e) {
                known.append('?');
            }
        });
        return known.toString();
    }
}
