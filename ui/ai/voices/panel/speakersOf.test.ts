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
  ['the language model says', { speakers: ['Anna', 'Ben'] }, ['opa', 'anna', 'ben'], []],
  ['nobody can say, but who speaks twice', null, ['opa', 'anna'], ['Tipp', 'Schritt 1', 'Ben']],
])('who speaks is what %s', async (_, answer, speakers, unread) => {
  askWorldJson.mockResolvedValue(answer)
  expect(await speakersOf(TALK, new AbortController().signal)).toEqual({ speakers, unread })
})
