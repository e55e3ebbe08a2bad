import { expect, test } from 'vitest'
import { defaultTracks, type MediaItem, type TimelineClip, type TimelineTrack } from '../project'
import { clipOfMedium, placeMedium, placeSticker } from './placement'

const clip = (start: number, duration: number) => ({ id: `${start}`, start, duration }) as TimelineClip
const track = (id: string, type: TimelineTrack['type'], clips: TimelineClip[] = [], more = {}) =>
  ({ id, name: id, type, clips, ...more }) as TimelineTrack

test('in a new project videos start the main track and sound gets a lane that shows it', () => {
  const tracks = defaultTracks()
  expect(placeMedium({ tracks }, 'video', 7, 5)).toMatchObject({
    track: { id: 't1' },
    start: 0,
    isNew: false,
  })
  expect(placeMedium({ tracks }, 'audio', 7, 5)).toMatchObject({
    track: { name: 'Audio 2', type: 'audio' },
    isNew: true,
    start: 7,
  })
})

test.each([
  ['behind the last clip', 1, 5],
  ['at the playhead when that is later', 9, 9],
])('a clip goes %s', (_name, time, start) => {
  const tracks = [track('v2', 'video', [clip(0, 2), clip(3, 2)])]
  expect(placeMedium({ tracks }, 'video', time, 5).start).toBe(start)
})

test('a sound lies at the playhead, where a track has room for it', () => {
  const tracks = [track('music', 'audio', [clip(0, 180)]), track('noises', 'audio', [clip(0, 3), clip(9, 1)])]
  const placed = (time: number, duration: number) => placeMedium({ tracks }, 'audio', time, duration)
  expect(placed(4, 2)).toMatchObject({ track: { id: 'noises' }, start: 4, isNew: false })
  expect(placed(8, 2)).toMatchObject({ start: 8, isNew: true })
})

test('music and effects are added to tracks of their own, since only these go along with cuts', () => {
  const bell: TimelineClip = { ...clip(0, 1), essentialSoundType: 'sfx' }
  const tracks = [track('noises', 'audio', [bell], { syncLock: true }), track('music', 'audio', [clip(0, 9)])]
  const lastEditedTrackByType = { video: null, audio: 'noises' }
  expect(placeMedium({ tracks, lastEditedTrackByType }, 'audio', 4).track.id).toBe('music')
  expect(placeMedium({ tracks: tracks.toReversed() }, 'audio', 12, 2, bell).track.id).toBe('noises')
})

test('music that is added to a film of a run begins where it was asked for, and not behind the voice', () => {
  const said: TimelineClip = { ...clip(0, 18), type: 'audio', runPart: 'voice' }
  const tracks = [track('voice', 'audio', [said], { syncLock: true })]
  expect(placeMedium({ tracks }, 'audio', 0)).toMatchObject({ start: 0, isNew: true })
})

test.each([4, { channels: 4, isNamed: false }])(
  'all who speak into a recorder are heard in the middle',
  (microphones) => {
    const item = { id: 'm', name: 'm', type: 'audio', duration: 5, traits: { microphones } } as MediaItem
    expect(clipOfMedium(item, 0).audio?.effects).toEqual({ channelFill: { enabled: true, mode: 'mono-mix' } })
  },
)

test('a new track gets a name that none has, also where one between them was deleted', () => {
  const tracks = [track('Audio 1', 'audio', [clip(0, 9)]), track('Audio 3', 'audio', [clip(0, 9)])]
  expect(placeMedium({ tracks }, 'audio', 2, 5).track.name).toBe('Audio 4')
})

test.each([
  [5, 'back'],
  [2, 'front'],
  [12, 'front'],
  [21, 'new'],
])('a sticker at %i s lies in front of what is seen then, on the %s track', (start, id) => {
  const tracks = [
    track('front', 'sticker', [clip(20, 3)]),
    track('cutaway', 'video', [clip(12, 2)]),
    track('back', 'sticker', [clip(3, 2)]),
    track('t1', 'video', [clip(0, 30)]),
  ]
  const place = placeSticker({ tracks }, { start, duration: 3 })
  expect(place.isNew ? 'new' : place.track.id).toBe(id)
})

test('a film goes on behind the main track, whatever lies above it', () => {
  const shapes = track('shape', 'video', [clip(2, 5)])
  const main = track('t1', 'video', [clip(0, 8)])
  const lastEditedTrackByType = { video: 'shape', audio: null }
  expect(placeMedium({ tracks: [shapes, main], lastEditedTrackByType }, 'video', 3, 5)).toMatchObject({
    track: { id: 't1' },
    start: 8,
  })
})

test('the last edited track wins while it exists and is open', () => {
  const lastEditedTrackByType = { video: 'v2', audio: null }
  const tracks = [track('v1', 'video'), track('v2', 'video')]
  const chosen = (list: TimelineTrack[]) =>
    placeMedium({ tracks: list, lastEditedTrackByType }, 'video', 0, 5).track.id
  expect(chosen(tracks)).toBe('v2')
  expect(chosen([tracks[0]!])).toBe('v1')
  expect(chosen([tracks[0]!, { ...tracks[1]!, locked: true }])).toBe('v1')
})

test.each<[string, 'video' | 'audio', Partial<TimelineTrack>]>([
  ['picture that is hidden', 'video', { hidden: true }],
  ['sound that is hidden', 'audio', { hidden: true }],
  ['sound that is muted', 'audio', { muted: true }],
  ['sound that shy mode hides', 'audio', { shy: true }],
])('what is added by a click never lands on a track of %s', (_, kind, more) => {
  const off = track('off', kind, [], more)
  const shyMode = true
  expect(placeMedium({ tracks: [off], shyMode }, kind, 3, 5)).toMatchObject({ isNew: true, start: 3 })
  expect(placeMedium({ tracks: [off, track('on', kind)], shyMode }, kind, 3, 5).track.id).toBe('on')
})

test.each([
  [
    { type: 'video', duration: 0 },
    { duration: 5, props: { volume: 100 } },
  ],
  [{ type: 'image' }, { duration: 3, props: { volume: 0 } }],
  [
    { type: 'video', duration: 60, isSubclip: true, subclipIn: 10, subclipOut: 14 },
    { duration: 4, inPoint: 10, sourceOut: 14 },
  ],
])('the medium %j becomes the clip %j', (medium, expected) => {
  expect(clipOfMedium({ id: 'm', name: 'm', ...medium } as MediaItem, 2)).toMatchObject(expected)
})
