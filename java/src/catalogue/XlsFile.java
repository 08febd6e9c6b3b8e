package catalogue;

import java.io.ByteArrayOutputStream;
import java.io.DataOutputStream;
import java.io.File;
import java.io.IOException;
import org.apache.poi.EncryptedDocumentException;
import org.apache.poi.OldFileFormatException;
import org.apache.poi.hssf.usermodel.HSSFCellStyle;
import org.apache.poi.hssf.usermodel.HSSFSheet;
import org.apache.poi.hssf.usermodel.HSSFWorkbook;
import org.apache.poi.poifs.filesystem.POIFSFileSystem;
import org.apache.poi.ss.usermodel.Cell;
import org.apache.poi.ss.usermodel.CellStyle;
import org.apache.poi.ss.usermodel.CellType;
import org.apache.poi.ss.usermodel.CellValue;
import org.apache.poi.ss.usermodel.DateUtil;
import org.apache.poi.ss.usermodel.FormulaEvaluator;
import org.apache.poi.ss.usermodel.Row;

/** Spreadsheets in the old format (xls). */
public final class XlsFile {
    private XlsFile() {}

    /**
     * The cells of the active sheet, in the form that Qt's data streams have: whether dates count from 1904, then for
     * each cell row and column from 0, a letter for its kind as xlsx files have it, and its value. Null when the file
     * is no such table or a damaged one; a single letter when it has a password ('p') or comes from before Excel 97
     * ('o').
     */
    public static byte[] read(String file) {
        ByteArrayOutputStream bytes = new ByteArrayOutputStream();
        DataOutputStream out = new DataOutputStream(bytes);
        try (HSSFWorkbook workbook = new HSSFWorkbook(new POIFSFileSystem(new File(file), true))) {
            out.writeBoolean(workbook.getInternalWorkbook().isUsing1904DateWindowing());
            FormulaEvaluator evaluator = workbook.getCreationHelper().createFormulaEvaluator();
            for (Row row : workbook.getSheetAt(workbook.getActiveSheetIndex())) {
                for (Cell cell : row) {
                    out.writeInt(cell.getRowIndex());
                    out.writeInt(cell.getColumnIndex());
                    writeValue(out, cell, result(cell, evaluator));
                }
            }
        } catch (EncryptedDocumentException e) {
            return new byte[] {'p'};
        } catch (OldFileFormatException e) {
            return new byte[] {'o'};
        } catch (IOException | RuntimeException e) {
            return null;
        }
        return bytes.toByteArray();
    }

    /** Programs that cannot calculate store formulas with an empty text, which may also be a true result. */
    private static CellValue result(Cell cell, FormulaEvaluator evaluator) {
        CellType type = cell.getCellType() == CellType.FORMULA ? cell.getCachedFormulaResultType() : cell.getCellType();
        switch (type) {
            case NUMERIC:
                return new CellValue(cell.getNumericCellValue());
            case BOOLEAN:
                return CellValue.valueOf(cell.getBooleanCellValue());
            case STRING:
                String text = cell.getStringCellValue();
                return text.isEmpty() && cell.getCellType() == CellType.FORMULA ? calculate(cell, evaluator) : new CellValue(text);
            case BLANK:
                return null;
            default:
                return CellValue.getError(0);
        }
    }

    private static CellValue calculate(Cell cell, FormulaEvaluator evaluator) {
        try {
            return evaluator.evaluate(cell);
        } catch (RuntimeException e) {
            return CellValue.getError(0);
        }
    }

    private static void writeValue(DataOutputStream out, Cell cell, CellValue value) throws IOException {
        if (value == null) {
            out.writeByte(' ');
            return;
        }
        switch (value.getCellType()) {
            case NUMERIC:
                CellStyle style = cell.getCellStyle();
                boolean isDate = DateUtil.isADateFormat(style.getDataFormat(), style.getDataFormatString());
                out.writeByte(isDate ? 'd' : 'n');
                out.writeDouble(value.getNumberValue());
                break;
            case BOOLEAN:
                out.writeByte('b');
                out.writeDouble(value.getBooleanValue() ? 1 : 0);
                break;
            case STRING:
                out.writeByte('s');
                out.writeInt(2 * value.getStringValue().length());
                out.writeChars(value.getStringValue());
                break;
            default:
                out.writeByte('e');
        }
    }

    /** A file with one sheet that has these texts, row by row. */
    public static byte[] write(int columns, String[] cells) throws IOException {
        try (HSSFWorkbook workbook = new HSSFWorkbook()) {
            HSSFCellStyle textStyle = workbook.createCellStyle();
            textStyle.setDataFormat(workbook.createDataFormat().getFormat("@"));
            HSSFSheet sheet = workbook.createSheet();
            Row row = null;
            for (int i = 0; i < cells.length; i++) {
                if (i % columns == 0) {
                    row = sheet.createRow(i / columns);
                }
                Cell cell = row.createCell(i % columns);
                cell.setCellStyle(textStyle);
                cell.setCellValue(cells[i]);
            }
            ByteArrayOutputStream file = new ByteArrayOutputStream();
            workbook.write(file);
            return file.toByteArray();
        }
    }
}
