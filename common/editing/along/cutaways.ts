import { clipEnd, isSameTime } from '@/common/project'
import { isHeldOnFilm } from '../ops/pictureBelow'
import { beginningOf, opensFilm, takeBelow } from './film/beginning'
import { shifted, throughFilm, withPicture, withWords } from './film/fitted'
import { mostShared, sharing } from './film/leaders'
import { coversAll, isOfFilm, movedWith, picturesUnder } from './film/pictures'
import type { Rule } from './rule'

/** Cutaways are shorter, and go whole with their picture. */
export const TAKE_S = 6

/** Other films, photos and logos above the film. */
export const cutaways: Rule = {
  /** They are somebody's choice: none is gone with its picture, it waits at the cut. */
  byHand(clip, film) {
    if (opensFilm(clip, film)) return throughFilm(clip, film)
    const take = takeBelow(clip, film)
    // What is pinned to something is there for as long as that.
    const held = isHeldOnFilm(clip)
      ? (take ?? film.piecesAt(clip).find(({ left }) => mostShared(clip, left)))
      : undefined
    const shown = held && withWords(clip, held)
    if (shown) return shown
    // What lies exactly over a take would cover the next picture.
    const isOver = take && isSameTime(take.from, clip.start) && isSameTime(take.to, clipEnd(clip))
    const fitted = isOver && take.left.length > 0 ? withPicture(clip, take) : clip
    if (!isSameTime(fitted.duration, clip.duration)) return fitted
    // What begins with its picture goes on doing so, however much of that is cut off or comes back.
    const first = film.piecesAt(clip).find(({ from }) => isSameTime(from, clip.start))?.left[0]
    const begun = first ? first.now.start - clip.start : beginningOf(clip, film)?.by
    const by = begun ?? film.whereNow(clip.start).time - clip.start
    return throughFilm(clip, film, by) ?? shifted(clip, by)
  },
  byWords(clip, film) {
    const below = picturesUnder(clip, film.picturesAt(clip), isHeldOnFilm(clip))
    const { own } = below
    // Somebody who was filmed at the same time goes on saying what the picture shows.
    const isBoth =
      own && clip.type === 'video' && (clip.duration > TAKE_S || (coversAll(clip, own) && !clip.early))
    if (!isBoth && isOfFilm(clip, below, film)) return throughFilm(clip, film)
    const moved = movedWith(clip, below, film)
    if (moved || !own) return moved ?? throughFilm(clip, film, beginningOf(clip, film)?.by) ?? clip
    if (own.left.length === 0) return coversAll(clip, own) ? null : clip
    // Over several pieces of it, it would have to be cut, too.
    if (isBoth && sharing(own.left)(clip).length > 1) return clip
    return (isBoth || isHeldOnFilm(clip) ? withWords(clip, own) : null) ?? withPicture(clip, own)
  },
}
