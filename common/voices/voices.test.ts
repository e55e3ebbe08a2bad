/*
 * Tests the voice functions together through the folder's index: the catalogue, rotation, prompts,
 * provider order, casting, replacement and notices. Catalogues are built from small probes, and
 * storage and clock are replaced, so that no provider is asked. Many cases call a function twice
 * or in a row, because a voice has to stay the same from call to call.
 */
import { expect, test, vi } from 'vitest'
import {
  castVoices,
  fallbackVoice,
  installNotice,
  keepUsableVoices,
  localVoiceCatalog,
  mergeDesignedVoices,
  OPENAI_VOICES,
  openaiVoices,
  pickRotatingVoice,
  recastVoice,
  type VoiceCast,
  voiceDesignPrompt,
  voiceFromPrompt,
  voiceNotice,
  voiceProviderOrder,
} from '.'

/**
 * Builds a probe in which the named providers are ready; those left out count as not ready.
 */
const ready = (...names: string[]) => ({
  models: Object.fromEntries(names.map((name) => [name, { ready: true }])),
})
const ok = { ok: true }
const characters = ['mara', 'ben', 'ida'].map((id) => ({
  id,
  kind: 'character',
  voice: id === 'ben' ? 'männlich' : 'weiblich',
}))

test('the catalogue holds what can speak', () => {
  const voices = localVoiceCatalog(ready('kokoro', 'chatterbox'))
  // A voice offered by two providers must still have two ids.
  expect(new Set(voices.map(({ id }) => id)).size).toBe(voices.length)
  // The Kokoro voice and its clone stand side by side, in the order of the table.
  expect(voices.slice(0, 3).map(({ id }) => id)).toEqual([
    'kokoro:af_heart',
    'chatterbox:af_heart',
    'kokoro:af_bella',
  ])
  expect(localVoiceCatalog(null)).toEqual([])
})

test('voices take turns, but a series keeps its own', () => {
  // A map stands in for the browser's storage and lives through the whole test, so each pick below
  // depends on the ones before it.
  const store = new Map<string, string>()
  const storage = {
    getItem: (key: string) => store.get(key) ?? null,
    setItem: (key: string, value: string) => void store.set(key, value),
  }
  const pick = (options = {}) =>
    pickRotatingVoice({ language: 'de-DE', gender: 'female', storage, ...options })?.voice
  // Three German female voices are in the table, so the fourth pick starts again with the first.
  expect([pick(), pick(), pick(), pick()]).toEqual(['Serena', 'Vivian', 'Sohee', 'Serena'])
  // The counter stands at 4, and 4 % 3 gives Vivian for the series. The next film gets Sohee, and
  // the series then finds its stored Vivian without moving the counter.
  expect([pick({ seriesKey: 's' }), pick(), pick({ seriesKey: 's' })]).toEqual(['Vivian', 'Sohee', 'Vivian'])
  // No studio voice speaks French, so the pick is null.
  expect(pick({ language: 'fr' })).toBeUndefined()
})

// An undefined id means that no single voice was named. The man who explains the engine gives no
// gender, as nothing there speaks of a voice, and a refused male voice doesn't turn into a wish
// for a female one.
test.each([
  ['Ein Film mit der Stimme von Ryan.', 'voicestudio:qwen:Ryan', 'm'],
  ['Lass es eine Erzählerin sprechen', undefined, 'f'],
  ['Mit weiblicher Stimme', undefined, 'f'],
  ['Ein Mann erklärt den Motor', undefined, ''],
  ['Ein Film über eine Frau, gesprochen von einem Mann', undefined, 'm'],
  ['Ein Film für meine Frau mit männlicher Stimme', undefined, 'm'],
  ['Eine maennliche stimme bitte', undefined, 'm'],
  ['Ein Film über Wale, eine Frau soll sprechen', undefined, 'f'],
  ['Ein Film über Wale, bitte keine Männerstimme', undefined, ''],
  ['', undefined, ''],
])('"%s" asks for %s %s', (prompt, id, gender) => {
  const found = voiceFromPrompt(prompt)
  expect([found.row?.id, found.gender]).toEqual([id, gender])
})

test('providers are asked in the order that suits the speaker', () => {
  // Providers without a state, here ElevenLabs and the voice studio, must not appear at all.
  const states = { kokoro: ok, chatterbox: ok, openai: ok, piper: { ok: false, installable: true } }
  // Piper isn't ready, but it may be installed and so still counts.
  expect(voiceProviderOrder({ states })).toEqual(['kokoro', 'chatterbox', 'openai', 'piper'])
  expect(voiceProviderOrder({ states, expressive: true, allowInstall: false })[0]).toBe('chatterbox')
  // Piper drops out because its languages are German and English; OpenAI isn't held to the
  // language table.
  expect(voiceProviderOrder({ states, language: 'fr' })).toEqual(['kokoro', 'chatterbox', 'openai'])
})

test('every role has a voice of its own, the same one each time', () => {
  const catalogue = localVoiceCatalog(ready('kokoro', 'voicestudio'))
  const request = {
    storyboard: { entities: characters },
    narrator: { voiceId: 'voicestudio:kokoro:af_heart' },
    catalogue,
    language: 'en',
  }
  const cast = castVoices(request)
  expect(castVoices(request)).toEqual(cast)
  // The last part of an id is the voice itself, so the same Kokoro voice at two providers counts
  // as one.
  const keys = Object.values(cast).map(({ voiceId }) => voiceId.split(':').at(-1))
  // The narrator and three characters make four.
  expect(new Set(keys).size).toBe(4)
  // Ben is the one male character, and the second letter of a Kokoro id tells the gender.
  expect(cast.ben!.voiceId).toMatch(/:[ab]m_/)
  expect(characters.map(({ id }) => cast[id]!.speed)).toEqual([1, 0.88, 1.12])
  // With Piper alone there are few English voices, yet a German one must not fill the gap.
  const piper = castVoices({ ...request, catalogue: localVoiceCatalog(ready('piper')) })
  expect(Object.values(piper).filter(({ voiceId }) => voiceId.startsWith('piper:de'))).toEqual([])
  // The protagonist tells the story and so shares the narrator's voice.
  expect(castVoices({ ...request, protagonistId: 'mara' }).mara).toMatchObject({
    voiceId: 'voicestudio:kokoro:af_heart',
    protagonist: true,
  })
})

test('a voice that failed is found again elsewhere', () => {
  const catalogue = localVoiceCatalog(ready('kokoro', 'chatterbox', 'voicestudio'))
  const voices = { mara: { voiceId: 'voicestudio:kokoro:af_heart', provider: 'voicestudio', speed: 0.9 } }
  const recast = recastVoice({ speaker: 'mara', voices, catalogue, avoidProvider: 'voicestudio' })
  // The same voice is found at another provider, and the speed set for the character stays.
  expect(recast).toMatchObject({
    voiceId: expect.stringMatching(/^(kokoro|chatterbox):af_heart$/),
    speed: 0.9,
  })
  const few = [
    { id: 'woman', gender: 'female', provider: 'openai' },
    { id: 'man', gender: 'male', provider: 'openai' },
  ]
  const women = { ...voices, eva: { voiceId: 'woman', provider: 'openai' } }
  const third = { speaker: 'mara', entity: { id: 'mara', voice: 'female' }, voices: women, catalogue: few }
  // Eva already has the only female voice; sharing it is preferred to giving Mara the man's.
  expect(recastVoice(third)?.voiceId).toBe('woman')
  const fallback = { catalogue, dead: ['voicestudio', 'chatterbox'], speakerId: 'ben', entity: characters[1] }
  // Two equal calls must agree, or a character would change voice between lines.
  expect(fallbackVoice(fallback)).toEqual(fallbackVoice(fallback))
  expect(fallbackVoice(fallback)?.voiceId).toMatch(/^kokoro:[ab]m_/)
  // With each provider of the catalogue dead there is nothing left to fall back on.
  expect(fallbackVoice({ ...fallback, dead: ['voicestudio', 'chatterbox', 'kokoro'] })).toBeUndefined()
})

// A Piper or studio voice is bound to its own language, while a Chatterbox clone speaks German
// although its source is an English voice.
test.each([
  ['piper:de_DE-kerstin-low', 'piper', 'en', false],
  ['piper:de_DE-kerstin-low', 'piper', 'de', true],
  ['voicestudio:qwen:Serena', 'voicestudio', 'en-US', false],
  ['chatterbox:af_heart', 'chatterbox', 'de', true],
  ['21m00Tcm4TlvDq8ikWAM', 'elevenlabs', 'en', true],
])('%s of a series (%s) speaks an episode in "%s": %s', (voiceId, provider, language, speaks) => {
  const stored = { anna: { voiceId, provider } }
  expect(keepUsableVoices(stored, { language })).toEqual(speaks ? stored : {})
  // The next episode in the usual language has the usual voice.
  const now = { anna: { voiceId: 'other', provider: 'elevenlabs' } }
  // A stored voice that can't speak this episode's language isn't overwritten by the episode's
  // substitute.
  expect(mergeDesignedVoices(stored, now, language)).toMatchObject(speaks ? now : stored)
})

test('people of a series keep their voices in each language, whoever joins them', () => {
  const catalogue = localVoiceCatalog(ready('piper', 'kokoro'))
  const [vera, toni, ida] = ['vera', 'toni', 'ida'].map((id) => ({ id, kind: 'character', voice: 'female' }))
  // Carried from episode to episode, as a series would store it; the order of the calls below
  // matters.
  let stored: VoiceCast = {}
  const episode = (language: string, entities: object[]) => {
    const designed = keepUsableVoices(stored, { language })
    const cast = castVoices({ storyboard: { entities } as never, catalogue, designed, language })
    stored = mergeDesignedVoices(stored, cast, language)
    return [cast.vera!.voiceId, cast.toni!.voiceId]
  }
  // Kokoro doesn't list German, so the German episode has to use Piper.
  const [german, english] = [episode('de', [vera!, toni!]), episode('en', [vera!, toni!])]
  expect(english).not.toEqual(german)
  // Ida joins in front and the order changes, but Vera and Toni keep their voices.
  expect(episode('en', [ida!, toni!, vera!])).toEqual(english)
  // The German voices must have outlived two English episodes.
  expect(episode('de', [toni!, ida!, vera!])).toEqual(german)
})

test('texts about voices', () => {
  expect(installNotice('chatterbox', { ok: false, approxBytes: 3_100_000_000 })).toBe(
    'Chatterbox (lokal) wird eingerichtet — etwa 3,1 GB werden geladen. Das passiert nur einmal.',
  )
  const king = { id: 'k', voice: 'male', voiceAge: 'old', descriptor: 'a tired king. Rules the north' }
  // Of the descriptor, the first sentence alone goes into the prompt: "Rules the north" would
  // break the match.
  expect(voiceDesignPrompt(king, { world: 'a cold castle' })).toMatch(
    /^A male voice; old, sixty or more; the voice of a tired king; a cold castle; speaks German/,
  )
})

// Each row is spread into the arguments, so the second case runs with OpenAI alone.
test.each([['kokoro', 'chatterbox'], ['openai']])(
  'no woman speaks with the voice of a man (%s)',
  (...providers) => {
    const states = Object.fromEntries(providers.map((provider) => [provider, { ok: true }]))
    // OpenAI's voices are added by hand, since the local catalogue knows no such provider and is
    // empty in the second case.
    const catalogue = [...localVoiceCatalog(ready(...providers)), ...OPENAI_VOICES]
    // Four women, so that a small catalogue is under pressure to repeat a voice or take a man's.
    const women = ['anna', 'berta', 'clara', 'dora'].map((id) => ({ id, kind: 'character', voice: 'female' }))
    const cast = castVoices({ storyboard: { entities: women }, catalogue, states, language: 'en' })
    const genders = women.map(({ id }) => catalogue.find((voice) => voice.id === cast[id]!.voiceId)?.gender)
    expect(genders).not.toContain('male')
  },
)

test.each([
  ['2027-01-06T12:00', 5, 'OpenAI stellt seine Stimmen am 6. Januar 2027 ein.'],
  ['2027-01-07T12:00', 0, 'OpenAI hat seine Stimmen am 6. Januar 2027 eingestellt. Wähle eine andere.'],
])('at %s, %s voices of OpenAI can be chosen, and it says “%s”', (now, count, notice) => {
  // The clock is set before the calls because both results depend on the current day. The times
  // carry no zone and are read as local, so noon falls on the intended day anywhere.
  vi.useFakeTimers({ now: new Date(now) })
  expect([openaiVoices(() => true).length, voiceNotice('openai')]).toEqual([count, notice])
  vi.useRealTimers()
})
