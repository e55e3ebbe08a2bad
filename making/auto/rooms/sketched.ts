import type { Shot } from '@/making/script'
import { readShot, type Seen } from '../prompts/seen'
import type { AutoVideoManifest } from '../records'

/** Grey models are people in a place: they can show no animal, no choir, no hand and no thing. */
const isSketchable = ({ shot, about, people, speaker, isTurnedRound }: Seen): boolean =>
  about !== null &&
  !isTurnedRound &&
  people.includes(about) &&
  !people.some(({ animal, heads }) => animal || heads) &&
  !shot.others &&
  shot.viewpoint !== 'pov' &&
  (shot.framing === 'close' ? speaker !== null : shot.framing !== 'detail')

/** What a sketch has of the description of its shot; null for a shot that none can show. */
export const sketchedOf = (seen: Seen): string | null =>
  isSketchable(seen)
    ? [
        seen.shot.framing,
        seen.shot.viewpoint,
        seen.shot.angle,
        seen.shot.facing,
        ...seen.people.map(({ id }) => id),
      ].join(' ')
    : null

/** The sketch of a shot that shows what the script says now; those of earlier versions have everybody in them. */
export function sketchOf(
  shot: Shot,
  { storyboard, sketchFiles }: Pick<AutoVideoManifest, 'storyboard' | 'sketchFiles'>,
) {
  const sketch = sketchFiles?.[shot.id]
  return sketch?.shows && sketch.shows === sketchedOf(readShot(shot, storyboard!)) ? sketch : undefined
}
