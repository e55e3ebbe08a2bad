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
  /(?<!\p{L})(?:clear(?!ly)|clean|delete|remove|empty|wipe|reset|replace|start over|lösch|leer|entfern|ersetz|neu anfangen)/iu
const TRACK = /(?<!\p{L})(?:tracks?|spur(?:en)?)(?!\p{L})/iu
const ALL =
  /(?<!\p{L})(?:main(?: ?track)?|hauptspur|v1|timeline|everything|alles|(?:all|old|existing|previous|alle|alte[nr]?|vorhandene[nr]?|bisherige[nr]?)\s+(?:clips?|tracks?|spuren|cut|edit|film|schnitt)|start over|neu anfangen)(?!\p{L})/iu
const NOT = /(?<!\p{L})(?:not|never|keep|nicht|kein\p{L}*|bleib\p{L}*)(?!\p{L})|n't/iu

/** "clear track [Main Trak]", "Empty [Main Track]", "alles löschen": unread, the old cut would stand in front of the new one. */
export function mayClear({ kind, names: [name = ''], rest, isDoubtful }: PlanLine, draft: Draft): boolean {
  if (kind === 'clear track') return !draft.track(name) && !usualTrack(name)
  if ((kind !== null && kind !== 'Spur') || isDoubtful) return false
  const [all = '', track = name] = /\[([^\]]+)\]/.exec(rest) ?? []
  const around = rest.replace(all, ' ')
  const isMain = track ? draft.track(track) === draft.state.tracks.find(isMainTrack) : ALL.test(around)
  const empties = EMPTIES.test(around) || (all !== '' && TRACK.test(around))
  return isMain && empties && !NOT.test(around)
}
