import { expect, test } from 'vitest'
import { surfaceMeta } from '@/common/export'
import type { ExportMedia, ExportTimelinePayload, TimelineClip, TimelineTrack } from '@/common/project'
import { plainStretches } from './frames'

const clip = (changes: Partial<TimelineClip>): TimelineClip => ({
  id: 'a',
  type: 'video',
  mediaId: 'm',
  start: 0,
  duration: 10,
  inPoint: 2,
  outPoint: 12,
  ...changes,
})
const track = (clips: TimelineClip[], changes: Partial<TimelineTrack> = {}): TimelineTrack => ({
  id: 'main',
  name: 'Main Track',
  type: 'video',
  clips,
  ...changes,
})
const title = track([clip({ id: 't', type: 'text', mediaId: null, start: 4, duration: 2 })], { id: 'title' })
const medium = { width: 640, height: 360, fps: 30, duration: 60, url: 'local-media://%2Ffilm.mp4' }

function stretchesOf(tracks: TimelineTrack[], changes: Partial<ExportMedia> = {}, fps = 30) {
  const payload = {
    tracks,
    startSec: 0,
    endSec: 10,
    durationSec: 10,
    media: [{ id: 'm', name: 'm', type: 'video', ...medium, ...changes }],
    canvasSettings: { width: 640, height: 360, fps },
    editorState: { fps },
  } as unknown as ExportTimelinePayload
  return plainStretches(payload, surfaceMeta(payload)).map(({ from, to, sourceFrame }) => [
    from,
    to,
    sourceFrame,
  ])
}

test.each<[string, TimelineTrack[], number[][]]>([
  ['all of an untouched clip', [track([clip({})])], [[0, 300, 60]]],
  [
    'all of a clip that was upright for a while',
    [track([clip({ props: { posX: 0, posY: 0, scale: 100, fitMode: 'contain', fitX: 30 } })])],
    [[0, 300, 60]],
  ],
  [
    'what a title leaves free',
    [title, track([clip({})])],
    [
      [0, 120, 60],
      [180, 300, 240],
    ],
  ],
  [
    'one cut in the middle that goes on in the source',
    [track([clip({ duration: 5 }), clip({ id: 'b', start: 5, duration: 5, inPoint: 7 })])],
    [[0, 300, 60]],
  ],
  [
    'all but a transition',
    [
      track([
        clip({ duration: 5 }),
        clip({ id: 'b', start: 5, duration: 5, transitionIn: { type: 'dissolve', duration: 1 } }),
      ]),
    ],
    [
      [0, 150, 60],
      [180, 300, 90],
    ],
  ],
  [
    'nothing under an effect',
    [track([clip({ id: 'fx', type: 'effect' })], { id: 'fx', type: 'effect' }), track([clip({})])],
    [],
  ],
  ['nothing of a clip that was moved', [track([clip({ props: { posX: 1 } })])], []],
  ['nothing of a track that is half as strong', [track([clip({})], { gauge: 50 })], []],
  ['nothing at another speed', [track([clip({ speed: { rate: 2 } })])], []],
])('FFmpeg alone makes %s', (_name, tracks, expected) => {
  expect(stretchesOf(tracks)).toEqual(expected)
})

test("television's rates are the same, however they are written", () => {
  const cut = [
    track([clip({ duration: 5005 / 1000 }), clip({ id: 'b', start: 5.005, duration: 5, inPoint: 7.007 })]),
  ]
  for (const rate of [29.97, 30000 / 1001]) {
    const [first] = stretchesOf(cut, { fps: rate }, 29.97)
    expect(first?.slice(0, 2)).toEqual([0, 150])
  }
})

test.each([
  { width: 1280, height: 720 },
  { fps: 25 },
  { masterClipEffects: [{ effectId: 'sepia' }] as never },
])('a medium with %o is drawn', (changes) => expect(stretchesOf([track([clip({})])], changes)).toEqual([]))
