package catalogue;

import java.sql.Connection;
import java.sql.PreparedStatement;
import java.sql.SQLException;
import java.sql.Savepoint;
import java.sql.Statement;
import java.util.ArrayList;
import java.util.Collections;
import java.util.LinkedHashMap;
import java.util.List;
import java.util.Map;
import org.h2.jdbc.JdbcConnection;

/**
 * A connection for a program outside of Java. A call from there costs as much as reading several columns, so values
 * travel in blocks: each as its length in two characters, then its text. What gives an Object gives a
 * {@link ServerCalls.Pending} in its place when a server takes long.
 */
public final class JdbcSession {
    private static final int MAX_IDLE_STATEMENTS = 15;

    private static final int ANSWER_SECONDS = 5;
    private static final int MYSQL_HAS_NO_SAVEPOINTS = 1178;

    private final Connection connection;
    private final boolean isH2;
    /** None for files: they are read and written at once. */
    private final ServerCalls server;
    /** Of the levels from the second on. */
    private final List<Savepoint> savepoints = new ArrayList<>();
    /** Prepared statements that can be used again, by their text; the oldest goes first. */
    private final Map<String, PreparedStatement> idle = Collections.synchronizedMap(new LinkedHashMap<>());

    private JdbcSession(Connection connection, ServerCalls server) throws SQLException {
        this.connection = connection;
        this.server = server;
        isH2 = connection instanceof JdbcConnection;
        H2Reading.prepare(connection);
    }

    public static Object connectTo(String url, String user, String password) throws SQLException {
        if (!ServerCalls.areNeededFor(url)) {
            return new JdbcSession(open(url, user, password), null);
        }
        ServerTrust.install();
        ServerCalls server = new ServerCalls(() -> {
            connect(url, user, password).close();
            return null;
        });
        return server.ask(() -> {
            try {
                Connection connection = open(url, user, password);
                server.use(connection);
                return new JdbcSession(connection, server);
            } catch (SQLException e) {
                server.end();
                throw e;
            }
        });
    }

    private static Connection open(String url, String user, String password) throws SQLException {
        Connection connection = connect(url, user, password);
        if (!H2File.prepare(connection)) {
            connection = connect(url, user, password);
            H2File.prepare(connection);
        }
        return connection;
    }

    private static Connection connect(String url, String user, String password) throws SQLException {
        if (url.startsWith("jdbc:jtds:")) {
            Probe.load("net.sourceforge.jtds.jdbc.Driver"); // it does not announce itself
        }
        return CheckedFile.connect(url, user, password);
    }

    private interface Call {
        Object run() throws SQLException;
    }

    private Object ask(Call call) throws SQLException {
        return server == null ? call.run() : server.ask(call::run);
    }

    public Object execute(String sql) throws SQLException {
        return ask(() -> {
            executeNow(sql);
            return null;
        });
    }

    private void executeNow(String sql) throws SQLException {
        try (Statement statement = connection.createStatement()) {
            statement.execute(sql);
        }
        H2File.keepDeletions(connection);
    }

    /** Runs once for each row of so many values; without values once. A blob is the first parameter. */
    public Object update(String sql, byte[] blob, int columns, char[] values) throws SQLException {
        return ask(() -> {
            updateNow(sql, blob, columns, values);
            return null;
        });
    }

    private void updateNow(String sql, byte[] blob, int columns, char[] values) throws SQLException {
        PreparedStatement statement = take(sql);
        int first = 1;
        if (blob != null) {
            statement.setBytes(first++, blob);
        }
        int position = bind(statement, first, columns, values, 0);
        // H2 gains nothing by a batch, and would try all rows that follow a wrong one.
        boolean inBatch = position < values.length && !isH2;
        while (true) {
            if (inBatch) {
                statement.addBatch();
            } else {
                statement.executeUpdate();
            }
            if (position >= values.length) {
                break;
            }
            position = bind(statement, first, columns, values, position);
        }
        if (inBatch) {
            statement.executeBatch();
        }
        giveBack(sql, statement);
        H2File.keepDeletions(connection);
    }

    /** Gives {@link JdbcRows}. */
    public Object select(String sql, int columns, char[] values) throws SQLException {
        return ask(() -> selectNow(sql, columns, values));
    }

    private JdbcRows selectNow(String sql, int columns, char[] values) throws SQLException {
        try (H2Reading reading = new H2Reading(connection)) {
            reading.checkSingle(sql);
            PreparedStatement statement = take(sql);
            bind(statement, 1, columns, values, 0);
            return new JdbcRows(this, sql, statement);
        }
    }

    /** Level 1 is the transaction, each further level a savepoint in it. */
    public Object begin(int level) throws SQLException {
        return ask(() -> {
            beginNow(level);
            return null;
        });
    }

    private void beginNow(int level) throws SQLException {
        if (level == 1) {
            connection.setAutoCommit(false);
        } else {
            savepoints.add(setSavepoint(level));
        }
    }

    /** None where the tables know no transactions. */
    private Savepoint setSavepoint(int level) throws SQLException {
        try {
            // A name that is used again replaces its savepoint; otherwise a long transaction would gather them.
            return connection.setSavepoint("level" + level);
        } catch (SQLException e) {
            if (e.getErrorCode() == MYSQL_HAS_NO_SAVEPOINTS) {
                return null;
            }
            throw e;
        }
    }

    /** Ends this level and those within. What cannot be committed is rolled back: later changes must not wait in it. */
    public Object end(int level, boolean commit) throws SQLException {
        return ask(() -> {
            endNow(level, commit);
            return null;
        });
    }

    private void endNow(int level, boolean commit) throws SQLException {
        if (level > 1) {
            Savepoint savepoint = savepoints.get(level - 2);
            forget(level);
            if (!commit && savepoint != null) {
                connection.rollback(savepoint);
            }
            return;
        }
        forget(level);
        try {
            if (commit) {
                connection.commit();
            } else {
                connection.rollback();
            }
        } catch (SQLException e) {
            if (commit && !connection.isClosed()) {
                endNow(level, false);
            }
            throw e;
        }
        connection.setAutoCommit(true);
        H2File.keepDeletions(connection);
    }

    private void forget(int level) {
        savepoints.subList(Math.max(0, level - 2), savepoints.size()).clear();
    }

    public boolean isClosed() throws SQLException {
        return connection.isClosed() || (server != null && server.isAbandoned());
    }

    /** Gives this object, or null when the server does not answer. */
    public Object findServer() throws SQLException {
        return ask(() -> answers() ? this : null);
    }

    private boolean answers() throws SQLException {
        try {
            return connection.isValid(ANSWER_SECONDS);
        } catch (AbstractMethodError e) { // a driver from before there was this question
            return answersStatement();
        }
    }

    private boolean answersStatement() {
        try (Statement statement = connection.createStatement()) {
            statement.setQueryTimeout(ANSWER_SECONDS);
            return statement.execute("select 1");
        } catch (SQLException e) {
            return false;
        }
    }

    public String[] idleStatements() {
        return idle.keySet().toArray(new String[0]);
    }

    public Object close() throws SQLException {
        if (server != null && server.isAbandoned()) {
            return null;
        }
        Object answer = ask(() -> {
            H2File.closeReading(connection);
            return null;
        });
        if (server != null) {
            server.end();
        }
        return answer;
    }

    public void closeH2File() {
        H2File.close(connection);
    }

    private static int bind(PreparedStatement statement, int first, int columns, char[] values, int position)
            throws SQLException {
        for (int i = 0; i < columns; i++) {
            int length = values[position] << 16 | values[position + 1];
            statement.setString(first + i, new String(values, position + 2, length));
            position += 2 + length;
        }
        return position;
    }

    /** A statement that fails is not given back. */
    private PreparedStatement take(String sql) throws SQLException {
        PreparedStatement statement = idle.remove(sql);
        return statement != null
                ? statement
                : connection.prepareStatement(
                        sql, java.sql.ResultSet.TYPE_SCROLL_INSENSITIVE, java.sql.ResultSet.CONCUR_READ_ONLY);
    }

    void giveBack(String sql, PreparedStatement statement) throws SQLException {
        synchronized (idle) {
            PreparedStatement same = idle.put(sql, statement);
            if (same != null) {
                same.close();
            }
            if (idle.size() > MAX_IDLE_STATEMENTS) {
                idle.remove(idle.keySet().iterator().next()).close();
            }
        }
    }
}
