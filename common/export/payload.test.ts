import { expect, test } from 'vitest'
import type { TimelineClip, TimelineTrack } from '@/common/project'
import { effectClipsAt } from '@/common/timeline'
import { buildExportTimelinePayload, type ExportSource, renderRangeOf, withoutEmptyRange } from './payload'
import { surfaceMeta } from './timing'

const tracks: TimelineTrack[] = [
  {
    id: 't1',
    name: 'Main Track',
    type: 'video',
    clips: [{ id: 'c', type: 'video', start: 2, duration: 8, url: 'blob:x' }],
  },
]

const track = (clip: object): TimelineTrack => ({
  ...tracks[0]!,
  id: 't2',
  clips: [{ id: 'd', type: 'video', duration: 10, ...clip } as TimelineClip],
})

test.each<[string, ExportSource, { startSec: number; endSec: number }]>([
  ['the whole timeline', { tracks }, { startSec: 0, endSec: 10 }],
  [
    'in and out marks, 0 counting as unset',
    { tracks, timelineInPoint: 0, timelineOutPoint: 4 },
    { startSec: 0, endSec: 4 },
  ],
  [
    'the work area before the marks',
    { tracks, workAreaEnabled: true, workAreaIn: -1, workAreaOut: 99, timelineOutPoint: 4 },
    { startSec: 0, endSec: 10 },
  ],
  ...[
    { disabled: true },
    { guideLayer: true },
    { type: 'effect' },
    { type: 'audio', audio: { muted: true } },
  ].map((off): [string, ExportSource, { startSec: number; endSec: number }] => [
    `no clip that is in no film: ${JSON.stringify(off)}`,
    { tracks: [...tracks, track({ ...off, start: 50 })] },
    { startSec: 0, endSec: 10 },
  ]),
  ...['video', 'audio'].map((type): [string, ExportSource, { startSec: number; endSec: number }] => [
    `no hidden track: ${type}`,
    { tracks: [...tracks, { ...track({ type, start: 50 }), hidden: true }] },
    { startSec: 0, endSec: 10 },
  ]),
  ...[
    ['a caption that outlasts the last picture', { isCaption: true, start: 9, duration: 1.15 }, 10],
    ['a caption behind it', { captionData: { text: 'Danke' }, start: 11, duration: 2 }, 10],
    ['a name that outlasts it', { start: 7, duration: 5 }, 10],
    ['credits', { start: 9.5, duration: 6 }, 15.5],
  ].map(([name, words, endSec]): [string, ExportSource, { startSec: number; endSec: number }] => [
    `what is seen and heard, and ${name}`,
    { tracks: [...tracks, track({ type: 'text', ...(words as object) })] },
    { startSec: 0, endSec: endSec as number },
  ]),
  ...[
    ['no end of a file that only outlasts the music in it', 0.029, 10],
    ['music that goes on behind the last picture', 0.5, 10.5],
  ].map(([name, beyond, endSec]): [string, ExportSource, { startSec: number; endSec: number }] => [
    name as string,
    { tracks: [...tracks, track({ type: 'audio', start: beyond })] },
    { startSec: 0, endSec: endSec as number },
  ]),
  [
    'captions that lie there alone',
    { tracks: [track({ type: 'text', isCaption: true, start: 1 })] },
    { startSec: 0, endSec: 11 },
  ],
])('an export covers %s', (_name, state, range) => {
  expect(renderRangeOf(state)).toEqual(range)
})

test('marks that moved along with their cuts frame no picture behind them', () => {
  const film = { tracks, fps: 30, timelineInPoint: 5, timelineOutPoint: 5.066667 }
  expect(surfaceMeta(buildExportTimelinePayload(film)).totalFrames).toBe(2)
})

test('nothing to render is refused', () => {
  const empty = { tracks: [{ ...tracks[0]!, clips: [] }] }
  expect(() => buildExportTimelinePayload(empty)).toThrow(
    'Die Timeline ist leer — es gibt nichts zu rendern.',
  )
  for (const marks of [{ timelineInPoint: 10 }, { timelineInPoint: 4, timelineOutPoint: 4 }]) {
    const marked = { tracks, ...marks }
    expect(() => buildExportTimelinePayload(marked)).toThrow('Der Renderbereich ist leer.')
    expect(buildExportTimelinePayload(withoutEmptyRange(marked))).toMatchObject({ startSec: 0, endSec: 10 })
  }
})

test('media get an address that works in another process, or are named', () => {
  const media = [
    { id: 'a', name: 'a', type: 'video', url: 'blob:a', path: '/home/u/clip one.mp4' },
    { id: 'b', name: 'b', type: 'video', url: 'blob:b', file: {} },
    { id: 'c', name: 'c', type: 'image', url: 'blob:c', path: 'blob:c', localPath: '/real.png' },
    {
      id: 'd',
      name: 'd',
      type: 'image',
      path: '/photo.tiff',
      displayUrl: 'local-media://%2Fphoto.png',
      masterClipEffects: [{ effectId: 'sepia' }],
    },
  ] as ExportSource['media']
  const payload = buildExportTimelinePayload({ tracks, media, fps: 25 }, { pathForFile: () => '/picked.mp4' })
  expect(payload.media.map(({ url }) => url)).toEqual([
    'local-media://%2Fhome%2Fu%2Fclip%20one.mp4',
    'local-media://%2Fpicked.mp4',
    null,
    'local-media://%2Fphoto.tiff',
  ])
  expect(payload.media[3]).toMatchObject({
    displayUrl: 'local-media://%2Fphoto.png',
    masterClipEffects: [{ effectId: 'sepia' }],
  })
  expect(payload.unresolvedMedia).toEqual(['c'])
  expect(payload.tracks[0]!.clips[0]!.url).toBeNull()
  expect(payload.canvasSettings).toMatchObject({
    width: 1920,
    height: 1080,
    fps: 25,
    aspectRatio: '1920:1080',
  })
})

test('a film with another frame rate keeps that of the project for effects that count in frames', () => {
  const payload = buildExportTimelinePayload({ tracks, fps: 30 }, { filmRate: 15 })
  expect([payload.canvasSettings.fps, payload.editorState.fps]).toEqual([15, 30])
})

test('a look that is a guide lies over no film', () => {
  const looks = [true, false].map((guideLayer, i) => ({
    id: `${i}`,
    type: 'effect',
    start: 0,
    duration: 1,
    guideLayer,
  }))
  const own = [...tracks, { ...tracks[0]!, type: 'effect', clips: looks }] as TimelineTrack[]
  const payload = buildExportTimelinePayload({ tracks: own })
  expect(effectClipsAt(own, 0.5).map(({ id }) => id)).toEqual(['0', '1'])
  expect(effectClipsAt(payload.tracks, 0.5).map(({ id }) => id)).toEqual(['1'])
})

test('guide layers are silent in a film, also in what is nested in it, and stay for clips that follow them', () => {
  const clips = [true, false].map((guideLayer, i) => ({
    id: `${i}`,
    type: 'video',
    start: 0,
    duration: 1,
    guideLayer,
    audio: { volume: 50 },
  }))
  const own = [{ ...tracks[0]!, clips }] as TimelineTrack[]
  const compositions = [{ id: 'inner', name: 'inner', tracks: own }] as ExportSource['compositions']
  const payload = buildExportTimelinePayload({ tracks: own, compositions })
  for (const [track] of [payload.tracks, payload.editorState.compositions![0]!.tracks])
    expect(track!.clips.map(({ audio }) => audio)).toEqual([{ volume: 50, muted: true }, { volume: 50 }])
})
