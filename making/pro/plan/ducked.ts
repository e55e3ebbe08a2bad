import { clipAudioOf } from '@/common/audio'
import { tenths } from '@/common/basics'
import { clipsWithSounds, isAudibleClip, isNamedMusic, trackByPlanName } from '@/common/editing'
import { DUCKING, givesWayByRun, type PlanDucking } from '@/common/plan'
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

/** Who is meant where plans name the film: in one that is silent itself, whoever is heard beside its music. */
export function speakingTrack(state: EditorState, { dialogTrack, musicTrack }: PlanDucking): string {
  const [film, music] = [dialogTrack, musicTrack].map((name) => trackByPlanName(state, name))
  if (!film || !isMainTrack(film) || clipsWithSounds(state, film).some(isAudibleClip)) return dialogTrack
  const speaks = (track: TimelineTrack) =>
    track !== music &&
    !isSfxTrack(track) &&
    track.clips.some((clip) => isAudibleClip(clip) && !isNamedMusic(clip, track))
  return (voiceTrack(state) ?? state.tracks.find(speaks))?.name ?? dialogTrack
}

/** Seconds that music stays low beside who speaks. */
const BESIDE = 0.5

/** Whether music was also low where only the film itself speaks. */
function gaveWayToFilm(state: EditorState, { start, keyframes }: TimelineClip, lowest: number): boolean {
  const said = voiceTrack(state)?.clips ?? []
  return keyframes!.volume!.some(
    ({ time, value }) =>
      Number(value) === lowest &&
      said.every((clip) => start + time < clip.start - BESIDE || start + time > clipEnd(clip) + BESIDE),
  )
}

/** How music of an earlier run gives way: its volume was drawn for the cut of before. */
export function earlierDucking(state: EditorState, before: EditorState): PlanDucking[] {
  return state.tracks.flatMap(({ name: musicTrack, clips }) => {
    const music = clips.find(givesWayByRun)
    if (!music) return []
    const lowest = Math.min(...music.keyframes!.volume!.map(({ value }) => Number(value)))
    const duckAmount = tenths(20 * Math.log10(lowest / (clipAudioOf(music).volume ?? 100)))
    if (!(duckAmount < 0 && Number.isFinite(duckAmount))) return []
    const voice = gaveWayToFilm(before, music, lowest) ? undefined : voiceTrack(state)
    return [{ musicTrack, dialogTrack: voice?.name ?? 'Main Track', params: { ...DUCKING, duckAmount } }]
  })
}
