import { expect, test, vi } from 'vitest'
import { allShots, storyboardFromModel } from '@/making/script'
import { DEFAULT_AUTO_BRIEF } from '../../brief'
import { readShot } from '../../prompts/seen'
import { type JudgeExpectation, pictureJudge } from '.'
import { shotExpectation, viewExpectation } from './expectation'
import { judgeFault } from './fault'
import { readJudgeVerdict } from './verdict'

const picture = { base64: 'QQ==' }

async function judged(expectation: JudgeExpectation, answer: object) {
  const ask = vi.fn(async (_: { question: string; images: string[] }) => ({
    ok: true,
    answer: `Sure: ${JSON.stringify(answer)}`,
  }))
  const judge = pictureJudge({ ask, onNotice() {} })
  const fault = await judge.judge(picture, expectation, { label: 'x' })
  return { fault: fault?.reason ?? null, note: judge.record()[0]!, asked: ask.mock.calls[0]![0] }
}

test.each([
  [{ people: 1 }, { people: 3 }, 'zeigt 3 Personen statt 1'],
  [{ people: 2 }, { people: '1' }, 'zeigt 1 Person statt 2'],
  [{ people: 1 }, { people: 'two' }, null],
  [{ people: 1 }, { people: 1, text: 'ja' }, 'enthält Schrift'],
  [{ product: 'Senf' }, { product_visible: 'nein' }, 'zeigt „Senf" nicht'],
  [{ product: 'Senf' }, {}, null],
  [
    { product: 'Senf', photo: 'QQ==' },
    { product_visible: true, product_matches: false },
    '„Senf" sieht nicht aus wie das echte Produkt',
  ],
])('of %j, %j is %s', async (expectation, answer, reason) => {
  expect((await judged(expectation, answer)).fault).toBe(reason)
})

test('a photograph may show somebody, and a mirror somebody twice', () => {
  const { storyboard } = storyboardFromModel(
    {
      title: 'Ada',
      entities: [
        { id: 'ada', kind: 'character', name: 'Ada', descriptor: 'a dancer' },
        { id: 'photo', kind: 'object', name: 'Foto', descriptor: 'one framed photograph of Ada' },
        { id: 'box', kind: 'object', name: 'Kiste', descriptor: 'Ada’s wooden box' },
      ],
      scenes: [
        {
          shots: [
            { action: 'Ada looks into the mirror', entity_ids: ['ada'] },
            { action: 'The photo falls', entity_ids: ['photo'] },
            { action: 'Ada opens the box', entity_ids: ['ada', 'box'] },
          ],
        },
      ],
    },
    { brief: DEFAULT_AUTO_BRIEF },
  )
  const film = storyboard!.entities
  expect(film.map((entity) => viewExpectation(entity, 'master', { film })?.people)).toEqual([1, undefined, 0])
  const counts = allShots(storyboard!).map((shot) => shotExpectation(readShot(shot, storyboard!)).people)
  expect(counts).toEqual([undefined, undefined, 1])
})

test.each([
  ['a sign that the script wants', { text: true }, /no letters|no words|logos/i],
  ['a lever, which has no label', { product_visible: false }, /label/],
])('what is corrected leaves %s as it is', (_, answer, against) => {
  const verdict = readJudgeVerdict(JSON.stringify(answer))!
  expect(judgeFault({ product: 'Hebel' }, verdict)!.fix).not.toMatch(against)
})

test('who stands on the wrong side is noted, and the picture still passes', async () => {
  const placed = ['Anna', 'Ben'].map((name) => ({ name, look: 'tall', side: 'left' as const }))
  const objects = [
    { name: 'Senf', look: '' },
    { name: 'Löffel', look: 'silver' },
  ]
  const answer = { person_1_side: 'center', person_2_side: 'right', object_1_visible: false }
  const { fault, note, asked } = await judged({ placed, objects, product: 'Senf' }, answer)
  expect(fault).toBeNull()
  expect(note.placement).toEqual({ swapped: ['Ben'], missing: ['Löffel'] })
  expect(asked.question).not.toContain('object_2_visible')
})

test('without a model all pictures pass, and that is told once', async () => {
  const onNotice = vi.fn()
  const ensure = async () => ({ ok: false, error: 'Ollama läuft nicht' })
  const judge = pictureJudge({ ask: vi.fn(), ensure, onNotice })
  const both = [1, 2].map(() => judge.judge(picture, { people: 1 }, { label: 'x' }))
  expect(await Promise.all(both)).toEqual([null, null])
  expect(onNotice.mock.calls).toEqual([
    ['Bildprüfung nicht verfügbar (Ollama läuft nicht) — die Bilder werden ungeprüft übernommen.'],
  ])
})
