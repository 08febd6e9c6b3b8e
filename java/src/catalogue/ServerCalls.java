package catalogue;

import java.sql.Connection;
import java.sql.SQLException;
import java.util.concurrent.Callable;
import java.util.concurrent.ExecutionException;
import java.util.concurrent.ExecutorService;
import java.util.concurrent.Executors;
import java.util.concurrent.Future;
import java.util.concurrent.ThreadFactory;
import java.util.concurrent.TimeUnit;
import java.util.concurrent.TimeoutException;
import org.h2.api.ErrorCode;

/**
 * The calls of one connection to a server. A thread of its own makes them one after the other, so that the program can
 * serve its windows when an answer takes long. As long as the server can be reached, that may take any time.
 */
final class ServerCalls {
    private static final int SOON_MILLIS = 300;
    private static final int PATIENCE_MILLIS = 10_000;
    private static final String NO_CONNECTION = "08000";
    private static final String REFUSED_BY_SERVER = "08004";

    private static final ThreadFactory THREADS = task -> {
        Thread thread = new Thread(task, "database server");
        thread.setDaemon(true);
        return thread;
    };

    private final ExecutorService thread = Executors.newSingleThreadExecutor(THREADS);
    /** Connects once more; fails when the server cannot be reached. */
    private final Callable<Object> probe;
    /** None while it is being made. */
    private volatile Connection connection;
    private volatile boolean abandoned;

    ServerCalls(Callable<Object> probe) {
        this.probe = probe;
    }

    static boolean areNeededFor(String url) {
        return !url.startsWith("jdbc:h2:") || url.startsWith("jdbc:h2:ssl:");
    }

    void use(Connection connection) {
        this.connection = connection;
    }

    /** The answer, or a {@link Pending} one when it does not come soon. */
    Object ask(Callable<Object> call) throws SQLException {
        if (abandoned) {
            throw noAnswer();
        }
        return new Pending(thread.submit(call)).await(SOON_MILLIS);
    }

    boolean isAbandoned() {
        return abandoned;
    }

    void end() {
        thread.shutdown();
    }

    private static SQLException noAnswer() {
        return new SQLException("The server does not answer", NO_CONNECTION);
    }

    private void abandon() {
        abandoned = true;
        thread.shutdown();
        try {
            if (connection != null) {
                connection.abort(task -> THREADS.newThread(task).start());
            }
        } catch (SQLException | AbstractMethodError e) {
            // Its thread ends when the system gives the connection up.
        }
    }

    /** What the server has not answered yet. */
    public final class Pending {
        private final Future<Object> answer;
        private Future<Object> probing;
        private long since = System.nanoTime();

        private Pending(Future<Object> answer) {
            this.answer = answer;
        }

        /** The answer, or this object again when there is none within the time. */
        public Object await(int millis) throws SQLException {
            try {
                return answer.get(millis, TimeUnit.MILLISECONDS);
            } catch (TimeoutException e) {
                if (!isServerThere()) {
                    giveUp();
                    throw noAnswer();
                }
                return this;
            } catch (ExecutionException e) {
                if (e.getCause() instanceof SQLException failure) {
                    throw failure;
                }
                throw new SQLException(e.getCause());
            } catch (InterruptedException e) {
                throw new SQLException(e);
            }
        }

        public void giveUp() {
            abandon();
        }

        /** A server that refuses the login, or has no room for one more, is there. */
        private static boolean isAnswer(Throwable failure) {
            if (failure instanceof SQLException e && e.getErrorCode() != ErrorCode.CONNECTION_BROKEN_1) {
                String state = String.valueOf(e.getSQLState());
                return !state.startsWith("08") || state.equals(REFUSED_BY_SERVER);
            }
            return false;
        }

        /** Asks it now and then; until it has had time to answer that, it counts as there. */
        private boolean isServerThere() {
            boolean isTimeOver = System.nanoTime() - since > TimeUnit.MILLISECONDS.toNanos(PATIENCE_MILLIS);
            if (probing == null) {
                if (isTimeOver && connection != null) {
                    ExecutorService other = Executors.newSingleThreadExecutor(THREADS);
                    probing = other.submit(probe);
                    other.shutdown();
                    since = System.nanoTime();
                }
                return !isTimeOver || connection != null;
            }
            if (!probing.isDone()) {
                return !isTimeOver;
            }
            try {
                probing.get();
            } catch (ExecutionException e) {
                if (!isAnswer(e.getCause())) {
                    return false;
                }
            } catch (InterruptedException e) {
                return false;
            }
            probing = null;
            since = System.nanoTime();
            return true;
        }
    }
}
