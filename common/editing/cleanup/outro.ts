/*
 * Copies the exit animation of the main track's last clip to the other visible clips that overlap
 * it in time, with each delay set so that all exits end at the same moment. Without such an exit
 * there are no actions.
 */
import { clipEnd, type EditorState, isMainTrack } from '@/common/project'
import type { EditorAction } from '../reducer/table'
import type { MayChange } from './seams'

const TINY_S = 0.02

/** All that shows when the film's last clip leaves, leaves with it in the same way. */
export function outroLayerActions(
  { tracks }: Pick<EditorState, 'tracks'>,
  { mayChange = () => true }: { mayChange?: MayChange } = {},
): { actions: EditorAction[] } {
  const main = tracks.find(isMainTrack)
  // An empty main track gives -Infinity here, so no last clip is found.
  const latest = Math.max(...(main?.clips ?? []).map(clipEnd))
  const last = main?.clips.find((clip) => clipEnd(clip) === latest)
  const out = last?.animation?.out
  if (!last || !out?.presetId || !out.durationMs) return { actions: [] }
  // For a film of 10 s, a delay of 500 ms and a duration of 1000 ms, the exit runs from 8.5 to
  // 9.5.
  const end = latest - (out.delayMs ?? 0) / 1000
  const start = end - out.durationMs / 1000
  const actions = tracks
    .filter(({ type }) => type !== 'audio')
    .flatMap(({ clips }) => clips)
    .filter((clip) => clip !== last && clip.type !== 'audio' && mayChange(clip))
    .filter((clip) => clip.start < end - TINY_S && clipEnd(clip) > start + TINY_S)
    .flatMap((clip): EditorAction[] => {
      // The delay counts back from the clip's own end: one that ends at 10.2 needs 700 ms to be
      // gone at 9.5.
      const exit = { ...out, delayMs: Math.round((clipEnd(clip) - end) * 1000) }
      if (JSON.stringify(clip.animation?.out) === JSON.stringify(exit)) return []
      // A movement over the whole clip would hide the exit.
      const { combo: _, ...kept } = clip.animation ?? {}
      return [
        {
          type: 'UPDATE_CLIP_ANIMATION',
          payload: { clipId: clip.id, animation: { ...kept, out: exit } },
        } as EditorAction,
      ]
    })
  return { actions }
}
