import { expect, it } from 'vitest'
import { createShadow } from '@/common/editing'
import { createEffectInstance } from '@/common/editing/effects'
import {
  createEditorState,
  emptyTrack,
  findClip,
  type MediaItem,
  type TimelineClip,
  type TimelineTrack,
} from '@/common/project'
import { addAIResultToTrack, placeBeside, placeResult, sameLooks } from './results'
import { missingSides } from './tools/pictureEdits'

const sound: MediaItem = { id: 's', name: 'Schritte', type: 'audio', path: '/s.wav', duration: 4 }
const film: MediaItem = { id: 'f', name: 'Frei', type: 'video', path: '/f.mp4', duration: 4 }
const clip = (id: string, start: number): TimelineClip => ({ id, type: 'audio', start, duration: 4 })

const projectWith = (...clips: TimelineClip[]) => projectOn({}, ...clips)
const projectOn = (track: Partial<TimelineTrack>, ...clips: TimelineClip[]) =>
  createShadow({
    path: '/p',
    id: null,
    signal: new AbortController().signal,
    state: () => ({
      ...createEditorState(),
      media: [sound, film],
      tracks: [{ ...emptyTrack({ id: 'a', name: 'Audio 1', type: 'audio' }), ...track, clips }],
    }),
    apply() {},
    save: async () => false,
  })

it.each([
  ['on a track with room there', {}, [clip('x', 10)], ['a']],
  ['on a new track where the others are taken', {}, [clip('x', 4)], ['a', expect.any(String)]],
  ['on a new track where the others are not heard', { muted: true }, [], ['a', expect.any(String)]],
])('a sound made for a clip lies at its time, %s', (_, track, taken, tracks) => {
  const project = projectOn(track, ...taken)
  expect(placeBeside(project, 's', clip('film', 5))).toBe(5)
  const sounds = project.state().tracks.filter(({ type }) => type === 'audio')
  expect(sounds.map(({ id }) => id)).toEqual(tracks)
  expect(sounds.at(-1)!.clips.find(({ mediaId }) => mediaId === 's')?.start).toBe(5)
})

it.each([
  ['a part of its source', { inPoint: 1, duration: 2 }, 0, { duration: 2, inPoint: 1, outPoint: 3 }],
  [
    'it twice as fast',
    { inPoint: 1, duration: 1, speed: { rate: 2 } },
    0,
    { duration: 1, inPoint: 1, outPoint: 3 },
  ],
  ['more than the sound has', { inPoint: 1, duration: 9 }, 0, { duration: 3, inPoint: 1, outPoint: 4 }],
  [
    'more than the sound was made for',
    { inPoint: 59, duration: 5 },
    60,
    { start: 6, duration: 4, inPoint: 0 },
  ],
  ['what the sound was made for', { inPoint: 60, duration: 4 }, 60, { duration: 4, inPoint: 0, outPoint: 4 }],
])('a sound stays with the picture of a clip that plays %s', (_, film, begins, placed) => {
  const project = projectWith()
  placeBeside(project, 's', { ...clip('film', 5), ...film }, begins)
  expect(project.state().tracks.flatMap(({ clips }) => clips)).toMatchObject([{ start: 5, ...placed }])
})

it.each([
  ['under its clip', {}, [5, 5]],
  ['behind each other for a clip that runs backwards by now', { isReversed: true }, [0, 4]],
])('all tracks that a piece of music was parted into are placed, %s', (_, now, starts) => {
  const project = projectWith()
  project.apply([{ type: 'ADD_MEDIA', payload: { ...sound, id: 'drums' } }])
  const marker = { at: 0, mediaId: 's', others: ['drums'] }
  expect(placeResult(project, { ...clip('film', 5), ...now }, marker, { isBeside: true })).toBe(starts[0])
  const placed = project.state().tracks.flatMap(({ clips }) => clips)
  expect(placed.map(({ mediaId, start }) => [mediaId, start])).toEqual([
    ['drums', starts[0]],
    ['s', starts[1]],
  ])
})

it('what was painted green comes silent and with its key, before the looks of its film', () => {
  const project = projectWith()
  const looks = [createEffectInstance('sepia')!]
  addAIResultToTrack(project, 'f', { effect: 'ultraKey', looks })
  const [placed] = project.state().tracks.flatMap(({ clips }) => clips)
  expect(placed!.props).toMatchObject({ volume: 0 })
  expect(placed!.effectInstances?.map(({ effectId, order }) => [effectId, order])).toEqual([
    ['ultraKey', 0],
    ['sepia', 1],
  ])
})

it.each([
  ['a film has the looks of the one that it was made from', 'video', undefined, true],
  ['a film that is still to be keyed has none', 'video', 'ultraKey', false],
  ['neither has a sound', 'audio', undefined, false],
] as const)('%s', (_, type, effect, isKept) => {
  const looks = { masterClipEffects: [createEffectInstance('sepia')!] }
  const project = projectWith()
  const result = type === 'video' ? film : sound
  project.apply(sameLooks({ type: 'video', ...looks }, { type, effect, mediaId: result.id }))
  const found = project.state().media.find(({ id }) => id === result.id)
  expect(found).toEqual({ ...result, ...(isKept && looks) })
})

it.each([
  [{ width: 1000, height: 1000 }, 16 / 9, { left: 389, right: 389 }],
  [{ width: 1600, height: 900 }, 9 / 16, { up: 972, down: 972 }],
  [{ width: 1600, height: 900 }, 16 / 9, null],
])('%o lacks for a frame of %d: %o', (picture, ratio, sides) => {
  expect(missingSides(picture, ratio)).toEqual(sides)
})

it.each([
  ['is heard in its place', { isInstead: true }, {}, true],
  ['joins its own sound', {}, {}, undefined],
  ['lies elsewhere by now', { isInstead: true }, { isReversed: true }, undefined],
])('a clip falls silent only when what was made for it %s', (_, how, now, muted) => {
  const spoken = { ...clip('film', 5), ...now }
  const project = projectWith(spoken)
  placeResult(project, spoken, { at: 0, mediaId: 's' }, { isBeside: true, ...how })
  expect(findClip(project.state().tracks, 'film')!.clip.audio?.muted).toBe(muted)
})
