#pragma once

#include "drawings/hotspot_table.h"
#include "drawings/svg_scene.h"

struct SvgHotspotOptions {
    int widenPercent = 0;        // each place grows by this part of a character's mean width, to the left and right
    int heightenPercent = 0;     // and by this part of its height, up and down
    bool transformByCtm = false; // places are where the text is seen, from the drawing's corner on
    double minFontSize = -1;     // other texts with a known size are left out; -1 is no limit
    double maxFontSize = -1;
    QString removeChars;     // none of these characters stays in a link's text
    QString separatorChars;  // a text is cut at each of these
    bool withShapes = false; // outlines of three to five corners in a group with a class count as well
    bool stripLeadingZeros = false;
    bool useClassAttribute = false; // links are called like the class of their text
    bool byTextChunks = false;      // each line of a text is a link of its own
    QStringList idFilter;           // of the elements directly below the root; empty for all
};

// Makes links of the texts that are seen in a drawing. Places are thousandths of the drawing's units, in the
// coordinates of the text, before the transformations around it. The table is emptied first.
void CreateTextLinks(const SvgScene &scene, THotSpotLinksArray &links, const SvgHotspotOptions &options = {});

// The elements that can carry a link, without those that are hidden. Drawings of the converter "svgmaker" have a text
// for each line, with a "tspan" for each word; elsewhere a text is one.
QList<int> FindLinkTexts(const SvgScene &scene);
