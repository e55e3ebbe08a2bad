import { isMainTrack, type MediaItem } from '@/common/project'
import type { Draft } from './draft'
import { allNamedIn, clipsNamed } from './names'
import { endOfCut, mainClips, usualTrack } from './parts'
import { placeInFilm } from './pictures'
import type { PlanLine } from './read'

const NEAR_S = 0.5

const RANGE = /\d\s?(?:s\p{L}*\.?)?\s?(?:-|—|to|bis|for|für)\s?\d/iu

/** "target 1.mp4, 0:02–0:08" is no line of a plan, but speaks of a piece of a video. */
export const isPiece = ({ kind, isDoubtful, rest }: PlanLine, sources: readonly MediaItem[]) =>
  kind === null && !isDoubtful && RANGE.test(rest) && allNamedIn(sources, ({ name }) => name, rest).length > 0

const EMPTIES =
  /(?<!\p{L})(?:clear(?!ly)|clean|delete|remove|empty|wipe|reset|replace|discard|overwrite|start (?:over|anew|fresh)|scratch|lösch|leer|entfern|ersetz|zurücksetz|verwerf|überschreib|neu anfangen|von vorn)/iu
const TRACK = /(?<!\p{L})(?:tracks?|spur(?:en)?)(?!\p{L})/iu
const NOT = /(?<!\p{L})(?:not|never|keep|nicht|kein\p{L}*|bleib\p{L}*)(?!\p{L})|n't/iu

/** "clear track [Main Trak]", "Empty [Main Track]", "alles löschen": unread, the old cut would stand in front of the new one. */
function mayClear({ kind, names: [name = ''], rest, isDoubtful }: PlanLine, draft: Draft): boolean {
  if (kind === 'clear track') return !draft.track(name) && !usualTrack(name)
  if ((kind !== null && kind !== 'Spur') || isDoubtful) return false
  const [all = '', track = name] = /\[([^\]]+)\]/.exec(rest) ?? []
  const around = rest.replace(all, ' ')
  const isMain = !track || draft.track(track) === draft.state.tracks.find(isMainTrack)
  return isMain && (EMPTIES.test(around) || (all !== '' && TRACK.test(around))) && !NOT.test(around)
}

/** The pieces that are laid one behind the other, each with the time that its line gives it. */
const piecesOf = (lines: readonly PlanLine[], draft: Draft) =>
  lines.flatMap((line) => {
    const place = placeInFilm(line, draft)
    return place ? [{ line, at: place.at }] : []
  })

/** Pieces for the middle of the cut that is there: as a film of their own, or behind it, they are not what is meant. */
export function piecesWithin(lines: readonly PlanLine[], draft: Draft): PlanLine[] {
  const pieces = piecesOf(lines, draft)
  const [first = 0, last = 0] = [Math.min, Math.max].map((of) => of(...pieces.map(({ at = 0 }) => at)))
  const isWithin = first > NEAR_S && last < endOfCut(draft.state) - NEAR_S
  return isWithin && !lines.some((line) => mayClear(line, draft)) ? pieces.map(({ line }) => line) : []
}

/**
 * Whether new clips may take the place of the cut that is there, though no line clears it: somebody speaks of that, or
 * lists the whole film anew, from its beginning or with the same names.
 */
export function mayBeNewCut(lines: readonly PlanLine[], draft: Draft): boolean {
  const old = mainClips(draft.state).flatMap((clip) =>
    draft.isOfRuns(clip) && !clip.isEnding ? { clip } : [],
  )
  if (old.length === 0) return false
  const pieces = piecesOf(lines, draft)
  // What follows the film begins where its ending does.
  const end = endOfCut(draft.state)
  const isFromStart = pieces.some(({ at }) => at !== undefined && at < end - NEAR_S)
  const listed = pieces.filter(({ line }) => clipsNamed(old, line.names[0]).length > 0)
  return isFromStart || listed.length * 2 > pieces.length || lines.some((line) => mayClear(line, draft))
}
