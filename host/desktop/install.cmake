# The command, and what desktops need to open project files with the program.
get_filename_component(prefix "${CMAKE_INSTALL_PREFIX}" ABSOLUTE)
set(root "$ENV{DESTDIR}${prefix}")
set(for_all sh -c "umask 022 && exec \"$@\"" sh)
execute_process(COMMAND ${for_all} mkdir -p "${root}/bin" "${root}/lib" "${root}/share/applications"
  "${root}/share/mime/packages" COMMAND_ERROR_IS_FATAL ANY)
file(CREATE_LINK "../${place}/cataloghost" "${root}/bin/cataloghost" SYMBOLIC)
configure_file("${source}/cataloghost.desktop" "${root}/share/applications/cataloghost.desktop" @ONLY
  NO_SOURCE_PERMISSIONS)
configure_file("${source}/cataloghost.xml" "${root}/share/mime/packages/cataloghost.xml" COPYONLY
  NO_SOURCE_PERMISSIONS)
# Desktops that are not installed yet read both folders themselves later, and packages have them read.
if("$ENV{DESTDIR}" STREQUAL "")
  foreach(command "update-desktop-database;${root}/share/applications" "update-mime-database;${root}/share/mime")
    execute_process(COMMAND ${for_all} ${command} RESULT_VARIABLE ignored OUTPUT_QUIET ERROR_QUIET)
  endforeach()
endif()
