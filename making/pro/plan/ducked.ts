import { clipAudioOf } from '@/common/audio'
import { tenths } from '@/common/basics'
import { clipsWithSounds, isAudibleClip, isDrawnLow, trackByPlanName } from '@/common/editing'
import { DUCKING, type PlanDucking } from '@/common/plan'
import { type EditorState, isMainTrack } from '@/common/project'

export const voiceTrack = ({ tracks }: EditorState) =>
  tracks.find(({ clips }) => clips.some(({ runPart }) => runPart === 'voice'))

/** Who is meant where plans name the film: in one that is silent itself the narrator speaks. */
export function speakingTrack(state: EditorState, name: string): string {
  const track = trackByPlanName(state, name)
  const isSilent = track && isMainTrack(track) && !clipsWithSounds(state, track).some(isAudibleClip)
  return (isSilent && voiceTrack(state)?.name) || name
}

/** How music of an earlier run gives way: its volume was drawn for the cut of before. */
export function earlierDucking(state: EditorState): PlanDucking[] {
  const voice = voiceTrack(state)
  return state.tracks.flatMap(({ name: musicTrack, clips }) => {
    const music = clips.find((clip) => clip.runId !== undefined && isDrawnLow(clip))
    if (!music) return []
    const lowest = Math.min(...music.keyframes!.volume!.map(({ value }) => Number(value)))
    const duckAmount = tenths(20 * Math.log10(lowest / (clipAudioOf(music).volume ?? 100)))
    if (!(duckAmount < 0 && Number.isFinite(duckAmount))) return []
    return [{ musicTrack, dialogTrack: voice?.name ?? 'Main Track', params: { ...DUCKING, duckAmount } }]
  })
}
