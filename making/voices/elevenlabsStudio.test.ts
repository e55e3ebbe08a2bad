import { beforeEach, expect, it, vi } from 'vitest'

/**
 * Hoisted because vi.mock is moved above the imports, and its factory needs this object.
 */
const host = vi.hoisted(() => ({ answers: [] as object[], asked: [] as Record<string, unknown>[], keys: {} }))
vi.mock('@/making/world/proxy', () => ({
  hasKey: () => true,
  keyStatus: {
    get: () => host.keys,
    // Stores the object that the change returns, so a copy with the same content still counts as
    // new keys.
    set: (change: (keys: object) => object) => (host.keys = change(host.keys)),
  },
  // Files are reduced to their names, which lets the tests compare fields as plain text.
  serializeFormData: async (form: [string, string | File][]) =>
    form.map(([field, value]) => ({ field, value: typeof value === 'string' ? value : value.name })),
  async apiRequest(request: Record<string, unknown>) {
    host.asked.push(request)
    // A queued answer overrides just the parts it names; with an empty queue the answer is a 200
    // with an empty body.
    return { headers: {}, body: {}, status: 200, ...host.answers.shift() }
  },
}))
const client = await import('./elevenlabsClient')

beforeEach(() => {
  host.answers.length = 0
  host.asked.length = 0
  client.clearVoicesCache()
})
const file = new File(['x'], 'a.wav', { type: 'audio/wav' })
const voices = { body: { voices: [{ voice_id: 'anna', name: 'Anna', labels: { accent: 'british' } }] } }

it('asks for the voices once, and anew after a voice was made or with another key', async () => {
  host.answers.push(voices)
  expect(await client.getVoices()).toMatchObject([
    { id: 'anna', gender: 'unknown', accent: 'british', previewUrl: null },
  ])
  await client.getVoices()
  expect(host.asked).toHaveLength(1)
  host.answers.push(
    { body: { previews: [{ generated_voice_id: 'g' }] } },
    { body: { voice_id: 'v' } },
    voices,
  )
  const shown = host.keys
  expect(await client.designVoice('warm', { seed: -1 })).toEqual({ voiceId: 'v', name: 'Auto-Video' })
  // By that, lists of voices that are on the screen are read anew.
  expect(host.keys).not.toBe(shown)
  // The seed of -1 arrives as an unsigned 32-bit number, and without a text of its own the request
  // asks for a generated one.
  expect(host.asked[1]!.body).toMatchObject({ seed: 4_294_967_295, auto_generate_text: true })
  await client.getVoices()
  // The first list, the design, the creation and the second list make four.
  expect(host.asked).toHaveLength(4)
  // Another object, even an empty one, stands for another key.
  host.keys = {}
  host.answers.push(voices)
  await client.getVoices()
  expect(host.asked).toHaveLength(5)
})

it('asks a busy service for the voices again, and keeps no other page as an empty list', async () => {
  host.answers.push({ status: 503 }, voices)
  expect(await client.getVoices()).toHaveLength(1)
  host.keys = {}
  // This fault carries no status and is thus not asked again; the list queued behind it serves the
  // next call.
  host.answers.push({ body: '<html>' }, voices)
  await expect(client.getVoices()).rejects.toThrow('keine Liste')
  expect(await client.getVoices()).toHaveLength(1)
})

it.each<[string, () => Promise<unknown>, string, unknown]>([
  ['isolation', () => client.isolateAudio(file), '/audio-isolation', [['audio', 'a.wav']]],
  [
    'clone',
    () => client.cloneVoice('Ich', [file, file]),
    '/voices/add',
    [
      ['name', 'Ich'],
      ['files', 'a.wav'],
      ['files', 'a.wav'],
      ['remove_background_noise', 'false'],
    ],
  ],
  ['stem sep', () => client.separateStems(file), '/music/stem-separation', [['file', 'a.wav']]],
  [
    'dubbing',
    () => client.dub(file, 'en', { name: 'Film' }),
    '/dubbing',
    [
      ['file', 'a.wav'],
      ['target_lang', 'en'],
      ['name', 'Film'],
    ],
  ],
])('%s sends its files and names its refusals', async (what, ask, path, fields) => {
  // The fields are compared although the call fails, since they were recorded before the answer.
  // Options that weren't given, like the source language, must not show up among them.
  host.answers.push({ status: 422 })
  await expect(ask()).rejects.toThrow(`ElevenLabs ${what} error (422)`)
  expect(host.asked[0]!.url).toMatch(new RegExp(`${path}$`))
  const sent = host.asked[0]!.formDataFields as { field: string; value: string }[]
  expect(sent.map(({ field, value }) => [field, value])).toEqual(fields)
})

it.each([
  ['a voice', () => client.cloneVoice('Ich', [file]), 'keine Stimme'],
  ['tracks', () => client.separateStems(file), 'keinen Ton'],
])('a page in place of %s is no result', async (_, ask, words) => {
  // Status 200 with a web page as bytes: the status check passes it, so the checks on the content
  // have to catch it.
  host.answers.push({ body: [...new TextEncoder().encode('<html>Bitte anmelden</html>')] })
  await expect(ask()).rejects.toThrow(words)
})

it('music is as long as wished, and without singing unless asked for', async () => {
  host.answers.push({ body: [] }, { body: [1, 2] }, { body: [1] })
  await expect(client.generateMusic('stumm')).rejects.toThrow('keinen Ton')
  // Forgets the failed request, so that the comparison below sees the two successful ones.
  host.asked.length = 0
  expect((await client.generateMusic('ruhig', { duration: 12 })).type).toBe('audio/mpeg')
  await client.generateMusic('laut', { instrumental: false })
  expect(host.asked.map(({ body }) => body)).toEqual([
    { prompt: 'ruhig', music_length_ms: 12_000, force_instrumental: true },
    { prompt: 'laut', music_length_ms: 30_000, force_instrumental: false },
  ])
})

it('a translation that was paid for is not lost to one question that found no time', async () => {
  const { pollJob } = await (await import('@/making/generation')).loadCloud()
  host.answers.push({ status: 429 }, { status: 503 }, { body: { status: 'dubbed' } })
  // With a single look allowed, the 429 and the 503 must not use it up; the third answer still has
  // to be fetched.
  const done = pollJob({
    looks: 1,
    everyMs: 1,
    timedOut: () => new Error('zu spät'),
    look: () => client.getDubbingStatus('d'),
  })
  expect(await done).toEqual({ status: 'dubbed' })
})
