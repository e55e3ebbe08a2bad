import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import type { ApiAnswer, ApiProxyRequest, FormDataField } from '@/host/bridge'
import { createCloud, fileBytes, type Refusal, typeOf } from '@/platform/standins/cloud'

const ADDRESS = 'https://files.test/'
let cloud: ReturnType<typeof createCloud>
let keys: Record<string, boolean>
let clients: typeof import('.')

const fieldOf = ({ field, value, filename, contentType }: FormDataField) =>
  [field, filename ? `${filename} ${contentType}` : value] as [string, unknown]

async function request({
  service,
  url,
  method = 'GET',
  body,
  formDataFields,
}: ApiProxyRequest): Promise<ApiAnswer> {
  const { pathname, search } = new URL(url)
  const {
    status = 200,
    json,
    file,
    headers = {},
  } = cloud.answer({
    service: service ?? 'nobody',
    method,
    path: decodeURIComponent(pathname) + search,
    fields: formDataFields?.map(fieldOf) ?? Object.entries(JSON.parse((body as string) || '{}')),
  })
  const bytes = file && (await fileBytes(file))
  return { status, headers, body: bytes ?? json, contentType: file && typeOf(file) }
}

beforeEach(async () => {
  // Files are made by a real program, which a faked clock would not wait for.
  await Promise.all((['film.mp4', 'picture.png', 'speech.mp3'] as const).map(fileBytes))
  vi.useFakeTimers()
  vi.resetModules()
  cloud = createCloud((file) => ADDRESS + file)
  const services = ['fal', 'kling', 'runway', 'bfl', 'openai', 'stability', 'pollinations']
  keys = Object.fromEntries(services.map((service) => [service, true]))
  const download = async (address: string) => {
    const name = address.slice(ADDRESS.length) as 'film.mp4'
    const data = await fileBytes(name)
    return { success: true, data, size: data.length, contentType: typeOf(name) }
  }
  vi.stubGlobal('desktopApi', {
    apiProxy: { request, getKeyStatus: async () => keys, getConfig: async () => '' },
    download: { url: download },
  })
  vi.spyOn(console, 'log').mockImplementation(() => {})
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const { initKeyStatus } = await import('@/making/world/proxy')
  await initKeyStatus()
  clients = await import('.')
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
})

/** Lets the clock run until a call has ended. */
async function ended<Value>(call: Promise<Value>): Promise<Value | string> {
  const settled = call.catch((error: Error) => error.message)
  await vi.runAllTimersAsync()
  return settled
}

const PICTURE = 'data:image/png;base64,QUJD'
const asked = () => cloud.requests.map(({ service, method, path }) => `${service} ${method} ${path}`)
const film = `${ADDRESS}film.mp4`

describe('a shot of the cloud', () => {
  const progress: number[] = []
  const onProgress = (percent: number) => void progress.push(percent)
  beforeEach(() => void (progress.length = 0))

  it('by fal.ai is asked for where the service says', async () => {
    const made = clients.fal.generateVideoWithPolling('Meer', { imageUrl: PICTURE, seed: 0 }, onProgress)
    expect(await ended(made)).toEqual({ outputUrl: film, requestId: 'job-1' })
    expect(cloud.requests[0]!.fields).toEqual([
      ['image_url', PICTURE],
      ['prompt', 'Meer'],
      ['duration', 5],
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

  it('by Sora has one of its lengths', async () => {
    const made = clients.pollinations.generateVideo('Meer', { duration: 10, aspectRatio: '4:3' }, onProgress)
    expect(await ended(made)).toMatchObject({ blob: { type: 'video/mp4' } })
    expect(cloud.requests[0]!.fields).toEqual([
      ['model', 'sora-2'],
      ['prompt', 'Meer'],
      ['seconds', 8],
      ['size', '1280x720'],
    ])
    expect(progress).toEqual([5, 10, 53, 95, 95, 100])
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
    const referenceImages = [{ base64: 'QQ' }, {}, { base64: 'Qw', mimeType: 'image/webp' }]
    const made = clients.flux.generateImage('Meer', { width: 1000, height: 2000, seed: 0, referenceImages })
    expect(await ended(made)).toMatchObject({ seed: 7, blob: { type: 'image/png' } })
    expect(cloud.requests[0]!.fields).toEqual([
      ['prompt', 'Meer'],
      ['width', 992],
      ['height', 1440],
      ['seed', 0],
      ['input_image', 'data:image/png;base64,QQ'],
      ['input_image_3', 'data:image/webp;base64,Qw'],
    ])
    expect(asked()).toContain('bfl GET /v1/get_result?id=job-1')
  })

  it('by OpenAI goes on to the next model, in its own size', async () => {
    cloud.refusals.push({ service: 'openai', status: 400, json: {} })
    const made = clients.openai.generateImage('Meer', { size: '1536x1024' })
    expect(await ended(made)).toMatchObject({ blob: { type: 'image/png' } })
    expect(cloud.requests.map(({ fields }) => Object.fromEntries(fields))).toEqual([
      { model: 'gpt-image-1', prompt: 'Meer', n: 1, size: '1536x1024', quality: 'auto' },
      { model: 'dall-e-3', prompt: 'Meer', n: 1, size: '1792x1024', quality: 'standard' },
    ])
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
        ['model', 'gpt-image-1'],
        ['prompt', 'Meer'],
        ['n', '1'],
        ['size', '1024x1024'],
        ['image[]', 'a.jpg image/jpeg'],
        ['image[]', 'a.jpg image/jpeg'],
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
    keys.pollinations = false
    const { initKeyStatus } = await import('@/making/world/proxy')
    await initKeyStatus()
    expect(await ended(clients.pollinations.generateImage('Meer', { seed: 7 }))).toContain('(404)')
    expect(cloud.requests[0]).toMatchObject({
      service: 'nobody',
      path: expect.stringMatching(
        /^\/image\/Meer, variation 7\?width=1024&height=1024&seed=7&model=flux&nologo=true&nonce=\d+$/,
      ),
    })
  })
})

it.each(['fal', 'runway', 'openai'] as const)('%s that names no job is asked about none', async (service) => {
  cloud.refusals.push({ service, status: 200, json: '<html>Login</html>' as never })
  const { fal, runway, pollinations } = clients
  const made = {
    fal: () => fal.generateVideoWithPolling('Meer'),
    runway: () => runway.generateVideoWithPolling('Meer'),
    openai: () => pollinations.generateVideo('Meer', { model: 'sora-2' }),
  }
  expect(await ended<unknown>(made[service]())).toMatch(/returned no job/)
  expect(cloud.requests).toHaveLength(1)
})

describe('the words of OpenAI', () => {
  it('are none when a page comes in their place', async () => {
    const page = new TextEncoder().encode('<html><body>Login</body></html>')
    cloud.refusals.push({ service: 'openai', status: 200, json: page as never })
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
    keys.stability = false
    await (await import('@/making/world/proxy')).initKeyStatus()
  }
  const error = await clients.stability.generateImage('Meer').catch((reason) => reason)
  expect(explainFailure(error)).toBe(sentence)
})
