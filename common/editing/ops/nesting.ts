import { generateId } from '@/common/basics'
import { type Composition, type EditorState, sourceRange, type TimelineClip } from '@/common/project'

/** A composition of the given tracks, and the clip that plays it from `start` on. */
export function compositionClip(
  { canvasSettings, fps }: EditorState,
  { start, ...content }: Pick<Composition, 'id' | 'name' | 'tracks' | 'duration'> & { start: number },
): { composition: Composition; clip: TimelineClip } {
  const { id, name, duration } = content
  return {
    composition: {
      ...content,
      resolution: { width: canvasSettings.width, height: canvasSettings.height },
      frameRate: fps,
      backgroundColor: 'transparent',
    },
    clip: {
      id: generateId('precomp'),
      type: 'precomp',
      title: name,
      compositionId: id,
      start,
      duration,
      originalDuration: duration,
      ...sourceRange(0, duration),
      props: { opacity: 100, scale: 100, volume: 100 },
      keyframes: {},
    },
  }
}
