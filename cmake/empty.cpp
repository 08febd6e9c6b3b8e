// Gives the libraries that only hold precompiled headers something to compile.
