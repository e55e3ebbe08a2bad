import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { cancelError } from '@/making/model'
import { startWeb } from '@/platform/standins/web'
import { applyMisheard, buildWorldContext, stripRealNames, worldContextBlock } from '.'
import { findFacts } from './findings'

let web: Awaited<ReturnType<typeof startWeb>>
beforeAll(async () => {
  web = await startWeb()
})
afterAll(() => web.close())

/**
 * Holds awkward rows on purpose: a figure label that must be dropped, a person without a real name
 * but with something to check, and a search value that is a number instead of text.
 */
const READ = {
  people: [
    { character: 'The Sailor', realPerson: 'Fisherman', knownFor: 'fishing' },
    { character: 'Figure 2', realPerson: 'Nobody' },
    { character: 'The Rider', check: 'bicycle' },
  ],
  source: { title: 'Moonpop' },
  topics: [{ name: 'Eiffel Tower', search: 7 }],
  misheard: [{ heard: 'fairy', meant: 'ferry' }],
}
const story = { text: 'A sailor quarrels over a tower.' }
const now = new Date('2026-12-24T23:30:00Z')
/**
 * Each call takes the next answer, and an Error among them is thrown. Once the list is used up,
 * the answer is undefined.
 */
const askJson = (...answers: unknown[]) =>
  vi.fn(async (_: { user: string; label: string }) => {
    const answer = answers.shift()
    if (answer instanceof Error) throw answer
    return answer
  })

test('what a story refers to is read, looked up and put together', async () => {
  // The empty misheard list makes the pair from the first answer stand, which the text below shows
  // as "fairy" means "ferry".
  const ask = askJson(READ, {
    who: [{ character: 'The Sailor', realPerson: 'Fisherman', facts: 'Grumbles.' }],
    series: 'A drink',
    events: [{ name: 'The tower', now: 'painted anew' }],
    misheard: [],
    nextEpisode: 'They meet again.',
  })
  const onNotice = vi.fn()
  const context = await buildWorldContext({ story, askJson: ask, fetchBytes: web.fetchBytes, onNotice, now })
  // Findings keep the order people, series, topics. The person labelled 'Figure 2' is absent.
  expect(context?.findings.map(({ about, source }) => [about, source])).toEqual([
    ['The Sailor = Fisherman', 'Wikipedia'],
    ['who is The Rider? (bicycle)', 'web'],
    ['who is The Rider? (bicycle)', 'web'],
    ['the series Moonpop', 'Wikipedia'],
    ['Eiffel Tower', 'Wikipedia'],
    ['Eiffel Tower', 'web'],
  ])
  expect(context?.findings[4]?.url).toBe('https://en.wikipedia.org/wiki/Eiffel_Tower')
  // One real person, because the rider has no realPerson; the six findings are the ones listed
  // above.
  expect(onNotice).toHaveBeenCalledWith(
    'Recherche zur Vorlage: 1 echte Personen, Serie „Moonpop", 1 Themen — 6 Fundstellen.',
  )
  // The second question must carry what the lookup found.
  expect(ask.mock.calls[1]![0].user).toContain('[Wikipedia] Eiffel Tower: Eiffel Tower: The Eiffel Tower is')
  // The slice skips the headline and ends with the first standing instruction.
  expect(context?.text.split('\n').slice(1, 9)).toEqual([
    'Who is who:',
    '- The Sailor = Fisherman: Grumbles.',
    'The series it parodies: A drink',
    'The real events the jokes are about:',
    '- The tower — now: painted anew',
    'Transcript words that were misheard: "fairy" means "ferry".',
    "How the reference's conflict goes on: They meet again.",
    expect.stringMatching(/^Use this:/),
  ])
})

test('an article that only speaks of the words of a name says nothing about who is called so', async () => {
  // Two invented readings of one character: only the name that an article is truly about may yield
  // a finding.
  const people = ['Lattice Tower', 'Eiffel Tower'].map((realPerson) => ({
    character: 'The Trainer',
    realPerson,
  }))
  const found = await findFacts(
    { people, topics: [], misheard: [] },
    { fetchBytes: web.fetchBytes, year: 2026 },
  )
  expect(found.map(({ about }) => about)).toEqual(['The Trainer = Eiffel Tower'])
})

test('without a second answer the first one stands, and without a first one there is none', async () => {
  // No fetchBytes is given, so findings stay empty, and the failed second question leaves knownFor
  // as the facts.
  const context = await buildWorldContext({ story, askJson: askJson(READ, new Error('busy')), now })
  expect(context).toMatchObject({
    who: [{ character: 'The Sailor', facts: 'fishing' }],
    events: [{ name: 'Eiffel Tower' }],
    findings: [],
  })
  // A string is no usable first answer.
  expect(await buildWorldContext({ story, askJson: askJson('no'), now })).toBeNull()
  // Without a text the function returns before it asks anything.
  expect(await buildWorldContext({ story: {}, askJson: askJson(READ), now })).toBeNull()
})

test('a cancel passes', async () => {
  await expect(buildWorldContext({ story, askJson: askJson(cancelError()), now })).rejects.toThrow()
  // The cancel must also pass when it strikes during the second question, although a first answer
  // is already there.
  await expect(buildWorldContext({ story, askJson: askJson(READ, cancelError()), now })).rejects.toThrow()
})

test('words alone are no context', () => {
  // A figure label in capitals is recognised as well, so no person remains and the misheard pair
  // alone gives no block.
  expect(
    worldContextBlock({ misheard: [{ heard: 'a', meant: 'b' }], who: [{ character: 'FIGURE 12' }] }),
  ).toBe('')
})

test('misheard words are mended where they stand by themselves', () => {
  // The second pair differs only in case and must change nothing.
  const misheard = [
    { heard: 'fairy', meant: 'ferry' },
    { heard: 'Rome', meant: 'rome' },
  ]
  // 'Fairy' is found despite its capital, 'fairytale' is left alone because the word goes on.
  expect(applyMisheard('The Fairy, a fairytale, to Rome: fairy.', misheard)).toBe(
    'The ferry, a fairytale, to Rome: ferry.',
  )
})

test('no character looks like a name', () => {
  const who = [
    { character: 'x', realPerson: 'Ada Lens' },
    { character: 'y', realPerson: 'Bo' },
  ]
  const entities = [
    {
      kind: 'character',
      name: 'x',
      descriptor: 'ADA LENS: grey suit, glasses',
      wardrobe: 'like Ada Lens wears',
    },
    { kind: 'character', name: 'z', figure: 'Figure 1', descriptor: 'Ada Lens', wardrobe: 'boots' },
    { kind: 'object', name: 'bust', descriptor: 'a bust of Ada Lens' },
  ]
  // Three texts change: the descriptor and wardrobe of the first character and the descriptor of
  // the second. The object keeps the name, since only characters are cleared.
  expect(stripRealNames(entities, { who }, [{ name: 'Figure 1', looks: 'tall, red hair' }])).toBe(3)
  // A descriptor that was nothing but the name is replaced by the looks of the matching figure.
  expect(entities.map(({ descriptor }) => descriptor)).toEqual([
    'grey suit, glasses',
    'tall, red hair',
    'a bust of Ada Lens',
  ])
  expect(entities[0]!.wardrobe).toBe('like wears')

  // Names that are also everyday words or parts of them: 'teacher' and 'interesting' contain two
  // of them, and 'pink' in lower case is a colour. Only the leading name with its colon may go.
  const teacher = { kind: 'character', descriptor: 'Cher: a teacher in a pink dress with an interesting hat' }
  stripRealNames([teacher], {
    who: ['Cher', 'Pink', 'Sting'].map((realPerson) => ({ ...who[0]!, realPerson })),
  })
  expect(teacher.descriptor).toBe('a teacher in a pink dress with an interesting hat')
})
