import { expect, test } from 'vitest'
import { type CraftQuestion, createCraftQuestionBroker } from './craft'

const STYLE: Partial<CraftQuestion> = {
  id: 'style',
  kind: 'text_style',
  options: [{ id: 'a', label: 'Serif' }],
  suggested: 'gone',
  controls: [
    { id: 'size', type: 'slider', label: 'Größe', value: 5 },
    { id: 'bold', type: 'toggle', label: 'Fett', value: true },
  ],
}

test('a question is open until somebody answers it, once', async () => {
  const broker = createCraftQuestionBroker()
  const answer = broker.ask('run', STYLE)
  const skipped = broker.ask('run', { ...STYLE, id: 'second' })
  expect(broker.questionsFor('run')).toHaveLength(2)
  expect(broker.answer('style', { optionId: 'a', controls: { size: 8 }, text: ' x ' })).toBe(true)
  expect(broker.answer('style', { optionId: 'a' })).toBe(false)
  expect(await answer).toMatchObject({
    option: { label: 'Serif' },
    controls: { size: 8, bold: true },
    text: 'x',
    auto: false,
  })
  broker.skip('second')
  expect(await skipped).toMatchObject({ optionId: null, controls: { size: 5, bold: true }, auto: true })
  expect(broker.getSnapshot()).toEqual({ version: 4, byRun: {} })
})

test('the end of a run closes its questions and no others', async () => {
  const broker = createCraftQuestionBroker()
  const closed = broker.ask('run', STYLE)
  void broker.ask('other', STYLE)
  broker.closeRun('run')
  const { version } = broker.getSnapshot()
  broker.closeRun('run')
  expect([await closed, await broker.ask('', STYLE), broker.getSnapshot().version]).toEqual([
    null,
    null,
    version,
  ])
  expect([broker.questionsFor('run').length, broker.questionsFor('other').length]).toEqual([0, 1])
})
