/*
 * Checks which questions a film in the making puts to its user, and what an answer leads to. A
 * scripted model names the decisions it finds open, askWhileMaking narrows them by brief, finished
 * steps and earlier answers, and the broker or session.ready shows what is left. The last test
 * carries an answered voice through the askVoice step into a reorder.
 */
import { expect, test, vi } from 'vitest'
import { scriptedTransport } from '@/common/models/testing'
import { readingIn } from '@/making/chat/reading'
import { answeredBefore } from '@/making/craft'
import { craftQuestionBroker } from '@/making/runs'
import { DEFAULT_AUTO_BRIEF } from './brief'
import { askWhileMaking } from './craft'
import { createManifest } from './manifest'
import { orderRead } from './order'
import { askVoice } from './steps/questions'

// Vitest lifts this above the imports, so the code under test gets these fixed replies and no
// local voice server has to run; the module's other exports stay real.
vi.mock('@/making/voices', async (original) => ({
  ...(await original<object>()),
  LocalVoiceClient: { probe: async () => ({ models: {} }) },
  VoiceStudioClient: { health: async () => ({ ok: false }) },
}))

const open = { open: true, options: [{ label: 'Ruhig' }] }
const fonts = { open: true, ids: ['inter'] }
const order = { ...DEFAULT_AUTO_BRIEF, prompt: 'Wale', crafting: true, subtitles: true }
const jazz = { optionId: null, option: null, controls: {}, position: null, text: 'Jazz', auto: false }

// The second column is laid over a new manifest. Where it holds `answers`, its null entries are
// what is asked: `{ topic: jazz, music: null }` gives music alone, though the model calls
// text_style open, too.
test.each([
  ['was stopped before anybody knew what is open', {}, ['topic', 'text_style', 'music']],
  [
    'was answered, and is ordered otherwise now',
    { brief: { ...order, musicWord: 'Jazz', subtitleStyle: { fontFamily: 'Inter' } } },
    ['topic'],
  ],
  ['was asked, and has no answer yet', { answers: { topic: jazz, music: null } }, ['music']],
  ['has all answers', { answers: { topic: jazz, music: jazz } }, []],
  [
    'went on from its topic without a model',
    { steps: { done: ['ask-topic'], approvedUsd: 0 } },
    ['text_style', 'music'],
  ],
])('a film that %s asks no more than is open when it goes on', async (runId, left, asked) => {
  const { transport } = scriptedTransport(() =>
    JSON.stringify({ topic: open, text_style: fonts, music: open }),
  )
  // The row's title serves as run id, which keeps the questions of the rows apart in the broker.
  const session = askWhileMaking({
    runId,
    run: { ...createManifest({ runId, brief: order }), ...left },
    deps: { qwen: transport, voiceCatalogue: [], hasKey: () => false } as never,
    signal: new AbortController().signal,
    notice() {},
  })!
  await session.ready
  expect(craftQuestionBroker.questionsFor(runId).map(({ kind }) => kind)).toEqual(asked)
  session.close()
})

test.each([
  ['auto', 'de', ['Anna', 'Thorsten']],
  ['free', 'de', ['Thorsten']],
  ['free', 'en', ['Amy']],
])(
  'from “%s”, a film in “%s” is offered the voices that can read it',
  async (voiceSource, language, names) => {
    const voiceCatalogue = [
      { id: 'anna', name: 'Anna', provider: 'elevenlabs' },
      { id: 'piper:de_DE-thorsten-high', name: 'Thorsten', provider: 'piper' },
      { id: 'piper:en_US-amy-medium', name: 'Amy', provider: 'piper' },
    ]
    // The model calls all three voices open, so a missing one was dropped by the code: Anna by the
    // source “free”, Amy or Thorsten by the language.
    const voice = { open: true, ids: voiceCatalogue.map(({ id }) => id) }
    const { transport } = scriptedTransport(() => JSON.stringify({ voice }))
    const session = askWhileMaking({
      runId: 'voices',
      run: createManifest({ runId: 'voices', brief: { ...order, voiceSource, language } }),
      deps: { qwen: transport, voiceCatalogue, hasKey: () => false } as never,
      signal: new AbortController().signal,
      notice() {},
    })!
    const [asked] = await session.ready
    expect(asked!.options!.map(({ label }) => label)).toEqual(names)
    session.close()
  },
)

test.each([
  ['stays where it speaks the next language, too', false, 'anna'],
  ['may be another one there, where the run was to choose', true, null],
])('a voice that somebody was asked for %s', async (_, auto, voiceId) => {
  const option = auto
    ? null
    : { id: 'anna', label: 'Anna', sample: { provider: 'elevenlabs', voiceId: 'anna' } }
  const craft = answeredBefore({ voice: { ...jazz, text: null, option, auto } as never })
  const run = createManifest({ runId: 'v', brief: { ...order, voiceId: null } })
  // The step may return no brief; then the run's own stands in, whose voiceId is null.
  const { brief = run.brief } = await askVoice.run(run, { craft } as never, {} as never)
  expect(orderRead(brief, readingIn({ want: 'reorder', language: 'en' })).voiceId).toBe(voiceId)
})
