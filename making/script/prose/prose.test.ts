import { expect, test } from 'vitest'
import { scriptedTransport } from '@/common/models/testing'
import { NARRATIONS } from '@/platform/standins/llm/samples'
import { videoFormFor } from '../kinds'
import { fillerPhraseIn } from '../kinds/filler'
import { DEFAULT_SCRIPT_BRIEF, parseEntities } from '../storyboard'
import { askForProse, proseFaults, proseWordBudget } from '.'
import { flowFaultsFromAnswer } from './flow'
import { narratorFaults } from './formChecks'

const words = (count: number) => Array.from({ length: count }, (_, index) => `wort${index}`).join(' ')
const budget = { words: 100 }

test.each([
  ['explain', '16:9', 118, 9],
  ['advert', '9:16', 111, 19],
])('a minute of %s in %s', (type, ratioId, count, sentences) => {
  const form = videoFormFor(type, { ratioId })
  expect(proseWordBudget(60, { language: 'de', form })).toMatchObject({ words: count, sentences })
})

test.each([
  [87, ['Too short']],
  [88, []],
  [112, []],
  [113, ['Too long']],
])('%d words where 100 are wanted', (count, faults) => {
  expect(
    proseFaults(words(count), { budget, maxWords: 200 }).map((fault) => fault.slice(0, 8).trim()),
  ).toEqual(faults.map((fault) => fault.slice(0, 8)))
})

const known = parseEntities(
  [
    { kind: 'character', name: 'Ida Brand', descriptor: 'a', voice: 'female' },
    { kind: 'object', name: 'Flickfix', descriptor: 'b' },
  ],
  [],
)
function check(text: string, type: string, { spine = {}, entities = known, ratioId = '9:16' } = {}) {
  const form = videoFormFor(type, { ratioId })
  const budget = { words: text.split(/\s+/).length }
  return [
    ...narratorFaults(text, { form, language: 'de', entities, spine }),
    ...proseFaults(text, { budget, maxWords: 22, entities }),
  ]
}

test.each([
  ['', 'doc', ['The draft is empty.']],
  ['Die Brücke steht.', 'doc', []],
  ['Ich sehe die Brücke.', 'doc', ['speaks as "I"']],
  ['Der Wärter sagt: „Ich lasse sie nicht allein. Wir gehören zusammen.“', 'doc', []],
  ['„Sie trägt uns alle.“ Ich glaube ihm.', 'news', ['speaks as "I"']],
  ['Sie steht noch.', 'explain', ['Nothing here speaks to the viewer']],
  ['Da steht sie. Sehen Sie selbst.', 'explain', []],
  ['Hier bin ich. Ida friert.', 'vlog', ['talks ABOUT Ida Brand', 'Nothing here speaks']],
  ['Der Wal taucht 300 Meter tief. Tief taucht der Wal, 300 Meter.', 'doc', ['already said']],
  [`${words(22)} ende.`, 'doc', ['is 23 words']],
])('"%s" as %s', (text, type, faults) => {
  expect(check(text, type)).toEqual(faults.map((fault) => expect.stringContaining(fault)))
})

test('an advert opens on a hook, names the product, and closes on what to do', () => {
  const spine = { call_to_action: 'Hol dir Flickfix vor der nächsten Tour' }
  const good = 'Kennst du meinen Flickfix? Ich hab ihn immer dabei. Hol dir Flickfix vor der nächsten Tour.'
  expect(check(good, 'advert', { spine })).toEqual([])
  const bad = 'Ich mag es. Ich fahre gern damit durch meine Stadt. Flickfix kann ich dir empfehlen.'
  expect(check(bad, 'advert', { spine })).toEqual([
    expect.stringContaining('is not a hook'),
    expect.stringContaining('not named in the first two sentences'),
    expect.stringContaining('must be the call to action'),
  ])
})

test.each([
  [[{ sentence: 3, why: 'x' }], 0],
  [[{ sentence: 1 }, { sentence: 3 }, { sentence: 99 }], 0],
  [[{ sentence: 2 }, { sentence: '4', why: 'no link' }], 2],
  ['no list', 0],
])('the judge objects to %j', (breaks, count) => {
  expect(flowFaultsFromAnswer({ breaks }, ['A.', 'B.', 'C.', 'D.'])).toHaveLength(count)
})

const question = {
  brief: { ...DEFAULT_SCRIPT_BRIEF, videoTypeId: 'doc' },
  outline: { title: 'T', logline: '', spine: null, rows: [{ title: 'A', beat: 'b', covers: 'claim' }] },
  entities: [],
  budget: { words: 6, sentences: 1, wordsPerSentence: 6, speechSeconds: 3 },
  maxWords: 22,
}

test('each draft answers the faults of the latest one, and the best one stays', async () => {
  const drafts = ['Ich bin da.', 'Die alte Brücke steht noch.\n\nDa.', 'Ich sehe dort nur Wasser.']
  const { transport, requests } = scriptedTransport((_, call) => drafts[call]!)
  const answer = await askForProse({ ...question, transport, flowCheck: false })
  expect(answer).toMatchObject({
    text: drafts[1],
    attempts: 2,
    faults: [expect.stringContaining('2 paragraphs')],
  })
  const asked = requests.map(({ messages }) => messages[1]!.content as string)
  expect(asked[0]).toContain('1. A — b [this paragraph delivers "claim"]')
  expect(asked[0]).not.toContain('YOUR PREVIOUS DRAFT')
  expect(asked[2]).toContain(`---\n${drafts[1]}\n---`)
  expect(requests[0]).not.toHaveProperty('response_format')
})

test.each([
  ['goes', 'Oma erzählt selbst, in der Ich-Form, von ihrer Brücke', [1], []],
  ['stays', 'Ein Film über Omas Brücke', [], ['speaks as "I"']],
])('an objection to what was ordered %s: %s', async (_, prompt, ordered, faults) => {
  const said = ['Ich sehe die alte Brücke noch.', { ordered }]
  const { transport, requests } = scriptedTransport((_, call) => said[call]!)
  const brief = { ...question.brief, prompt }
  const answer = await askForProse({ ...question, brief, transport, flowCheck: false, attempts: 1 })
  expect(answer.faults).toEqual(faults.map((fault) => expect.stringContaining(fault)))
  expect(requests[1]!.messages[1]!.content).toContain(prompt)
})

test.each([
  ['is asked for its end', { ok: true, fullText: 'Die Flut kommt.' }, 'Die Brücke steht.\n\nDie Flut kommt.'],
  ['stays as it is when nothing more comes', { ok: false, error: 'weg' }, 'Die Brücke steht.\n\nDie Fl'],
])('a narration that is too long for one answer %s', async (_, more, text) => {
  const cut = { ok: true, fullText: 'Die Brücke steht.\n\nDie Fl', finishReason: 'length' } as const
  const { transport } = scriptedTransport((_, call) => (call === 0 ? cut : more))
  const answer = await askForProse({ ...question, transport, flowCheck: false, attempts: 1 })
  expect(answer.text).toBe(text)
})

test('a text that broke off never takes the place of a whole one', async () => {
  const whole = 'Ich sehe die alte Brücke. Ich gehe.\n\nIch bleibe.'
  const { transport } = scriptedTransport((_, call) => [whole, '', 'Da.'][call]!)
  expect(await askForProse({ ...question, transport, flowCheck: false })).toMatchObject({ text: whole })
})

test.each([
  ['```text\nDie alte Brücke steht noch immer.\n```'],
  ['{"script": "Die alte Brücke steht noch immer."}'],
  ['<think>Hm. Ich weiß.</think>\nDie alte Brücke steht noch immer.'],
  ['**Erzähler (ruhig):** Die alte Brücke steht noch immer.'],
])('takes the words out of %j, and a judge that fails objects to nothing', async (said) => {
  const { transport } = scriptedTransport((_, call) => (call === 0 ? said : { ok: false, error: 'weg' }))
  const answer = await askForProse({ ...question, transport })
  expect(answer).toEqual({ text: 'Die alte Brücke steht noch immer.', faults: [], attempts: 1 })
})

test.each(NARRATIONS.map((narration) => [narration.kind, narration] as const))(
  'a good text for a film of the kind "%s" has nothing to be mended',
  (kind, { text, things }) => {
    const entities = parseEntities(
      things.map((name) => ({ kind: 'environment', name, descriptor: 'a' })),
      [],
    )
    expect(check(text, kind, { entities, ratioId: '16:9' })).toEqual([])
    expect(
      text
        .split(/(?<=[.!?:])\s+/)
        .map(fillerPhraseIn)
        .filter(Boolean),
    ).toEqual([])
  },
)
