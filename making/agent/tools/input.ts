import { isNumber, searchable } from '@/common/basics'
import {
  CUT_TOLERANCE_S,
  type EditorState,
  findClip,
  listedMedia,
  type MediaItem,
  propertyOfClip,
  type TimelineClip,
  type TimelineTrack,
} from '@/common/project'

/** Ends a tool's work with a sentence that tells the model what is wrong. */
export function refuse(message: string): never {
  throw new Error(message)
}

export const isGiven = <Value>(value: Value): value is NonNullable<Value> =>
  value !== undefined && value !== null

export const isText = (value: unknown): value is string => typeof value === 'string'

export const plain = (text: unknown) => searchable(String(text).trim())
/** The name of a file without its folder and ending. */
export const stemOf = (text: string) =>
  plain(text)
    .replace(/^.*[\\/]/, '')
    .replace(/\.\w{2,4}$/, '')

/** Tells of texts whether they have all words of a query. */
export function finder(query: unknown): (...texts: readonly unknown[]) => boolean {
  const words = isText(query) ? searchable(query).split(/\s+/) : []
  return (...texts) => {
    const text = searchable(texts.join(' '))
    return words.every((word) => text.includes(word))
  }
}

/** The clip with its track, the first in track order. */
export const clipNamed = (state: EditorState, clipId: string) =>
  findClip(state.tracks, clipId) ??
  refuse(
    state.graphicDocument
      ? 'this project is a graphic: it has layers, no clips — use update_shape, animate_shape or delete_shape, and gfx_run_command for the rest, such as prop.set with text/content for other words'
      : state.tracks.some(({ id }) => id === clipId)
        ? `clip ${clipId} not found: it is a track — list_state with track_id names its clips, set_track_audio changes how all of them are heard`
        : `clip ${clipId} not found — call list_state for the ids`,
  )

/** A thing by its id, or by its name where no other has that; files also without their ending. */
export function oneNamed<Item extends { id: string; name: string }>(
  items: readonly Item[],
  wanted: string,
  what: string,
  known = listed(items.map(({ id, name }) => `${id} "${name}"`)) || 'none',
): Item {
  const namedBy = (read: (text: string) => string) => items.filter(({ name }) => read(name) === plain(wanted))
  const whole = namedBy(plain)
  const named = whole.length > 0 ? whole : namedBy(stemOf)
  const found = items.find(({ id }) => id === wanted) ?? (named.length === 1 ? named[0] : undefined)
  return found ?? refuse(`${what} ${wanted} not found — known here: ${known}`)
}

export const trackNamed = ({ tracks }: Pick<EditorState, 'tracks'>, wanted: string): TimelineTrack =>
  oneNamed(tracks, wanted, 'track')

export const mediumNamed = ({ media }: Pick<EditorState, 'media'>, wanted: string): MediaItem =>
  media.find(({ id }) => id === wanted) ??
  oneNamed(listedMedia(media), wanted, 'media', 'see list_state.media')

/** A number within its range; notes when it had to be brought there. */
export function clampToRange(
  value: unknown,
  name: string,
  { min = Number.NEGATIVE_INFINITY, max = Number.POSITIVE_INFINITY }: { min?: number; max?: number },
  notes: string[],
): number {
  if (!isNumber(value)) return refuse(`${name} must be a number`)
  const clamped = Math.min(max, Math.max(min, value))
  if (clamped !== value) notes.push(`${name} clamped to ${clamped} (range ${min}..${max})`)
  return clamped
}

/** A sentence for the model, or what it depended on that isn't so. */
export type Note = string | false | null | undefined

export function withWarnings(notes: readonly Note[]) {
  const warnings = notes.filter((note): note is string => Boolean(note))
  return warnings.length > 0 ? { warnings } : {}
}

/** Whoever writes a text anew has to see that this is only its beginning. */
export const beginningOf = (text: string, most: number) =>
  text.length > most ? `${text.slice(0, most)}… (${text.length} letters)` : text

export const listed = (words: Iterable<string>) => [...words].join(', ')

/** Told of a move of anything but texts that another tool was asked for. */
export function howItMoves(clip: TimelineClip): string {
  if (propertyOfClip(clip, 'scale'))
    return 'let it move or zoom by update_clip_prop: scale, posX, posY, rotation or opacity with a value such as {"from": 100, "to": 130}'
  return propertyOfClip(clip, 'volume')
    ? 'let it fade by update_clip_prop: fadeIn and fadeOut in seconds, or volume with a value such as {"to": 30, "start": 10}'
    : 'nothing of it can move'
}

/** Told of a move that a caption was asked for. */
export const captionStands = (clipId: string) =>
  `clip ${clipId} is a caption, which never moves — add_clip makes a text that can.`

/** Told of a fixed value for what has keyframes. */
export const atPlayhead = (names: Iterable<string>) =>
  `${listed(names)} moves over time: it has this value at the playhead`

/** Told of a change that asks for what is there. */
export const UNCHANGED = 'war schon so'

/** Where a piece of a file with a name of its own is in that file; models also count from its beginning, then at both ends. */
export const timeInFile = (
  { isSubclip, subclipIn = 0, subclipOut = 0 }: MediaItem,
  time: number,
  from = time,
): number =>
  isSubclip && (time < subclipIn || (from < subclipIn && subclipIn + time < subclipOut + CUT_TOLERANCE_S))
    ? subclipIn + time
    : time
