import { generateId } from '@/common/basics'
import {
  type Composition,
  clipEnd,
  type EditorState,
  sourceRange,
  type TimelineClip,
  type TimelineTrack,
} from '@/common/project'
import { overlaps } from './ripple'

/** Whether a clip that stays lies between those that become one: it would be buried below them. */
export function wouldBury(track: TimelineTrack, moved: ReadonlySet<string>): boolean {
  const own = track.clips.filter(({ id }) => moved.has(id))
  const start = Math.min(...own.map((clip) => clip.start))
  const end = Math.max(...own.map(clipEnd))
  return track.clips.some((clip) => !moved.has(clip.id) && overlaps(clip, start, end - start))
}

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
