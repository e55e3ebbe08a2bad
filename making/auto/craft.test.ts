import { expect, test, vi } from 'vitest'
import { scriptedTransport } from '@/common/models/testing'
import { craftQuestionBroker } from '@/making/runs'
import { DEFAULT_AUTO_BRIEF } from './brief'
import { askWhileMaking } from './craft'
import { createManifest } from './manifest'

vi.mock('@/making/voices', async (original) => ({
  ...(await original<object>()),
  LocalVoiceClient: { probe: async () => ({ models: {} }) },
  VoiceStudioClient: { health: async () => ({ ok: false }) },
}))

const open = { open: true, options: [{ label: 'Ruhig' }] }
const fonts = { open: true, ids: ['inter'] }
const order = { ...DEFAULT_AUTO_BRIEF, prompt: 'Wale', crafting: true, subtitles: true }
const jazz = { optionId: null, option: null, controls: {}, position: null, text: 'Jazz', auto: false }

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
