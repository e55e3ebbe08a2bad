/*
 * Tests the services' module from outside, with a host that is a stub: reading bodies, testing
 * keys, and wording failures in German. Each test gets freshly loaded modules whose key status is
 * already filled. The tables below pair a failure with a piece of the expected sentence, and many
 * rows exist because two rules could fit and their order decides.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import type { ApiProxyRequest } from '@/host/bridge'

/**
 * One status for each kind of verdict: 405 has to pass like 200, and 401 has to fail.
 */
const statuses: Record<string, number> = { stability: 405, runway: 200, fal: 401 }
const asked = vi.fn(async ({ service }: ApiProxyRequest) => ({
  status: statuses[service!]!,
  headers: {},
  body: {},
}))

let services: typeof import('.')
// The order matters. The proxy looks for the host once, when it loads, so the stub comes first and
// the modules are reset after it. The services are imported last and share the proxy whose status
// was just loaded.
beforeEach(async () => {
  const getKeyStatus = async () => ({ fal: true, runway: true, stability: true, heygen: false })
  // `request` is enough here, since the key tests pass no signal and no progress callback; with
  // either, `ask` would be called.
  vi.stubGlobal('desktopApi', { apiProxy: { request: asked, getKeyStatus } })
  vi.resetModules()
  await (await import('@/making/world/proxy')).initKeyStatus()
  services = await import('.')
})

// The rows cover the limit of 200 characters, bytes as a typed array and as a list, and the
// precedence of the fields: the message inside `error` beats the outer one, and a plain `error`
// beats `detail`. A `detail` that is no text comes out as JSON.
it.each([
  ['x'.repeat(300), 'x'.repeat(200)],
  [new TextEncoder().encode('{"detail":"bad request"}'), 'bad request'],
  [[104, 105], 'hi'],
  [{ error: { message: 'a' }, message: 'b' }, 'a'],
  [{ error: 'c', detail: 'd' }, 'c'],
  [{ detail: [1] }, '[1]'],
  [null, ''],
])('reads what a service said from %o', (body, text) => {
  expect(services.apiBodyText(body)).toBe(text)
})

it('tests the stored keys at their services, in order', async () => {
  const results = await services.aiDiagnostics.testAllServices()
  // The order is that of the table of tests, not of the key status, which names fal first. heygen
  // is missing because its key is false.
  expect(results.map(({ service, ok }) => [service, ok])).toEqual([
    ['stability', true],
    ['runway', true],
    ['fal', false],
  ])
  // The stub answers so fast that the measured time could round to 0 and vanish from the report; a
  // fixed 5 makes the line predictable.
  const report = services.aiDiagnostics.formatReport(results.map((result) => ({ ...result, latencyMs: 5 })))
  expect(report).toContain('\n  ❌ fal.ai             Auth failed — key invalid or expired (5ms)\n')
  expect(report).toContain('2 passed, 1 failed out of 3 configured services')
  // heygen is a known service without a key, so the test ends before a request.
  expect(await services.aiDiagnostics.testService('heygen')).toMatchObject({
    message: 'No API key configured',
  })
  expect(services.aiDiagnostics.formatReport([])).toBe('No services configured.')
})

it('words a refusal for people', () => {
  expect(services.formatApiError('Upload', { status: 401, body: { error: 'Invalid API key' } })).toBe(
    'Upload (HTTP 401): Invalid API key',
  )
  // A null body reads as empty text, for which the fallback stands in.
  expect(services.formatApiError('Upload', { status: 500, body: null })).toBe(
    'Upload (HTTP 500): No response body',
  )
})

// These are plain errors, which first have to be turned into a `ServiceError`: by their
// `faultCode`, or by a status in their words. 'Too many requests' makes a quota fault a 429, any
// other one a 402. The 401 rows with a cause show that the reason outranks the status: a quota or
// a subscription is named before the key is blamed.
it.each([
  [{ message: 'OpenAI: Kontingent erschöpft (Too many requests)', faultCode: 'quota' }, 'zu viele Anfragen'],
  [{ message: 'OpenAI: Kontingent erschöpft (leer)', faultCode: 'quota' }, 'Guthaben bei OpenAI'],
  [{ message: 'ElevenLabs API-Key abgelehnt (invalid)', faultCode: 'auth' }, 'nimmt den Schlüssel nicht an'],
  [
    { message: 'ElevenLabs isolation error (401)', cause: new Error('This request exceeds your quota') },
    'Guthaben bei ElevenLabs',
  ],
  [
    {
      message: 'ElevenLabs clone error (401)',
      cause: new Error('Your subscription has no access to use instant voice cloning, please upgrade.'),
    },
    'Dein Tarif bei ElevenLabs',
  ],
  [
    { message: 'ElevenLabs clone error (401)', cause: new Error('The API key is missing the permission x.') },
    'ElevenLabs kennt den Schlüssel, er darf das aber noch nicht',
  ],
  [{ message: 'ElevenLabs dubbing error (413)' }, 'nimmt so große Dateien nicht an'],
])('says in German what a voice was refused for: %o', (fault, words) => {
  // `Object.assign` puts `faultCode` and `cause` on the error as its clients do, without a class
  // of their own.
  const said = services.explainFailure(Object.assign(new Error(), fault))
  expect(said).toContain(words)
  // The raw message with its status or its reason in brackets must not reach the user.
  expect(said).not.toContain('(')
})

// Each row guards a rule or the order of two. With 6200 and 5000 characters in one text, the
// smaller number is the limit. A 500 that speaks of billing is still a server fault. Web addresses
// and quoted names are removed before the rules look, so '/account/billing' means no empty account
// and 'image-1' no unreadable picture. Credits that were refunded don't count as used up. Status 0
// without a body is judged by the message alone.
it.each([
  // "image" is a word of the client, not of the service.
  [400, 'OpenAI image error (400)', { message: 'The text is wrong.' }, 'abgelehnt: „The text is wrong“. Ä'],
  [
    400,
    'OpenAI TTS error (400)',
    { error: { message: 'String should have at most 4096 characters' } },
    'nimmt höchstens 4096 Zeichen auf einmal',
  ],
  [
    400,
    'ElevenLabs TTS error (400)',
    {
      detail: {
        message: 'Your text has 6200 characters; the character limit of your plan is 5000 characters',
      },
    },
    'nimmt höchstens 5000 Zeichen auf einmal',
  ],
  [400, 'Kling error (400)', { message: 'The prompt is too long' }, 'nimmt so lange Texte nicht auf einmal'],
  [400, 'fal error (400)', { detail: 'Image too small, at least 300' }, 'abgelehnt: „Image too small'],
  [
    429,
    'Runway error (429)',
    { error: 'You have reached your daily limit.' },
    'Versuche es morgen noch einmal.',
  ],
  [
    0,
    'Video generation failed: Frame too dark to animate',
    null,
    'ausgeführt: „Frame too dark to animate“. Ä',
  ],
  [
    0,
    'File size too large. Got 209715200. Maximum is 104857600.',
    null,
    'Kling nimmt so große Dateien nicht',
  ],
  [
    400,
    'Kling error (400)',
    { message: 'Image has insufficient resolution' },
    'abgelehnt: „Image has insufficient',
  ],
  [400, 'Kling error (400)', { message: 'Account balance not enough' }, 'Das Guthaben bei Kling'],
  [500, 'Kling error (500)', { message: 'The billing service is not available' }, 'antwortet gerade nicht'],
  [400, 'Kling error (400)', { message: 'Could not decode the image' }, 'Kling kann dieses Bild nicht lesen'],
  [200, 'Kling i2v error (200)', '<html>', 'hat den Auftrag nicht ausgeführt. Ä'],
  [
    403,
    'Kling error (403)',
    { errors: ['Your request was flagged by our content moderation system'] },
    'lehnt diesen Inhalt ab',
  ],
  [
    400,
    'Kling error (400)',
    { error: 'Image rejected by the safety system. Your credits were refunded.' },
    'lehnt diesen Inhalt ab',
  ],
  [
    429,
    'Kling error (429)',
    { message: 'Rate limit reached. Raise it at https://kling.example/account/billing.' },
    'bekommt zu viele Anfragen',
  ],
  [400, 'Kling error (400)', { message: "The model 'image-1' does not exist" }, 'abgelehnt: „The model'],
  [400, 'Kling error (400)', { errors: ['prompt: must be in English'] }, 'abgelehnt: „prompt: must be in'],
  [
    400,
    'Kling error (400)',
    { detail: { status: 'voice_not_found', message: 'The voice is gone.' } },
    'abgelehnt: „The voice is gone“. Ä',
  ],
  [404, 'Not found', { error: 'Not found' }, 'kennt diesen Auftrag nicht. Trage den Schlüssel ein'],
  [404, 'Kling error (404)', { message: 'No such model' }, 'abgelehnt: „No such model“. Ä'],
  [0, 'Insufficient credits', null, 'Das Guthaben bei Kling'],
  [0, 'The job timed out, your credits were refunded', null, 'hat zu lange gebraucht'],
])('quotes what a service gives as its reason: %i %s', (status, message, body, words) => {
  // `explainFailure` logs each service error; the stub keeps the test output quiet.
  vi.spyOn(console, 'warn').mockReturnValue()
  expect(services.explainFailure(new services.ServiceError('Kling', message, status, body))).toContain(words)
})

// Functions build the errors because the table is read before `beforeEach` has set `services`. The
// second row has no class of its own and is recognized by 'error (401)' in its words. Pexels is a
// stock service, so the sentence points to another settings page.
it.each([
  [() => new services.ServiceError('OpenAI', 'OpenAI image error (402)', 402), 'Das Guthaben bei OpenAI ist'],
  [() => new Error('ElevenLabs SFX error (401)'), 'ElevenLabs nimmt den Schlüssel nicht an.'],
  [
    () => new services.ServiceError('Pexels', 'Pexels API error: 401', 401),
    'Einstellungen unter „Stock Medien“',
  ],
  [() => new TypeError('fetch failed'), 'Der Server ist nicht erreichbar.'],
])('tells what failed at a service from what failed at a server of this computer', (failure, words) => {
  vi.spyOn(console, 'warn').mockReturnValue()
  // 'fetch failed' names no service, so `failureInWords` speaks of a server; `explainFailure`
  // would blame the internet connection for the same error.
  expect(services.failureInWords(failure())).toContain(words)
})
