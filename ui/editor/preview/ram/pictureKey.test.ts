/*
 * Checks what makes the key of a kept picture change and what leaves it alone. The tests build
 * timelines of one clip, ask for the key at second 1, inside the clip's two seconds, and compare
 * the keys with each other instead of with fixed text. Each request passes a new timeline object,
 * because pictureKey remembers its results by that object and would otherwise hand back the
 * earlier key.
 */
import { expect, test, vi } from 'vitest'
import type { ClipProps, Composition, MediaItem, TimelineTrack } from '@/common/project'
import { type PictureSettings, pictureKey } from './pictureKey'

const tracks = [
  {
    id: 't',
    name: 't',
    type: 'video',
    clips: [{ id: 'c', type: 'video', mediaId: 'm', start: 0, duration: 2 }],
  },
] as TimelineTrack[]
const keyWith = (medium: Partial<MediaItem>) => {
  const item = { id: 'm', type: 'video', duration: 2, url: 'local-media://a', ...medium } as MediaItem
  return pictureKey({ tracks, mediaById: new Map([['m', item]]) }, 1, {} as PictureSettings)
}

test.each<[string, Partial<MediaItem>, boolean]>([
  ['another file', { url: 'local-media://b' }, true],
  ['a new version of its file', { fileMark: { size: 1, time: 1, looks: 'b' } }, true],
  ['effects', { masterClipEffects: [{ effectId: 'sepia' }] as MediaItem['masterClipEffects'] }, true],
  ['a thumbnail', { thumbnail: 'data:' }, false],
])('a kept picture is old when its medium gets %s: %s', (_name, medium, isOld) => {
  // The medium without changes is the measure. A thumbnail is not among the fields that the key
  // takes from a medium, so it must leave the key equal.
  expect(keyWith(medium) !== keyWith({})).toBe(isOld)
})

test('a kept picture is old when a parameter of its effect changes, whatever that is called', () => {
  // The parameter is called level on purpose: as a member of a clip that name is left out of the
  // key, but inside an effect it has to count.
  const keyAt = (level: number) => {
    const effect = {
      instanceId: 'e',
      effectId: 'threshold',
      name: '',
      enabled: true,
      params: { level },
      keyframes: {},
    }
    const [track] = tracks
    const changed = {
      ...track!,
      clips: [{ ...track!.clips[0]!, effectInstances: [effect] }],
    } as TimelineTrack
    return pictureKey({ tracks: [changed], mediaById: new Map() }, 1, {} as PictureSettings)
  }
  expect(keyAt(100)).not.toBe(keyAt(200))
})

test('a kept picture of a graphic is old once there is a new version of the logo in it', () => {
  const loadable = vi.fn(() => 'old')
  vi.stubGlobal('zerquillWindow', { loadable })
  const graphicDocument = { items: [{ comp: { layers: [{ source: { image: 'local-media://logo.png' } }] } }] }
  const clips = [{ ...tracks[0]!.clips[0]!, type: 'graphic', graphicDocument }]
  const key = () => {
    const changed = [{ ...tracks[0]!, clips }] as unknown as TimelineTrack[]
    return pictureKey({ tracks: changed, mediaById: new Map() }, 1, {} as PictureSettings)
  }
  // Two keys with the same answer must agree first, or the difference after the new answer would
  // prove nothing.
  const before = key()
  expect(key()).toBe(before)
  loadable.mockReturnValue('new')
  expect(key()).not.toBe(before)
})

test('a kept picture whose expression may read another composition is old once that one changes', () => {
  const expressions = { posX: { type: 'custom', params: { __customCode: 'comp("Innen").layer(0)' } } }
  const keyWith = (props: ClipProps, compositions: Composition[]) => {
    const [track] = tracks
    const changed = [{ ...track!, clips: [{ ...track!.clips[0]!, props }] }]
    return pictureKey({ tracks: changed, mediaById: new Map(), compositions }, 1, {} as PictureSettings)
  }
  // Records are told apart by identity here, so new arrays with equal contents already count as
  // changed once an expression reaches beyond its clip. Without one, only contents count and the
  // keys agree.
  expect(keyWith({ expressions }, [])).not.toBe(keyWith({ expressions }, []))
  expect(keyWith({}, [])).toBe(keyWith({}, []))
})
