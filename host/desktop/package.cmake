# CPack makes the Debian package with this.
set(CPACK_GENERATOR DEB)
set(CPACK_CMAKE_GENERATOR "@CMAKE_GENERATOR@")
set(CPACK_INSTALL_CMAKE_PROJECTS "@CMAKE_BINARY_DIR@;@PROJECT_NAME@;ALL;/")
set(CPACK_PACKAGE_DIRECTORY "@CMAKE_BINARY_DIR@/package")
set(CPACK_SET_DESTDIR ON)
set(CPACK_INSTALL_PREFIX /usr)
set(CPACK_STRIP_FILES ON)

set(CPACK_PACKAGE_NAME machine-catalogue)
set(CPACK_PACKAGE_FILE_NAME machine-catalogue)
string(TIMESTAMP built "%Y%m%d%H%M" UTC) # a newer one replaces what is installed
set(CPACK_PACKAGE_VERSION "@PROJECT_VERSION@+${built}")
set(CPACK_PACKAGE_CONTACT "Machine Catalogue <root@localhost>")
set(CPACK_PACKAGE_DESCRIPTION_SUMMARY "find the parts, drawings and documents of a machine")
set(CPACK_PACKAGE_DESCRIPTION "Opens the catalogues of a machine manufacturer, and writes them.")
set(CPACK_DEBIAN_PACKAGE_SECTION misc)
set(CPACK_DEBIAN_COMPRESSION_TYPE xz)

set(CPACK_DEBIAN_PACKAGE_SHLIBDEPS ON) # the libraries that the programs link
file(READ "@CMAKE_SOURCE_DIR@/tools/packages.txt" packages)
string(REGEX REPLACE ".*\n#[^\n]*\n|\n$" "" packages "${packages}") # the last list there
string(REPLACE "\n" ", " CPACK_DEBIAN_PACKAGE_DEPENDS "${packages}")
set(CPACK_DEBIAN_PACKAGE_RECOMMENDS "cups-client, libjtds-java, libmariadb-java, pkexec")
set(CPACK_DEBIAN_PACKAGE_SUGGESTS libreoffice-writer)
