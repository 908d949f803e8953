// Dust in the white of a table or beside a line reads as a bullet, a quote or a plus sign, and a
// hole that was punched as a large bullet. What tells such marks from printed ones are their
// fellows: bullets, dashes and dots stand in columns or rows of their like, or right beside text.
// Around all of the text there are ticks of a pen, staples and the rims of holes, too.
#ifndef DORVANE_ENGINE_DOCUMENT_LONE_MARKS_H_
#define DORVANE_ENGINE_DOCUMENT_LONE_MARKS_H_

namespace dorvane {

// They leave the lines of the document, before these are analysed.
void DropLoneMarks();

}  // namespace dorvane

#endif  // DORVANE_ENGINE_DOCUMENT_LONE_MARKS_H_
