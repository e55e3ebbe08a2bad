import type { EditorState, MediaItem } from '@/common/project'
import { type Timeline, visibleClipsAt } from '@/common/timeline'

/** Settings of the whole picture that a kept frame depends on. */
export type PictureSettings = Pick<
  EditorState,
  'canvasWidth' | 'canvasHeight' | 'backgroundLayers' | 'transparencyGrid' | 'canvasSettings'
> & { linearLight: unknown; hidesCaptions: boolean }

/** Members of a visible clip that say the same as others, or nothing of its picture. */
const LEFT_OUT = new Set(['thumbnail', 'markers', 'notes', 'audio', 'nestedSounds', 'level', 'volume', 'pan'])

/** What can change of a medium while its clips stay as they are. */
const lookOf = ({ url, path, masterClipEffects }: MediaItem) => [url, path, masterClipEffects]

const written = (member: string, value: unknown) => {
  if (member === 'mediaItem') return value ? lookOf(value as MediaItem) : undefined
  // Parameters of effects may have the same names.
  if (member === 'effectInstances') return JSON.stringify(value)
  return LEFT_OUT.has(member) ? undefined : value
}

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
    key = look + JSON.stringify(shown, written)
    known.set(name, key)
  }
  return key
}
