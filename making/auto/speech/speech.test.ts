/*
 * Runs the voices, plan and speech steps against stubbed services and checks who speaks which
 * line, what the user is asked to pay for and what they are told. `record` is the shared harness:
 * it builds the dependencies, runs the steps and returns the outcome with the last saved state,
 * the lines asked for and the cost cards shown. Most tests differ in the provider states and in
 * how `speak` behaves. The judging of recordings is tested by itself, without a run.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { project } from '@/common/editing/testing'
import type { AudioVerdict } from '@/common/media'
import { localVoiceCatalog, type ProviderStates } from '@/common/voices'
import { runSteps } from '@/making/runs'
import { storyboardFromModel } from '@/making/script'
import type { TtsService } from '@/making/voices'
import { DEFAULT_AUTO_BRIEF } from '../brief'
import type { AutoDeps } from '../deps'
import { createManifest } from '../manifest'
import { filesInMemory } from '../manifest/testing'
import type { AutoVideoManifest } from '../records'
import { plan } from '../steps/plan'
import { speech } from '../steps/speech'
import { voices } from '../steps/voices'
import { checkTakes, type Probe } from './takes'

/**
 * A recording with nothing wrong but perhaps its length; tests override the single finding they
 * are about.
 */
const verdict = (durationS: number, more: Partial<AudioVerdict> = {}): Probe => ({
  success: true,
  durationS,
  silentShare: 0,
  leadingSilenceS: 0,
  trailingSilenceS: 0,
  stuckRuns: [],
  stuck: false,
  empty: false,
  ...more,
})

test('recordings are judged by how long their words are when they are spoken', () => {
  const texts: [string, number][] = [
    ['Die Stadt lag damals hinter hohen Mauern aus Stein.', 3.7],
    ['Am Fluss standen die Mühlen der reichen Familien.', 3.5],
    ['Im Jahr 1789 lebten dort 28.437.512 Menschen.', 10.5],
    ['Und jeden Morgen öffneten sich die drei Tore.', 9],
    ['Dann kam der Winter.', 1.4],
  ]
  const lines = texts.map(([text], index) => ({ id: `l${index}`, text, speaker: null }))
  const assets = Object.fromEntries(
    texts.map(([text, durationS], index) => [
      `l${index}`,
      { mediaId: '', url: '', path: `/${index}`, text, speaker: 'narrator', durationS } as never,
    ]),
  )
  const probes = Object.fromEntries(texts.map(([, seconds], index) => [`l${index}`, verdict(seconds)]))
  // Its pace is normal, 20 characters in 1.4 seconds, so it is the `empty` finding alone that gets
  // it reported, and as certain, not as a doubt.
  probes.l4 = verdict(1.4, { empty: true })
  expect(
    checkTakes(lines, { assets, probes, language: 'de' }).map(({ lineId, isDoubt }) => [lineId, isDoubt]),
  ).toEqual([
    ['l3', true],
    ['l4', false],
  ])
})

/**
 * Four different texts, so that an entry in `asked` can be traced to its line.
 */
const SENTENCES = ['wacht auf', 'läuft los', 'findet Äpfel', 'schläft ein'].map(
  (what) => `Der Fuchs ${what}, ${'und der Wald rauscht dazu, '.repeat(5)}wie an jedem Morgen.`,
)
/**
 * Four recordings at the 2 seconds that the stubbed `persist` reports add up to the 8 seconds
 * ordered.
 */
const brief = { ...DEFAULT_AUTO_BRIEF, prompt: 'Ein Fuchs', videoTypeId: 'doc', targetSeconds: 8 }
/**
 * Shared by the tests, which spread it into new objects when they need other speakers or entities,
 * so that none changes it for the next.
 */
const { storyboard } = storyboardFromModel(
  {
    title: 'Der Fuchs',
    entities: [{ id: 'fox', kind: 'character', name: 'Fuchs', descriptor: 'red' }],
    scenes: [
      {
        id: 'sc1',
        title: 'Wald',
        narration: SENTENCES,
        shots: SENTENCES.map((action) => ({ action, entity_ids: ['fox'] })),
      },
    ],
  },
  { brief },
)

/**
 * What a test may vary: `run` overrides fields of the fresh manifest, and `deps` replaces whole
 * stubs, `tts` included.
 */
interface Voices {
  states: ProviderStates
  speak: TtsService['speak']
  run?: Partial<AutoVideoManifest>
  deps?: Partial<AutoDeps>
}

/**
 * An error of the run is returned as `end` instead of thrown, so a test can look at the failure
 * and at what was saved before it.
 */
async function record({ states, speak, run, deps: more }: Voices) {
  const asked: string[] = []
  const costs: string[][] = []
  // Counts stored files, which gives each recording its own id and path.
  let kept = 0
  const deps = {
    tell() {},
    projectState: async () => project([]),
    hasKey: () => true,
    localVideoOptions: { voiceLora: true } as AutoDeps['localVideoOptions'],
    voiceCatalogue: [{ id: 'nova', name: 'Nova', gender: 'female', provider: 'openai' }],
    tts: {
      provider: 'elevenlabs',
      preflight: async () => states,
      // Noted before `speak` runs, so attempts that fail are in `asked` too.
      speak: async (text, options) => {
        asked.push(`${options?.provider}: ${text}`)
        return speak(text, options)
      },
    } as Partial<TtsService>,
    persist: async () => ({ mediaId: `m${++kept}`, url: `/${kept}`, path: `/${kept}`, duration: 2 }),
    ...more,
  } as Partial<AutoDeps> as AutoDeps
  // Replaced at each save, so the returned state is the last one saved, also when the run ended in
  // an error.
  let state = { ...createManifest({ runId: 'r1', brief, storyboard, engineId: 'ltx-2.5-local' }), ...run }
  const end = await runSteps<AutoVideoManifest, AutoDeps>({
    steps: [voices, plan, speech],
    state,
    world: deps,
    signal: new AbortController().signal,
    save: async (saved) => {
      state = saved
    },
    // Agrees to everything. An entry in `costs` stands for one card, and its items for the
    // services on it.
    async approve(list) {
      costs.push(list.map(({ provider }) => provider))
      return true
    },
  }).catch((error: Error) => error)
  return { end, state, asked, costs }
}

// Object addresses are stubbed because `keepLine` makes one for each recording and revokes it
// again.
beforeEach(() => {
  vi.stubGlobal('URL', Object.assign(URL, { createObjectURL: () => 'blob:x', revokeObjectURL() {} }))
})
afterEach(() => vi.unstubAllGlobals())

/**
 * Stands for a service that speaks without trouble; the content of the blob doesn't matter here.
 */
const sound = async () => new Blob(['x'], { type: 'audio/wav' })

// The first run speaks all four lines after one card. The second starts from its storyboard,
// voices and recordings with one recording taken out, and asks for that line alone.
test('voices that cost something stand on the card, and only missing lines are spoken', async () => {
  const first = await record({ states: { elevenlabs: { ok: true } }, speak: sound })
  expect(first.costs).toEqual([['ElevenLabs']])
  expect(first.asked).toHaveLength(4)
  const { storyboard: made, assets, voices: cast } = first.state
  // The expectation at the end relies on the first key being that of the first sentence.
  const [dropped] = Object.keys(assets.lines)
  const { [dropped!]: _, ...lines } = assets.lines
  // The storyboard of the first run has to come along, since recordings are found by the ids of
  // its lines.
  const next = await record({
    states: { elevenlabs: { ok: true } },
    speak: sound,
    run: { storyboard: made, voices: cast, assets: { ...assets, lines } },
  })
  expect(next.asked).toEqual([`elevenlabs: ${SENTENCES[0]}`])
})

// Piper is there for the first question and gone for later ones, when ElevenLabs can speak. The
// free plan shows no card, so the single card expected is the one for the change to a paid
// service.
test('a service that costs something speaks for a free voice that is gone only after asking', async () => {
  const preflight = vi.fn<TtsService['preflight']>(async () => ({
    elevenlabs: { ok: true },
    piper: { ok: false, local: true },
  }))
  preflight.mockResolvedValueOnce({ piper: { ok: true, local: true } })
  const tts = { provider: 'piper', preflight, speak: sound } as Partial<TtsService> as TtsService
  // `states` and `speak` go unused here, because `deps` brings a `tts` of its own.
  const { costs, state } = await record({ states: {}, speak: sound, deps: { tts } })
  expect(costs).toEqual([['ElevenLabs']])
  expect(Object.keys(state.assets.lines)).toHaveLength(4)
})

// ElevenLabs fails with a spent quota both times. With Piper at hand its four lines move there
// without a second card; with OpenAI as the only way out, a second card has to come before all
// four are recorded.
test('a service that gives up is replaced for nothing, or after asking', async () => {
  const quota = async (_: string, options?: { provider?: string }) => {
    if (options?.provider === 'elevenlabs') throw Object.assign(new Error('leer'), { faultCode: 'quota' })
    return sound()
  }
  const free = await record({
    states: { elevenlabs: { ok: true }, piper: { ok: true, local: true } },
    speak: quota,
  })
  expect(free.costs).toHaveLength(1)
  expect(free.asked.filter((text) => text.startsWith('piper'))).toHaveLength(4)
  const paid = await record({ states: { elevenlabs: { ok: true }, openai: { ok: true } }, speak: quota })
  expect(paid.costs).toEqual([['ElevenLabs'], ['OpenAI']])
  expect(Object.keys(paid.state.assets.lines)).toHaveLength(4)
})

// The story says nothing about how the narrator sounds, so the gender can come from the lost voice
// alone. Both genders are run, or a fixed default could pass by chance.
test.each(['female', 'male'])(
  'in place of a %s voice that is gone speaks one like it, whatever the story tells',
  async (gender) => {
    // Each voice has its gender as its id, so the parameter serves as `voiceId` too.
    const voiceCatalogue = ['female', 'male'].map((kind) => ({
      id: kind,
      name: kind,
      gender: kind,
      provider: 'elevenlabs',
    }))
    const gone = async (_: string, options?: { provider?: string }) => {
      if (options?.provider === 'elevenlabs') throw Object.assign(new Error('leer'), { faultCode: 'quota' })
      return sound()
    }
    const { state } = await record({
      states: { elevenlabs: { ok: true }, piper: { ok: true, local: true } },
      speak: gone,
      run: { voices: { narrator: { voiceId: gender, provider: 'elevenlabs' } } },
      deps: { voiceCatalogue },
    })
    // The voice is looked up among the local ones, so the test also fails if the lost voice was
    // left in the cast.
    const free = localVoiceCatalog({ models: { piper: { ready: true } } })
    expect(free.find(({ id }) => id === state.voices!.narrator!.voiceId)?.gender).toBe(gender)
  },
)

// The fox's copied voice points to a file that the file system in memory doesn't hold. A warning
// has to come, and all four lines have to be spoken without the recording.
test('who sounded like a recording that is gone is heard all the same', async () => {
  const told: (string | undefined)[] = []
  const copy = { voiceId: 'fuchs', provider: 'chatterbox', refAudio: '/gone/fox.wav' }
  const [scene] = storyboard!.scenes
  // The lines have to be the fox's own, or the narrator would speak them and the copy would play
  // no part.
  const narration = scene!.narration.map((line) => ({ ...line, speaker: 'fox' }))
  const heard: unknown[] = []
  const { state } = await record({
    states: { chatterbox: { ok: true, local: true } },
    speak: async (_, options) => {
      heard.push(options?.refAudio)
      return sound()
    },
    run: {
      storyboard: { ...storyboard!, scenes: [{ ...scene!, narration }] },
      designedVoices: { fox: copy } as never,
    },
    deps: { fs: filesInMemory().fs, tell: ({ message }) => void told.push(message) },
  })
  // The first message of all: the loss is told before anything else happens to the voices.
  expect(told[0]).toContain('Die kopierte Stimme für „Fuchs“ fehlt auf der Festplatte (/gone/fox.wav)')
  expect(heard).toEqual(SENTENCES.map(() => undefined))
  expect(state.voices!.fox).not.toHaveProperty('refAudio')
})

// Storing fails after the sound was made, when it would already have been paid for. The fault has
// to end the run instead of counting as a failed line, which would be spoken again.
test('a full disk has no line spoken and paid for again and again', async () => {
  const persist = async () => {
    throw new Error('ENOSPC: no space left on device, write')
  }
  const { end, asked } = await record({
    states: { elevenlabs: { ok: true } },
    speak: sound,
    deps: { persist },
  })
  expect(end).toMatchObject({ fault: { faultCode: 'disk' } })
  // Two are spoken at a time.
  expect(asked).toHaveLength(2)
})

// The one known service refuses and can't be installed, so `prepareProviders` ends the run and
// passes on the reason it was given.
test('without any voice the run says why', async () => {
  const { end } = await record({
    states: { openai: { ok: false, reason: 'Schlüssel abgelehnt' } },
    speak: sound,
  })
  expect(end).toMatchObject({ fault: { faultCode: 'no-voice' } })
  expect(String(end)).toContain('Schlüssel abgelehnt')
})

// The state `gone` is left out of the general warnings in `prepareProviders`, so the message must
// come once for a brief that chose this service and not at all for one that didn't.
test.each([
  ['openai', 1],
  [null, 0],
])(
  'that a service speaks no more is told to whoever had chosen its voice: %s',
  async (voiceProvider, count) => {
    const told: string[] = []
    const reason = 'OpenAI bietet seine Stimmen nicht mehr an. Wähle eine andere.'
    const { end, asked } = await record({
      states: { piper: { ok: true, local: true }, openai: { ok: false, faultCode: 'gone', reason } },
      speak: sound,
      run: { brief: { ...brief, voiceId: voiceProvider && 'nova', voiceProvider } },
      deps: { tell: ({ message = '' }: { message?: string }) => void told.push(message) },
    })
    // A service that is gone is no reason to stop: Piper speaks the lines in both cases.
    expect(end).not.toHaveProperty('fault')
    expect(asked.every((line) => line.startsWith('piper'))).toBe(true)
    expect(told.filter((message) => message.includes('Wähle eine andere'))).toHaveLength(count)
  },
)

// The same film and person are used twice. With recorded speech the sample goes to the voice
// service for every line; otherwise no line is spoken and the sample is kept in `voiceRefs`.
test.each(['recorded', undefined])(
  'people of the reference film keep their voices (speech: %s)',
  async (speechSource) => {
    const film = {
      kind: 'video',
      name: 'Vorlage.mp4',
      sourcePath: '/Vorlage.mp4',
      sizeBytes: 9,
      durationS: 60,
    }
    const ranges = [{ start: 12, end: 16.4 }]
    // From 12 to 16.4 are 4.4 seconds, which show up as `44ds`, tenths of a second, in the name of
    // the sample.
    const person = { label: 'personA', name: 'Reineke', voiceClip: { ...ranges[0], ranges, seconds: 4.4 } }
    // `figure` is what ties the fox to the person in the film; without it `copyVoicesOf` would
    // list the fox as missing.
    const fox = { ...storyboard!.entities[0]!, figure: 'Reineke' }
    const [scene] = storyboard!.scenes
    const told: string[] = []
    const heard: unknown[] = []
    const { state, end } = await record({
      states: { chatterbox: { ok: true, local: true } },
      speak: async (_, options) => {
        heard.push(options?.refAudio)
        return sound()
      },
      run: {
        brief: { ...brief, videoTypeId: 'series', targetSeconds: 0, speechSource, reference: film as never },
        storyboard: {
          ...storyboard!,
          entities: [fox],
          scenes: [{ ...scene!, narration: scene!.narration.map((line) => ({ ...line, speaker: 'fox' })) }],
        },
        referenceStyle: { story: { people: [person] } } as never,
      },
      deps: {
        tell: ({ message }) => void told.push(message ?? ''),
        // Returns its own arguments as the path, so the expected sample shows which film, range
        // and name were asked for.
        extractAudioAt: async (path, startS, endS, { keepAs } = {}) => `${path} ${startS}-${endS} ${keepAs}`,
      },
    })
    expect(end).not.toBeInstanceOf(Error)
    const sample = expect.stringMatching(/^\/Vorlage\.mp4 12-16\.4 ref_\w+_personA_44ds\.wav$/)
    if (speechSource) {
      expect(heard).toEqual(SENTENCES.map(() => sample))
      expect(told).toContain('Stimme aus der Vorlage kopiert: Fuchs ← Reineke.')
    } else {
      expect(heard).toEqual([])
      expect(state.voiceRefs).toEqual({ fox: sample })
    }
  },
)
