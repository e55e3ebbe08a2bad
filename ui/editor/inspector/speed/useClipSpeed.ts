import type { SpeedSettings, SpeedTransition } from '@/common/project'
import { playedSourceLength } from '@/common/speed'
import { useEditor } from '@/ui/editor/state'
import { useClip } from '../panel/ClipContext'
import { speedOf } from '../panel/forAll'

export function useClipSpeed() {
  const { clip, meant } = useClip()
  const { apply, getState } = useEditor()
  const speed = speedOf(clip)
  return {
    clip,
    speed,
    /** Seconds of the source that the clip plays. */
    sourceLength: playedSourceLength(clip),
    change(values: Partial<SpeedSettings>) {
      const ids = new Set(meant().map(({ id }) => id))
      apply([{ type: 'UPDATE_CLIP_SPEED', payload: { clipId: clip.id, speed: { ...speed, ...values } } }], {
        merge: `speed|${clip.id}`,
        anew: true,
        // A clip that lasts longer pushes the next ones away instead of covering them.
        settle: getState()
          .tracks.filter(({ clips }) => clips.some(({ id }) => ids.has(id)))
          .map(({ id: trackId }) => ({ type: 'CLEANUP_TRACK_OVERLAPS', payload: { trackId } })),
      })
    },
    changeEffect: (transition: SpeedTransition | null) =>
      apply([{ type: 'UPDATE_SPEED_TRANSITION', payload: { clipId: clip.id, transition } }], {
        merge: `speed-transition|${clip.id}`,
      }),
  }
}
