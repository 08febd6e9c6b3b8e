package catalogue;

import java.sql.PreparedStatement;
import java.sql.ResultSet;
import java.sql.ResultSetMetaData;
import java.sql.SQLException;
import java.sql.Types;
import java.util.Arrays;

/** The rows of a select, handed out in blocks. */
public final class JdbcRows {
    private static final int BLOCK_ROWS = 256;
    private static final int BLOCK_CHARS = 1 << 20;

    private final JdbcSession session;
    private final String sql;
    private final PreparedStatement statement;
    private final ResultSet rows;
    private final boolean[] isBlob;
    /** For each column its name, the number of its type, the name of its type and its size; none once handed out. */
    private String columns;
    private char[] block = new char[1024];
    private int used;

    JdbcRows(JdbcSession session, String sql, PreparedStatement statement) throws SQLException {
        this.session = session;
        this.sql = sql;
        this.statement = statement;
        rows = statement.executeQuery();
        ResultSetMetaData described = rows.getMetaData();
        isBlob = new boolean[described.getColumnCount()];
        StringBuilder text = new StringBuilder();
        for (int i = 0; i < isBlob.length; i++) {
            int type = described.getColumnType(i + 1);
            isBlob[i] = type == Types.BLOB || type == Types.LONGVARBINARY || type == Types.VARBINARY;
            text.append(described.getColumnLabel(i + 1).replace('\t', ' ').replace('\n', ' ')).append('\t');
            text.append(type).append('\t');
            text.append(described.getColumnTypeName(i + 1)).append('\t');
            text.append(described.getColumnDisplaySize(i + 1)).append('\n');
        }
        columns = text.toString();
    }

    /** The next rows; empty at the end. The description of the columns goes before the first. */
    public char[] next() throws SQLException {
        used = 0;
        if (columns != null) {
            add(columns);
            columns = null;
        }
        for (int row = 0; row < BLOCK_ROWS && used < BLOCK_CHARS && rows.next(); row++) {
            for (int i = 0; i < isBlob.length; i++) {
                add(isBlob[i] ? "(BLOB)" : rows.getString(i + 1));
            }
        }
        return Arrays.copyOf(block, used);
    }

    public int count() throws SQLException {
        int row = rows.getRow();
        boolean behindEnd = rows.isAfterLast();
        int count = rows.last() ? rows.getRow() : 0;
        if (behindEnd) {
            rows.afterLast();
        } else if (row == 0) {
            rows.beforeFirst();
        } else {
            rows.absolute(row);
        }
        return count;
    }

    /** Row and column count from 1; null for an empty blob. */
    public byte[] blob(int row, int column) throws SQLException {
        int current = rows.getRow();
        boolean behindEnd = rows.isAfterLast();
        rows.absolute(row);
        byte[] bytes = rows.getBytes(column);
        if (behindEnd) {
            rows.afterLast();
        } else {
            rows.absolute(current);
        }
        return bytes;
    }

    public void close() throws SQLException {
        rows.close();
        session.giveBack(sql, statement);
    }

    private void add(String text) {
        int length = text == null ? 0 : text.length();
        if (used + 2 + length > block.length) {
            block = Arrays.copyOf(block, Math.max(2 * block.length, used + 2 + length));
        }
        block[used++] = (char) (length >>> 16);
        block[used++] = (char) length;
        if (length > 0) {
            text.getChars(0, length, block, used);
            used += length;
        }
    }
}
