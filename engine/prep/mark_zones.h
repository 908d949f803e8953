// Zones that hold nothing but a line of marks: "..." or a dash between paragraphs.
#ifndef DORVANE_ENGINE_PREP_MARK_ZONES_H_
#define DORVANE_ENGINE_PREP_MARK_ZONES_H_

namespace dorvane {

// Puts them into the text that they stand in. Only there are they known from dirt.
void MarkZonesJoinText();

}  // namespace dorvane

#endif  // DORVANE_ENGINE_PREP_MARK_ZONES_H_
