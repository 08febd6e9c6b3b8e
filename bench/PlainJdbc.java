import java.lang.management.ManagementFactory;
import java.lang.management.ThreadMXBean;
import java.sql.Connection;
import java.sql.DriverManager;
import java.sql.PreparedStatement;
import java.sql.ResultSet;
import java.util.function.LongSupplier;

/**
 * The statements of bench_dbbackends.cpp in plain Java. Prints the milliseconds for inserting and for reading: of processor
 * time, or of all time for a server, where waiting counts.
 */
class PlainJdbc {
    public static void main(String[] arguments) throws Exception {
        String url = arguments[0];
        int inserted = Integer.parseInt(arguments[3]);
        int read = Integer.parseInt(arguments[4]);
        boolean isServer = !url.startsWith("jdbc:h2:");
        try (Connection connection = DriverManager.getConnection(url, arguments[1], arguments[2])) {
            connection.createStatement().execute("delete from katalog");
            connection.setAutoCommit(false);
            ThreadMXBean thread = ManagementFactory.getThreadMXBean();
            LongSupplier clock = isServer ? System::nanoTime : thread::getCurrentThreadCpuTime;
            insert(connection, inserted, read);
            connection.commit();
            long start = clock.getAsLong();
            insert(connection, 0, inserted);
            connection.commit();
            System.out.println((clock.getAsLong() - start) / 1000000);

            start = clock.getAsLong();
            long length = 0;
            try (ResultSet rows = connection.createStatement().executeQuery("select * from katalog")) {
                int columns = rows.getMetaData().getColumnCount();
                while (rows.next()) {
                    for (int i = 1; i <= columns; i++) {
                        length += rows.getString(i).length();
                    }
                }
            }
            System.out.println((clock.getAsLong() - start) / 1000000);
            if (length == 0) {
                throw new IllegalStateException("nothing was read");
            }
        }
    }

    private static void insert(Connection connection, int first, int last) throws Exception {
        String sql = "insert into katalog (k_vari,k_ver,k_lfdnr,k_sach,k_sver,k_art,k_pos,k_ebene,k_matnr,k_mver,k_menge,"
                + "k_mengeart,k_bestflag,t_stamp,k_seqnr) values (?,?,?,?,?,?,?,?,?,?,?,?,?,?,?)";
        try (PreparedStatement statement = connection.prepareStatement(sql)) {
            for (int i = first; i < last; i++) {
                String[] values = {"ASSEMBLY" + i / 50, "00", String.valueOf(i % 50 + 10000), "ASSEMBLY" + i, "00", "0",
                    String.valueOf(i % 50), "PARTS", "4711-" + i, "00", String.valueOf(i % 7), "PCS", "1", "60000000",
                    String.valueOf(i % 50)};
                for (int k = 0; k < values.length; k++) {
                    statement.setString(k + 1, values[k]);
                }
                statement.addBatch();
                if ((i + 1) % 1000 == 0) {
                    statement.executeBatch();
                }
            }
            statement.executeBatch();
        }
    }
}
