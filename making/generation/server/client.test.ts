/*
 * Drives the client against a made-up ComfyUI: requests go through a stubbed apiProxy into
 * answers, which the tests set, and are noted in asked. Time is faked, so minutes of polling pass
 * at once. The helper server numbers the jobs and lets a history function say what became of them,
 * while run submits the one graph and gives back an address or an error message. Many tests count
 * requests too, since a job sent or cancelled twice wouldn't show in the result.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import type { ApiAnswer, ApiProxyRequest } from '@/host/bridge'

const GRAPH = { 1: { class_type: 'SaveWEBM', inputs: { seed: '{{SEED}}' }, _zqOutput: true as const } }
const DONE = {
  status: { completed: true, status_str: 'success' },
  outputs: { 1: { images: [{ filename: 'a.webm', subfolder: '', type: 'output' }] } },
}

/**
 * A request that is 'down' never got an answer, while a status such as 500 is an answer from the
 * server; the client treats the two differently.
 */
type Answer = { status?: number; body?: unknown } | 'down'
let answers: (path: string, request: ApiProxyRequest) => Answer
let asked: string[]
let comfy: Record<string, ReturnType<typeof vi.fn>>
let client: typeof import('.')

// The client is imported anew for each test, since its modules remember things between calls, such
// as the base address they found.
beforeEach(async () => {
  vi.useFakeTimers()
  vi.resetModules()
  asked = []
  const request = async (call: ApiProxyRequest): Promise<ApiAnswer> => {
    const path = call.url.replace('http://server', '')
    asked.push(`${call.method ?? 'GET'} ${path}`)
    const answer = answers(path, call)
    if (answer === 'down')
      return { status: 500, headers: {}, body: { error: 'refused' }, transportError: true }
    return { status: answer.status ?? 200, headers: {}, body: answer.body ?? {} }
  }
  comfy = {
    status: vi.fn(async () => ({ baseUrl: 'http://server', running: true, starting: false })),
    start: vi.fn(async () => ({})),
    ensureAttention: vi.fn(async () => ({})),
  }
  vi.stubGlobal('desktopApi', { apiProxy: { request }, comfy, remote: { config: null } })
  vi.stubGlobal('URL', Object.assign(URL, { createObjectURL: () => 'blob:made' }))
  client = await import('.')
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

const count = (call: string) => asked.filter((entry) => entry.startsWith(call)).length

/** A job whose clock runs on by itself. */
async function run(options: object = {}) {
  // Both outcomes become a string before the clock runs, so a failing job leaves no unhandled
  // rejection while the timers are worked off.
  const job = client.runWorkflow(GRAPH, { SEED: 5 }, options).then(
    ({ url }) => url,
    (error: Error) => error.message,
  )
  await vi.runAllTimersAsync()
  return job
}

/** Submits as job-1, job-2 and so on; `history` answers what each has become. */
function server(history: (id: string, read: number) => Answer | null, isQueued = true) {
  let jobs = 0
  // Runs on across resubmissions, so a history function names a moment of the whole test, not of
  // one job.
  let reads = 0
  answers = (path, { body }) => {
    if (path === '/prompt') {
      const { prompt, client_id } = JSON.parse(body as string)
      // Each submission is checked here: the seed is a number, and the output marker is gone.
      expect([prompt, client_id]).toEqual([
        { 1: { class_type: 'SaveWEBM', inputs: { seed: 5 } } },
        'zerquill-works',
      ])
      return { body: { prompt_id: `job-${++jobs}` } }
    }
    // With isQueued false somebody else's job is running, which the client must not take for its
    // own.
    if (path === '/queue')
      return { body: { queue_running: isQueued ? [[0, `job-${jobs}`]] : [[0, 'other']], queue_pending: [] } }
    if (path.startsWith('/history/')) {
      const id = path.slice('/history/'.length)
      const entry = history(id, ++reads)
      return entry === 'down' ? entry : { body: entry ? { [id]: entry } : {} }
    }
    return { body: new Uint8Array(3) }
  }
}

it('submits, waits, loads the file and frees the card', async () => {
  server((_id, read) => (read < 3 ? null : (DONE as never)))
  const progress: number[] = []
  expect(await run({ onProgress: (percent: number) => progress.push(percent), attention: 'sage' })).toBe(
    'blob:made',
  )
  // Two of the fives come from the two empty reads: with 450 reads, 5 + round(1 / 450 * 90) is
  // still 5. Polling itself stops at 95, so 98 and 100 come after it.
  expect(progress).toEqual([5, 5, 5, 98, 100])
  expect(asked.at(-2)).toBe('GET /view?filename=a.webm&subfolder=&type=output')
  expect(asked.at(-1)).toBe('POST /free')
  expect(comfy.ensureAttention).toHaveBeenCalledWith('sage')
})

describe('a job that gives no picture', () => {
  // One read every 2 seconds: 420 seconds make 210 reads, and the 15 minutes that hold without
  // options make 450.
  it.each([
    [{ softPollSeconds: 420 }, 210, 7],
    [{}, 450, 15],
  ])('with %o is taken back at read %d, after %d minutes', async (limits, reads, minutes) => {
    server(() => null)
    expect(await run(limits)).toContain(`nach ${minutes} Minuten noch kein Bild geliefert`)
    expect(count('GET /history')).toBe(reads)
    expect([count('POST /queue'), count('POST /interrupt')]).toEqual([1, 1])
  })

  // The queue is looked at after the eleventh empty read, and the twelfth, still empty, settles
  // that the job is lost.
  it('never interrupts the job of somebody else', async () => {
    server(() => null, false)
    // Lost twice: once more is enough.
    expect(await run()).toContain('verloren (weder in der Warteschlange noch fertig)')
    expect([count('POST /prompt'), count('POST /interrupt')]).toEqual([2, 0])
    await client.freeMemory()
    const { cancelPrompt } = await import('./probe')
    await cancelPrompt('job-1')
    expect(count('POST /interrupt')).toBe(0)
  })
})

// The history stays empty for eleven reads, the queue then doesn't know the job, and the twelfth
// read finds the file. Without that last look the clip would be made twice.
it('makes a clip once that was ready just as the queue was read', async () => {
  server((_id, read) => (read <= 11 ? null : (DONE as never)), false)
  expect(await run()).toBe('blob:made')
  expect([count('GET /queue'), count('POST /prompt')]).toEqual([1, 1])
})

it.each([
  ['restarted under it', false, 2],
  ['too busy to answer', true, 1],
])('a job whose server was %s is made once', async (_name, isQueued, submitted) => {
  server((id, read) => {
    // Reads 3 to 7 fail, five in a row, which is when the client starts waiting for the server.
    // Read 8 finds nothing, and job-2 is done at its first read.
    if (id === 'job-1' && !isQueued) return read > 2 && read < 8 ? 'down' : null
    // Here reads 1 to 5 fail, but the queue still holds the job, so it is read again and not sent
    // again.
    return read < 6 ? 'down' : (DONE as never)
  }, isQueued)
  const heard: string[] = []
  const onEvent = ({ summary }: { summary: string }) => void heard.push(summary)
  const answered = answers
  answers = (path, call) => (path === '/system_stats' ? { body: {} } : answered(path, call))
  expect(await run({ onEvent })).toBe('blob:made')
  expect(count('POST /prompt')).toBe(submitted)
  expect(heard).toHaveLength(submitted - 1)
})

// GRAPH has its output marker on node 1, so a finished job with entries for 7 and 9 alone counts
// as one without a file.
it.each<[string, object, string]>([
  [
    'out of memory',
    {
      status: {
        status_str: 'error',
        completed: false,
        messages: [
          ['execution_start', {}],
          ['execution_error', { exception_message: 'out\n of  memory\n', node_type: 'KSampler' }],
        ],
      },
    },
    'ComfyUI-Job fehlgeschlagen in KSampler: out of memory',
  ],
  [
    'an interruption',
    { status: { completed: false, messages: [['execution_interrupted', {}]] } },
    'ComfyUI-Job fehlgeschlagen: execution_interrupted',
  ],
  [
    'no file',
    { status: { completed: true }, outputs: { 7: {}, 9: {} } },
    'ComfyUI: Job fertig, aber Node 1 hat keine Datei erzeugt (vorhanden: 7, 9).',
  ],
])('says what became of a job with %s', async (_name, entry, message) => {
  server(() => entry as never)
  expect(await run()).toBe(message)
})

it('sends nothing that lacks a value or a result', async () => {
  answers = () => 'down'
  await expect(client.runWorkflow(GRAPH, {})).rejects.toThrow('no value for SEED')
  await expect(client.runWorkflow({ 1: { class_type: 'A', inputs: {} } }, {})).rejects.toThrow('_zqOutput')
  expect(asked).toEqual([])
})

describe('a server that is away', () => {
  it('is left alone for ten seconds, started once and given up after three minutes', async () => {
    answers = () => 'down'
    const begin = Date.now()
    let startedAfter = 0
    const start = vi.fn(async () => {
      startedAfter = Date.now() - begin
    })
    const status = async () => ({ running: false, starting: false, installed: true })
    const back = client.waitForServerBack({ start, status })
    await vi.runAllTimersAsync()
    expect(await back).toBe(false)
    expect([start.mock.calls.length, startedAfter, Date.now() - begin]).toEqual([1, 10_000, 180_000])
  })

  it('is not waited for where none is installed', async () => {
    const begin = Date.now()
    const status = async () => ({ running: false, starting: false, installed: false })
    expect(await client.waitForServerBack({ start: null, status })).toBe(false)
    expect(Date.now()).toBe(begin)
  })

  it('is named by its address where people start it themselves on this computer', async () => {
    answers = () => 'down'
    comfy.status!.mockResolvedValue({ baseUrl: 'http://server', running: false, installed: false })
    expect(await run()).toMatch(/^ComfyUI nicht erreichbar: Es antwortet nicht unter http:\/\/server und/)
  })

  // Free memory comes in bytes and is told in megabytes: 1024 ** 3 becomes 1024.
  it.each([
    ['down', { ok: false, code: 'unreachable', detail: 'refused' }],
    [{ status: 500 }, { ok: false, code: 'http-error', detail: 'HTTP 500' }],
    [
      { body: { devices: [{ name: 'Card', vram_free: 1024 ** 3 }] } },
      { ok: true, code: 'ok', detail: 'Card', vramFreeMb: 1024 },
    ],
  ] as [Answer, object][])('answers a probe with %o', async (answer, result) => {
    answers = () => answer
    expect(await client.probe()).toMatchObject(result)
  })
})

// Old loaders have the list of files itself in first place, new ones the word COMBO and the list
// under options. A loader that can't be reached, or answers nothing useful, is passed over.
it('lists the files of old and new loaders', async () => {
  answers = (path) => {
    const name = path.split('/').at(-1)!
    if (name === 'UNETLoader')
      return { body: { [name]: { input: { required: { unet_name: [['a', 'b']] } } } } }
    if (name === 'AudioEncoderLoader')
      return {
        body: { [name]: { input: { required: { audio_encoder_name: ['COMBO', { options: ['c'] }] } } } },
      }
    return name === 'VAELoader' ? 'down' : {}
  }
  expect([...(await client.availableModelFiles())]).toEqual(['a', 'b', 'c'])
})

it('lets jobs of one server run side by side and has others wait', async () => {
  // Pictures are drawn on the device and films on the PC, so the two kinds have different
  // addresses.
  const engines = { image: true, video: false, duz: false, comfyUrl: 'http://device' }
  const config = { baseUrl: 'http://pc', apiKey: '', jobRunner: false }
  vi.stubGlobal('desktopApi', { ...globalThis.desktopApi, remote: { config, localEngines: () => engines } })
  vi.resetModules()
  const { withComfyBase } = await import('./bases')
  const order: string[] = []
  const onEvent = vi.fn()
  const job = (kind: 'image' | 'video', name: string, signal?: AbortSignal) =>
    withComfyBase(kind, { onEvent, signal }, async () => {
      order.push(`${name} begins`)
      await new Promise((resolve) => setTimeout(resolve, 1000))
      order.push(`${name} ends`)
    })
  const first = job('video', 'a')
  // Lets a take hold of its address before the others ask for theirs.
  await vi.advanceTimersByTimeAsync(1)
  const others = [job('image', 'b'), job('video', 'c')]
  const stop = new AbortController()
  const stopped = expect(job('image', 'd', stop.signal)).rejects.toThrow()
  await vi.advanceTimersByTimeAsync(1)
  // Two calls: b and d wait for the other address, while c joins a without a word.
  expect(onEvent.mock.calls).toEqual(
    Array(2).fill([expect.objectContaining({ stage: 'queue', status: 'running' })]),
  )
  stop.abort()
  await stopped
  await vi.runAllTimersAsync()
  await Promise.all([first, ...others])
  // Although b asked before c, it begins only when c, the last holder, is done. Stopped while
  // waiting, d never held an address and blocks nobody.
  expect(order).toEqual(['a begins', 'c begins', 'a ends', 'c ends', 'b begins', 'b ends'])
})
