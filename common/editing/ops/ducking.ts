import { clipAudioOf, isSilenced, isTrackAudible, placeOfNested, type SpeechSpan } from '@/common/audio'
import { countPassing, joinedSpans } from '@/common/basics'
import { clipEnd, clipIs, type EditorState, isOfClip, type TimelineClip } from '@/common/project'
import { nestedComposition } from '@/common/timeline'
import { withKeyframes } from './keyframes'
import { clipsWithSounds } from './links'

export interface DuckingParams {
  /** dB, below 0. */
  duckAmount: number
  /** Seconds. */
  attack: number
  release: number
  holdTime: number
}

/** Whose speech lowers music, and how. */
export interface Ducking {
  /** Tracks, and clips that have left these since. */
  dialogTrackId: string | string[]
  params: DuckingParams
}

/** Whether anything is heard of a clip, to which music would give way. */
export const isAudibleClip = (clip: TimelineClip): boolean =>
  clipIs(clip, 'heard') && clip.duration > 0 && !clip.disabled && !isSilenced(clip)

/** Stretches of speech; a pause too short for the music to come back belongs to them. */
function speechSpans(dialogue: TimelineClip[], { attack, release, holdTime }: DuckingParams): SpeechSpan[] {
  const spans = dialogue.map((clip) => [clip.start, clipEnd(clip) + holdTime] as const)
  return joinedSpans(spans, attack + release).map(([from, to]) => ({ from, to }))
}

/** Whether its volume was drawn for it to be low under speech, which it no longer hears by itself then. */
export const isDrawnLow = ({ props, keyframes }: TimelineClip) =>
  props?.duckAmount === 0 && Boolean(keyframes?.volume?.length)

/** Whether nobody has changed by hand how a sound gives way: it is never silent, and each of its levels lasts for a while. */
export const isDuckedOnly = (clip: TimelineClip): boolean =>
  isDrawnLow(clip) &&
  clip.keyframes!.volume!.every(
    ({ value }, at, { [at - 1]: before, [at + 1]: next }) =>
      value !== 0 && (!before || !next || value === before.value || value === next.value),
  )

/** Volume keyframes that lower a music clip under speech and bring it back after. */
function duckingKeyframes(music: TimelineClip, speech: SpeechSpan[], params: DuckingParams) {
  const low = 10 ** (params.duckAmount / 20)
  const { attack, release } = params
  const spans = speech.filter(({ from, to }) => to + release > music.start && from - attack < clipEnd(music))
  if (!spans.length) return []
  const leftAt = (time: number) => {
    const span = spans[countPassing(spans, ({ to }) => to + release < time)]
    if (!span || time < span.from - attack) return 1
    if (time < span.from) return 1 + ((low - 1) * (time - span.from + attack)) / attack
    if (time > span.to) return low + ((1 - low) * (time - span.to)) / release
    return low
  }
  const { volume = 100 } = clipAudioOf(music)
  const corners = spans
    .flatMap(({ from, to }) => [from - attack, from, to, to + release])
    .filter((time) => time > music.start && time < clipEnd(music))
  const times = [music.start, ...corners.sort((a, b) => a - b), clipEnd(music)]
  return [...new Set(times)].map((time) => ({
    time: time - music.start,
    value: Math.round(volume * leftAt(time) * 10) / 10,
    easing: 'linear' as const,
  }))
}

/** Unless somebody has said of a sound that it is no speech. */
const lowersMusic = (clip: TimelineClip) => isAudibleClip(clip) && clip.props?.isSpeech !== false

/** Where something is heard; like speech elsewhere, also beside a track that is heard alone. */
const audibleTracks = ({ tracks, trackControls }: EditorState) =>
  tracks.filter((track) => isTrackAudible(track, tracks, trackControls, false))

const heardIn = (state: EditorState): TimelineClip[] =>
  audibleTracks(state).flatMap(({ clips }) => clips.filter(lowersMusic))

/** What lowers music where a clip is played: that, or what is heard of its composition. */
function heardOf(clip: TimelineClip, state: EditorState): TimelineClip[] {
  const nested = nestedComposition(clip, state.compositions)
  if (!nested) return [clip]
  const placeOf = placeOfNested(clip)
  // One that is nested in itself would be heard for ever.
  const compositions = state.compositions.filter((composition) => composition !== nested)
  return heardIn({ ...state, tracks: nested.tracks })
    .flatMap((inner) => heardOf(inner, { ...state, compositions }))
    .map((inner) => {
      const start = placeOf(inner.start)
      return { ...inner, start, duration: placeOf(clipEnd(inner)) - start }
    })
    .filter(({ duration }) => duration > 0)
}

/** Whether the same clips lower music after an edit that has moved none. */
export function soundsAlike(before: EditorState, after: EditorState): boolean {
  const [was, is] = [audibleTracks(before), audibleTracks(after)]
  const isAlike = (a: TimelineClip, b: TimelineClip) => a === b || lowersMusic(a) === lowersMusic(b)
  const isSame = ({ id, clips }: (typeof was)[number], i: number) =>
    id === is[i]!.id && clips.every((clip, at) => isAlike(clip, is[i]!.clips[at]!))
  return was.length === is.length && was.every(isSame)
}

/** What is heard of those that lower music, and of others that are known to. */
export function spokenFor(
  state: EditorState,
  { dialogTrackId }: Pick<Ducking, 'dialogTrackId'>,
  known?: ReadonlySet<string>,
) {
  const ids = [dialogTrackId].flat()
  const tracks = state.tracks.filter(({ id }) => ids.includes(id))
  const spoken = new Set(tracks.flatMap((track) => clipsWithSounds(state, track)))
  const isNamed = ({ id }: TimelineClip) => known?.has(id) || ids.some((one) => isOfClip(id, one))
  return heardIn(state).flatMap((clip) =>
    heardOf(clip, state).filter((one) => spoken.has(clip) || isNamed(clip) || isNamed(one)),
  )
}

/** Music as it gives way to speech at its full volume, whatever was wished for since that was drawn. */
export function loweredAnew(state: EditorState, music: TimelineClip): TimelineClip {
  const ducking = music.props?.lowUnder as Ducking | undefined
  return ducking ? loweringUnder(spokenFor(state, ducking), ducking)(music) : music
}

/** Music no longer hears by itself who speaks where it is drawn low: it would give way twice. */
export function loweringUnder(spoken: TimelineClip[], lowUnder: Ducking) {
  const spans = speechSpans(spoken, lowUnder.params)
  return (music: TimelineClip) => {
    const levels = duckingKeyframes(music, spans, lowUnder.params)
    const hears = music.props?.isDuckable && levels.length === 0
    const props = hears ? music.props : { ...music.props, duckAmount: 0, lowUnder }
    return withKeyframes({ ...music, props }, 'volume', levels)
  }
}
