/*
 * Checks that a paid job is not ordered again while its result can still be had. The tests hand
 * `orderedOnce` a counted `order` next to a `wait` or `take` that fails in a chosen way, then
 * repeat the same request and compare the count. Two more tests cover the mark that tells files
 * apart and the patience of `pollJob` during an outage. Each test starts with a freshly stubbed
 * page storage, because open jobs are remembered there between calls.
 */
import { beforeEach, expect, it, onTestFinished, vi } from 'vitest'
import { stubPageStorage } from '@/making/chat/storage/testing'
import { JobFailedError, ServiceError } from '@/making/world/services'
import { fileMark, orderedOnce } from './orderedOnce'
import { pollJob } from './pollJob'

beforeEach(() => void stubPageStorage())

// The number is how many orders have gone out once the repeated request succeeds: 1 if the first
// job was waited for again, 2 if it had failed for good and was forgotten.
it.each([
  ['took too long', new ServiceError('HeyGen', 'HeyGen translation timed out'), 1],
  ['was stopped by the user', Object.assign(new Error('cancelled'), { name: 'JobCancelled' }), 1],
  ['had no connection', new Error('getaddrinfo ENOTFOUND api.heygen.com'), 1],
  [
    'lost its line',
    new ServiceError('Runway', 'Runway poll error (500)', 500, {
      error: 'Der Server hat nicht rechtzeitig geantwortet (ETIMEDOUT).',
    }),
    1,
  ],
  ['could not be asked about', new ServiceError('Runway', 'Runway poll error (500)', 500, {}), 1],
  [
    'could not be asked about by another client',
    Object.assign(new Error('ElevenLabs dubbing status error (500)'), { status: 500 }),
    1,
  ],
  ['another account knows nothing of', new ServiceError('Runway', 'Runway poll error (404)', 404, {}), 1],
  ['has failed', new ServiceError('HeyGen', 'no speech'), 2],
  ['has failed in a time-out of its own', new JobFailedError('Runway', 'Removal failed: timed out'), 2],
])('a job that %s is paid for as often as it must be', async (_, failure, paid) => {
  const order = vi.fn(async () => 'job')
  const ask = (wait: () => Promise<string>) => orderedOnce({ request: ['heygen', 'en'], order, wait })
  await expect(ask(() => Promise.reject(failure))).rejects.toThrow(failure)
  expect(await ask(async () => 'film')).toBe('film')
  expect(order).toHaveBeenCalledTimes(paid)
  // The success before this cleared the remembered job, so the same request now counts as a new
  // wish and is ordered anew.
  await ask(async () => 'another')
  expect(order).toHaveBeenCalledTimes(paid + 1)
})

it('a result that found no room on the disk is fetched again, and not paid for twice', async () => {
  const order = vi.fn(async () => 'job')
  const take = vi.fn(async () => true)
  // The first `take` throws, the second answers false and later ones answer true. Only the third
  // call therefore forgets the job, and the fourth has to order again.
  take.mockRejectedValueOnce(new Error('ENOSPC: no space left on device'))
  // Then only the page has it.
  take.mockResolvedValueOnce(false)
  const ask = () => orderedOnce({ request: ['heygen', 'fr'], order, wait: async () => 'film', take })
  await expect(ask()).rejects.toThrow('ENOSPC')
  expect([await ask(), await ask()]).toEqual(['film', 'film'])
  expect(order).toHaveBeenCalledTimes(1)
  await ask()
  expect(order).toHaveBeenCalledTimes(2)
})

it('a full storage has nobody pay twice', async () => {
  const { setItem } = localStorage
  // With every write failing, the job's id lives in the module's own memory, and the second
  // request must find it there.
  localStorage.setItem = () => {
    throw new DOMException('The quota has been exceeded.', 'QuotaExceededError')
  }
  const order = vi.fn(async () => 'job')
  const ask = (wait: () => Promise<string>) => orderedOnce({ request: ['heygen', 'es'], order, wait })
  await expect(ask(() => Promise.reject(new Error('timed out')))).rejects.toThrow('timed out')
  localStorage.setItem = setItem
  expect(await ask(async () => 'film')).toBe('film')
  expect(order).toHaveBeenCalledTimes(1)
})

it('recordings of one length are told apart', async () => {
  // The samples differ only in bytes 150,000 to 150,099. Of the three pieces that are hashed, just
  // the middle one, from 117,232 to 182,768, covers them.
  const recording = (sample: number) => new Blob([new Uint8Array(300_000).fill(sample, 150_000, 150_100)])
  expect(await fileMark(recording(1))).toBe(await fileMark(recording(1)))
  expect(await fileMark(recording(1))).not.toBe(await fileMark(recording(2)))
})

it('a job that is asked for often is still there when the network was gone for four minutes', async () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const begin = Date.now()
  // Two looks at 2 seconds each would be over after 4 seconds, so the outage of 240 seconds has to
  // be bridged within a single look.
  const made = pollJob({
    everyMs: 2000,
    looks: 2,
    timedOut: () => new Error('timed out'),
    async look() {
      if (Date.now() < begin + 240_000) throw new ServiceError('Flux', 'Flux poll error (500)', 500)
      return 'picture'
    },
  })
  // The expectation is attached before the clock moves, so that a rejection on the way already has
  // a handler.
  const seen = expect(made).resolves.toBe('picture')
  await vi.advanceTimersByTimeAsync(300_000)
  await seen
})
