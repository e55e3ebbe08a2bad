import { getOrMake } from '@/common/basics'
import type { TimelineClip } from './clip'
import type { EditorState } from './editorState'
import type { MediaItem } from './media'
import type { TimelineTrack } from './track'

export interface Footage {
  /** What was filmed. */
  medium: MediaItem
  /** The second of it with which the clip's own file begins. */
  offset: number
}

const byIds = new WeakMap<object, ReadonlyMap<string, unknown>>()

const byId = <Item extends { id: string }>(media: readonly Item[]) =>
  getOrMake(byIds, media, () => new Map(media.map((item) => [item.id, item]))) as ReadonlyMap<string, Item>

/** What a clip plays. */
export const mediumOf = <Item extends { id: string }>(
  { mediaId }: Pick<TimelineClip, 'mediaId'>,
  media: readonly Item[],
) => byId(media).get(mediaId ?? '')

/** Whether a clip still plays the film of a medium that it played, which may have been copied or written anew since. */
export function playsSame(media: readonly MediaItem[], was: TimelineClip, now: TimelineClip): boolean {
  if (now.mediaId !== was.mediaId) return false
  // Not every saved clip names its own file, as one on the screen does.
  if ((now.path ?? was.path) === was.path) return true
  const { original_path, originalPath } = mediumOf(now, media) ?? {}
  return Boolean(was.path) && [original_path, originalPath].includes(was.path)
}

/**
 * The footage of a clip: of one that plays a short or sharp piece, or a piece of a piece, what that was cut from.
 * Whoever needs the very pictures of its file names the pieces that still have them.
 */
export function footageOf(
  { mediaId }: Pick<TimelineClip, 'mediaId'>,
  media: readonly MediaItem[],
  isFollowed: (piece: MediaItem) => boolean = () => true,
): Footage | null {
  const items = byId(media)
  const seen = new Set<string>()
  let medium = items.get(mediaId ?? '')
  if (!medium) return null
  let offset = 0
  for (;;) {
    seen.add(medium.id)
    const whole = items.get(medium.excerptOf ?? '')
    if (!whole || seen.has(whole.id) || !isFollowed(medium)) return { medium, offset }
    offset += medium.excerptStartS ?? 0
    medium = whole
  }
}

type Film = Pick<EditorState, 'tracks' | 'compositions' | 'activeCompositionId'>

/** Every clip of a film, also those of nested compositions, each once. */
export const clipsOfFilm = (film: Film): TimelineClip[] => tracksOfFilm(film).flatMap(({ clips }) => clips)

export const tracksOfFilm = ({ tracks, compositions, activeCompositionId }: Film): TimelineTrack[] =>
  [tracks, ...compositions.filter(({ id }) => id !== activeCompositionId).map((inner) => inner.tracks)].flat()
