/*
 * Tests the script speaker and its helpers with fake services, so no sound is played and no
 * network asked. The first group runs whole scripts through synthesiseScript: a fake speak
 * returns, throws or counts, and fake timers let long waits pass at once. The tests after it check
 * single helpers for directing, cutting, joining, faults, installing, choosing a source and seeds.
 * Scripts share the map of untaken lines in speakScript across tests, which the test about
 * cancelling relies on.
 */
import { afterEach, describe, expect, it, onTestFinished, vi } from 'vitest'
import { fallbackVoice } from '@/common/voices'
import { directLine, retakeSeed, splitLineForTts } from './directLine'
import { speechAudio, VoiceFault } from './fault'
import { joinTakes } from './joinTakes'
import { faultOf, install } from './localVoices'
import { restrictTts } from './sources'
import { synthesiseScript } from './speakScript'
import type { ScriptLine, SpeechOptions, TtsService } from './types'

// Also covers tests that turn on fake timers without putting them back, and those that fail
// halfway.
afterEach(() => vi.useRealTimers())

/** Texts are no sound. */
const take = (text: string) =>
  speechAudio(new TextEncoder().encode(`\0${text}`), 'audio/wav', { model: 'test' })

/**
 * Without speakWithTimestamps every line goes through the given speak, even for ElevenLabs. The
 * cast is needed because the other members are missing.
 */
const service = (speak: TtsService['speak']) =>
  ({ provider: 'elevenlabs', speak, speakWithTimestamps: null }) as unknown as TtsService

const lines: ScriptLine[] = Array.from({ length: 6 }, (_, index) => ({
  id: `${index + 1}`,
  text: `Satz ${index + 1}.`,
  speaker: index % 2 ? 'anna' : undefined,
}))
/**
 * One second for each take, so no media has to be read.
 */
const measure = async () => 1

describe('a script', () => {
  it('goes on locally at once when a service runs out, with one notice', async () => {
    const asked: SpeechOptions[] = []
    const tts = service(async (text, options = {}) => {
      asked.push(options)
      // The request is counted before this check, so two succeed and ElevenLabs fails from the
      // third on. Anna's voice names no provider and falls back to ElevenLabs too.
      const isOut = options.provider === 'elevenlabs' && asked.length >= 3
      if (isOut) throw new VoiceFault('Kontingent aufgebraucht', 'quota')
      return take(text)
    })
    const onNotice = vi.fn()
    // Nobody turns this clock: whoever waits would wait for ever.
    vi.useFakeTimers()
    const { results, failures, deadProviders } = await synthesiseScript(lines, {
      tts,
      measure,
      onNotice,
      voices: { narrator: { voiceId: 'n', provider: 'elevenlabs' }, anna: { voiceId: 'a' } },
      fallbackVoiceFor: () => ({ voiceId: 'kokoro:af_heart', provider: 'kokoro' }),
    })
    expect(failures).toEqual([])
    expect(results.map(({ lineId }) => lineId)).toEqual(['1', '2', '3', '4', '5', '6'])
    expect(results.slice(-4).map(({ voiceProvider }) => voiceProvider)).toEqual(Array(4).fill('kokoro'))
    // Two lanes may run into the same fault, but giveUp reports a provider only the first time.
    expect([onNotice.mock.calls.length, deadProviders]).toEqual([1, ['elevenlabs']])
  })

  it('is ordered the same for a line alone that is spoken again', async () => {
    const ordered = async (some: typeof lines) => {
      const asked = new Map<string, SpeechOptions>()
      const tts = service(async (text, options = {}) => {
        asked.set(text, options)
        return take(text)
      })
      await synthesiseScript(some, { tts, measure, script: lines })
      return asked
    }
    // Lines that were taken leave the shared map, so the second round really asks the service
    // again.
    const whole = await ordered(lines)
    for (const line of lines)
      expect(await ordered([line])).toEqual(new Map([...whole].filter(([text]) => text === line.text)))
  })

  it.each([
    ['the line breaks', 'ECONNRESET', 'unreachable'],
    ['its service is busy', 'OpenAI: Kontingent erschöpft (Rate limit reached: Limit 3)', 'quota'],
  ] as const)('keeps its voices when %s for a minute', async (_, message, faultCode) => {
    vi.useFakeTimers()
    onTestFinished(() => void vi.useRealTimers())
    const begin = Date.now()
    const tts = service(async (text) => {
      if (text === lines[1]!.text && Date.now() < begin + 60_000) throw new VoiceFault(message, faultCode)
      return take(text)
    })
    const spoken = synthesiseScript(lines.slice(0, 3), { tts, measure, concurrency: 1 })
    await vi.runAllTimersAsync()
    const { results, deadProviders } = await spoken
    // An empty list shows that the provider was never given up, though both fault codes count as
    // final once no tries are left.
    expect([results.length, deadProviders]).toEqual([3, []])
  })

  it('is soon spoken by others when the voices of this computer don’t start', async () => {
    vi.useFakeTimers()
    onTestFinished(() => void vi.useRealTimers())
    const begin = Date.now()
    const tts = service(async () => Promise.reject(new VoiceFault('Kokoro antwortet nicht', 'unreachable')))
    const spoken = synthesiseScript(lines.slice(0, 1), { tts, measure, provider: 'kokoro' })
    await vi.runAllTimersAsync()
    expect((await spoken).deadProviders).toEqual(['kokoro'])
    // Local voices get the plain waits, 2 + 4 + 8 = 14 s, before they are given up. The longer
    // waits for online services would add up to 74 s.
    expect(Date.now() - begin).toBeLessThan(15_000)
  })

  it('gives nobody the voice of somebody else when a service runs out', async () => {
    const tts = service(async (text, { provider } = {}) => {
      if (provider === 'elevenlabs') throw new VoiceFault('Kontingent aufgebraucht', 'quota')
      return take(text)
    })
    const speakers = ['narrator', 'ida', 'ben', 'tom', 'uli', 'ida', 'ben', 'tom']
    // Four voices for the four that are lost (n, x, y, z): giving one out twice would leave too
    // few different ones below.
    const catalogue = ['a', 'b', 'c', 'd'].map((id) => ({ id, provider: 'kokoro', gender: 'male' }))
    const voice = (voiceId: string) => ({ voiceId, provider: 'elevenlabs' })
    const { results } = await synthesiseScript(
      speakers.map((speaker, index) => ({ id: `${index}`, text: 'Ja.', speaker })),
      {
        tts,
        measure,
        // Ida tells her own story.
        voices: { narrator: voice('n'), ida: voice('n'), ben: voice('x'), tom: voice('y'), uli: voice('z') },
        fallbackVoiceFor: ({ speaker }, _, dead, taken) =>
          fallbackVoice({ catalogue, dead, taken, speakerId: speaker, entity: { id: 'm', voice: 'male' } }),
      },
    )
    const [narrator, ida, ben, tom, uli, ...again] = results.map(({ voiceId }) => voiceId)
    expect(ida).toBe(narrator)
    expect(new Set([ida, ben, tom, uli]).size).toBe(4)
    expect(again).toEqual([ida, ben, tom])
  })

  it('tries a bad line again after growing waits, and loses no other line', async () => {
    vi.useFakeTimers()
    let tries = 0
    const tts = service(async (text) => {
      if (text === 'Satz 2.') {
        tries++
        throw new VoiceFault('Rauschen', 'failed')
      }
      return take(text)
    })
    const running = synthesiseScript(lines.slice(0, 3), { tts, measure, concurrency: 0 })
    await vi.advanceTimersByTimeAsync(13_900)
    // Waits of 2, 4 and 8 s put the tries at 0, 2, 6 and 14 s, so just before 14 s there have been
    // three.
    expect(tries).toBe(3)
    await vi.runAllTimersAsync()
    expect(await running).toMatchObject({ failures: [{ lineId: '2', error: 'Rauschen' }], deadProviders: [] })
    expect(tries).toBe(4)
  })

  it('ends as a whole when it is cancelled', async () => {
    const cancel = Object.assign(new Error('Abgebrochen'), { name: 'AutoVideoCancelled' })
    let spoken = 0
    const tts = service(async (text) => {
      spoken++
      return take(text)
    })
    const throwIfCancelled = () => {
      if (spoken > 2) throw cancel
    }
    // The very same error object has to come out; wrapped or listed among the failures it would
    // not stop the film.
    await expect(synthesiseScript(lines, { tts, measure, throwIfCancelled })).rejects.toBe(cancel)
    expect(spoken).toBeLessThan(6)
    // What was paid for while it was stopped is there when it goes on.
    const { results } = await synthesiseScript(lines.slice(2), { tts, measure })
    // Six calls for six lines across both runs: none was spoken twice, because the second run
    // picks up what the first had ordered but not taken.
    expect([results.length, spoken]).toEqual([4, 6])
  })
})

it('a line is told how it is said', () => {
  const { text, options } = directLine({ id: '1', text: 'Komm.', delivery: ['whispering', 'quietly'] })
  // The delivery comes out in two forms: tags in the text, which the default service strips for
  // all but ElevenLabs, and instructions, which it hands to OpenAI.
  expect(text).toBe('[whispers][softly] Komm.')
  expect(options).toEqual({ style: 0.55, stability: 0.35, instructions: 'Delivery: whispers, softly.' })
})

it.each([
  ['fits', 'a'.repeat(2500), [2500]],
  ['has sentences', `${'a'.repeat(1500)}. ${'b'.repeat(1500)}.`, [1501, 1501]],
  ['is one long sentence', 'abcd '.repeat(600), [2499, 499]],
  ['is one long word', 'a'.repeat(3000), [3000]],
  ['has Japanese sentences', '今日はいい天気です。'.repeat(300), [2500, 500]],
  ['is one long Chinese sentence', '今天天气'.repeat(700), [2500, 300]],
])('a text that %s is cut where nobody hears it', (_, text, lengths) => {
  // The limit is 2500 characters. At a cut between words the blank is dropped: 500 words of "abcd
  // " make 2499, and the last 100 make 499. Japanese and Chinese have no blanks and may be cut at
  // the limit itself, while one long word of 3000 stays whole.
  expect(splitLineForTts(text).map(({ length }) => length)).toEqual(lengths)
})

it('pieces of a WAV become one file that plays to its end', async () => {
  // A minimal WAV: the "data" mark at byte 36, its size at 40 and the samples from 44 on. Both
  // sizes stay below 256, so one byte holds them.
  const wav = (samples: number[]) => {
    const bytes = new Uint8Array(44 + samples.length)
    bytes.set(new TextEncoder().encode('RIFF....WAVEfmt '))
    bytes[16] = 16
    bytes.set(new TextEncoder().encode('data'), 36)
    bytes[40] = samples.length
    bytes.set(samples, 44)
    return new Blob([bytes], { type: 'audio/wav' })
  }
  const joined = new Uint8Array(await (await joinTakes([wav([1, 2]), wav([3, 4])])).arrayBuffer())
  // Both sizes must be written anew: 4 bytes of samples, and 36 + 4 = 40 for the RIFF size. A
  // second header among the samples would show up here too.
  expect([joined[4], joined[40], ...joined.subarray(44)]).toEqual([40, 4, 1, 2, 3, 4])
})

// One code can mean three faults, told apart by the text. The second "No module named" row shows
// that EUNSUPPORTED goes before the text.
it.each([
  ['EENGINE', 'RuntimeError: out of memory', 'failed'],
  ['EENGINE', 'no answer', 'unreachable'],
  ['EENGINE', "No module named 'kokoro'", 'missing'],
  ['EUNSUPPORTED', 'No module named x', 'unsupported'],
  ['EDEAD', 'crashed', 'unreachable'],
])('%s with "%s" means %s', (code, error, fault) => expect(faultOf(code, error)).toBe(fault))

it('a stopped film ends the loading of its voice', async () => {
  let end = (_: object) => {}
  // The fake install never ends by itself. Only this call settles it, so the test would hang if
  // the abort didn't reach the bridge.
  const cancelInstall = vi.fn(async () => end({ ok: false, error: 'Abgebrochen' }))
  vi.stubGlobal('desktopApi', {
    voices: { install: () => new Promise((resolve) => (end = resolve)), cancelInstall },
  })
  const stop = new AbortController()
  const loading = install('piper', { signal: stop.signal })
  stop.abort()
  await expect(loading).rejects.toThrow('Abgebrochen')
  expect(cancelInstall).toHaveBeenCalledWith('piper', expect.any(String))
  vi.unstubAllGlobals()
})

it('free voices never cost anything', async () => {
  const speak = vi.fn(async (text: string, _: SpeechOptions = {}) => take(text))
  await restrictTts(service(speak), 'free').speak('Hallo', { provider: 'elevenlabs', voiceId: 'x' })
  // Both the provider and its voice id "x" are gone from the request.
  expect(speak).toHaveBeenCalledWith('Hallo', { provider: 'kokoro' })
  // Thrown while restricting, before a line is spoken.
  expect(() => restrictTts(service(speak), 'elevenlabs', { hasKey: () => false })).toThrow(
    'kein ElevenLabs-API-Key',
  )
})

it('another take has another seed, the same take the same', () => {
  // The seed is worked out, not drawn by chance, so a take can be ordered again.
  expect(retakeSeed('a', 'b', 1)).toBe(retakeSeed('a', 'b', 1))
  expect(retakeSeed('a', 'b', 2)).not.toBe(retakeSeed('a', 'b', 1))
})
