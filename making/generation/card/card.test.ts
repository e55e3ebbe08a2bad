/*
 * Checks how the app shares the graphics card: who is named as holding it, how a run waits for it,
 * when its memory is freed and where the user is told. The server is a plain object whose fields
 * tests change while the code under test is waiting. Time is faked, so minutes of polling pass at
 * once, and each wait moves on only when a test advances the clock.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import type { GpuFitWarning } from '@/common/generation'

/**
 * `freeMb` of null plays a server that doesn't answer, and `freed` counts how often memory was
 * released.
 */
const server = { queue: { ok: true, running: 0, pending: 0 }, freeMb: 0 as number | null, freed: 0 }
vi.mock('../server', () => ({
  queueStatus: async () => server.queue,
  probe: async () =>
    server.freeMb === null ? { ok: false, code: 'unreachable' } : { ok: true, vramFreeMb: server.freeMb },
  freeMemory: async () => {
    server.freed++
    return true
  },
}))
const { clearCardForQwenIfIdle, describeTenants, startGpuFitNotices, waitForGpu } = await import('.')
const { acquireRunLane } = await import('../lane')

beforeEach(() => {
  vi.useFakeTimers()
  Object.assign(server, { queue: { ok: true, running: 0, pending: 0 }, freeMb: 0, freed: 0 })
})
// A stubbed `desktopApi` must go too, or its tenants would turn up in the texts of later tests.
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

const blender = { pid: 7, usedMb: 4096, name: '/usr/bin/blender' }

// Sizes are divided by 1024, so 6000 MB read 5,9 GB, and the larger holder comes first whatever
// the order of the rows. A row without `usedMb` is left out. Known programs are recognised by name
// or command line, while others show their file name and PID. Without rows the text is empty, and
// `noticeText` then drops it.
it.each([
  [
    [
      { pid: 1, usedMb: 8192, name: 'python ComfyUI/main.py' },
      { pid: 2, name: 'x' },
    ],
    'Auf der Karte: 8,0 GB ComfyUI.',
  ],
  [
    [blender, { pid: 8, usedMb: 6000, name: 'python', cmd: 'ollama runner' }],
    'Auf der Karte: 5,9 GB Qwen (Ollama) · 4,0 GB blender (PID 7).',
  ],
  [
    [{ pid: 3, usedMb: 1024, name: 'python', cmd: '/data/voices/venv/bin/python' }],
    'Auf der Karte: 1,0 GB Stimmen.',
  ],
  [null, ''],
])('says who holds the card: %o', (rows, text) => {
  expect(describeTenants(rows)).toBe(text)
})

describe('waiting for the card', () => {
  // The empty `catch` keeps a rejection from counting as unhandled while the clock is advanced,
  // before the test awaits it. `done` itself still rejects.
  const wait = (options: object) => {
    const heard: string[] = []
    const done = waitForGpu({ ...options, onEvent: ({ summary }) => void heard.push(summary) })
    done.catch(() => {})
    return { heard, done }
  }

  // 9000 MB would be enough for 8192 from the start, but a busy queue goes first. The polls within
  // the first minute add no further line, so the list holds exactly one for the start, one for the
  // minute and one for the freeing.
  it('lets running jobs end first, then frees the memory once', async () => {
    server.queue = { ok: true, running: 1, pending: 2 }
    server.freeMb = 9000
    const { heard, done } = wait({ needMb: 8192 })
    await vi.advanceTimersByTimeAsync(61_000)
    server.queue = { ok: true, running: 0, pending: 0 }
    await vi.advanceTimersByTimeAsync(10_000)
    expect(await done).toMatchObject({ vramFreeMb: 9000 })
    expect(heard).toEqual([
      'Wartet auf GPU — ComfyUI-Auftrag läuft (2 weitere in der Warteschlange)…',
      'Wartet auf GPU (seit 1 min) — ComfyUI-Auftrag läuft (2 weitere in der Warteschlange)…',
      'GPU wird freigegeben (ComfyUI-Modelle entladen)…',
    ])
    expect(server.freed).toBe(1)
  })

  // The 205 s that pass in all exceed the limit of 180 s, which the error gives as 3 min. The
  // message carries the label, the last numbers and the process to end.
  it('names who is in the way, and gives up in the end', async () => {
    server.freeMb = 4096
    vi.stubGlobal('desktopApi', { gpuFit: { tenants: async () => [blender] } })
    const { heard, done } = wait({ needMb: 8192, timeoutMs: 180_000, label: 'Analyse' })
    await vi.advanceTimersByTimeAsync(5000)
    // The memory may still be dropping.
    expect(heard).toHaveLength(1)
    await vi.advanceTimersByTimeAsync(200_000)
    expect(heard[1]).toBe(
      'Wartet auf GPU — 4,0 GB frei, 8,0 GB nötig. Auf der Karte: 4,0 GB blender (PID 7).',
    )
    await expect(done).rejects.toThrow(
      'Analyse: die GPU wurde nach 3 min nicht frei — 4,0 GB frei, 8,0 GB nötig. Auf der Karte: 4,0 GB blender (PID 7). Diesen Prozess beenden, dann die Analyse erneut starten.',
    )
  })

  // A server that doesn't answer ends the wait with null instead of an error. For the cancel, 0 MB
  // free against 1 needed keeps the wait open until the abort.
  it('ends at once without a server, and when it is cancelled', async () => {
    server.freeMb = null
    const { done } = wait({ needMb: 1 })
    await vi.advanceTimersByTimeAsync(2000)
    expect(await done).toMatchObject({ vramFreeMb: null })
    server.freeMb = 0
    const stop = new AbortController()
    const cancelled = wait({ needMb: 1, signal: stop.signal })
    await vi.advanceTimersByTimeAsync(2000)
    stop.abort()
    await expect(cancelled.done).rejects.toMatchObject({ name: 'AbortError' })
  })
})

// While the ticket is held nothing may be unloaded, as the run could be using those models. Giving
// it up is enough to allow it.
it('leaves the card alone while a run works', async () => {
  const ticket = acquireRunLane()
  expect(await clearCardForQwenIfIdle()).toBe(false)
  expect(server.freed).toBe(0)
  ticket.abandon()
  expect(await clearCardForQwenIfIdle()).toBe(true)
  expect(server.freed).toBe(1)
})

describe('a model that has to share the card', () => {
  const warning: GpuFitWarning = { model: 'qwen', problem: 'nur 4 GB frei', rows: [blender] }
  const text = '⚠ Grafikkarte nicht voll für Qwen: nur 4 GB frei.'
  const tenants = 'Auf der Karte: 4,0 GB blender (PID 7).'

  // The listener is called at once on subscribing, so the spies are already filled when this
  // returns. `hasStep` is the answer of `noteToRun`: whether the chat has a running step that took
  // the line.
  function warn(runs: Parameters<typeof startGpuFitNotices>[0]['runs'], hasStep = false) {
    const toast = vi.fn()
    const addToChat = vi.fn()
    const noteToRun = vi.fn(() => hasStep)
    const gpuFit = {
      onWarning(listener: (warning: GpuFitWarning) => void) {
        listener(warning)
        return () => {}
      },
    }
    startGpuFitNotices({ gpuFit, runs, toast, addToChat, noteToRun, now: () => 5 })
    return { toast, addToChat, noteToRun }
  }

  // The finished job comes first but doesn't count as active, so the notice goes to `b`. An active
  // run also adds the sentence about the job using the card. The id ends in random characters, so
  // only its start is compared.
  it('is told in the chat of the run that works', () => {
    const jobs = [
      { status: 'done', chatId: 'a' },
      { status: 'waiting', chatId: 'b' },
    ]
    const content = `${text} Ein laufender Auftrag nutzt die Karte gerade. ${tenants}`
    const { addToChat } = warn(() => ({ jobs }))
    expect(addToChat).toHaveBeenCalledWith(
      'b',
      { id: expect.stringMatching(/^gpufit_5_/), role: 'system', isNotice: true, content, createdAt: 5 },
      'gpu-fit',
    )
    // A line taken by the running step must not appear in the chat a second time.
    expect(warn(() => ({ jobs }), true).addToChat).not.toHaveBeenCalled()
  })

  // With neither a job nor a focused chat there is no target, so the text goes to a toast, without
  // the sentence about a running job.
  it('is told as a message where there is no chat', () => {
    const { toast, addToChat } = warn(() => ({ jobs: [] }))
    expect(toast).toHaveBeenCalledWith(`${text} ${tenants}`, 10_000)
    expect(addToChat).not.toHaveBeenCalled()
  })
})
