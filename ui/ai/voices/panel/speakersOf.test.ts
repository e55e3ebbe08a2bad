import { expect, test, vi } from 'vitest'
import { speakersOf } from './speakersOf'

const askWorldJson = vi.hoisted(() => vi.fn())
vi.mock('@/making/model', async (original) => ({
  ...(await original<object>()),
  askWorldJson,
  createQwenTransport: () => ({}),
}))

const TALK =
  'Opa (lacht): Na so was.\nTipp: Mehl sieben.\nAnna: Wo?\nSchritt 1: Rühren.\nBen: Hier.\nAnna: Ah.'

test.each([
  [
    'the language model says',
    { speakers: [{ label: 'Anna', voice: 'female', age: 'young' }, 'Ben'] },
    ['Opa', 'Anna female young', 'Ben'],
    [],
  ],
  ['nobody can say, but who speaks twice', null, ['Opa', 'Anna'], ['Tipp', 'Schritt 1', 'Ben']],
])('who speaks is what %s', async (_, answer, speakers, unread) => {
  askWorldJson.mockResolvedValue(answer)
  const found = await speakersOf(TALK, new AbortController().signal)
  const told = found.roles.map(({ label, voice, voiceAge }) =>
    [label, voice, voiceAge].filter(Boolean).join(' '),
  )
  expect([told, found.unread]).toEqual([speakers, unread])
})

test.each([
  ['nobody can be asked', null],
  ['the answer mixes them up', { speakers: [{ label: 'Frau Brunner', voice: 'male' }, 'Herr Kern'] }],
])('Frau Brunner has a woman’s voice and Herr Kern a man’s, also when %s', async (_, answer) => {
  askWorldJson.mockResolvedValue(answer)
  const talk = 'Frau Brunner (ruhig): Ja.\nHerr Kern (laut): Nein.'
  const { roles } = await speakersOf(talk, new AbortController().signal)
  expect(roles.map(({ voice }) => voice)).toEqual(['female', 'male'])
})
