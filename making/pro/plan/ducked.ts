import { clipAudioOf } from '@/common/audio'
import { tenths } from '@/common/basics'
import { clipsWithSounds, isAudibleClip, isDuckedOnly, isNamedMusic, trackByPlanName } from '@/common/editing'
import { DUCKING, type PlanDucking } from '@/common/plan'
import {
  clipEnd,
  type EditorState,
  isMainTrack,
  isSfxTrack,
  type TimelineClip,
  type TimelineTrack,
} from '@/common/project'

export const voiceTrack = ({ tracks }: EditorState) =>
  tracks.find(({ clips }) => clips.some(({ runPart }) => runPart === 'voice'))

/** Who speaks beside the film and its music: of several, the one who does so longest. */
function voiceBeside(state: EditorState, musicTrack: string): TimelineTrack | undefined {
  const [film, music] = [state.tracks.find(isMainTrack), trackByPlanName(state, musicTrack)]
  const ofFilm = film ? clipsWithSounds(state, film) : []
  const speaksFor = (track: TimelineTrack) =>
    track.clips
      .filter((clip) => isAudibleClip(clip) && !ofFilm.includes(clip) && !isNamedMusic(clip, track))
      .reduce((sum, { duration }) => sum + duration, 0)
  const others = state.tracks.filter((track) => track !== music && !isSfxTrack(track) && speaksFor(track) > 0)
  return voiceTrack(state) ?? others.toSorted((a, b) => speaksFor(b) - speaksFor(a))[0]
}

/** Who is meant where plans name a voice, or a film that is silent itself: whoever is heard beside its music. */
export function speakingTrack(state: EditorState, { dialogTrack, musicTrack }: PlanDucking): string {
  const film = trackByPlanName(state, dialogTrack)
  const isSilent = film && isMainTrack(film) && !clipsWithSounds(state, film).some(isAudibleClip)
  const isVoice = !film && dialogTrack === 'Voice'
  return ((isSilent || isVoice) && voiceBeside(state, musicTrack)?.name) || dialogTrack
}

/** Seconds that music stays low beside who speaks. */
const BESIDE = 0.5

/** Whether music was also low where only the film itself speaks. */
const gaveWayToFilm = ({ start, keyframes }: TimelineClip, said: readonly TimelineClip[], lowest: number) =>
  keyframes!.volume!.some(
    ({ time, value }) =>
      Number(value) === lowest &&
      said.every((clip) => start + time < clip.start - BESIDE || start + time > clipEnd(clip) + BESIDE),
  )

/** How music of an earlier run gives way: its volume was drawn for the cut of before. */
export const earlierDucking = (state: EditorState, before: EditorState): PlanDucking[] =>
  state.tracks.flatMap(({ name: musicTrack, clips }) => {
    const music = clips.find(isDuckedOnly)
    if (!music) return []
    const lowest = Math.min(...music.keyframes!.volume!.map(({ value }) => Number(value)))
    const duckAmount = tenths(20 * Math.log10(lowest / (clipAudioOf(music).volume ?? 100)))
    if (!(duckAmount < 0 && Number.isFinite(duckAmount))) return []
    const said = voiceBeside(before, musicTrack)?.clips ?? []
    const voice = gaveWayToFilm(music, said, lowest) ? undefined : voiceBeside(state, musicTrack)
    return [{ musicTrack, dialogTrack: voice?.name ?? 'Main Track', params: { ...DUCKING, duckAmount } }]
  })
