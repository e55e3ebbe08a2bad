import { getOrMake } from '@/common/basics'
import { clipFieldsWhere, type EditorState, holdsLooks, type MediaItem } from '@/common/project'
import { reachesFar, type Timeline, visibleClipsAt } from '@/common/timeline'
import { fileNow } from '@/host/bridge'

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
const lookOf = (item: MediaItem) => [item.url, item.path, item.fileMark?.looks, item.masterClipEffects]

/** Graphics and the ground name their pictures alone, and another one may lie there by now. */
const asNow = (_: string, value: unknown) =>
  typeof value === 'string' && value.startsWith('local-media:') ? fileNow(value) : value

const written = (member: string, value: unknown) => {
  if (member === 'mediaItem') return value ? lookOf(value as MediaItem) : undefined
  // Parameters of effects may have the same names.
  if (member === 'effectInstances') return JSON.stringify(value)
  return LEFT_OUT.has(member) ? undefined : asNow(member, value)
}

const stamps = new WeakMap<object, number>()
let lastStamp = 0

/** Tells records apart that nobody changes. */
const stampOf = (record?: object) => (record ? getOrMake(stamps, record, () => ++lastStamp) : 0)

const keys = new WeakMap<Timeline, Map<string, string>>()

/** Tells pictures apart: two moments with the same key look the same. */
export function pictureKey(timeline: Timeline, time: number, { markers, ...settings }: PictureSettings) {
  const look = JSON.stringify(settings, asNow)
  const known = getOrMake(keys, timeline, () => new Map())
  return getOrMake(known, `${time} ${stampOf(markers)} ${look}`, () => {
    const covering = timeline.tracks
      .filter((track) => !track.hidden && holdsLooks(track))
      .flatMap(({ clips }) =>
        clips.filter(({ start, duration }) => start <= time && time <= start + duration),
      )
    const shown = [visibleClipsAt(timeline, time), covering, covering.length > 0 ? time : null]
    const key = look + JSON.stringify(shown, written)
    if (!reachesFar(key)) return key
    return key + [timeline.tracks, timeline.compositions, markers].map((record) => stampOf(record)).join()
  })
}
