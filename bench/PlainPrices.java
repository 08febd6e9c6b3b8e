import java.lang.management.ManagementFactory;
import java.lang.management.ThreadMXBean;
import java.sql.Connection;
import java.sql.DriverManager;
import java.sql.PreparedStatement;

/** Inserts the rows of bench_import.cpp. Prints the milliseconds of processor time. */
class PlainPrices {
    public static void main(String[] arguments) throws Exception {
        int count = Integer.parseInt(arguments[1]);
        try (Connection connection = DriverManager.getConnection(arguments[0], "cv", "qz")) {
            connection.createStatement().execute("delete from preise");
            connection.setAutoCommit(false);
            ThreadMXBean clock = ManagementFactory.getThreadMXBean();
            long start = clock.getCurrentThreadCpuTime();
            String sql = "insert into preise (p_matnr,p_mver,p_wkz,p_idkey,p_eorderno,p_preis,t_stamp) values (?,?,?,?,?,?,?)";
            try (PreparedStatement statement = connection.prepareStatement(sql)) {
                for (int i = 0; i < count; i++) {
                    String[] values = {"T" + i, "", "EUR", "DE", "", i + ".50", "60000000"};
                    for (int k = 0; k < values.length; k++) {
                        statement.setString(k + 1, values[k]);
                    }
                    statement.executeUpdate();
                }
            }
            connection.commit();
            System.out.println((clock.getCurrentThreadCpuTime() - start) / 1000000);
        }
    }
}
