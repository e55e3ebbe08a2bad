import { searchable } from '@/common/basics'
import { captionTitle, newCaptionTrack, type Transcript, type TranscriptWord } from '@/common/captions'
import { cutClip, type EditorAction } from '@/common/editing'
import { clipEnd, type TimelineClip, type TimelineTrack } from '@/common/project'
import { wordsIn } from '@/common/text'

const isCaptionTrack = ({ type, name, locked }: TimelineTrack) =>
  type === 'text' && name.includes('Untertitel') && !locked

/** A caption that finds its place taken would go to the track's end, far from where it is said. */
const hasRoom = (track: TimelineTrack, clips: readonly TimelineClip[]) =>
  !track.clips.some((other) =>
    clips.some((clip) => clip.start < clipEnd(other) && other.start < clipEnd(clip)),
  )

/** Remembers what was heard, so that somebody's correction is known. */
export const madeCaption = (clip: TimelineClip): TimelineClip => ({
  ...clip,
  props: { ...clip.props, heardText: clip.props?.text },
})

/** Captions that were made from what is said carry this in their names; those written by hand don't. */
const isMade = ({ id }: TimelineClip) => id.startsWith('cap_')

/** Those of before only have their names to compare with. */
const isCorrected = ({ title, props = {} }: TimelineClip) =>
  props.heardText === undefined
    ? title !== undefined && title !== captionTitle(String(props.text ?? ''))
    : props.heardText !== props.text

/** The same words are heard and written a little otherwise each time. */
const plain = (text: unknown) => searchable(String(text ?? '')).replace(/[^\p{L}\p{N}\s]/gu, '')

/** Seconds; what somebody has set by eye stays so. */
const IN_TIME = 0.5

/** Where a corrected caption's words are said by now; when nobody says them any more, it stays. */
function followWords(clip: TimelineClip, spoken: readonly TranscriptWord[]): TimelineClip {
  const heard = wordsIn(plain(clip.props?.heardText ?? clip.title))
  const isSaidFrom = (first: number) =>
    heard.filter((word, i) => spoken[first + i]?.text === word).length > heard.length / 2
  const ways = spoken.flatMap(({ start }, i) => (isSaidFrom(i) ? [start / 1000 - clip.start] : []))
  const [way = 0] = ways.sort((a, b) => Math.abs(a) - Math.abs(b))
  return Math.abs(way) > IN_TIME ? { ...clip, start: clip.start + way } : clip
}

/** One that found its place taken by the one before would go to the track's end. */
const oneByOne = (clips: readonly TimelineClip[]) =>
  clips
    .toSorted((one, other) => one.start - other.start)
    .map((clip, i, { [i + 1]: next }) =>
      next && clip.start < next.start && next.start < clipEnd(clip)
        ? cutClip(clip, next.start, ['', ''])[0]
        : clip,
    )

type Said = Pick<Transcript, 'words' | 'utterances'>
const runsOf = ({ words, utterances }: Said) => (utterances?.length ? utterances : [{ words: words ?? [] }])

/** What no caption says that stays. */
function saidBeside(said: Said, kept: readonly TimelineClip[]): Said {
  const utterances = runsOf(said).flatMap(({ words }) => {
    const runs: TranscriptWord[][] = [[]]
    for (const word of words) {
      const middle = (word.start + word.end) / 2000
      if (kept.some((clip) => clip.start <= middle && middle < clipEnd(clip))) runs.push([])
      else runs.at(-1)!.push(word)
    }
    return runs.filter(({ length }) => length > 0).map((words) => ({ words }))
  })
  return { utterances }
}

/** Captions between those that stay, for the longest time that is free: some are shown longer than they are said. */
const between = (clips: readonly TimelineClip[], kept: readonly TimelineClip[]) =>
  clips.map((clip) => {
    const near = kept.filter((other) => other.start < clipEnd(clip) && clipEnd(other) > clip.start)
    const free = [clip.start, ...near.map(clipEnd)].map((start) => {
      const next = near.filter((other) => clipEnd(other) > start).map((other) => other.start)
      return { start, end: Math.min(clipEnd(clip), ...next) }
    })
    const { start, end } = free.reduce((a, b) => (b.end - b.start > a.end - a.start ? b : a))
    const later = start > clip.start ? cutClip(clip, start)[1] : clip
    return end < clipEnd(clip) ? cutClip(later, end)[0] : later
  })

/** Edits that lay captions on a track for them, each at its time, in place of those that nobody has corrected. */
export function placeCaptions(
  tracks: readonly TimelineTrack[],
  said: Said,
  write: (said: Said) => TimelineClip[],
) {
  const made = tracks.filter(isCaptionTrack).flatMap((track) => track.clips.filter(isMade))
  const spoken = runsOf(said).flatMap(({ words }) =>
    words.map((word) => ({ ...word, text: plain(word.text) })),
  )
  const corrected = made.filter(isCorrected).map((clip) => followWords(clip, spoken))
  const moved = oneByOne(corrected.filter((clip) => !made.includes(clip)))
  const kept = [...corrected.filter((clip) => made.includes(clip)), ...moved]
  const old = made.filter((clip) => !kept.includes(clip))
  const written = between(write(saidBeside(said, kept)), kept)
  const clips = [...written, ...moved]
  const left = tracks.map((track) => ({ ...track, clips: track.clips.filter((clip) => !old.includes(clip)) }))
  const present = left.find((track) => isCaptionTrack(track) && hasRoom(track, clips))
  const track = present ?? newCaptionTrack(tracks)
  const actions: EditorAction[] = clips.map((clip) => ({
    type: 'ADD_CLIP_TO_TRACK',
    payload: { trackId: track.id, clip },
  }))
  if (old.length)
    actions.unshift({
      type: 'DELETE_SELECTED_CLIPS',
      payload: { clipIds: old.map(({ id }) => id), forceRipple: false },
    })
  if (!present) actions.unshift({ type: 'ADD_TRACK', payload: { track, position: 0 } })
  return { trackId: track.id, count: written.length + kept.length, actions }
}
