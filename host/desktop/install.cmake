# The command, and what desktops need to open project files with the program.
get_filename_component(prefix "${CMAKE_INSTALL_PREFIX}" ABSOLUTE)
set(root "$ENV{DESTDIR}${prefix}")
file(MAKE_DIRECTORY "${root}/bin")
file(CREATE_LINK "../${place}/cataloghost" "${root}/bin/cataloghost" SYMBOLIC)
configure_file("${source}/cataloghost.desktop" "${root}/share/applications/cataloghost.desktop" @ONLY)
configure_file("${source}/cataloghost.xml" "${root}/share/mime/packages/cataloghost.xml" COPYONLY)
# Desktops that are not installed yet read both folders themselves later.
foreach(command "update-desktop-database;${root}/share/applications" "update-mime-database;${root}/share/mime")
  execute_process(COMMAND ${command} RESULT_VARIABLE ignored OUTPUT_QUIET ERROR_QUIET)
endforeach()
