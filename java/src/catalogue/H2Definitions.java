package catalogue;

import java.sql.SQLException;
import java.util.regex.Matcher;
import java.util.regex.Pattern;
import org.h2.api.ErrorCode;
import org.h2.message.DbException;
import org.h2.mvstore.Cursor;
import org.h2.mvstore.DataUtils;
import org.h2.mvstore.MVMap;
import org.h2.mvstore.MVStore;
import org.h2.mvstore.MVStoreException;
import org.h2.mvstore.tx.VersionedValueType;
import org.h2.mvstore.type.LongDataType;
import org.h2.result.RowFactory;
import org.h2.result.SearchRow;
import org.h2.table.Column;
import org.h2.value.CompareMode;
import org.h2.value.TypeInfo;
import org.h2.value.ValueVarchar;
import org.h2.value.VersionedValue;

/**
 * What the file of a database defines. H2 carries that out when it opens the file, and it can be a program of whoever made
 * the file: a trigger with its source, a linked table, a function that writes files. So it is read before, without H2's
 * own opening, and only what can run nothing is let through: tables with plain values as defaults, their keys and indexes,
 * users and their rights, settings that are numbers. That is all this program makes, and what customers add to it.
 */
final class H2Definitions {
    private static final String NAME = "(?:U&)?\"[^\"]*+\"";
    private static final String TABLE = NAME + "\\." + NAME;
    private static final String TEXT = "(?:U&)?'(?:[^']|'')*+'";
    private static final String COMMENT = "(?: COMMENT " + TEXT + ")?";
    private static final String TYPE = "(?:(?:CHARACTER|BINARY)(?: VARYING| LARGE OBJECT)?|VARCHAR_IGNORECASE|BOOLEAN|TINYINT"
            + "|SMALLINT|INTEGER|BIGINT|DECIMAL|NUMERIC|DECFLOAT|FLOAT|REAL|DOUBLE PRECISION|DATE|TIMESTAMP|TIME|UUID)"
            + "(?:\\(\\d+(?:, \\d+)?\\))?(?: WITH TIME ZONE)?";
    private static final String VALUE = "(?:NULL|TRUE|FALSE|CURRENT_DATE|CURRENT_TIMESTAMP|LOCALTIMESTAMP|-?\\d+(?:\\.\\d+)?"
            + "|(?:DATE |TIME |TIMESTAMP )?" + TEXT + ")";
    private static final String COLUMN = NAME + " " + TYPE
            + "(?: DEFAULT " + VALUE + "| GENERATED (?:ALWAYS|BY DEFAULT) AS IDENTITY SEQUENCE " + TABLE + ")?"
            + "(?: SELECTIVITY \\d+)?" + COMMENT + "(?: NOT NULL)?";
    private static final String KEY = NAME + "(?: DESC)?(?: NULLS (?:FIRST|LAST))?";
    private static final String KEYS = "\\(" + KEY + "(?:, " + KEY + ")*+\\)";
    private static final String INDEX = "(?: INDEX " + TABLE + ")?";
    private static final Pattern HARMLESS = Pattern.compile(String.join(
            "|",
            "SET COLLATION [\\w ]++",
            "SET (?:CACHE_SIZE|CREATE_BUILD|DB_CLOSE_DELAY|DEFAULT_LOCK_TIMEOUT|DEFAULT_TABLE_TYPE|IGNORECASE"
                    + "|MAX_LENGTH_INPLACE_LOB|MAX_MEMORY_ROWS|MAX_MEMORY_UNDO|MAX_OPERATION_MEMORY|RETENTION_TIME"
                    + "|TRACE_MAX_FILE_SIZE|WRITE_DELAY) -?\\d+",
            "CREATE USER IF NOT EXISTS " + NAME + " SALT '\\w*+' HASH '\\w*+'(?: ADMIN)?",
            "CREATE ROLE " + NAME,
            "GRANT (?:" + NAME + "|[A-Z, ]+ ON (?:SCHEMA " + NAME + "|" + TABLE + ")) TO " + NAME,
            "CREATE SCHEMA IF NOT EXISTS " + NAME + " AUTHORIZATION " + NAME,
            "CREATE SEQUENCE " + TABLE + "[\\w -]*+",
            "CREATE (?:CACHED|MEMORY) TABLE " + TABLE + COMMENT
                    + "\\(\\s*+" + COLUMN + "(?:,\\s*+" + COLUMN + ")*+\\s*+\\)",
            "CREATE (?:PRIMARY KEY|(?:UNIQUE )?INDEX) " + TABLE + " ON " + TABLE + KEYS,
            "ALTER TABLE " + TABLE + " ADD CONSTRAINT " + TABLE + " (?:PRIMARY KEY|UNIQUE|FOREIGN KEY)" + KEYS + INDEX
                    + "(?: REFERENCES " + TABLE + KEYS + INDEX + "[A-Z ]*+)?"));
    /** How a definition begins, as far as its name. */
    private static final Pattern BEGINNING = Pattern.compile("[^\"]{0,100}+(?:\"[^\"]{0,100}\"(?:\\.(?:U&)?)?){0,2}");

    private H2Definitions() {}

    /** Raises for the file of a database that H2 must not open. */
    static void check(String file, String password) throws SQLException {
        try (MVStore store = H2File.builder(file, password).readOnly().open()) {
            if (store.hasMap("table.0")) {
                check(openDefinitions(store).cursor(null));
            }
        } catch (MVStoreException e) {
            throw DbException.get(getErrorCode(e, !password.isEmpty()), e, file);
        }
    }

    /** The map as H2 opens it: other types could read other things in it. */
    private static MVMap<Long, VersionedValue<SearchRow>> openDefinitions(MVStore store) {
        Column[] columns = {
            new Column("ID", TypeInfo.TYPE_INTEGER),
            new Column("HEAD", TypeInfo.TYPE_INTEGER),
            new Column("TYPE", TypeInfo.TYPE_INTEGER),
            new Column("SQL", TypeInfo.TYPE_VARCHAR)
        };
        RowFactory rows = RowFactory.getRowFactory()
                .createRowFactory(null, CompareMode.getInstance(null, 0), null, columns, null, false);
        return store.openMap(
                "table.0",
                new MVMap.Builder<Long, VersionedValue<SearchRow>>()
                        .keyType(LongDataType.INSTANCE)
                        .valueType(new VersionedValueType<>(rows.getRowDataType())));
    }

    /** A program that ended in a transaction has left two states of a definition. Each of them can be the one that counts. */
    private static void check(Cursor<Long, VersionedValue<SearchRow>> definitions) throws SQLException {
        while (definitions.hasNext()) {
            definitions.next();
            check(definitions.getValue().getCurrentValue());
            check(definitions.getValue().getCommittedValue());
        }
    }

    private static void check(SearchRow definition) throws SQLException {
        if (definition == null) {
            return;
        }
        String sql = definition.getValue(3) instanceof ValueVarchar text ? text.getString() : "";
        if (!HARMLESS.matcher(sql).matches()) {
            Matcher beginning = BEGINNING.matcher(sql);
            throw new SQLException(
                    beginning.lookingAt() ? beginning.group() : "", null, ErrorCode.ACCESS_DENIED_TO_CLASS_1);
        }
    }

    /** As H2 itself tells why it cannot open a file. */
    private static int getErrorCode(MVStoreException e, boolean isEncrypted) {
        return switch (e.getErrorCode()) {
            case DataUtils.ERROR_FILE_LOCKED -> ErrorCode.DATABASE_ALREADY_OPEN_1;
            case DataUtils.ERROR_READING_FAILED -> ErrorCode.IO_EXCEPTION_1;
            case DataUtils.ERROR_UNSUPPORTED_FORMAT -> ErrorCode.FILE_VERSION_ERROR_1;
            default -> isEncrypted ? ErrorCode.FILE_ENCRYPTION_ERROR_1 : ErrorCode.FILE_CORRUPTED_1;
        };
    }
}
