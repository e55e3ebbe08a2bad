import { expect, test } from 'vitest'
import type { Entity } from '../records'
import { callName, characterIdForName } from './characters'
import { parseDialogueLines } from './dialogue'
import { lastingChanges } from './lasting'
import { saysSame } from './sameness'
import { proseToSceneRows, scenesToScriptText } from './sceneRows'
import { splitLongSentence, splitParagraphs, splitSentences } from './sentences'

const cast = [
  { id: 'kael', kind: 'character', name: 'Kael Thorn' },
  { id: 'mira_a', kind: 'character', name: 'Mira Lang' },
  { id: 'mira_b', kind: 'character', name: 'Mira Kurz' },
] as Entity[]

test.each([
  ['Orcas jagen z. B. Robben, wie Dr. Ford zeigte. Das dauert 4.5 Minuten. 3 Tiere helfen.', 3],
  ['Sie flog nach Amerika. „Endlich!“ Dort blieb sie.', 3],
  ['Er rief: "Halt!" Niemand kam … Gut so.', 3],
  ['Am 3. Oktober 1990 war es so weit. Im 19. Jahrhundert nicht. Es war 1990. Dann kam er.', 4],
  ['Um 500 v. Chr. lebten hier 2 Mio. Menschen. Seit 12. März kommen sie in die 5. Klasse.', 2],
  ['J. S. Weber schrieb hier seine Lieder. Anna F. Berger, geb. Müller, kam 1963 in die Bergstr. 5.', 2],
  ['Am 3. Advent kam sie. Orangen haben viel Vitamin C. Kinder mögen sie.', 3],
])('sentences of "%s"', (text, count) => {
  expect(splitSentences(text)).toHaveLength(count)
})

test('paragraphs stand between blank lines, or each on its line', () => {
  expect(splitParagraphs('eins\nzwei\n\ndrei')).toHaveLength(2)
  expect(splitParagraphs('eins\r\nzwei\r\ndrei')).toHaveLength(3)
})

const words = (count: number) => Array.from({ length: count }, () => 'wort').join(' ')

test.each([
  ['40 words stay whole', `${words(20)}; ${words(20)}`, [40]],
  ['41 are cut at the mark', `${words(20)}; ${words(21)}`, [20, 21]],
  ['two words are no sentence', `${words(48)} — ${words(2)}`, [51]],
])('long sentences: %s', (_, sentence, lengths) => {
  const parts = splitLongSentence(sentence, 22)
  expect(parts.map((part) => part.split(' ').length)).toEqual(lengths)
  if (parts.length > 1) expect(parts[0]).toMatch(/wort\.$/)
})

test.each([
  ['Kael (through his teeth): I said no.', 'kael', 'through his teeth', 'I said no.'],
  ['**Mira:** "Komm."', null, '', 'Komm.'],
  ['the old bridge: it broke', null, '', 'the old bridge: it broke'],
  ['Dr. Ford: Nein.', null, '', 'Dr. Ford: Nein.'],
  ['(He turns away.)', null, '', 'He turns away.'],
])('a written line: %s', (line, speaker, tone, text) => {
  expect(parseDialogueLines(line, { entities: cast })).toMatchObject([{ speaker, tone, text }])
})

test('two texts say the same when numbers and most of the words agree', () => {
  expect(saysSame('Der Wal taucht 300 Meter tief', 'Tief taucht der Wal, 300 Meter')).toBe(true)
  expect(saysSame('Der Wal taucht 300 Meter tief', 'Der Wal taucht 200 Meter tief')).toBe(false)
  expect(saysSame('', '')).toBe(false)
  expect(saysSame('Die Sonne geht auf.', 'Die Sonne geht unter.')).toBe(false)
})

test.each([
  ['A eins. B zwei. C drei.\n\nD vier. E fünf.', [2, 2, 1]],
  ['A eins. B zwei. C drei. D vier.', [2, 2]],
  ['A eins.\n\nB zwei. C drei.\n\nD vier.', [1, 2, 1]],
])('sentences are dealt to three planned scenes: %j', (text, counts) => {
  const rows = proseToSceneRows(text, { rows: [{}, {}, {}], maxWords: 22 })
  const said = rows.map(({ narration }) => narration.map((line) => line.text).join(' '))
  expect(said.map((words) => splitSentences(words).length)).toEqual(counts)
  expect(rows[0]!.narration.at(-1)!.pause_after_ms).toBe(900)
})

test('a spoken script reads as one line per sentence', () => {
  const line = { id: '', pauseAfterMs: 0, emphasis: 'neutral', sound: 'speech' } as const
  const narration = [
    { ...line, kind: 'speech', speaker: 'kael', tone: 'leise', text: 'Ich bin da.' },
    { ...line, kind: 'beat', speaker: null, tone: '', text: 'Die Tür fällt zu.' },
  ] as const
  expect(scenesToScriptText([{ narration: [...narration] }], { entities: cast })).toBe(
    'Kael Thorn (leise): Ich bin da.\n(Die Tür fällt zu.)',
  )
})

test.each([
  ['Ida Berg', 'Ida'],
  ['Frau Müller', 'Müller'],
  ['Dr. Anna Klein', 'Anna'],
  ['Der alte Fischer', 'Fischer'],
  ['Königin', 'Königin'],
])('%s is meant by "%s"', (name, called) => {
  expect(callName(name)).toBe(called)
})

const titled = ['Frau Müller', 'Herr Schmidt', 'Dr. Anna Klein', 'Der alte Fischer', 'Anna Schmidt'].map(
  (name, index) => ({ id: `p${index}`, kind: 'character' as const, name }),
)

test.each([
  ['Müller', 'p0'],
  ['Herr Müller', null],
  ['Dr. Klein', 'p2'],
  ['Fischer', 'p3'],
  ['Schmidt', null],
  ['Anna', 'p4'],
])('"%s" speaks with the voice of %s', (written, id) => {
  expect(characterIdForName(written, titled)).toBe(id)
})

test('two short sentences share a picture, and a long one has its own', () => {
  const [row] = proseToSceneRows('Es regnet. Niemand kommt. Die alte Frau wartet am Fenster.', {
    rows: [{}],
    maxWords: 20,
  })
  expect(row!.narration.map(({ text }) => text)).toEqual([
    'Es regnet. Niemand kommt.',
    'Die alte Frau wartet am Fenster.',
  ])
})

test.each([
  ['the gold key lies in the soil', 'the key is in the lock', true],
  ['Paul holds the gold key', 'the key lies on the table', true],
  ['two plates stand on the table', 'one plate stands on the table', true],
  ['two plates stand on the table', 'the table is overturned', true],
  ['two plates stand on the table', 'a candle burns on the table', false],
  ['the gate is open', 'Paul holds the gold key', false],
])('after "%s", "%s": the first is over: %s', (earlier, change, isOver) => {
  expect(lastingChanges([earlier], [change])).toEqual(isOver ? [change] : [earlier, change])
})
