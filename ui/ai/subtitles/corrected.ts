import { groupedBy } from '@/common/basics'
import { asHeard, captionTitle, type TranscriptWord } from '@/common/captions'
import { clipEnd, inTimeOrder, type TimelineClip, uncutId } from '@/common/project'
import { textOf, wordsIn } from '@/common/text'

/** Those of before only have their names to compare with, and runs write some in capitals. */
function isCorrected(clip: TimelineClip): boolean {
  const { title, props = {} } = clip
  if (props.heardText !== undefined) return props.heardText !== textOf(clip)
  return title !== undefined && title.toLowerCase() !== captionTitle(textOf(clip)).toLowerCase()
}

const heardIn = ({ title, props }: TimelineClip) => wordsIn(asHeard(props?.heardText ?? title))

/** Single words are said in every recording. */
const threesIn = (words: readonly string[]) => words.slice(2).map((_, i) => words.slice(i, i + 3).join(' '))

/** Whether captions were made for a recording that has given way to another one since. */
function areOfOtherSpeech(made: readonly TimelineClip[], spoken: readonly TranscriptWord[]) {
  const said = new Set(threesIn(spoken.map(({ text }) => text)))
  const heard = threesIn(inTimeOrder([...made]).flatMap(heardIn))
  return heard.filter((words) => said.has(words)).length < heard.length / 4
}

/** Seconds; what somebody has set by eye stays so. */
const IN_TIME = 0.5

/** Where the words of a caption are said now, nearest to where it stands, and how far that is away. */
function saidNow(pieces: readonly TimelineClip[], spoken: readonly TranscriptWord[]) {
  const [start, end] = [Math.min(...pieces.map((clip) => clip.start)), Math.max(...pieces.map(clipEnd))]
  const heard = heardIn(pieces[0]!)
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
  const isOtherSpeech = areOfOtherSpeech(made, spoken)
  const clips: TimelineClip[] = []
  const words = new Set<TranscriptWord>()
  for (const pieces of groupedBy(made, ({ id }) => uncutId(id)).values()) {
    if (!pieces.some(isCorrected)) continue
    const now = saidNow(pieces, spoken)
    if (isOtherSpeech && now.words.length === 0) continue
    for (const word of now.words) words.add(word)
    clips.push(...pieces.map((clip) => (now.by ? { ...clip, start: clip.start + now.by } : clip)))
  }
  return { clips, words, isOtherSpeech }
}
