#include "serialstart/chapter_tree.h"

#include "moc_chapter_tree.cpp"
