import type { EditorState } from '@/common/project'
import { type Timeline, visibleClipsAt } from '@/common/timeline'

/** Settings of the whole picture that a kept frame depends on. */
export type PictureSettings = Pick<
  EditorState,
  'canvasWidth' | 'canvasHeight' | 'backgroundLayers' | 'transparencyGrid' | 'canvasSettings'
> & { linearLight: unknown }

/** Members of a visible clip that say the same as others, or nothing of its picture. */
const LEFT_OUT = new Set([
  'mediaItem',
  'thumbnail',
  'markers',
  'notes',
  'audio',
  'nestedSounds',
  'level',
  'volume',
  'pan',
])

const keys = new WeakMap<Timeline, Map<string, string>>()

/** Tells pictures apart: two moments with the same key look the same. */
export function pictureKey(timeline: Timeline, time: number, settings: PictureSettings): string {
  const look = JSON.stringify(settings)
  const known = keys.get(timeline) ?? new Map<string, string>()
  keys.set(timeline, known)
  const name = `${time} ${look}`
  let key = known.get(name)
  if (key === undefined) {
    const covering = timeline.tracks
      .filter(({ type, hidden }) => !hidden && (type === 'effect' || type === 'overlay'))
      .flatMap(({ clips }) =>
        clips.filter(({ start, duration }) => start <= time && time <= start + duration),
      )
    const shown = [visibleClipsAt(timeline, time), covering, covering.length > 0 ? time : null]
    key = look + JSON.stringify(shown, (member, value) => (LEFT_OUT.has(member) ? undefined : value))
    known.set(name, key)
  }
  return key
}
