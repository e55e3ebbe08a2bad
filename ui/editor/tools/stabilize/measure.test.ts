import { expect, test, vi } from 'vitest'
import { pictureTimeOf } from '@/common/layout'
import { type CameraMotion, correctionAt, STEADY_DEFAULTS, steadiesAll, steady } from '@/common/motion'
import { type ActiveClip, frameIndexAt } from '@/common/timeline'
import { lastingWork, stopLastingWork } from '@/ui/editor/state'
import { knownMotion, measureMotion, measuringName } from './measure'

test('an analysis goes on while other clips are looked at or its own is cut, until it is done or stopped', async () => {
  const moves = Array.from({ length: 126 }, (_, x) => ({ x, y: 0, turn: 0, zoom: 1 }))
  const motion = { fps: 25, start: 0, width: 64, height: 64, moves } satisfies CameraMotion
  const asked: { finish(): void; onProgress(percent: number): void }[] = []
  const camera = (
    _: object,
    { onProgress, signal }: { onProgress(percent: number): void; signal: AbortSignal },
  ) =>
    new Promise((resolve, reject) => {
      signal.addEventListener('abort', () => reject(signal.reason))
      asked.push({ finish: () => resolve(motion), onProgress })
    })
  vi.stubGlobal('desktopApi', { motion: { camera } })
  const [first, second] = [0, 5].map((start) => ({ path: '/film.mp4', start, end: start + 5 }))
  const works = [measureMotion(first!), measureMotion(second!), measureMotion(first!)]
  expect(asked).toHaveLength(2)
  asked[0]!.onProgress(40)
  expect(lastingWork.get()).toEqual({ [measuringName(first!)]: 40, [measuringName(second!)]: 0 })
  const piece = { ...first!, start: 2, end: 4 }
  expect(measuringName(piece)).toBe(measuringName(first!))
  stopLastingWork(measuringName(second!))
  asked[0]!.finish()
  await Promise.all(works)
  expect([knownMotion(first!), knownMotion(second!), lastingWork.get()]).toEqual([motion, undefined, {}])
  expect(knownMotion(piece)).toEqual({ ...motion, start: 2, moves: moves.slice(50, 101) })
  // Another film lies in its place.
  vi.stubGlobal('zerquillWindow', { loadable: (address: string) => `${address}?v=1` })
  expect(knownMotion(piece)).toBeUndefined()
})

test.each([
  ['as when it was measured', 4, 8, true],
  ['less of it', 5, 7, true],
  ['more behind it', 4, 10, false],
  ['more before it', 2, 8, false],
])('whoever plays %s learns whether all of it is held still', (_, start, end, isAll) => {
  const move = { x: 1, y: 0, turn: 0, zoom: 1 }
  const motion: CameraMotion = { fps: 25, start: 4, width: 64, height: 64, moves: Array(100).fill(move) }
  expect(steadiesAll(steady(motion, STEADY_DEFAULTS), { start, end })).toBe(isAll)
})

test.each([25, 60_000 / 1001])(
  'each picture at %f a second is held by its own correction, wherever a cut begins',
  (fps) => {
    const moves = Array.from({ length: 100 }, (_, x) => ({ x: x % 7, y: 0, turn: 0, zoom: 1 }))
    const steadied = steady({ fps, start: 0, width: 64, height: 64, moves }, STEADY_DEFAULTS)
    const times = [30, 30.05, 30.5, 30.96, 31].map((pictures) => pictures / fps)
    const held = times.map((time) => steadied.corrections.indexOf(correctionAt(steadied, time)!))
    expect(held).toEqual(times.map((time) => frameIndexAt(time, fps)))
    const copy = { isReversed: true, reversedMediaPath: '/back.mp4', reversedSourceOut: 100 / fps }
    const backwards = times.map((clipTime) => {
      const clip = { id: 'c', type: 'video', ...copy, clipTime, mediaItem: { fps } } as unknown as ActiveClip
      return steadied.corrections.indexOf(correctionAt(steadied, pictureTimeOf(clip, false))!)
    })
    expect(backwards).toEqual(held.map((picture) => 99 - picture))
  },
)
