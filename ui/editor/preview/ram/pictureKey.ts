import { getOrMake } from '@/common/basics'
import { clipFieldsWhere, type EditorState, holdsLooks, type MediaItem } from '@/common/project'
import { reachesFar, type Timeline, visibleClipsAt } from '@/common/timeline'

/** Settings of the whole picture that a kept frame depends on. */
export type PictureSettings = Pick<
  EditorState,
  'canvasWidth' | 'canvasHeight' | 'backgroundLayers' | 'transparencyGrid' | 'canvasSettings' | 'markers'
> & { linearLight: unknown; hidesCaptions: boolean }

/** Expressions find other clips by their names. */
const NAMES = new Set<string>(['title', 'name'])

/** Members of a visible clip that say the same as others, or nothing of its picture. */
const LEFT_OUT = new Set<string>([
  ...clipFieldsWhere('of', 'note').filter((name) => !NAMES.has(name)),
  ...clipFieldsWhere('changes', 'sound'),
  ...['thumbnail', 'nestedSounds', 'level', 'volume', 'pan'],
])

/** What can change of a medium while its clips stay as they are. */
const lookOf = ({ url, path, fileMark, masterClipEffects }: MediaItem) => [
  ...[url, path, fileMark?.looks],
  masterClipEffects,
]

const written = (member: string, value: unknown) => {
  if (member === 'mediaItem') return value ? lookOf(value as MediaItem) : undefined
  // Parameters of effects may have the same names.
  if (member === 'effectInstances') return JSON.stringify(value)
  return LEFT_OUT.has(member) ? undefined : value
}

const stamps = new WeakMap<object, number>()
let lastStamp = 0

/** Tells records apart that nobody changes. */
const stampOf = (record: object): number => getOrMake(stamps, record, () => ++lastStamp)

const keys = new WeakMap<Timeline, Map<string, string>>()

/** Tells pictures apart: two moments with the same key look the same. */
export function pictureKey(timeline: Timeline, time: number, { markers, ...settings }: PictureSettings) {
  const look = JSON.stringify(settings)
  const known = getOrMake(keys, timeline, () => new Map())
  return getOrMake(known, `${time} ${markers ? stampOf(markers) : 0} ${look}`, () => {
    const covering = timeline.tracks
      .filter((track) => !track.hidden && holdsLooks(track))
      .flatMap(({ clips }) =>
        clips.filter(({ start, duration }) => start <= time && time <= start + duration),
      )
    const shown = [visibleClipsAt(timeline, time), covering, covering.length > 0 ? time : null]
    const key = look + JSON.stringify(shown, written)
    if (!reachesFar(key)) return key
    const others = [timeline.tracks, timeline.compositions, markers]
    return key + others.map((record) => (record ? stampOf(record) : 0)).join()
  })
}
