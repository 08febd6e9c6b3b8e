package catalogue;

import java.sql.Connection;
import java.sql.SQLException;
import org.h2.engine.Database;
import org.h2.engine.Right;
import org.h2.engine.SessionLocal;
import org.h2.engine.User;
import org.h2.jdbc.JdbcConnection;
import org.h2.message.DbException;
import org.h2.schema.Schema;

/**
 * While it is open, the user of an H2 connection may read all tables and do nothing else. A select can contain more than
 * reading: people write their own, and H2 has functions that write files and statements within others that delete rows.
 * The rights are never stored. An H2 server has its own; there this does nothing.
 */
final class H2Reading implements AutoCloseable {
    private final SessionLocal session;
    private final User user;

    H2Reading(Connection connection) {
        session = getSession(connection);
        user = session == null ? null : session.getUser();
        if (user != null) {
            user.setAdmin(false);
        }
    }

    /** To be called for every connection. */
    static void prepare(Connection connection) {
        SessionLocal session = getSession(connection);
        if (session != null) {
            Database database = session.getDatabase();
            Schema tables = database.getMainSchema();
            User user = session.getUser();
            user.grantRight(tables, new Right(database, 0, user, Right.SELECT, tables));
        }
    }

    /** Raises for more than one statement: every user may change the own password. */
    void checkSingle(String sql) throws SQLException {
        try {
            if (session != null && sql.indexOf(';') >= 0) {
                session.prepare(sql);
            }
        } catch (DbException e) {
            throw DbException.toSQLException(e);
        }
    }

    @Override
    public void close() {
        if (user != null) {
            user.setAdmin(true);
        }
    }

    private static SessionLocal getSession(Connection connection) {
        return connection instanceof JdbcConnection h2 && h2.getSession() instanceof SessionLocal session ? session : null;
    }
}
