import type { SpeedSettings, SpeedTransition } from '@/common/project'
import { DEFAULT_SPEED, playedSourceLength } from '@/common/speed'
import { useDispatch, useEditorSelector } from '@/ui/editor/state'
import { useClip } from '../panel/ClipContext'
import { dispatchAsOneStep } from '../panel/gesture'

/** Reads and writes how fast the selected clip plays. */
export function useClipSpeed() {
  const { clip } = useClip()
  const dispatch = useDispatch()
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
      dispatchAsOneStep(
        dispatch,
        [{ type: 'UPDATE_CLIP_SPEED', payload: { clipId: clip.id, speed: { ...speed, ...values } } }],
        'UPDATE_CLIP_SPEED',
        // A clip that lasts longer pushes the next ones away instead of covering them.
        { type: 'CLEANUP_TRACK_OVERLAPS', payload: { trackId } },
      ),
    changeEffect: (transition: SpeedTransition | null) =>
      dispatchAsOneStep(
        dispatch,
        [{ type: 'UPDATE_SPEED_TRANSITION', payload: { clipId: clip.id, transition } }],
        'UPDATE_SPEED_TRANSITION',
      ),
  }
}
