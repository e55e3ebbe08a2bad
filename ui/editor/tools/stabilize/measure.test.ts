import { expect, test, vi } from 'vitest'
import type { CameraMotion } from '@/common/motion'
import { lastingWork, stopLastingWork } from '@/ui/editor/state'
import { knownMotion, measureMotion, measuringName } from './measure'

test('an analysis goes on while other clips are looked at, until it is done or stopped', async () => {
  const motion = { fps: 25, start: 0, width: 64, height: 64, moves: [] } satisfies CameraMotion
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
  stopLastingWork(measuringName(second!))
  asked[0]!.finish()
  await Promise.all(works)
  expect([knownMotion(first!), knownMotion(second!), lastingWork.get()]).toEqual([motion, undefined, {}])
})
