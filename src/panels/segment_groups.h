// The menu of groups of a segment: objects that go together in it.
#pragma once

class qvMenu;

void fillGroupMenu(qvMenu& menu, bool offersSoftGroups); // for the segment that is shown
void chooseGrouping(int item);
