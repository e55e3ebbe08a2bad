import { filePathOf } from '@/common/media'
import type { EditorState, MediaItem, TimelineClip } from '@/common/project'
import type { SpokenWord, WordsByMedia } from './request'

const pathsOf = ({ path, originalPath, url, ...item }: MediaItem) =>
  [path, (item as { original_path?: string }).original_path, originalPath, url]
    .map((address) => filePathOf(address))
    .filter(Boolean)

/** Two cameras may both have a C0001.MP4. */
const SAME_LENGTH_S = 0.1
const isSameFilm = (a: MediaItem, b: MediaItem) =>
  a.name.trim() === b.name.trim() &&
  a.duration !== undefined &&
  b.duration !== undefined &&
  Math.abs(a.duration - b.duration) <= SAME_LENGTH_S

const shifted = (words: readonly SpokenWord[], by: number): readonly SpokenWord[] =>
  by ? words.map((word) => ({ ...word, start: word.start - by, end: word.end - by })) : words

/** Finds the words of a clip's source: its own, or those of the same film under another id. */
export function wordsLookup(
  { media }: Pick<EditorState, 'media'>,
  wordsByMedia: WordsByMedia,
): (clip: TimelineClip) => readonly SpokenWord[] {
  const items = new Map(media.map((item) => [item.id, item]))
  const spoken = media.filter(({ id }) => wordsByMedia.get(id)?.length)
  const byPath = new Map<string, string>()
  for (const item of spoken)
    for (const path of pathsOf(item)) if (!byPath.has(path)) byPath.set(path, item.id)

  function wordsOf(id: string, seen: ReadonlySet<string>): readonly SpokenWord[] {
    const own = wordsByMedia.get(id)
    if (own?.length) return own
    const item = items.get(id)
    if (!item || seen.has(id)) return []
    if (item.excerptOf) {
      const whole = wordsOf(item.excerptOf, new Set([...seen, id]))
      if (whole.length > 0) return shifted(whole, item.excerptStartS || 0)
    }
    const same =
      pathsOf(item)
        .map((path) => byPath.get(path))
        .find((found) => found !== undefined) ?? spoken.find((other) => isSameFilm(item, other))?.id
    return (same && wordsByMedia.get(same)) || []
  }
  return ({ mediaId }) => (mediaId ? wordsOf(mediaId, new Set()) : [])
}
