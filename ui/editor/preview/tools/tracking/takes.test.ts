import { expect, test } from 'vitest'
import { project, run } from '@/common/editing/testing'
import type { TimelineClip } from '@/common/project'
import type { ActiveClip } from '@/common/timeline'
import { motionToolsFeature } from '@/ui/editor/tools/feature'
import { afterSearch, commonSpan, pieceAt, takeAround } from './followPlan'
import { toldLost } from './search'
import { sourceTimeAt } from './sourcePlace'

const piece = (id: string, start: number, inPoint: number, mediaId = 'm'): TimelineClip => ({
  id,
  type: 'video',
  mediaId,
  start,
  duration: 2,
  inPoint,
  outPoint: inPoint + 2,
})

test('a take goes on through its cuts, until another one or a gap comes', () => {
  const clips = [
    piece('far', 0, 40),
    piece('a', 2, 10),
    piece('b', 4, 12),
    piece('jump', 6, 14.5),
    piece('other', 8, 16.5, 'n'),
  ]
  const source = { ...clips[2]!, mediaItem: { id: 'm', fps: 30 } } as ActiveClip
  const take = takeAround(source, clips, 30)
  expect(take.map(({ id }) => id)).toEqual(['a', 'b', 'jump'])
  const title = { start: 3, duration: 10 } as ActiveClip
  expect(commonSpan(title, take)).toEqual({ start: 3, end: 8 })
  expect([2, 3.99, 4, 7].map((time) => pieceAt(take, time).id)).toEqual(['a', 'a', 'b', 'jump'])
  expect(takeAround(source, [clips[1]!, source, { ...clips[3]!, start: 6.2 }], 30)).toHaveLength(2)
})

test.each<[string, Partial<TimelineClip>]>([
  ['runs faster', { speed: { mode: 'standard', rate: 2 }, outPoint: 14 }],
  ['is steadied', { stabilization: { status: 'applied', corrections: [], cropRect: null } }],
  ['moves', { animation: { loop: { presetId: 'shake' } } }],
])('a piece behind one that %s is as it was cut', (_, own) => {
  const source = { ...piece('a', 0, 10), ...own, mediaItem: { id: 'm', fps: 30 } } as ActiveClip
  const next = piece('b', 2, own.outPoint ?? 12)
  const [, second] = takeAround(source, [source, next], 30)
  expect(second).toMatchObject({ id: 'b', mediaItem: { id: 'm' } })
  expect(second).not.toHaveProperty(Object.keys(own)[0]!)
  expect(sourceTimeAt(second!, 3)).toBeCloseTo(next.inPoint! + 1)
})

test('what was trimmed, cut or moved while a place was looked for is followed as it is then', () => {
  const target = { ...piece('title', 0, 0), keyframes: { posX: [] } } as unknown as ActiveClip
  const source = { ...piece('a', 0, 10), path: '/m.mp4', mediaItem: { id: 'm', fps: 30 } } as ActiveClip
  const tracks = [
    { id: 't', clips: [piece('title', 1, 0)] },
    { id: 'v', clips: [piece('a', 0, 10), piece('b', 2, 12)] },
  ] as never
  const found = { start: 10, places: [] }
  const search = (tracks: never) => afterSearch({ tracks, media: [] }, target, source, 30, found)
  const [now] = search(tracks)
  expect([now!.target.start, now!.target.keyframes, now!.take.map(({ id }) => id)]).toEqual([
    1,
    undefined,
    ['a', 'b'],
  ])
  const locked = [{ ...(tracks as { clips: object[] }[])[0]!, locked: true }, tracks[1]] as never
  expect(() => search(locked)).toThrow('gesperrt')
  expect(() => search([] as never)).toThrow('gibt es nicht mehr')
  const played = (film: object) =>
    [{ id: 'v', clips: [piece('title', 1, 0), { ...piece('a', 0, 0, 'n'), ...film }] }] as never
  // A sharper file begins where the clip does.
  const [sharp] = search(played({ takeOf: 'm' }))
  expect(sharp!.track.start).toBe(0)
  expect(() => search(played({}))).toThrow('etwas anderes')
})

test('whoever wants another clip to follow while one is still searched for can pick it', () => {
  const searching = project([], { toolMode: 'track', trackPhase: 'tracking', isTracking: true })
  const command = motionToolsFeature.commands!.find(({ id }) => id === 'viewer.pickObject')!
  const actions = [command.plan!(searching, {})].flat().flatMap((action) => action || [])
  const picking = { toolMode: 'track', trackPhase: 'pickObject', isTracking: false }
  expect(run(searching, ...actions)).toMatchObject(picking)
})

test('what is known in no other picture leads no clip', () => {
  const places = [1, 0, 0, 0].map((confidence) => ({ confidence }))
  expect(() => toldLost('Die Stelle', places, 0.5)).toThrow('wiederzuerkennen')
  expect(toldLost('Die Stelle', [...places, { confidence: 1 }], 0.5)).toBe(true)
})
