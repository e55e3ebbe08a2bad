import { groupedBy } from '@/common/basics'
import { asHeard, captionTitle, type TranscriptWord } from '@/common/captions'
import { clipEnd, type TimelineClip, uncutId } from '@/common/project'
import { textOf, wordsIn } from '@/common/text'

/** Those of before only have their names to compare with, and runs write some in capitals. */
function isCorrected(clip: TimelineClip): boolean {
  const { title, props = {} } = clip
  if (props.heardText !== undefined) return props.heardText !== textOf(clip)
  return title !== undefined && title.toLowerCase() !== captionTitle(textOf(clip)).toLowerCase()
}

/** Seconds; what somebody has set by eye stays so. */
const IN_TIME = 0.5

/** Where the words of a caption are said now, nearest to where it stands, and how far that is away. */
function saidNow(pieces: readonly TimelineClip[], spoken: readonly TranscriptWord[]) {
  const [first] = pieces as [TimelineClip]
  const [start, end] = [Math.min(...pieces.map((clip) => clip.start)), Math.max(...pieces.map(clipEnd))]
  const heard = wordsIn(asHeard(first.props?.heardText ?? first.title))
  const isSaidFrom = (from: number) =>
    heard.filter((word, i) => spoken[from + i]?.text === word).length > heard.length / 2
  const places = spoken.flatMap((word, from) =>
    isSaidFrom(from)
      ? [{ words: spoken.slice(from, from + heard.length), by: word.start / 1000 - start }]
      : [],
  )
  const [nearest] = places.sort((a, b) => Math.abs(a.by) - Math.abs(b.by))
  if (!nearest) return { words: [], by: 0 }
  const middle = (start + end) / 2
  // Its beginning may have been cut away.
  const isThere =
    middle > nearest.words[0]!.start / 1000 && middle < nearest.words.at(-1)!.end / 1000 + IN_TIME
  return isThere || Math.abs(nearest.by) <= IN_TIME ? { ...nearest, by: 0 } : nearest
}

/** Captions that somebody has corrected, as they stand beside what is said now, and the words that they say. */
export function correctedCaptions(made: readonly TimelineClip[], spoken: readonly TranscriptWord[]) {
  const clips: TimelineClip[] = []
  const words = new Set<TranscriptWord>()
  for (const pieces of groupedBy(made, ({ id }) => uncutId(id)).values()) {
    if (!pieces.some(isCorrected)) continue
    const now = saidNow(pieces, spoken)
    for (const word of now.words) words.add(word)
    clips.push(...pieces.map((clip) => (now.by ? { ...clip, start: clip.start + now.by } : clip)))
  }
  return { clips, words }
}
