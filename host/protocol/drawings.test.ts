import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, expect, test, vi } from 'vitest'
import { createDrawings } from './drawings'

const folder = mkdtempSync(join(tmpdir(), 'drawings-'))
const logo = join(folder, 'Logo.svg')
writeFileSync(logo, '<svg xmlns="http://www.w3.org/2000/svg"/>')

afterEach(() => {
  vi.useRealTimers()
  rmSync(folder, { recursive: true })
})

test('a large logo that a busy computer draws slowly is waited for, and one that took too long gets another try', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'setInterval', 'clearInterval'] })
  let takes = 30_000
  const evaluate = vi.fn(() => new Promise((done) => setTimeout(done, takes, 'QQ==')))
  const draw = createDrawings({ openRenderWindow: async () => ({ evaluate }) as never })
  const drawn = async (side: number) => {
    const before = evaluate.mock.calls.length
    const outcome = draw(logo, side).then(
      () => 'drawn',
      (error: Error) => error.message,
    )
    // The file is read in real time, so the clock may move only once `evaluate` has set its timer.
    await vi.waitFor(() => expect(evaluate.mock.calls.length).toBeGreaterThan(before))
    await vi.advanceTimersByTimeAsync(30_000)
    return outcome
  }
  // The limit is 10 s per 2048 pixels: 8192 gets 40 s and survives 30 s, 2048 does not.
  expect(await drawn(8192)).toBe('drawn')
  expect(await drawn(2048)).toBe('Die Zeichnung ist zu aufwendig')
  // Fast enough now, yet the remembered failure is answered until its 60 s are over.
  takes = 5000
  await expect(draw(logo, 2048)).rejects.toThrow('zu aufwendig')
  await vi.advanceTimersByTimeAsync(60_000)
  expect(await drawn(2048)).toBe('drawn')
})
