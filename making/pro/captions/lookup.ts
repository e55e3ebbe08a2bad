import { takeIn } from '@/common/editing'
import { filePathOf } from '@/common/media'
import { type EditorState, footageOf, type MediaItem, mediumOf, type TimelineClip } from '@/common/project'
import type { SpokenWord, WordsByMedia } from './request'

const pathsOf = ({ path, original_path, originalPath, url }: MediaItem) =>
  [path, original_path, originalPath, url].map(filePathOf).filter(Boolean)

/** Two cameras may both have a C0001.MP4. */
const SAME_LENGTH_S = 0.1
const isSameFilm = (a: MediaItem, b: MediaItem) =>
  a.name.trim() === b.name.trim() &&
  a.duration !== undefined &&
  b.duration !== undefined &&
  Math.abs(a.duration - b.duration) <= SAME_LENGTH_S

const shifted = (words: readonly SpokenWord[], by: number): readonly SpokenWord[] =>
  by ? words.map((word) => ({ ...word, start: word.start - by, end: word.end - by })) : words

/** Tools after which something else is said. */
const SPOKEN_ANEW = ['lipsync', 'translate']

export function isSpokenAnew(clip: Pick<TimelineClip, 'mediaId'>, media: readonly MediaItem[]): boolean {
  const change = footageOf(clip, media)?.medium.changeOf
  return change !== undefined && (SPOKEN_ANEW.includes(change.tool) || isSpokenAnew(change, media))
}

/** Finds the words of a clip's source: its own, or those of what was filmed, whichever file it plays of that. */
export function wordsLookup(
  { media }: Pick<EditorState, 'media'>,
  wordsByMedia: WordsByMedia,
): (clip: TimelineClip) => readonly SpokenWord[] {
  const spoken = media.filter(({ id }) => wordsByMedia.get(id)?.length)
  const ownOf = (id: string | null | undefined) => wordsByMedia.get(id ?? '') ?? []
  function wordsOf(item: MediaItem): readonly SpokenWord[] {
    const paths = pathsOf(item)
    const same =
      spoken.find((other) => pathsOf(other).some((path) => paths.includes(path))) ??
      spoken.find((other) => isSameFilm(item, other))
    return ownOf(item.id).length > 0 ? ownOf(item.id) : ownOf(same?.id)
  }
  return (clip) => {
    if (ownOf(clip.mediaId).length > 0) return ownOf(clip.mediaId)
    const { id, begins } = takeIn(isSpokenAnew(clip, media) ? { ...clip, takeOf: undefined } : clip, media)
    const filmed = mediumOf({ mediaId: id }, media)
    return filmed ? shifted(wordsOf(filmed), begins) : []
  }
}
