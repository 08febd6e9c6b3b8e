import java.lang.management.ManagementFactory;
import java.lang.management.ThreadMXBean;
import java.sql.Connection;
import java.sql.DriverManager;
import java.sql.PreparedStatement;
import java.sql.ResultSet;

/** Looks the rows of bench_xml_update.cpp up and updates them. Prints the milliseconds of processor time. */
class PlainUpdate {
    public static void main(String[] arguments) throws Exception {
        int count = Integer.parseInt(arguments[1]);
        String[] columns = arguments[2].split(",");
        String where = " where k_vari = ? and k_ver = ? and k_lfdnr = ?";
        try (Connection connection = DriverManager.getConnection(arguments[0], "cv", "qz");
             PreparedStatement find = connection.prepareStatement("select top 1 1 from katalog" + where);
             PreparedStatement update = connection.prepareStatement(
                     "update katalog set " + String.join(" = ?, ", columns) + " = ?" + where)) {
            connection.setAutoCommit(false);
            run(find, update, count, columns); // as in the other program, what is measured is not the first run
            connection.commit();
            ThreadMXBean clock = ManagementFactory.getThreadMXBean();
            long start = clock.getCurrentThreadCpuTime();
            run(find, update, count, columns);
            connection.commit();
            System.out.println((clock.getCurrentThreadCpuTime() - start) / 1000000);
        }
    }

    private static void run(PreparedStatement find, PreparedStatement update, int count, String[] columns)
            throws Exception {
        for (int i = 0; i < count; i++) {
            String[] key = {"ASSEMBLY" + i / 50, "00", String.valueOf(i % 50 + 10000)};
            for (int k = 0; k < key.length; k++) {
                find.setString(k + 1, key[k]);
                update.setString(columns.length + k + 1, key[k]);
            }
            try (ResultSet found = find.executeQuery()) {
                if (!found.next()) {
                    throw new IllegalStateException("a row is missing");
                }
            }
            for (int k = 0; k < columns.length; k++) {
                String column = columns[k];
                update.setString(k + 1, column.equals("K_VARI") ? key[0] : column.equals("K_VER") ? key[1]
                        : column.equals("K_LFDNR") ? key[2] : String.valueOf(i % 7));
            }
            update.executeUpdate();
        }
    }
}
