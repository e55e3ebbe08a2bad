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

const heardIn = ({ title, props }: TimelineClip) => wordsIn(asHeard(props?.heardText ?? title))

/** The runs of spoken words that are mostly these, in this order. */
const runsOf = (heard: readonly string[], spoken: readonly TranscriptWord[]) =>
  spoken.flatMap((_, from) =>
    heard.filter((word, i) => spoken[from + i]?.text === word).length > heard.length / 2
      ? [spoken.slice(from, from + heard.length)]
      : [],
  )

/** Where the words of a caption are said now, nearest to where it stands, and how far that is away. */
function saidNow(pieces: readonly TimelineClip[], spoken: readonly TranscriptWord[]) {
  const [start, end] = [Math.min(...pieces.map((clip) => clip.start)), Math.max(...pieces.map(clipEnd))]
  const places = runsOf(heardIn(pieces[0]!), spoken).map((words) => ({
    words,
    by: words[0]!.start / 1000 - start,
  }))
  const [nearest] = places.sort((a, b) => Math.abs(a.by) - Math.abs(b.by))
  if (!nearest) return null
  const middle = (start + end) / 2
  // Its beginning may have been cut away.
  const isThere =
    middle > nearest.words[0]!.start / 1000 && middle < nearest.words.at(-1)!.end / 1000 + IN_TIME
  return isThere || Math.abs(nearest.by) <= IN_TIME ? { ...nearest, by: 0 } : nearest
}

/** So many words before or after a caption tell whether it is the same speech, heard otherwise this time. */
const TELLING = 8

/** Captions that somebody has corrected, as they stand beside what is said now, and the words that they say. */
export function correctedCaptions(made: readonly TimelineClip[], spoken: readonly TranscriptWord[]) {
  const clips: TimelineClip[] = []
  const words = new Set<TranscriptWord>()
  const inOrder = made.toSorted((one, other) => one.start - other.start)
  const lines = [...groupedBy(inOrder, ({ id }) => uncutId(id)).values()]
  const heard = lines.map(([first]) => heardIn(first!))
  /** Another recording may have taken the place of the one that said it. */
  const isOfOldSpeech = (line: number) => {
    const [before, after] = [heard.slice(0, line), heard.slice(line + 1)].map((lines) => lines.flat())
    const around = [before!.slice(-TELLING), after!.slice(0, TELLING)].filter(({ length }) => length > 0)
    return around.length > 0 && around.every((run) => runsOf(run, spoken).length === 0)
  }
  for (const [line, pieces] of lines.entries()) {
    if (!pieces.some(isCorrected)) continue
    const now = saidNow(pieces, spoken)
    if (!now && isOfOldSpeech(line)) continue
    for (const word of now?.words ?? []) words.add(word)
    clips.push(...pieces.map((clip) => (now?.by ? { ...clip, start: clip.start + now.by } : clip)))
  }
  return { clips, words }
}
