/*
 * Checks the ElevenLabs client against prepared answers of a mocked apiRequest: falling back to
 * another model, sorting refusals, and turning letter times into words. Answers are queued in the
 * order in which the requests come, so one request more or fewer shifts all that follow. Two tests
 * go through synthesiseScript and createDefaultTts to see what callers make of a refusal.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import { apiRequest } from '@/making/world/proxy'
import { alignmentToWords, generateSpeech, generateSpeechWithTimestamps, getSubscription } from './elevenlabs'
import { createDefaultTts } from './service'
import { synthesiseScript } from './speakScript'
import type { TtsService } from './types'

// Vitest lifts this above the imports, so the client already gets the mock when it loads. With
// hasKey true, no test ends early for want of a key.
vi.mock('@/making/world/proxy', () => ({ apiRequest: vi.fn(), hasKey: () => true }))
const service = vi.mocked(apiRequest)
const answer = (status: number, body: unknown, more = {}) =>
  service.mockResolvedValueOnce({ status, body, headers: {}, ...more } as never)
/**
 * The refusals carry their JSON as a list of UTF-8 bytes, so the client has to decode it before it
 * can read the reason.
 */
const bytes = (value: object) => [...new TextEncoder().encode(JSON.stringify(value))]
// Also drops lasting answers that a test has set. Without void the mock would be returned, and
// Vitest would call that function as a clean-up after the test.
beforeEach(() => void service.mockReset())

it('falls back to an older model once, which gets plain words', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  answer(400, bytes({ detail: { status: 'unsupported', message: 'this model is not for you' } }))
  answer(200, [1, 2])
  const speech = await generateSpeech('[whispers] Komm.', {
    voiceId: 'v',
    stability: 0.8,
    languageCode: 'DE-at',
  })
  expect([speech.model, speech.size]).toEqual(['eleven_multilingual_v2', 2])
  const [first, second] = service.mock.calls.map(([request]) => request)
  // The settings are fitted to the first model: 0.8 becomes 1, and of DE-at only the language is
  // left.
  expect(first!.body).toMatchObject({ settings: { stability: 1 }, language_code: 'de' })
  expect(second).toMatchObject({ url: expect.stringMatching(/text-to-speech\/v$/), body: { text: 'Komm.' } })
})

// The wording alone misleads: both 402 and 429 speak of a subscription, but one means missing
// credit and the other too many requests at once. A 401 with quota_exceeded is about credit, too,
// not about the key.
it.each([
  [
    401,
    { status: 'quota_exceeded', message: 'This exceeds your quota (10 left)' },
    'Das Guthaben bei ElevenLabs',
  ],
  [402, { message: 'Please upgrade your subscription to use this voice.' }, 'Das Guthaben bei ElevenLabs'],
  [429, { message: 'Your subscription allows 2 requests at once.' }, 'ElevenLabs bekommt zu viele Anfragen'],
  [400, { message: 'The voice is gone.' }, 'ElevenLabs hat die Anfrage abgelehnt: „The voice is gone“'],
])('a film tells in German why a line was refused with %s %j', async (status, detail, words) => {
  vi.spyOn(console, 'warn').mockReturnValue()
  // Answers each request alike, so a second try with another model is refused as well.
  service.mockResolvedValue({ status, body: bytes({ detail }), headers: {} } as never)
  const tts = { speak: generateSpeech } as unknown as TtsService
  const { failures } = await synthesiseScript([{ id: '1', text: 'a' }], { tts, maxRetries: 0 })
  expect(failures[0]!.error).toContain(words)
})

it.each([
  [
    401,
    { detail: { status: 'quota_exceeded', message: 'leer' } },
    {},
    'quota',
    /Kontingent aufgebraucht \(leer\)/,
  ],
  [401, { detail: { status: 'invalid_api_key' } }, {}, 'auth', /lehnt den API-Key ab/],
  [500, { error: 'refused' }, { transportError: true }, 'unreachable', /nicht erreichbar \(refused\)/],
])('status %s with %j gives the service up', async (status, body, more, faultCode, message) => {
  answer(status, bytes(body), more)
  await expect(generateSpeech('a')).rejects.toMatchObject({
    faultCode,
    message: expect.stringMatching(message),
  })
  // These faults concern the account or the connection, so no other model is tried.
  expect(service).toHaveBeenCalledTimes(1)
})

it('tells when the words of a text are spoken as they are written there', async () => {
  const timed = (text: string) => ({
    characters: [...text],
    character_start_times_seconds: [...text].map(() => 0),
    character_end_times_seconds: [...text].map(() => 1),
  })
  answer(200, {
    audio_base64: 'AAAA',
    alignment: timed('nur 4,99 €'),
    normalized_alignment: timed('nur vier Euro neunundneunzig'),
  })
  const { words } = await generateSpeechWithTimestamps('nur 4,99 €')
  // The times come from the text as written; the normalized one would give four words, with the
  // price spelled out.
  expect(words.map(({ text }) => text)).toEqual(['nur', '4,99', '€'])
})

it('reads words and what is left of the quota', async () => {
  const characters = [...'[sighs] Ja so']
  const times = characters.map((_, index) => index / 10)
  const alignment = {
    characters,
    character_start_times_seconds: times,
    character_end_times_seconds: times.map((time) => time + 0.1),
  }
  // Letter n starts at n / 10 s. The tag and its space take 0 to 7 and are no words, so Ja starts
  // at letter 8, which is 800 ms, and so at letter 11.
  expect(alignmentToWords(alignment).map(({ text, start }) => [text, start])).toEqual([
    ['Ja', 800],
    ['so', 1100],
  ])
  answer(200, { character_count: 12_000, character_limit: 10_000, next_character_count_reset_unix: 1 })
  // 2,000 characters over the limit count as 0 left, not as a negative number. The reset comes in
  // Unix seconds.
  expect(await getSubscription()).toMatchObject({ remaining: 0, resetsAt: '1970-01-01T00:00:01.000Z' })
})

it('takes a key that may speak, though it may not tell what is left', async () => {
  const { preflight } = await createDefaultTts({ hasKey: (name) => name === 'elevenlabs' })
  const message = 'The API key you used is missing the permission user_read to execute this operation.'
  // Both answers are a 401, so the status in the body has to decide: a key that merely can't read
  // the quota passes, an invalid one doesn't.
  answer(401, bytes({ detail: { status: 'missing_permissions', message } }))
  expect(await preflight({ chars: 10 })).toEqual({ elevenlabs: { ok: true } })
  answer(401, bytes({ detail: { status: 'invalid_api_key', message: 'Invalid API key' } }))
  expect(await preflight({ chars: 10 })).toMatchObject({ elevenlabs: { ok: false, faultCode: 'auth' } })
})
