import { expect, test } from 'vitest'
import { payloadOf } from '@/common/editing/testing'
import type { TimelineTrack, TrackType } from '@/common/project'
import { sourcePatchOf, togglePatch } from './sourcePatch'

const track = (id: string, type: TrackType): TimelineTrack => ({ id, name: id, type, clips: [] })
const tracks = [
  track('a', 'video'),
  track('b', 'overlay'),
  track('c', 'text'),
  track('d', 'video'),
  { ...track('m', 'audio'), isMainAudioTrack: true },
  track('e', 'audio'),
]

test.each([
  ['d', 'V3'],
  ['b', undefined],
  ['c', undefined],
  ['m', undefined],
  ['e', 'A2'],
])('track %s is patched as %s', (id, label) => {
  expect(sourcePatchOf(tracks.find((candidate) => candidate.id === id)!, tracks)?.label).toBe(label)
})

test.each([
  ['the track', 'd'],
  ['one that was patched before', 'a'],
])('taking a patch back also frees the default slot that names %s', (_, v1) => {
  const patch = sourcePatchOf(tracks[3]!, tracks)!
  const actions = togglePatch({ video: 'd', v1, v3: 'd' }, 'd', patch)
  expect(actions.map(payloadOf).map(({ type, trackId }) => [type, trackId])).toEqual([
    ['video', null],
    ['v3', null],
    ['v1', null],
  ])
  expect(togglePatch({ video: 'a' }, 'd', patch).map((action) => payloadOf(action).trackId)).toEqual([
    'd',
    'd',
  ])
})
