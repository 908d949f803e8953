// Zones that hold nothing but marks: "..." or a dash between paragraphs, or the point of an amount.
#ifndef DORVANE_ENGINE_PREP_MARK_ZONES_H_
#define DORVANE_ENGINE_PREP_MARK_ZONES_H_

namespace dorvane {

// Puts them into the text that they stand in. Only there are they known from dirt.
void MarkZonesJoinText();

// The same for a full stop or a comma that has become a zone by itself: narrow letters leave much
// white around those of typed amounts.
void StopZonesJoinText();

}  // namespace dorvane

#endif  // DORVANE_ENGINE_PREP_MARK_ZONES_H_
