import {
  asHeard,
  CAPTION_POSITIONS,
  captionAt,
  captionLike,
  captionNear,
  captionsOn,
  isAtTop,
  isForCaptions,
  isFromSpeech,
  languageOn,
  newCaptionTrack,
  type Transcript,
  type TranscriptWord,
  utterancesOf,
} from '@/common/captions'
import { actionWith, cutClip, isClipLocked } from '@/common/editing'
import { clipEnd, type TimelineClip, type TimelineTrack } from '@/common/project'
import { hasRoom } from '@/common/timeline'
import { correctedCaptions } from './corrected'

type Said = Pick<Transcript, 'words' | 'utterances'>

/** Remembers what was heard, so that somebody's correction is known, and in which language. */
export const madeCaption = (clip: TimelineClip, language?: string): TimelineClip => ({
  ...clip,
  props: { ...clip.props, heardText: clip.props?.text, ...(language && { language }) },
})

const wordsOf = (said: Said) => utterancesOf(said).flatMap(({ words }) => words)

const isOpen = (track: TimelineTrack) =>
  track.type === 'text' && isForCaptions(track) && !track.locked && !track.hidden

/** Tracks of captions made from speech that seem to be of another language and don't say so, where none are of this one. */
function doubtfulTracks(tracks: readonly TimelineTrack[], said: Said, language?: string) {
  const written = tracks.filter((track) => isOpen(track) && track.clips.some(isFromSpeech))
  const speaks = written.map((track) => languageOn(track, wordsOf(said), language))
  return speaks.includes('same') ? [] : written.filter((_, i) => speaks[i] === 'seems other')
}

export const areInDoubt = (...heard: Parameters<typeof doubtfulTracks>) => doubtfulTracks(...heard).length > 0

/** Whether all captions came from elsewhere, as from a file: what they say already is not written once more. */
export function areFromElsewhere(tracks: readonly TimelineTrack[]): boolean {
  const captions = tracks.filter(isOpen).flatMap(captionsOn)
  return captions.length > 0 && !captions.some(isFromSpeech)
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

/** What no caption says that stays. */
function saidBeside(
  said: Said,
  kept: readonly TimelineClip[],
  saidByKept: ReadonlySet<TranscriptWord>,
): Said {
  const utterances = utterancesOf(said).flatMap(({ words }) => {
    const runs: TranscriptWord[][] = [[]]
    for (const word of words) {
      const middle = (word.start + word.end) / 2000
      if (saidByKept.has(word) || kept.some((clip) => clip.start <= middle && middle < clipEnd(clip)))
        runs.push([])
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

/** Above captions of another language: at the top of the picture, or right over them where a third one stands there. */
const besideOthers = (clip: TimelineClip, others: readonly TimelineClip[]): TimelineClip => {
  const place = others.some(isAtTop) ? 'lower' : 'top'
  return captionAt(clip, CAPTION_POSITIONS.find(({ id }) => id === place)!)
}

interface Heard {
  said: Said
  language?: string
  /** Captions that seem to be of another language stay. */
  keepsDoubtful?: boolean
  write(said: Said): TimelineClip[]
}

/**
 * Edits that lay captions among those of the same language, each at its time and in the look of those around it, in
 * place of what nobody has corrected.
 */
export function placeCaptions(
  tracks: readonly TimelineTrack[],
  { said, language, keepsDoubtful, write }: Heard,
) {
  const doubtful = keepsDoubtful ? [] : doubtfulTracks(tracks, said, language)
  const own = tracks.filter(
    (track) =>
      doubtful.includes(track) || (isOpen(track) && languageOn(track, wordsOf(said), language) === 'same'),
  )
  const present = own.flatMap(captionsOn)
  const mayGo = (clip: TimelineClip) => isFromSpeech(clip) && !isClipLocked(clip)
  const made = present.filter(mayGo)
  const spoken = wordsOf(said)
  const plainly = spoken.map((word) => ({ ...word, text: asHeard(word.text) }))
  const corrected = correctedCaptions(doubtful.length > 0 ? [] : made, plainly)
  const moved = oneByOne(corrected.clips.filter((clip) => !made.includes(clip)))
  const kept = [...corrected.clips.filter((clip) => made.includes(clip)), ...moved]
  const old = made.filter((clip) => !kept.includes(clip))
  const others = present.filter((clip) => !mayGo(clip))
  const saidByKept = new Set(spoken.filter((_, i) => corrected.words.has(plainly[i]!)))

  const beside = tracks.filter((track) => !track.hidden && !own.includes(track)).flatMap(captionsOn)
  const inLook = (clip: TimelineClip) => {
    const near = captionNear(present, clip.start + clip.duration / 2)
    if (near) return captionLike(clip, near)
    return beside.length > 0 ? besideOthers(clip, beside) : clip
  }
  const stay = [...kept, ...others]
  const written = between(write(saidBeside(said, stay, saidByKept)), stay).map(inLook)
  const clips = [...written, ...moved]
  const left = own.map((track) => ({ ...track, clips: track.clips.filter((clip) => !old.includes(clip)) }))
  // A caption that finds its place taken would go to the track's end, far from where it is said.
  const free = left.find((track) => clips.every((clip) => hasRoom(track.clips, clip)))
  const track = free ?? newCaptionTrack(tracks)
  const clipIds = old.map(({ id }) => id)
  // In one edit, since each looks at the whole film.
  const laying = free
    ? actionWith('UPDATE_TRACK', { trackId: free.id, updates: { clips: [...free.clips, ...clips] } })
    : actionWith('ADD_TRACK', { track: { ...track, clips }, position: 0 })
  // They would come back with what is pulled out of the new recording.
  const isOther = corrected.isOtherSpeech || doubtful.length > 0
  const unsaid = isOther ? own.filter((track) => track.unsaid?.length) : []
  const actions = [
    ...unsaid.map(({ id }) => actionWith('UPDATE_TRACK', { trackId: id, updates: { unsaid: [] } })),
    ...(old.length > 0 ? [actionWith('DELETE_SELECTED_CLIPS', { clipIds, forceRipple: false })] : []),
    laying,
  ]
  return { trackId: track.id, count: written.length + kept.length, actions }
}
