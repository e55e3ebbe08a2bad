import { isMainTrack, type MediaItem } from '@/common/project'
import type { Draft } from './draft'
import { allNamedIn } from './names'
import { usualTrack } from './parts'
import type { PlanLine } from './read'

const RANGE = /\d\s?(?:s\p{L}*\.?)?\s?(?:-|—|to|bis|for|für)\s?\d/iu

/** "target 1.mp4, 0:02–0:08" is no line of a plan, but speaks of a piece of a video. */
export const isPiece = ({ kind, isDoubtful, rest }: PlanLine, sources: readonly MediaItem[]) =>
  kind === null && !isDoubtful && RANGE.test(rest) && allNamedIn(sources, ({ name }) => name, rest).length > 0

const EMPTIES =
  /(?<!\p{L})(?:tracks?|spur(?:en)?|delete|remove|empty|wipe|replace|(?:lösch|leer|entfern|ersetz)\p{L}*)(?!\p{L})/iu
const NOT = /(?<!\p{L})(?:not|never|keep|nicht|kein\p{L}*|bleib\p{L}*)(?!\p{L})|n't/iu

/** "clear track [Main Trak]", "Empty [Main Track]": unread, the old cut would stand in front of the new one. */
export function mayClear({ kind, names: [name = ''], rest, isDoubtful }: PlanLine, draft: Draft): boolean {
  if (kind === 'clear track') return !draft.track(name) && !usualTrack(name)
  if (kind !== null || isDoubtful) return false
  const [all = '', track = ''] = /\[([^\]]+)\]/.exec(rest) ?? []
  const around = rest.replace(all, ' ')
  const isMain = draft.track(track) === draft.state.tracks.find(isMainTrack)
  return isMain && EMPTIES.test(around) && !NOT.test(around)
}
