package catalogue;

import java.io.IOException;
import java.nio.channels.FileChannel;
import java.nio.file.Files;
import java.nio.file.LinkOption;
import java.nio.file.OpenOption;
import java.nio.file.Path;
import java.util.HashSet;
import java.util.Set;
import org.h2.store.fs.FilePath;
import org.h2.store.fs.FilePathWrapper;
import org.h2.store.fs.FileUtils;

/**
 * One of the files that a database consists of. The second and all further ones are made when it has grown. Who can write in
 * the folder can put a link there before, and H2 would write into what that leads to.
 */
public final class OwnFile extends FilePathWrapper {
    private static final String SCHEME = "own";

    /** What stands in the place of a file. */
    static final class LinkException extends IOException {
        LinkException(Path link) {
            super(link.toString());
        }
    }

    static void register() {
        FilePath.register(new OwnFile());
    }

    static FilePath of(FilePath file) {
        return file instanceof OwnFile ? file : FilePath.get(SCHEME + ':' + file);
    }

    @Override
    public String getScheme() {
        return SCHEME;
    }

    @Override
    public FileChannel open(String mode) throws IOException {
        if (!name.endsWith(".part")) {
            return super.open(mode);
        }
        Set<OpenOption> options = new HashSet<>(FileUtils.modeToOptions(mode));
        options.add(LinkOption.NOFOLLOW_LINKS);
        Path path = Path.of(getBase().toString());
        try {
            return FileChannel.open(path, options);
        } catch (IOException e) {
            throw Files.isSymbolicLink(path) ? new LinkException(path) : e;
        }
    }
}
