package catalogue;

/** Tells whether a class can be found, so that a missing jar is reported at the start and not in the middle of work. */
public final class Probe {
    private Probe() {}

    public static boolean hasClass(String name) {
        try {
            Class.forName(name, false, Probe.class.getClassLoader());
            return true;
        } catch (ClassNotFoundException e) {
            return false;
        }
    }
}
