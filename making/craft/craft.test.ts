import { expect, test, vi } from 'vitest'
import { createCraftQuestionBroker } from '@/making/runs'
import { musicWordFromAnswer, textStyleFromAnswer, topicFromAnswer } from './answers'
import type { CraftCatalog } from './catalog'
import { buildCraftQuestions } from './questions'
import { answeredBefore, isAllAnswered, startCraftSession } from './session'

const catalog: CraftCatalog = {
  fonts: [{ id: 'bebas', name: 'Bebas Neue', family: 'Bebas Neue, sans-serif', group: 'display' }],
  voices: [
    {
      id: 'v1',
      name: 'Ada',
      provider: 'elevenlabs',
      voice: 'v1',
      gender: 'female',
      languages: ['de', 'en'],
      accent: '',
    },
  ],
}
const ALL = { topic: true, voice: true, text_style: true, music: true }
const PLAN = {
  topic: {
    open: true,
    question: 'Was genau?',
    options: [{ label: 'Wale', detail: 'Wie sie singen.' }, { detail: 'leer' }],
  },
  voice: { open: true, ids: ['gone', 'v1', 'v1'] },
  text_style: { open: true, ids: ['bebas'], sample: 'Am Meer' },
  music: { open: 'yes', options: [{ label: 'Lofi beats' }] },
}

test('only open decisions are asked, with choices that exist', () => {
  const questions = buildCraftQuestions(PLAN, ALL, { catalog, frame: null })
  expect(questions.map(({ kind, options }) => [kind, options!.map(({ label }) => label)])).toEqual([
    ['topic', ['Wale']],
    ['voice', ['Ada']],
    ['text_style', ['Bebas Neue']],
  ])
  expect(questions[1]!.options![0]!.detail).toBe('weiblich · de, en')
  expect(
    buildCraftQuestions(PLAN, { ...ALL, voice: false, text_style: false }, { catalog, frame: null }),
  ).toHaveLength(1)
  expect(
    buildCraftQuestions({ voice: { open: true, ids: ['gone'] } }, ALL, { catalog, frame: null }),
  ).toEqual([])
  const music = { music: { open: true, options: [{ label: 'Lofi beats' }] } }
  const [asked] = buildCraftQuestions(music, ALL, { catalog, frame: null })
  expect(asked!.options!.map(({ label }) => label)).toEqual(['Lofi', 'Keine Musik'])
})

test('the run goes on until it needs an answer; one left to it changes nothing', async () => {
  const board = createCraftQuestionBroker()
  const session = startCraftSession({
    runId: 'run',
    prompt: 'Wale',
    settled: [],
    asks: ALL,
    catalog,
    board,
    askJson: async () => PLAN,
  })
  await session.ready
  const [topic, voice, style] = board.questionsFor('run')
  board.answer(topic!.id, { optionId: 'o1' })
  board.skip(voice!.id)
  board.answer(style!.id, { optionId: 'bebas', controls: { outline: false }, position: { x: 0.5, y: 0.25 } })
  expect(topicFromAnswer(await session.settle('topic'))).toBe('Thema: Wale — Wie sie singen.')
  expect(topicFromAnswer(await session.settle('voice'))).toBe('')
  expect(textStyleFromAnswer(await session.settle('text_style'), { frameHeight: 1920 })).toEqual({
    fontFamily: 'Bebas Neue, sans-serif',
    fontSize: 96,
    bold: true,
    outline: false,
    at: { x: 0.5, y: 0.25 },
  })
  expect(musicWordFromAnswer(await session.settle('music'))).toBeNull()

  // Stopped before a step needed it, and taken up again.
  const kept = JSON.parse(JSON.stringify(session.answered))
  expect(await answeredBefore(kept).settle('text_style')).toEqual(await session.settle('text_style'))
})

test('a run that is taken up again asks only what was left open', async () => {
  const board = createCraftQuestionBroker()
  const asking = { runId: 'run', prompt: 'Wale', settled: [], asks: ALL, catalog, board }
  const first = startCraftSession({ ...asking, askJson: async () => PLAN })
  expect(first.answered, 'while the model is thinking').toBeUndefined()
  await first.ready
  const [topic, voice] = board.questionsFor('run')
  board.answer(topic!.id, { optionId: 'o1' })
  board.answer(voice!.id, { optionId: 'v1' })
  first.close()
  await first.settle('text_style')

  const before = JSON.parse(JSON.stringify(first.answered))
  // The model isn't there yet.
  const again = startCraftSession({ ...asking, before, askJson: () => Promise.reject(new Error('aus')) })
  await again.ready
  expect(board.questionsFor('run').map(({ kind }) => kind)).toEqual(['text_style'])
  expect(topicFromAnswer(await again.settle('topic'))).toBe('Thema: Wale — Wie sie singen.')
  board.skip(board.questionsFor('run')[0]!.id)
  await again.settle('text_style')
  expect(isAllAnswered(again.answered!)).toBe(true)
})

test('a model that fails asks nothing, and neither does one that answers after the end', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const board = createCraftQuestionBroker()
  const common = { runId: 'run', prompt: '', settled: [], asks: ALL, catalog, board }
  const broken = startCraftSession({ ...common, askJson: () => Promise.reject(new Error('aus')) })
  expect(await broken.settle('topic')).toBeNull()
  const late = startCraftSession({ ...common, askJson: async () => PLAN })
  late.close()
  expect([await late.ready, board.questionsFor('run')]).toEqual([[], []])
})

test('“Keine Musik” is an answer like each other one', async () => {
  const board = createCraftQuestionBroker()
  const music = { open: true, options: [{ label: 'Jazz' }] }
  const heard = async (reply: Parameters<typeof board.answer>[1]) => {
    const answer = board.ask('run', buildCraftQuestions({ music }, ALL, { catalog, frame: null })[0])
    board.answer(board.questionsFor('run')[0]!.id, reply)
    return musicWordFromAnswer(await answer)
  }
  expect([
    await heard({ optionId: 'none' }),
    await heard({ optionId: 'o1' }),
    await heard({ text: 'ruhiges Klavier' }),
  ]).toEqual(['', 'Jazz', 'ruhiges Klavier'])
})
