import { CUT_TOLERANCE_S, type FoundClip, inTimeOrder, type TimelineClip } from '@/common/project'
import { beginningOf } from './film/beginning'
import { shifted, throughFilm, withPicture } from './film/fitted'
import { movedWith, picturesUnder } from './film/pictures'
import { isMostlyWith } from './film/speakers'
import type { Film, Rule } from './rule'

/** Voices beside the pictures begin where their picture does. */
export const narrators: Rule = {
  byHand(clip, film) {
    const begins = beginningOf(clip, film)
    return begins && (throughFilm(clip, film, begins.by) ?? shifted(clip, begins.by))
  },
  byWords(clip, film) {
    const below = picturesUnder(clip, film.picturesAt(clip), true)
    const moved = movedWith(clip, below, film)
    if (moved || !below.own) return moved ?? undefined
    return below.own.left.length > 0 ? withPicture(clip, below.own) : null
  },
}

type Present = (voice: FoundClip) => TimelineClip | readonly TimelineClip[]
type Placed = Map<string, TimelineClip | null>

/** Who would speak over others now belonged to the picture that is gone. */
export function endOrphans(
  moved: readonly TimelineClip[],
  film: Film,
  places: Placed,
  findVoices: () => FoundClip[],
  present: Present,
) {
  const orphans = moved.filter((clip) => beginningOf(clip, film)?.isOwn === false)
  const others = orphans.length > 0 ? findVoices() : []
  for (const clip of orphans) {
    const speaking = others.filter((one) => one.clip.id !== clip.id).flatMap(present)
    if (isMostlyWith(places.get(clip.id) ?? clip, speaking)) places.set(clip.id, null)
  }
}

/** Those of a track wait until another one has spoken. */
export function speakInTurn(voices: FoundClip[], places: Placed, present: Present) {
  for (const track of new Set(voices.map((voice) => voice.track))) {
    let until = 0
    for (const voice of inTimeOrder(voices.filter((one) => one.track === track).flatMap(present))) {
      const start = Math.max(voice.start, until)
      until = start + voice.duration
      if (start > voice.start + CUT_TOLERANCE_S) places.set(voice.id, { ...voice, start })
    }
  }
}
