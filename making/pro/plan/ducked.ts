import { clipAudioOf } from '@/common/audio'
import { tenths } from '@/common/basics'
import { isDrawnLow } from '@/common/editing'
import { DUCKING, type PlanDucking } from '@/common/plan'
import type { EditorState } from '@/common/project'

/** How music of an earlier run gives way: its volume was drawn for the cut of before. */
export function earlierDucking({ tracks }: EditorState): PlanDucking[] {
  const voice = tracks.find(({ clips }) => clips.some(({ runPart }) => runPart === 'voice'))
  return tracks.flatMap(({ name: musicTrack, clips }) => {
    const music = clips.find((clip) => clip.runId !== undefined && isDrawnLow(clip))
    if (!music) return []
    const lowest = Math.min(...music.keyframes!.volume!.map(({ value }) => Number(value)))
    const duckAmount = tenths(20 * Math.log10(lowest / (clipAudioOf(music).volume ?? 100)))
    if (!(duckAmount < 0 && Number.isFinite(duckAmount))) return []
    return [{ musicTrack, dialogTrack: voice?.name ?? 'Main Track', params: { ...DUCKING, duckAmount } }]
  })
}
