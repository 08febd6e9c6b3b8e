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

    /** So that what the class does once has happened. Without its jar nothing does. */
    static void load(String name) {
        try {
            Class.forName(name);
        } catch (ClassNotFoundException e) {
            // Whoever needs it tells people which jar is missing.
        }
    }
}
