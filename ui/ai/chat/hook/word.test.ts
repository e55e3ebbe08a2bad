import { afterEach, expect, test, vi } from 'vitest'
import { readingModel } from '@/making/chat/reading/testing'
import { craftQuestionBroker } from '@/making/runs'
import { kept } from '@/ui/shell/store'
import { answerInWords } from './word'

vi.mock('@/ui/shell/toast', () => ({ globalToast: { info: vi.fn() } }))

/** What a language model reads in these answers. */
const READ: Readonly<Record<string, object>> = {
  'hoer auf das kostet zu viel': { want: 'stop' },
  egal: { want: 'answer', choice: 'you decide' },
  nö: { want: 'answer', choice: 'Keine Musik' },
}

afterEach(() => void vi.unstubAllGlobals())

test.each<[written: string, answer: unknown, isTaken: boolean]>([
  ['egal', 'left open', true],
  ['nö', 'id-Keine Musik', true],
  ['keine musik', 'id-Keine Musik', true],
  ['hoer auf das kostet zu viel', undefined, false],
])('“%s”, written into the field of a question, answers %j', async (written, answer, isTaken) => {
  vi.stubGlobal('desktopApi', { qwen: readingModel((message) => READ[message]) })
  const music = {
    kind: 'music',
    freeText: true,
    options: [{ id: 'id-Keine Musik', label: 'Keine Musik' }],
  } as const
  let heard: unknown
  void craftQuestionBroker.ask('form', { question: 'Welche Musik?', ...music }).then((given) => {
    heard = given?.auto ? 'left open' : given?.optionId
  })
  const [open] = craftQuestionBroker.questionsFor('form')
  expect(await answerInWords(open!, written)).toBe(isTaken)
  await null
  expect(heard).toBe(answer)
  craftQuestionBroker.closeRun('form')
})

test('a font that is named in words has the size and place that its card has', async () => {
  const options = [{ id: 'lobster', label: 'Lobster' }]
  const given = craftQuestionBroker.ask('form', { kind: 'text_style', options })
  const [open] = craftQuestionBroker.questionsFor('form')
  const set = { controls: { size: 8 }, position: { x: 0.5, y: 0.1 } }
  kept.set(`${open!.id} set`, set)
  await answerInWords(open!, 'Lobster')
  expect(await given).toMatchObject({ optionId: 'lobster', ...set })
})
