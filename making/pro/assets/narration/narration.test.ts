/*
 * Runs whole narrations against made-up voices, a made-up join and questions that raise unless a
 * test replaces them. The states given to a test decide who can speak, and its speak function
 * decides which lines fail. What was spoken and what was joined is collected, so the tests can
 * check who spoke, what was asked and which lines were done again.
 */
import { expect, test, vi } from 'vitest'
import type { ProviderStates } from '@/common/voices'
import { type SpeechOptions, type TtsService, VoiceFault } from '@/making/voices'
import { produceNarration } from './produce'
import type { NarrationDeps, NarrationQuestions } from './types'
import { wordsFromLines } from './words'

interface Speech extends SpeechOptions {
  text: string
}

interface Around {
  states: ProviderStates
  /** Raises for whatever is not spoken. */
  speak?: (speech: Speech) => unknown
  install?: (states: ProviderStates) => void
  questions?: Partial<NarrationQuestions>
}

/** Everybody who can speak takes a second for each line. */
function around({ states, speak, install, questions }: Around) {
  // Filled after the test's speak function has passed, so it holds successful takes only.
  const spoken: Speech[] = []
  const joined: Parameters<NarrationDeps['join']>[0][] = []
  const tts = {
    provider: 'kokoro',
    // The object itself is handed out, not a copy: what install changes in it is seen by the next
    // preflight.
    preflight: async () => states,
    unload: async () => ({}),
    install: async () => install?.(states),
    async speak(text: string, options: SpeechOptions = {}) {
      await speak?.({ text, ...options })
      spoken.push({ text, ...options })
      return new Blob([text])
    },
  } as unknown as TtsService
  const deps: NarrationDeps = {
    createTts: async () => tts,
    makeRoom: async () => {},
    retryBackoffMs: [],
    storage: { getItem: () => null, setItem() {} },
    async join(request) {
      joined.push(request)
      const lines = request.lines.map(({ id }, at) => ({ id, start_s: at, end_s: at + 1 }))
      const files = { wavPath: '/s.wav', wavSize: 9, mp4Path: '/s.mp4', mp4Bytes: new Uint8Array(7) }
      return { ok: true, ...files, durationS: lines.length, sampleRate: 48_000, lines, skipped: [] }
    },
  }
  // A question that a test doesn't expect makes it fail instead of being answered silently.
  const asked: NarrationQuestions = {
    mayPay: async () => {
      throw new Error('Nobody may be asked')
    },
    withHoles: async () => {
      throw new Error('Nobody may be asked')
    },
    ...questions,
  }
  return { spoken, joined, deps, questions: asked, prompt: '' }
}

const script = (count: number, more = {}) => ({
  request_id: 'r',
  language: 'de-DE',
  lines: Array.from({ length: count }, (_, at) => ({ text: `Satz ${at + 1}.` })),
  ...more,
})

test('pauses and speed are the script’s, and whoever replaces the wished voice is named', async () => {
  const free = around({ states: { piper: { ok: true } } })
  // The blank line is dropped, but the ids count it: the third entry becomes L3, not L2. Without a
  // pause of its own a line takes the voice's 0, and 1e9 is cut to 60.
  const lines = [
    { id: 'x', text: 'Eins' },
    { text: '  ' },
    { text: 'Drei', pause_after_s: 1.25 },
    { text: 'Vier', pause_after_s: 1e9 },
  ]
  const { narration, notes, mp4File } = await produceNarration({
    ...free,
    prompt: 'Die Stimme von Serena soll sprechen',
    script: script(0, { voice: { pause_s: 0, speed: 1.1 }, lines }),
  })
  expect(free.joined[0]).toMatchObject({
    lines: [
      { id: 'x', pauseAfterS: 0 },
      { id: 'L3', pauseAfterS: 1.25 },
      { id: 'L4', pauseAfterS: 60 },
    ],
    leadInS: 0.15,
  })
  expect(free.spoken.map(({ provider, speed }) => [provider, speed])).toEqual([
    ['piper', 1.1],
    ['piper', 1.1],
    ['piper', 1.1],
  ])
  // The prompt asks for a voice of the studio, which is missing from the states; that counts as
  // not reachable.
  expect(notes).toEqual([expect.stringMatching(/ist nicht erreichbar — es spricht Piper/)])
  expect([narration.voice.provider, mp4File.size]).toEqual(['piper', 7])
})

test('a service that costs money speaks only when the user agrees, also in the middle of a text', async () => {
  const states = { openai: { ok: true }, piper: { ok: true } }
  // Only the free voice breaks, and only at the third line, so a refusal of the paid one has to
  // end in a hole.
  const speak = ({ text, provider }: Speech) => {
    if (provider === 'piper' && text === 'Satz 3.') throw new VoiceFault('abgestürzt', 'unreachable')
  }
  const mayPay = vi.fn(async () => true)
  // With a free voice ready and the paid one not, the raising default of mayPay proves that no
  // question comes up.
  const voice = around({ states: { piper: { ok: true }, elevenlabs: { ok: false } }, speak })
  await expect(produceNarration({ ...voice, script: script(1) })).resolves.toBeTruthy()

  const paid = around({ states, speak, questions: { mayPay } })
  await produceNarration({ ...paid, script: script(4) })
  // Four lines of seven characters make 28: the question covers the whole text and comes once,
  // before the first line.
  expect(mayPay.mock.calls).toEqual([[{ provider: 'OpenAI', characters: 28, free: expect.any(String) }]])
  expect(new Set(paid.spoken.map(({ provider }) => provider))).toEqual(new Set(['openai']))

  const refuses = vi.fn(async () => false)
  // One missing line of four is 25 percent, over the limit of 10, so withHoles is asked and its
  // stop ends the narration.
  const refused = around({ states, speak, questions: { mayPay: refuses, withHoles: async () => 'stop' } })
  await expect(produceNarration({ ...refused, script: script(4) })).rejects.toThrow(/Zeilen.*fehlen/)
  expect(refused.spoken.some(({ provider }) => provider === 'openai')).toBe(false)
  // When the free voice breaks, speaking starts over with new states; the earlier refusal must
  // still hold then.
  expect(refuses).toHaveBeenCalledTimes(1)
})

test('whoever has no voice, or none for free, gets one set up', async () => {
  // OpenAI is ready, so nothing is set up at first. Only its refusal leaves nobody ready and leads
  // to the installation of Piper.
  const states: ProviderStates = { openai: { ok: true }, piper: { ok: false, installable: true } }
  const install = (known: ProviderStates) => Object.assign(known.piper!, { ok: true })
  const voice = around({ states, install, questions: { mayPay: async () => false } })
  await produceNarration({ ...voice, script: script(2) })
  expect(voice.spoken.map(({ provider }) => provider)).toEqual(['piper', 'piper'])

  // Install changes nothing here, so the reason in the state has to reach the final error.
  const nobody = around({ states: { piper: { ok: false, reason: 'kein Platz' } } })
  await expect(produceNarration({ ...nobody, script: script(1) })).rejects.toThrow(/kein Platz/)
})

test('a text with many holes is no narration unless the user says so', async () => {
  let isDown = true
  const speak = ({ text }: Speech) => {
    if (isDown && text === 'Satz 2.') throw new VoiceFault('Rauschen', 'failed')
  }
  const states = { piper: { ok: true } }
  const few = await produceNarration({ ...around({ states, speak }), script: script(10) })
  // One of ten is exactly the tolerated share. The hole is told in a note, and withHoles, which
  // would raise, isn't asked.
  expect([few.narration.lines.length, few.notes.at(-1)]).toEqual([9, expect.stringContaining('1 Zeile(n)')])

  // The voice recovers while the question is open, so the repeated pass can fill the hole.
  const withHoles = vi.fn(async () => {
    isDown = false
    return 'again' as const
  })
  const voice = around({ states, speak, questions: { withHoles } })
  const { narration, notes } = await produceNarration({ ...voice, script: script(3) })
  expect(withHoles.mock.calls).toEqual([[{ missing: 1, total: 3, reason: 'Rauschen' }]])
  expect(narration.lines.map(({ text }) => text)).toEqual(['Satz 1.', 'Satz 2.', 'Satz 3.'])
  // Told once, also when it spoke twice.
  expect(notes).toEqual([expect.stringContaining('es spricht Piper')])
  // Two takes from the first pass and one from the second: lines that were spoken are not spoken
  // again.
  expect(voice.spoken).toHaveLength(3)
})

test('whoever stops a narration waits for no voice', async () => {
  const stop = new AbortController()
  const speak = () => {
    stop.abort()
    // This promise doesn't settle, so only the signal can end the wait.
    return new Promise(() => {})
  }
  const voice = around({ states: { piper: { ok: true } }, speak })
  const { signal } = stop
  await expect(produceNarration({ ...voice, script: script(3), signal })).rejects.toThrow(/abort/i)
})

test('long words of a line are said longer', () => {
  // The first line's second is split 3/8 to 5/8, where a split by letters alone would give 1/3 and
  // 2/3. A line that ends where it starts yields no words.
  const lines = [
    { text: 'ab cdef', start_s: 1, end_s: 2 },
    { text: 'no time', start_s: 2, end_s: 2 },
  ]
  expect(wordsFromLines(lines)).toEqual([
    { text: 'ab', start: 1, end: 1.375 },
    { text: 'cdef', start: 1.375, end: 2 },
  ])
})
