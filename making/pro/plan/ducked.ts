import {
  clipsWithSounds,
  type Ducking,
  isAudibleClip,
  isDuckedOnly,
  isNamedMusic,
  trackByPlanName,
} from '@/common/editing'
import { clipsOfPart, type PlanDucking } from '@/common/plan'
import { type EditorState, isMainTrack, isOfClip, isSfxTrack, type TimelineTrack } from '@/common/project'

/** Who speaks beside the film and its music: all voices, or of other sounds the one that is heard longest. */
function voicesBeside(state: EditorState, musicTrack: string): TimelineTrack[] {
  const voices = new Set(clipsOfPart(state, 'voice').filter(isAudibleClip))
  const speaking = state.tracks.filter(({ clips }) => clips.some((clip) => voices.has(clip)))
  if (speaking.length > 0) return speaking
  const [film, music] = [state.tracks.find(isMainTrack), trackByPlanName(state, musicTrack)]
  const ofFilm = film ? clipsWithSounds(state, film) : []
  const speaksFor = (track: TimelineTrack) =>
    track.clips
      .filter((clip) => isAudibleClip(clip) && !ofFilm.includes(clip) && !isNamedMusic(clip, track))
      .reduce((sum, { duration }) => sum + duration, 0)
  const others = state.tracks.filter((track) => track !== music && !isSfxTrack(track) && speaksFor(track) > 0)
  return others.toSorted((a, b) => speaksFor(b) - speaksFor(a)).slice(0, 1)
}

/** Who is meant where plans name a voice, or a film that is silent itself: whoever is heard beside its music. */
export function speakingTracks(state: EditorState, { dialogTrack, musicTrack }: PlanDucking): string[] {
  const film = trackByPlanName(state, dialogTrack)
  const isSilent = film && isMainTrack(film) && !clipsWithSounds(state, film).some(isAudibleClip)
  const isVoice = !film && dialogTrack === 'Voice'
  const beside = isSilent || isVoice ? voicesBeside(state, musicTrack) : []
  return beside.length > 0 ? beside.map(({ name }) => name) : [dialogTrack]
}

/** How music of an earlier run gives way: its volume was drawn for the cut of before. */
export const earlierDucking = (state: EditorState, before: EditorState): PlanDucking[] =>
  state.tracks.flatMap(({ name: musicTrack, clips }) => {
    const ducking = clips.find(isDuckedOnly)?.props?.lowUnder as Ducking | undefined
    if (!ducking) return []
    const { dialogTrackId, params } = ducking
    const speaking = before.tracks.filter(({ id, clips }) =>
      [dialogTrackId].flat().some((one) => one === id || clips.some((clip) => isOfClip(clip.id, one))),
    )
    const isAsBefore = ({ clips }: TimelineTrack) => state.tracks.some((track) => track.clips === clips)
    if (state !== before && speaking.every(isAsBefore)) return []
    return speaking.map(({ name: dialogTrack }) => ({ musicTrack, dialogTrack, params }))
  })
