import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import type { ApiAnswer } from '@/host/bridge'
import type { Refusal } from '@/platform/standins/cloud'
import { throughHost } from '@/tests/fixtures/throughHost'

let cloud: Awaited<ReturnType<typeof throughHost>>
let keys: Record<string, string>
let clients: typeof import('.')
let film: string

beforeEach(async () => {
  for (const method of ['log', 'warn', 'error'] as const)
    vi.spyOn(console, method).mockImplementation(() => {})
  const services = ['fal', 'kling', 'runway', 'bfl', 'openai', 'stability', 'pollinations']
  keys = Object.fromEntries(services.map((service) => [service, 'key']))
  cloud = await throughHost(keys)
  film = `${cloud.url}/files/film.mp4`
  clients = await import('.')
})
afterEach(async () => {
  await cloud.end()
  vi.restoreAllMocks()
})

async function ended<Value>(call: Promise<Value>): Promise<Value | string> {
  const result = await cloud.ended(call)
  return result instanceof Error ? result.message : result
}

const PICTURE = 'data:image/png;base64,QUJD'
const asked = () => cloud.requests.map(({ service, method, path }) => `${service} ${method} ${path}`)

describe('a shot of the cloud', () => {
  const progress: number[] = []
  const onProgress = (percent: number) => void progress.push(percent)
  beforeEach(() => void (progress.length = 0))

  it('by fal.ai is asked for below its model', async () => {
    const made = clients.fal.generateVideoWithPolling('Meer', { imageUrl: PICTURE, seed: 0 }, onProgress)
    expect(await ended(made)).toEqual({ outputUrl: film, requestId: 'job-1' })
    expect(cloud.requests[0]!.fields).toEqual([
      ['image_url', PICTURE],
      ['prompt', 'Meer'],
      ['duration', '5'],
      ['aspect_ratio', '16:9'],
      ['seed', 0],
    ])
    expect(asked()).toEqual([
      'fal POST /fal-ai/bytedance/seedance/v1.5/pro/image-to-video',
      'fal GET /fal-ai/bytedance/requests/job-1/status',
      'fal GET /fal-ai/bytedance/requests/job-1/status',
      'fal GET /fal-ai/bytedance/requests/job-1',
    ])
    expect(progress).toEqual([5, 30, 98, 100])
  })

  it('by Kling takes the bare picture', async () => {
    const made = clients.kling.generateVideoWithPolling(
      'Meer',
      { imageUrl: PICTURE, duration: 10 },
      onProgress,
    )
    expect(await ended(made)).toEqual({ outputUrl: film, taskId: 'job-1' })
    expect(cloud.requests[0]!.fields).toEqual([
      ['model_name', 'kling-v2-master'],
      ['prompt', 'Meer'],
      ['duration', '10'],
      ['aspect_ratio', '16:9'],
      ['mode', 'std'],
      ['image', 'QUJD'],
    ])
    expect(asked().at(-1)).toBe('kling GET /v1/videos/image2video/job-1')
    expect(progress).toEqual([5, 50, 100])
  })

  it('by Runway', async () => {
    const made = clients.runway.generateVideoWithPolling('Meer', { imageUrl: PICTURE, aspectRatio: '9:16' })
    expect(await ended(made)).toEqual({ outputUrl: film, jobId: 'job-1' })
    expect(cloud.requests[0]!.fields).toEqual([
      ['model', 'gen4.5'],
      ['promptImage', PICTURE],
      ['promptText', 'Meer'],
      ['duration', 5],
      ['ratio', '720:1280'],
    ])
  })

  it('by Runway is described in as many letters as it takes, without what was added last', async () => {
    const [words, style] = ['Ein Boot auf dem Meer. ', 'Style: anamorphic lens, film grain, ']
    await ended(clients.runway.generateVideoWithPolling(words.repeat(30) + style.repeat(20)))
    const { promptText } = Object.fromEntries(cloud.requests[0]!.fields) as { promptText: string }
    expect(promptText.length).toBeGreaterThan(950)
    expect(promptText).toMatch(/^(Ein Boot auf dem Meer\. ){30}Style: .*[a-z]$/)
  })

  it('is waited for while its service fails for a minute, and not paid for twice', async () => {
    const away = (percent: number) => {
      if (percent === 5)
        cloud.refusals.push(
          ...Array.from({ length: 12 }, () => ({ service: 'runway', status: 500, json: {} })),
        )
    }
    const made = clients.runway.generateVideoWithPolling('Meer', {}, away)
    expect(await ended(made)).toEqual({ outputUrl: film, jobId: 'job-1' })
    expect(asked().filter((request) => request.includes('POST'))).toHaveLength(1)
  })

  it('by a model of fal.ai that has failed is not asked for again and again', async () => {
    const failing = (percent: number) => {
      if (percent !== 5) return
      cloud.refusals.push({ service: 'fal', status: 200, json: { status: 'COMPLETED' } })
      cloud.refusals.push({ service: 'fal', status: 500, json: { detail: 'Internal Server Error' } })
    }
    const made = clients.fal.generateVideoWithPolling('Meer', {}, failing)
    expect(await ended(made)).toBe('fal.ai result error (500)')
    expect(cloud.requests).toHaveLength(3)
  })

  it('ends its wait when the callback throws, and after its limit', async () => {
    const stop = () => {
      throw new Error('Abgebrochen')
    }
    expect(await ended(clients.kling.generateVideoWithPolling('Meer', {}, stop))).toBe('Abgebrochen')
    expect(cloud.requests).toHaveLength(1)
    const working = { status: 200, json: { code: 0, data: { task_id: 'a', task_status: 'processing' } } }
    cloud.refusals.push(...Array.from({ length: 62 }, () => ({ service: 'kling', ...working })))
    const late = clients.kling.generateVideoWithPolling('Meer', { maxPollSeconds: 301 })
    expect(await ended(late)).toBe('Kling Videogenerierung Timeout (5 Min.)')
    expect(cloud.requests).toHaveLength(1 + 1 + 61)
  })

  it('in a format that a service lacks is not asked for', async () => {
    const message = 'Runway unterstützt das Format 1:1 nicht (möglich: 16:9, 9:16).'
    const made = clients.runway.generateVideoWithPolling('Meer', { aspectRatio: '1:1' })
    expect(await ended(made)).toBe(message)
    expect(cloud.requests).toEqual([])
  })
})

describe('a picture of the cloud', () => {
  it('by Black Forest Labs names each reference by its place', async () => {
    const referenceImages = [{ base64: 'QQ==' }, {}, { base64: 'Qw==' }]
    const made = clients.flux.generateImage('Meer', {
      model: 'flux-2-max',
      width: 1000,
      height: 2000,
      seed: 0,
      referenceImages,
    })
    expect(await ended(made)).toMatchObject({ seed: 7, blob: { type: 'image/png' } })
    expect(cloud.requests[0]!.fields).toEqual([
      ['prompt', 'Meer'],
      ['width', 992],
      ['height', 1440],
      ['seed', 0],
      ['input_image', 'QQ=='],
      ['input_image_3', 'Qw=='],
    ])
    expect(asked()).toContain('bfl GET /v1/get_result?id=job-1')
  })

  it.each(['Request Moderated', 'Content Moderated'])('that ends as "%s" is told at once', async (status) => {
    const { explainFailure } = await import('@/making/world/services')
    const drawn = clients.flux.generateImage('Meer')
    cloud.refusals.push({ service: 'bfl', status: 200, json: { id: 'job-1' } })
    cloud.refusals.push({ service: 'bfl', status: 200, json: { status, result: null } })
    expect(explainFailure(await cloud.ended(drawn))).toBe(
      'Black Forest Labs lehnt diesen Inhalt ab. Beschreibe es anders.',
    )
    expect(cloud.requests).toHaveLength(2)
  })

  it('that its service no longer knows is not waited for, and can be ordered anew', async () => {
    const { isUnderWay } = await import('@/making/world/services')
    const gone = { service: 'bfl', status: 200, json: { status: 'Task not found', result: null } }
    cloud.refusals.push(...Array(9).fill(gone))
    const failure = await cloud.ended(clients.flux.resume({ at: '/get_result?id=old' }))
    expect([isUnderWay(failure), cloud.requests.length]).toEqual([false, 4])
  })

  it('by OpenAI whose answer was lost is not ordered a second time', async () => {
    const error = 'Der Server hat die Verbindung abgebrochen (ECONNRESET).'
    cloud.refusals.push({ service: 'openai', status: 500, json: { error } })
    expect(await ended(clients.openai.generateImage('Meer'))).toContain('ECONNRESET')
    expect(cloud.requests).toHaveLength(1)
  })

  it('by OpenAI after others goes as a form', async () => {
    const file = new File(['x'], 'a.jpg', { type: 'image/jpeg' })
    await ended(
      clients.openai.generateImage('Meer', { referenceImageFile: file, referenceImageFiles: [file, file] }),
    )
    expect(cloud.requests[0]).toMatchObject({
      path: '/v1/images/edits',
      fields: [
        ['model', 'gpt-image-2.6-sunburst'],
        ['prompt', 'Meer'],
        ['size', '1024x1024'],
        ['n', '1'],
        ['image[]', { name: 'a.jpg', type: 'image/jpeg' }],
        ['image[]', { name: 'a.jpg', type: 'image/jpeg' }],
      ],
    })
  })

  it('by Stability', async () => {
    const made = clients.stability.generateImage('Meer', { negativePrompt: 'Boot', seed: 3 })
    expect(await ended(made)).toMatchObject({ seed: '42' })
    expect(cloud.requests[0]!.fields).toEqual([
      ['prompt', 'Meer'],
      ['negative_prompt', 'Boot'],
      ['aspect_ratio', '1:1'],
      ['output_format', 'png'],
      ['seed', '3'],
    ])
  })

  it('by Pollinations is free for those without a key', async () => {
    delete keys.pollinations
    const { initKeyStatus } = await import('@/making/world/proxy')
    await initKeyStatus()
    const asked = vi.spyOn(globalThis.desktopApi!.apiProxy, 'request').mockResolvedValue({
      status: 404,
      headers: {},
      body: '',
    })
    expect(await ended(clients.pollinations.generateImage('Meer', { seed: 7 }))).toContain('(404)')
    expect(asked.mock.lastCall![0]).toMatchObject({
      url: expect.stringMatching(
        /\/image\/Meer%2C%20variation%207\?width=1024&height=1024&seed=7&model=flux&nologo=true&nonce=\d+$/,
      ),
    })
    expect(asked.mock.lastCall![0]).not.toHaveProperty('service')
  })
})

it.each(['fal', 'kling', 'runway'] as const)('%s in whose place a page answers is away', async (service) => {
  const { explainFailure } = await import('@/making/world/services')
  cloud.refusals.push({ service, status: 200, json: '<html>Login</html>' })
  const failure = await cloud.ended<unknown>(clients[service].generateVideoWithPolling('Meer'))
  expect(explainFailure(failure)).toMatch(/antwortet gerade nicht/)
  expect(cloud.requests).toHaveLength(1)
})

describe('the words of OpenAI', () => {
  it('are none when a page comes in their place', async () => {
    cloud.refusals.push({ service: 'openai', status: 200, json: '<html><body>Login</body></html>' })
    expect(await ended<unknown>(clients.openai.textToSpeech('Hallo'))).toMatch(/returned no media/)
  })

  it('speak with instructions of a length that it takes', async () => {
    await ended(clients.openai.textToSpeech('Hallo', { instructions: 'x'.repeat(500) }))
    expect(cloud.requests[0]!.fields).toEqual([
      ['model', 'gpt-4o-mini-tts'],
      ['input', 'Hallo'],
      ['voice', 'alloy'],
      ['speed', 1],
      ['response_format', 'mp3'],
      ['instructions', 'x'.repeat(400)],
    ])
  })

  it('about a picture wait when there were too many', async () => {
    cloud.refusals.push(...Array.from({ length: 3 }, () => ({ service: 'openai', status: 429, json: {} })))
    const begin = Date.now()
    expect(await ended(clients.openai.analyzeImage(PICTURE))).toBe('Ein Strand.')
    expect(Date.now() - begin).toBe(7000)
    const models = cloud.requests.map(({ fields }) => Object.fromEntries(fields).model)
    expect(models).toEqual(['gpt-4o', 'gpt-4o', 'gpt-4o', 'gpt-4o-mini'])
  })

  it('about a video name the times of its frames', async () => {
    await ended(clients.openai.analyzeVideo([PICTURE, PICTURE], [0, 2.5], 'Was?'))
    const { messages } = Object.fromEntries(cloud.requests[0]!.fields) as {
      messages: [{ content: object[] }]
    }
    expect(messages[0].content[0]).toEqual({
      type: 'text',
      text: 'These are 2 frames extracted from a video (total duration: unknown). Timestamps: Frame 1: 0.0s, Frame 2: 2.5s.\n\nWas?',
    })
  })

  const bytes = (value: unknown) =>
    new TextEncoder().encode(typeof value === 'string' ? value : JSON.stringify(value))
  it.each<[Partial<ApiAnswer>, object]>([
    [
      { status: 400, body: bytes({ error: { code: 'insufficient_quota', message: 'leer' } }) },
      { message: 'OpenAI: Kontingent erschöpft (leer)', faultCode: 'quota' },
    ],
    [
      { status: 401, body: {} },
      { message: 'OpenAI lehnt den API-Key ab', faultCode: 'auth' },
    ],
    [
      { status: 404, body: bytes({ error: { code: 'model_not_found', message: 'No such model' } }) },
      { message: 'OpenAI bietet seine Stimmen nicht mehr an. Wähle eine andere.', faultCode: 'gone' },
    ],
    [
      { status: 503, body: bytes({ error: { message: 'No answer from billing' } }) },
      { message: 'OpenAI TTS error (503): No answer from billing' },
    ],
    [
      { status: 500, body: bytes('y'.repeat(350)) },
      { message: `OpenAI TTS error (500): ${'y'.repeat(200)}` },
    ],
    [
      { status: 500, transportError: true, errorCode: 'ECONNREFUSED', body: { error: 'refused' } },
      { message: 'OpenAI nicht erreichbar (refused)', faultCode: 'unreachable', errorCode: 'ECONNREFUSED' },
    ],
  ])('that fail with %o', (answer, fault) => {
    expect(clients.openai.speechError({ headers: {}, ...answer } as ApiAnswer)).toMatchObject(fault)
  })

  it.each([
    [['gpt-4o', 'tts-1-hd'], true],
    [['gpt-4o'], false],
    [[], true],
  ])('that the service can speak with the models %o: %s', async (names, ok) => {
    const json = { data: names.map((id) => ({ id })) }
    cloud.refusals.push({ service: 'openai', status: 200, json })
    expect(await ended(clients.openai.reachable())).toMatchObject({ ok, errorCode: ok ? null : 'gone' })
  })

  it('that a key may speak though it may not look at the models', async () => {
    const message = 'You have insufficient permissions for this operation. Missing scopes: api.model.read.'
    cloud.refusals.push({ service: 'openai', status: 403, json: { error: { message } } })
    expect(await ended(clients.openai.reachable())).toMatchObject({ ok: true })
  })
})

it('a status that stands only in the words is understood too', async () => {
  const { explainFailure } = await import('@/making/world/services')
  expect(explainFailure(new Error('ElevenLabs clone error (503)'))).toBe(
    'ElevenLabs antwortet gerade nicht. Versuche es später noch einmal.',
  )
  expect(explainFailure(new Error('Hier ist kein Gesicht zu sehen.'))).toBe('Hier ist kein Gesicht zu sehen.')
})

it.each<[string, Refusal | null, string]>([
  [
    'a wrong key',
    { service: 'stability', status: 401, json: { message: 'bad api key' } },
    'Stability AI nimmt den Schlüssel nicht an. Prüfe ihn in den Einstellungen unter „API-Schlüssel“.',
  ],
  [
    'an empty account',
    { service: 'stability', status: 402, json: { errors: ['no credits'] } },
    'Das Guthaben bei Stability AI ist aufgebraucht.',
  ],
  [
    'a broken picture',
    { service: 'stability', status: 400, json: { errors: ['image: invalid'] } },
    'Stability AI kann dieses Bild nicht lesen. Nimm eine PNG- oder JPEG-Datei.',
  ],
  [
    'a picture that it doesn’t want, in words that are no list',
    { service: 'stability', status: 403, json: { errors: 'Your request was flagged by content moderation' } },
    'Stability AI lehnt diesen Inhalt ab. Beschreibe es anders.',
  ],
  [
    'a service that is down',
    { service: 'stability', status: 503, json: {} },
    'Stability AI antwortet gerade nicht. Versuche es später noch einmal.',
  ],
  [
    'a request that it does not like',
    { service: 'stability', status: 400, json: {} },
    'Stability AI hat die Anfrage abgelehnt (400). Ändere die Beschreibung oder die Einstellungen.',
  ],
  [
    'a length that it does not make',
    { service: 'stability', status: 400, json: { message: 'Only 5 or 10 seconds.' } },
    'Stability AI hat die Anfrage abgelehnt: „Only 5 or 10 seconds“. Ändere die Beschreibung oder die Einstellungen.',
  ],
  [
    'no connection',
    { service: 'stability', status: 500, json: { error: 'getaddrinfo ENOTFOUND api.stability.ai' } },
    'Keine Verbindung zum Internet.',
  ],
  [
    'no key',
    null,
    'Für Stability AI fehlt der Schlüssel. Trage ihn in den Einstellungen unter „API-Schlüssel“ ein.',
  ],
])('says in German what is wrong with %s', async (_name, refusal, sentence) => {
  const { explainFailure } = await import('@/making/world/services')
  if (refusal) cloud.refusals.push(refusal)
  else {
    delete keys.stability
    await (await import('@/making/world/proxy')).initKeyStatus()
  }
  const error = await clients.stability.generateImage('Meer').catch((reason) => reason)
  expect(explainFailure(error)).toBe(sentence)
})
