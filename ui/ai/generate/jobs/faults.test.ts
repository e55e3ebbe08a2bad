import { afterAll, beforeAll, beforeEach, describe, expect, it, vi } from 'vitest'
import { stubPageStorage } from '@/making/chat/storage/testing'
import type { loadCloud } from '@/making/generation'
import { type PaidService, type Refusal, WORDS } from '@/platform/standins/cloud'
import { throughHost } from '@/tests/fixtures/throughHost'
import type { RunnerInput } from '../types'

const kept = vi.hoisted(() => [] as { projectPath: string }[])
vi.mock('./keep', () => ({
  async keepIn(place: { projectPath: string }, _: string, type: string, title: string) {
    kept.push(place)
    return { mediaId: 'm', url: 'local', type, title }
  },
}))
vi.mock('@/making/world/projects', async (original) => ({
  ...(await original<object>()),
  loadProjectState: async () => ({ state: { projectName: 'Meer' } }),
}))

let outside: Awaited<ReturnType<typeof throughHost>>
let keys: Record<string, string>
let open = { path: '/projects/Meer', id: 'meer' }
let jobs: typeof import('./run')
let explain: (failure: unknown) => string
let cloud: Awaited<ReturnType<typeof loadCloud>>

beforeAll(async () => {
  for (const method of ['log', 'info', 'warn', 'error'] as const)
    vi.spyOn(console, method).mockImplementation(() => {})
  keys = {}
  outside = await throughHost(keys)
  const projects = await import('@/making/world/projects')
  vi.spyOn(projects.currentProject, 'get').mockImplementation(() => open as never)
  jobs = await import('./run')
  cloud = await (await import('@/making/generation')).loadCloud()
  explain = (await import('@/making/world/services')).explainFailure
})
afterAll(() => outside.end())

const readKeys = async () => (await import('@/making/world/proxy')).initKeyStatus()
beforeEach(async () => {
  stubPageStorage()
  for (const list of [kept, outside.requests, outside.taken, outside.refusals, outside.twists])
    list.length = 0
  open = { path: '/projects/Meer', id: 'meer' }
  for (const service of Object.keys(WORDS)) keys[service] = `key of ${service}`
  await readKeys()
  // The host lets so many requests through in a minute.
  await vi.advanceTimersByTimeAsync(60_000)
})

/** Orders something, and answers why nothing came of it. */
type Send = () => Promise<string | null>

const inPanel =
  (toolId: string, input: Partial<RunnerInput>): Send =>
  async () => {
    await jobs.startJob(toolId, 'Boot', {
      prompt: 'Boot',
      ratio: '16:9',
      duration: 5,
      ...input,
    } as RunnerInput)
    return jobs.generationJobs.get()[toolId]?.error ?? null
  }
const byTool =
  (work: () => Promise<unknown>): Send =>
  () =>
    work().then(() => null, explain)

const film = new File(['film'], 'a.mp4', { type: 'video/mp4' })
const sound = new File(['sound'], 'a.wav', { type: 'audio/wav' })
const figure = { model: 'mara', avatarVoice: 'lena' }

interface Row {
  service: PaidService
  send: Send
  /** How it ends when its content isn't wanted. */
  unwanted: Omit<Refusal, 'service'>
}

const told = (json: object, method = 'GET', status = 200) => ({ json, method, status })

/** What services work on while the page waits. */
const WAITED: readonly Row[] = [
  {
    service: 'fal',
    send: inPanel('ki-video', { model: 'seedance-1.5' }),
    unwanted: told(
      { detail: [{ msg: 'flagged by a content checker', type: 'content_policy_violation' }] },
      'GET',
      422,
    ),
  },
  {
    service: 'kling',
    send: inPanel('ki-video', { model: 'kling-v2-master' }),
    unwanted: told({
      code: 0,
      data: { task_status: 'failed', task_status_msg: 'Failure to pass the safety policy of the platform' },
    }),
  },
  {
    service: 'runway',
    send: inPanel('ki-video', { model: 'gen4.5' }),
    unwanted: told({ status: 'FAILED', failure: 'The input text did not pass content moderation.' }),
  },
  {
    service: 'bfl',
    send: inPanel('ki-bild', { model: 'bfl:flux-2-max' }),
    unwanted: told({ status: 'Content Moderated', result: null }),
  },
  {
    service: 'heygen',
    send: inPanel('avatar-videos', figure),
    unwanted: told({ data: { status: 'failed', failure_message: 'Script rejected by content moderation' } }),
  },
  {
    service: 'sync',
    send: byTool(() => cloud.sync.lipSyncVideo(film, sound)),
    unwanted: told({ status: 'FAILED', error: 'The video was flagged by content moderation' }),
  },
  {
    service: 'assemblyai',
    send: byTool(() => cloud.assemblyai.transcribeWithAssemblyAI(sound)),
    unwanted: told({ status: 'error', error: 'The file was flagged by content moderation' }),
  },
]

/** What comes with the answer itself. */
const AT_ONCE: readonly Row[] = [
  {
    service: 'openai',
    send: inPanel('ki-bild', { model: 'openai:gpt-image-2.6-sunburst' }),
    unwanted: told(
      { error: { code: 'moderation_blocked', message: 'Your request was rejected by the safety system.' } },
      'POST',
      400,
    ),
  },
  {
    service: 'stability',
    send: inPanel('ki-bild', { model: 'stability:sd3' }),
    unwanted: told(
      { name: 'content_moderation', errors: ['Your request was flagged by our content moderation system.'] },
      'POST',
      403,
    ),
  },
  {
    service: 'elevenlabs',
    send: inPanel('ki-musik-tab', {}),
    unwanted: told(
      { detail: { status: 'bad_prompt', message: 'The prompt violates our content policy.' } },
      'POST',
      400,
    ),
  },
]

const AWAY = /antwortet gerade nicht/
/** So do those say it that send their pictures and sounds at once. */
const NOTHING = /antwortet gerade nicht|kein Ergebnis geliefert|enthielt keinen Ton/
const page = '<html><body>Login</body></html>'
const half = '{"id": "job-1", "sta'

/** What a service may answer in place of taking an order. */
const REFUSED: readonly (readonly [string, (words: (typeof WORDS)[PaidService]) => object, RegExp])[] = [
  ['a wrong key', (words) => words.wrongKey, /nimmt den Schlüssel nicht an/],
  ['no credit', (words) => words.noCredit, /Guthaben bei .* ist aufgebraucht/],
  ['too many requests', (words) => words.tooMany, /bekommt zu viele Anfragen/],
  ['a fault of its own', () => ({ status: 500, json: {} }), AWAY],
  ['half an answer', () => ({ status: 200, json: half }), NOTHING],
  ['an empty answer', () => ({ status: 200, json: '' }), NOTHING],
  ['a page in its place', () => ({ status: 200, json: page }), NOTHING],
  ['a line that breaks', () => ({ status: 0, isCut: true }), AWAY],
]

const paid = (service: string) =>
  outside.taken.filter(
    (request) => request.service === service && request.method === 'POST' && !/\/upload/.test(request.path),
  ).length

describe.each([...WAITED, ...AT_ONCE])('$service', ({ service, send, unwanted }) => {
  it('without a key is not asked', async () => {
    delete keys[service]
    await readKeys()
    expect(await outside.ended(send())).toMatch(/fehlt der Schlüssel/)
    expect(outside.requests).toEqual([])
  })

  it.each(REFUSED)('with %s says so, and takes the same order afterwards', async (_, answer, sentence) => {
    outside.refusals.push({ service, method: 'POST', ...answer(WORDS[service]) } as Refusal)
    expect(await outside.ended(send())).toMatch(sentence)
    expect(paid(service)).toBe(0)
    expect(await outside.ended(send())).toBeNull()
    expect(paid(service)).toBe(1)
  })

  it('that doesn’t want a content says so, and forgets the order', async () => {
    outside.refusals.push({ service, ...unwanted })
    expect(await outside.ended(send())).toMatch(/lehnt diesen Inhalt ab/)
    expect(await outside.ended(send())).toBeNull()
  })
})

describe.each([
  ['a smaller film', () => cloud.cloudinary.compressVideo(film, { preset: 'email' })],
  ['a thumbnail', () => cloud.cloudinary.generateThumbnail(film)],
])('Cloudinary, asked for %s', (_, work) => {
  const service = 'cloudinary'
  it.each([
    ['a wrong preset', WORDS.cloudinary.wrongKey, /Prüfe Cloud-Name und Upload-Preset/],
    ['no credit', WORDS.cloudinary.noCredit, /Guthaben bei .* ist aufgebraucht/],
    ['too many requests', WORDS.cloudinary.tooMany, /bekommt zu viele Anfragen/],
    ['a fault of its own', { status: 500, json: {} }, AWAY],
    ['half an answer', { status: 200, json: half }, /nicht angenommen/],
    ['a page in its place', { status: 200, json: page }, /nicht angenommen/],
    ['a line that breaks', { status: 0, isCut: true }, /Verbindung/],
  ] as const)('and with %s, says so, and waits for what it has taken', async (_, answer, sentence) => {
    outside.refusals.push({ service, method: 'POST', ...answer })
    expect(await outside.ended(byTool(work)())).toMatch(sentence)
    if (answer.status !== 401) outside.refusals.push({ service, method: 'GET', ...answer })
    expect(await outside.ended(byTool(work)())).toBeNull()
    expect(outside.requests.filter(({ method }) => method === 'POST')).toHaveLength(2)
  })
})

/** The same answer with other values in it. */
const each = (change: (value: unknown) => unknown) =>
  function twist(said: unknown): unknown {
    if (typeof said !== 'object' || said === null) return change(said)
    if (Array.isArray(said)) return said.map(twist)
    return Object.fromEntries(Object.entries(said).map(([name, value]) => [name, twist(value)]))
  }
const addresses = (other: string) =>
  each((value) => (typeof value === 'string' && /^https?:/.test(value) ? other : value))

/** What a service that isn't to be trusted, or one that has changed, may say. */
const TWISTED: readonly (readonly [string, (said: unknown) => unknown])[] = [
  ['a file of the user', addresses('local-media://%2Fhome%2Fanna%2Fprivat.mp4')],
  ['a path', addresses('/home/anna/privat.mp4')],
  ['another server of the own network', addresses('http://127.0.0.1:9/film.mp4')],
  ['numbers for words', each((value) => (typeof value === 'string' ? 5 : value))],
  ['records for words', each(() => ({}))],
  ['nothing', () => null],
  ['no values', each(() => null)],
  ['an empty list', () => []],
  ['a word', () => 'ok'],
]

describe.each(WAITED)('$service that answers', ({ send }) => {
  it.each(TWISTED)('%s gets nothing, and a sentence says so', async (_, twist) => {
    outside.twists.push(twist)
    const said = await outside.ended(send())
    outside.twists.length = 0
    expect(kept).toEqual([])
    if (said !== null) expect(said).toMatch(/^(?!Im Programm).*\.$/)
  })
})

const AN_HOUR = 3600 / 2

describe.each(WAITED)('while $service works', ({ service, send }) => {
  it.each(REFUSED.slice(2))('%s ends no wait', async (_, answer) => {
    const refusal = { service, method: 'GET', ...answer(WORDS[service]) } as Refusal
    outside.refusals.push(refusal, refusal)
    expect(await outside.ended(send())).toBeNull()
    expect(paid(service)).toBe(1)
  })

  it('for an hour, the same order brings what is paid for', async () => {
    const working = { service, method: 'GET', status: 503, json: {} }
    outside.refusals.push(...Array.from({ length: AN_HOUR }, () => working))
    expect(await outside.ended(send())).not.toBeNull()
    outside.refusals.length = 0
    expect(await outside.ended(send())).toBeNull()
    expect(paid(service)).toBe(1)
  })
})

describe.each(WAITED.slice(0, 5))('an order of $service', ({ service, send }) => {
  it('that was stopped is fetched when it is sent again, and comes to the project that is closed by then', async () => {
    const toolIds = ['ki-video', 'ki-bild', 'avatar-videos']
    const stopped = send()
    await vi.waitFor(async () => {
      await vi.advanceTimersByTimeAsync(0)
      expect(localStorage.getItem('zerquill_open_orders')).toContain(service)
    })
    toolIds.forEach(jobs.dropJob)
    await outside.ended(stopped)
    expect(kept).toEqual([])
    const again = send()
    open = { path: '/projects/Berg', id: 'berg' }
    expect(await outside.ended(again)).toBeNull()
    expect(kept).toMatchObject([{ projectPath: '/projects/Meer' }])
    expect(paid(service)).toBe(1)
  })
})
