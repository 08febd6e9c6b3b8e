import java.sql.Connection;
import java.sql.DriverManager;
import java.sql.Statement;

/** Replaces the rows of tables by those of another database, with one statement for each. Prints the milliseconds. */
class PlainCopy {
    public static void main(String[] arguments) throws Exception {
        try (Connection connection = DriverManager.getConnection(arguments[1], "cv", "qz");
             Statement statement = connection.createStatement()) {
            long milliseconds = 0;
            for (int i = 2; i < arguments.length; i++) {
                String table = arguments[i];
                statement.execute("truncate table " + table);
                statement.execute("create local temporary linked table source('org.h2.Driver', '" + arguments[0]
                        + "', 'cv', 'qz', '" + table + "') readonly");
                long start = System.nanoTime();
                statement.execute("insert into " + table + " select * from source");
                milliseconds += (System.nanoTime() - start) / 1000000;
                statement.execute("drop table source");
            }
            System.out.println(milliseconds);
        }
    }
}
