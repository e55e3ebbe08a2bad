import type { SpeedSettings, SpeedTransition } from '@/common/project'
import { DEFAULT_SPEED, playedSourceLength } from '@/common/speed'
import { useEditor, useEditorSelector } from '@/ui/editor/state'
import { useClip } from '../panel/ClipContext'

export function useClipSpeed() {
  const { clip } = useClip()
  const { apply } = useEditor()
  const trackId = useEditorSelector(
    ({ tracks }) => tracks.find(({ clips }) => clips.some(({ id }) => id === clip.id))?.id,
  )
  const speed: SpeedSettings = {
    ...DEFAULT_SPEED,
    ...clip.speed,
    rate: clip.speed?.rate || 1,
    audio: { ...DEFAULT_SPEED.audio, ...clip.speed?.audio },
  }
  return {
    clip,
    speed,
    /** Seconds of the source that the clip plays. */
    sourceLength: playedSourceLength(clip),
    change: (values: Partial<SpeedSettings>) =>
      apply([{ type: 'UPDATE_CLIP_SPEED', payload: { clipId: clip.id, speed: { ...speed, ...values } } }], {
        merge: `speed|${clip.id}`,
        anew: true,
        // A clip that lasts longer pushes the next ones away instead of covering them.
        settle: [{ type: 'CLEANUP_TRACK_OVERLAPS', payload: { trackId } }],
      }),
    changeEffect: (transition: SpeedTransition | null) =>
      apply([{ type: 'UPDATE_SPEED_TRANSITION', payload: { clipId: clip.id, transition } }], {
        merge: `speed-transition|${clip.id}`,
      }),
  }
}
