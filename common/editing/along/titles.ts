import { CUT_TOLERANCE_S, clipEnd, isSameTime, type TimelineClip, type TimelineTrack } from '@/common/project'
import { isHeldOnFilm } from '../ops/pictureBelow'
import { beginningOf, opensFilm, takeBelow } from './film/beginning'
import { shifted, shownAgain, throughFilm, withPicture, withWords } from './film/fitted'
import { type Leader, mostShared, shiftOf } from './film/leaders'
import { coversAll, isOfFilm, movedWith, picturesUnder, reachOf } from './film/pictures'
import { narrators } from './narrators'
import type { Film, Rule } from './rule'

/** Where each picture has a name, words at the same height begin with the next one or the one before, too. */
function isName(clip: TimelineClip, own: Leader, { pictures }: Film, { clips }: TimelineTrack) {
  const beside = pictures.filter(({ from, to }) => isSameTime(from, own.to) || isSameTime(to, own.from))
  const isWith = ({ from }: Leader) =>
    clips.some(({ start, props }) => isSameTime(start, from) && props?.posY === clip.props?.posY)
  return isSameTime(clip.start, own.from) && beside.some(isWith)
}

/** Other words at the very beginning or end of the film are its own: how far these were moved. */
function shiftWithFilm(clip: TimelineClip, own: Leader, film: Film, track: TimelineTrack) {
  const isFirst = clip.start < CUT_TOLERANCE_S
  const isAtEdge = isFirst || clipEnd(clip) > film.end - CUT_TOLERANCE_S
  if (!isAtEdge || (clip.type !== 'text' && clip.type !== 'graphic')) return null
  const isCut = own.left.length > 0 && shiftOf(own) === null
  if (film.rows.has(clip.id) || isName(clip, own, film, track) || (isCut && coversAll(clip, own))) return null
  return isFirst ? 0 : film.behind
}

/** Whether a clip is there for as long as what it names: one of several in a row, or held on it. */
const isShownWith = (clip: TimelineClip, { rows }: Film) => rows.has(clip.id) || isHeldOnFilm(clip)

/** Words and drawings over a picture are nothing without it: titles, names, stickers, shapes. */
export const titles: Rule = {
  byHand(clip, film) {
    const reach = reachOf(clip)
    // The film's own title stays at its beginning.
    if (opensFilm(clip, film, reach)) return throughFilm(clip, film)
    const own = takeBelow(clip, film, reach)
    if (!own) return narrators.byHand(clip, film)
    const by = shiftOf(own)
    if (by !== null) return shifted(shownAgain(clip, own), by)
    if (!mostShared(clip, own.left)) return null
    return isShownWith(clip, film) ? withWords(clip, own) : withPicture(clip, own)
  },
  byWords(clip, film, track) {
    const below = picturesUnder(clip, film.picturesAt(clip), clip.type === 'text')
    if (isOfFilm(clip, below, film)) return throughFilm(clip, film)
    const { own } = below
    const by = own ? shiftWithFilm(clip, own, film, track) : null
    if (own && by !== null) {
      const isThere = !isSameTime(by, 0) || own.left.some(({ now }) => isSameTime(now.start, own.from))
      return isThere ? shifted(shownAgain(clip, own), by) : clip
    }
    const moved = movedWith(clip, below, film)
    if (moved || !own) return moved ?? throughFilm(clip, film, beginningOf(clip, film)?.by) ?? clip
    if (own.left.length === 0) return null
    return isShownWith(clip, film) ? withWords(clip, own) : withPicture(clip, own)
  },
}
