# The rules that hold for every library, program and test of the project. Each folder makes one call.

set(CMAKE_CXX_STANDARD 20)
set(CMAKE_CXX_STANDARD_REQUIRED ON)
set(CMAKE_CXX_EXTENSIONS OFF)
set(CMAKE_AUTOMOC ON)
set(CMAKE_POSITION_INDEPENDENT_CODE ON)
# The host and the library each contain a copy of the lower folders. Hidden symbols keep the two apart.
set(CMAKE_CXX_VISIBILITY_PRESET hidden)
set(CMAKE_C_VISIBILITY_PRESET hidden)
set(CMAKE_VISIBILITY_INLINES_HIDDEN ON)
set(CMAKE_RUNTIME_OUTPUT_DIRECTORY "${CMAKE_BINARY_DIR}/bin")
set(CMAKE_LIBRARY_OUTPUT_DIRECTORY "${CMAKE_BINARY_DIR}/bin")

if(NOT CMAKE_BUILD_TYPE)
  set(CMAKE_BUILD_TYPE RelWithDebInfo)
endif()
set(CMAKE_CXX_FLAGS_RELWITHDEBINFO "-O2 -g1")
set(CMAKE_C_FLAGS_RELWITHDEBINFO "-O2 -g1")

find_package(Qt6 6.4 REQUIRED COMPONENTS Core Gui Widgets PrintSupport Network Sql Pdf PdfWidgets Test)
find_package(ZLIB REQUIRED)
find_package(TIFF REQUIRED)
find_package(GIF REQUIRED)
find_package(Threads REQUIRED)
find_package(GTest REQUIRED)
find_package(benchmark REQUIRED)
if(NOT JAVA_HOME)
  file(GLOB JAVA_HOME /usr/lib/jvm/java-17-openjdk-*)
endif()
find_package(JNI REQUIRED COMPONENTS JVM)
find_package(PkgConfig REQUIRED)
pkg_check_modules(LIBZIP REQUIRED IMPORTED_TARGET libzip)
pkg_check_modules(LIBXSLT REQUIRED IMPORTED_TARGET libxslt libxml-2.0)
pkg_check_modules(LIBCURL REQUIRED IMPORTED_TARGET libcurl)
find_library(LIBGCRYPT gcrypt REQUIRED)

find_program(CCACHE ccache)
if(CCACHE)
  set(launcher env CCACHE_BASEDIR=${CMAKE_SOURCE_DIR} CCACHE_NOHASHDIR=1 CCACHE_PCH_EXTSUM=1
      CCACHE_SLOPPINESS=pch_defines,time_macros,include_file_mtime,include_file_ctime ${CCACHE})
  set(CMAKE_C_COMPILER_LAUNCHER ${launcher})
  set(CMAKE_CXX_COMPILER_LAUNCHER ${launcher})
endif()

add_compile_options(-Wall -Wextra -Wno-unused-parameter -Wno-missing-field-initializers -Winvalid-pch)
set(CMAKE_COMPILE_WARNING_AS_ERROR ON)
add_compile_definitions(QT_NO_CAST_TO_ASCII QT_NO_KEYWORDS QT_NO_FOREACH)
add_link_options(-Wl,--no-undefined -Wl,--as-needed)

# Empty libraries that precompile the headers nearly every file uses; all targets share them.
function(catalogue_precompiled name header)
  add_library(${name} STATIC "${CMAKE_SOURCE_DIR}/cmake/empty.cpp")
  target_link_libraries(${name} PRIVATE ${ARGN})
  target_include_directories(${name} PRIVATE "${CMAKE_SOURCE_DIR}/cmake")
  target_precompile_headers(${name} PRIVATE "<${header}>")
  set_target_properties(${name} PROPERTIES AUTOMOC OFF)
  # The compiler never writes the same precompiled file twice. By this sum ccache knows it again in other folders.
  file(GLOB headers "${CMAKE_SOURCE_DIR}/cmake/*_headers.h")
  set(sum "${CMAKE_CXX_COMPILER_VERSION} ${Qt6_VERSION} ${header}")
  foreach(file ${headers} "${CMAKE_SOURCE_DIR}/cmake/CatalogueTargets.cmake")
    file(SHA256 "${file}" digest)
    string(APPEND sum " ${digest}")
    set_property(DIRECTORY APPEND PROPERTY CMAKE_CONFIGURE_DEPENDS "${file}")
  endforeach()
  file(CONFIGURE OUTPUT "${CMAKE_BINARY_DIR}/CMakeFiles/${name}.dir/cmake_pch.hxx.gch.sum" CONTENT "${sum}")
endfunction()
catalogue_precompiled(core_headers core_headers.h Qt6::Gui)
catalogue_precompiled(gui_headers gui_headers.h Qt6::Widgets)
catalogue_precompiled(test_headers test_headers.h Qt6::Widgets GTest::gtest)

# CMake runs moc again only when a file changes that it knew before. This wakes it for files that are new in the folder.
function(catalogue_wake_moc name sources)
  if(NOT "${sources}" STREQUAL "${${name}_known_sources}")
    file(REMOVE "${CMAKE_CURRENT_BINARY_DIR}/${name}_autogen/timestamp")
    set(${name}_known_sources "${sources}" CACHE INTERNAL "")
  endif()
endfunction()

# Several sources at a time go to the compiler as one file: a full build takes a third of the time. Names in unnamed
# namespaces are therefore seen by the neighbours too.
set(CMAKE_UNITY_BUILD ON)
set(CMAKE_UNITY_BUILD_BATCH_SIZE 10)
add_compile_options($<$<COMPILE_LANGUAGE:CXX>:-Wno-subobject-linkage>)

# Makes the headers of the current folder, and only these, visible to whoever links the target. A wrong include does not
# build.
function(catalogue_headers name)
  cmake_path(RELATIVE_PATH CMAKE_CURRENT_SOURCE_DIR BASE_DIRECTORY "${CMAKE_SOURCE_DIR}/src" OUTPUT_VARIABLE folder)
  set(link "${CMAKE_BINARY_DIR}/include/${name}/${folder}")
  cmake_path(GET link PARENT_PATH parent)
  file(MAKE_DIRECTORY "${parent}")
  file(CREATE_LINK "${CMAKE_CURRENT_SOURCE_DIR}" "${link}" SYMBOLIC)
  target_include_directories(${name} PUBLIC "${CMAKE_BINARY_DIR}/include/${name}")
endfunction()

# catalogue_library(<folder> [WIDGETS] [PUBLIC <targets>...] [PRIVATE <targets>...])
# Makes a static library of all sources directly in the current folder. Only with WIDGETS may it use forms.
function(catalogue_library name)
  cmake_parse_arguments(arg "WIDGETS" "" "PUBLIC;PRIVATE" ${ARGN})
  file(GLOB sources CONFIGURE_DEPENDS *.cpp *.h *.qrc)
  add_library(${name} STATIC ${sources})
  catalogue_wake_moc(${name} "${sources}")
  set_target_properties(${name} PROPERTIES AUTORCC ON)
  catalogue_headers(${name})
  target_link_libraries(${name} PUBLIC ${arg_PUBLIC} PRIVATE ${arg_PRIVATE})
  if(arg_WIDGETS)
    target_link_libraries(${name} PUBLIC Qt6::Widgets)
    target_precompile_headers(${name} REUSE_FROM gui_headers)
  else()
    target_link_libraries(${name} PUBLIC Qt6::Gui)
    target_precompile_headers(${name} REUSE_FROM core_headers)
  endif()
endfunction()

# catalogue_version(<target>)
# Writes the text beside a program or library that tells its version and product.
function(catalogue_version name)
  file(GENERATE OUTPUT "$<TARGET_FILE:${name}>.version" CONTENT "${PROJECT_VERSION}\nMachine Catalogue\n")
endfunction()

# catalogue_test_runs(<name> <count> <command>...)
# Runs a test program, with a time limit. When it takes long, several runs at the same time share its tests: <name>,
# <name>_2 and so on.
function(catalogue_test_runs name count)
  foreach(run RANGE 1 ${count})
    set(test ${name})
    if(run GREATER 1)
      set(test ${name}_${run})
    endif()
    math(EXPR index "${run} - 1")
    add_test(NAME ${test} COMMAND ${ARGN})
    set_tests_properties(${test} PROPERTIES TIMEOUT 300 ENVIRONMENT
      "QT_QPA_PLATFORM=offscreen;LC_ALL=C.UTF-8;TZ=UTC;GTEST_TOTAL_SHARDS=${count};GTEST_SHARD_INDEX=${index}")
  endforeach()
endfunction()

# catalogue_test(<folder> <targets>... [RUNS <count>])
# Makes the test program test_<folder> of all sources in the current folder.
function(catalogue_test name)
  cmake_parse_arguments(PARSE_ARGV 1 arg "" "RUNS" "")
  if(NOT arg_RUNS)
    set(arg_RUNS 1)
  endif()
  file(GLOB sources CONFIGURE_DEPENDS *.cpp *.h)
  add_executable(test_${name} ${sources})
  catalogue_wake_moc(test_${name} "${sources}")
  target_include_directories(test_${name} PRIVATE "${CMAKE_SOURCE_DIR}/tests")
  target_compile_definitions(test_${name} PRIVATE
    SOURCE_DIR="${CMAKE_SOURCE_DIR}" BUILD_DIR="${CMAKE_BINARY_DIR}")
  target_link_libraries(test_${name} PRIVATE ${arg_UNPARSED_ARGUMENTS} test_support)
  target_precompile_headers(test_${name} REUSE_FROM test_headers)
  catalogue_test_runs(${name} ${arg_RUNS} test_${name})
endfunction()
