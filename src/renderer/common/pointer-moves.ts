/** In milliseconds. Whoever replays a stroke draws one segment per frame, so a fast mouse must not add more points. */
const frameTime = 16

/** Where a pointer has been since its last event, about once per frame. A busy page gets these moves as one event. */
export function movesOf(event: PointerEvent): PointerEvent[] {
  const moves = [event]
  for (const earlier of event.getCoalescedEvents().toReversed())
    if (moves[0]!.timeStamp - earlier.timeStamp >= frameTime) moves.unshift(earlier)
  return moves
}
