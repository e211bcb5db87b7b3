/*
 * Draws a thread from segments that are made once and used again for every word. addPoint() ends
 * the stroke that _index names at the new point and starts the next segment there; updateLineEnd()
 * then drags the newest stroke along. _index is -1 while there is no point.
 */
#include "dice/views/SharedMinigameLine.h"

#include <cmath>

#include "core/assets/FactoryHelpers.h"
#include "engine/names/Class.h"
#include "engine/tween/Tween.h"
#include "engine/ui/Group.h"

using Segment = SharedMinigameLineSegment;

void Segment::describe(Class<Segment>& c) {
  c.field("_line", &Segment::_line)
      .field("_lineTarget", &Segment::_lineTarget)
      .field("_circle", &Segment::_circle);
}

Ref<Segment> Segment::Make() {
  auto segment = FactoryHelpers::create<Segment>("shared/sharedMinigameLineSegment");
  segment->_group = segment->node().need<Group>();
  return segment;
}

void Segment::setStartPos(Vector position) {
  _line->show();
  _line->setAnchored(position);
  _circle->setAnchored(position);
  updateLineEnd(position);  // not where it led in the word before
}

void Segment::updateLineEnd(Vector position) {
  _lineTarget->setAnchored(position);
  const Vector way = position - _line->anchored();
  // The stroke is turned about its start and stretched to the end: 30 to the right and 40 up give
  // 53.13 degrees and a length of 50. The factor turns radians into degrees.
  _line->setAngles({0, 0, std::atan2(way.y, way.x) * 57.29578f});
  _line->setSizeDelta({way.length(), _line->sizeDelta().y});
}

void Segment::fadeTo(float alpha) {
  // A segment may be taken for a new word while it still fades from the last one.
  Tween::Stop(_group);
  Tween::Fade(_group, alpha, 0.5f);
}

void SharedMinigameLine::describe(Class<SharedMinigameLine>&) {}

Ref<SharedMinigameLine> SharedMinigameLine::Make(Node& parent) {
  auto line = FactoryHelpers::create<SharedMinigameLine>("shared/sharedMinigameLine");
  line->node().setParent(&parent);
  while (line->_segments.size() < 16)
    line->_segments.emplace_back(Segment::Make())->node().setParent(&line->node());
  return line;
}

void SharedMinigameLine::addPoint(Vector position) {
  if (size_t(_index + 1) == _segments.size()) _index = -1;
  // Before _index moves on, or the stroke would stay where the finger last was instead of reaching
  // the new point.
  updateLineEnd(position);
  Segment& next = *_segments[size_t(++_index)];
  next.animateIn();
  next.setStartPos(position);
}

void SharedMinigameLine::updateLineEnd(Vector position) {
  if (_index >= 0) _segments[size_t(_index)]->updateLineEnd(position);
}

void SharedMinigameLine::clear() {
  // Ends at -1, the empty state, so a second call does nothing.
  for (; _index >= 0; --_index) _segments[size_t(_index)]->animateOut();
}
