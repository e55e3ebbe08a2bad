/*
 * Runs the lookups for articles, photos, entities, looks and web results against one web that is
 * started before the tests and closed after them. The tests share its state: `web.asked` keeps
 * growing, so a test that counts requests compares with a mark it took itself, and a refusal that
 * is set has to be cleared again. Models are played by a queue of canned answers, which ties a
 * test to the order in which questions are asked.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { startWeb, THINGS } from '@/platform/standins/web'
import {
  type AskVision,
  describeLook,
  lookupCommons,
  lookupMatchesEntity,
  lookupSubject,
  lookupWikipedia,
  researchEntities,
  searchTermsOf,
  searchWeb,
  searchWikipedia,
  wikipediaPagePictures,
} from '.'
import { namesMatch } from './names'
import { isFood, lookupOpenFoodFacts } from './products'
import { parseDuckDuckGo } from './searchWeb'

let web: Awaited<ReturnType<typeof startWeb>>
beforeAll(async () => {
  web = await startWeb()
})
afterAll(() => web.close())
/**
 * The arrow reads `web` at the time of the call; when this line runs, `beforeAll` has not yet
 * filled it.
 */
const fetchBytes = (address: string) => web.fetchBytes(address)
const lookup = { fetchBytes }

// With `whole`, further words such as "at night" spoil the match, but word order, a part in
// brackets and a year do not: "Tower Eiffel" fits "Eiffel Tower (Paris) 2019". A year alone names
// nothing, even with `whole` off.
test.each([
  ['Coca-Cola', 'Coca-Cola, The Coca-Cola Company', true, true],
  ['Apple Inc.', 'Apple', true, false],
  ['Eiffel Tower', 'Eiffel Tower at night.jpg', true, false],
  ['Eiffel Tower', 'Eiffel Tower at night.jpg', false, true],
  ['Tower Eiffel', 'File:Eiffel Tower (Paris) 2019.jpg', true, true],
  ['2019', 'File:2019.jpg', false, false],
])('%s is named by %s (all of it: %s): %s', (name, text, whole, matches) => {
  expect(namesMatch(name, text, { whole })).toBe(matches)
})

test('an article tells what a thing is; a list of meanings tells nothing', async () => {
  expect(await searchWikipedia('eiffel tower', { ...lookup, sentences: 2 })).toEqual({
    title: 'Eiffel Tower',
    description: 'The Eiffel Tower is a lattice tower in Paris. It was built in 1889.',
    picture: expect.objectContaining({ credit: 'Wikipedia — Eiffel Tower', mimeType: 'image/jpeg' }),
  })
  // A list of meanings and a page that does not exist both answer null instead of raising.
  expect(await searchWikipedia('mercury', lookup)).toBeNull()
  expect(await lookupWikipedia('Mercury', lookup)).toBeNull()
  expect(await lookupWikipedia('Nowhere', lookup)).toBeNull()
  // A full locale such as "de-DE" has to lead to the German article.
  expect((await lookupWikipedia('Eiffel Tower', { ...lookup, language: 'de-DE' }))?.description).toContain(
    'Eisen',
  )
  const pictures = await wikipediaPagePictures('Eiffel Tower', lookup)
  // The picture list reports an SVG along with its type and does not leave it out.
  expect(pictures[1]).toMatchObject({
    title: 'Eiffel Tower (2019).svg',
    mime: 'image/svg+xml',
    credit: 'Wikipedia — Eiffel Tower — Eiffel Tower (2019).svg',
  })
})

test('dates and initials end no sentence of an article', async () => {
  // "J." and "14." are each followed by a capital, just as the end of a sentence would be, yet
  // must not count as one. "1955." must, although it is a number too; only then does the cut fall
  // before "Mehr nicht."
  const extract = 'Ada J. Berg (* 14. März 1879 in Ulm) war Physikerin. Sie starb 1955. Mehr nicht.'
  const pages = { 7: { pageid: 7, title: 'Ada Berg', extract } }
  const bytes = new TextEncoder().encode(JSON.stringify({ query: { pages } }))
  const fetchPage = async () => ({ ok: true as const, bytes, contentType: 'application/json' })
  const found = await lookupWikipedia('Ada Berg', { fetchBytes: fetchPage, language: 'de' })
  expect(found?.description).toBe('Ada J. Berg (* 14. März 1879 in Ulm) war Physikerin. Sie starb 1955.')
})

test('a photo is large enough, names the thing and says whose it is', async () => {
  expect(await lookupCommons('Eiffel Tower', lookup)).toMatchObject({
    fallbackUrl: web.pictureOf(THINGS[0]!, 'jpg'),
    credit: 'Wikimedia Commons — Eiffel Tower (2019).jpg (Ada)',
  })
  // "Tower" covers just a part of "Eiffel Tower", so it finds nothing until `whole` is turned off.
  expect(await lookupCommons('Tower', lookup)).toBeNull()
  expect(await lookupCommons('Tower', { ...lookup, whole: false })).not.toBeNull()
  expect(await lookupOpenFoodFacts('Moonpop', lookup)).toMatchObject({
    url: expect.stringMatching(/\.full\.jpg$/),
    fallbackUrl: expect.stringMatching(/\.400\.jpg$/),
  })
})

test('a real thing is looked up with its photo, people and things in general are not', async () => {
  const found = await lookupSubject({ name: 'Moonpop', real: true, kind: 'object' }, lookup)
  expect(found).toMatchObject({
    source: 'openfoodfacts.org',
    description: expect.stringContaining('soft drink'),
  })
  // Checks the start of the data as well, since the type in front of it is only a label.
  expect(found?.reference?.dataUrl).toMatch(/^data:image\/jpeg;base64,\/9j/)
  // The mark shows that a character and a thing that is not real are turned down before a request
  // is made, and not after a fruitless search.
  const asked = web.asked.length
  expect(await lookupSubject({ name: 'Ada', real: true, kind: 'character' }, lookup)).toBeNull()
  expect(await lookupSubject({ name: 'Bicycle', kind: 'object' }, lookup)).toBeNull()
  expect(web.asked).toHaveLength(asked)
})

test('only foods and drinks are looked for among products', async () => {
  // Earlier tests have already asked for products, so only the requests from here on may be looked
  // at.
  const before = web.asked.length
  await lookupSubject({ name: 'Bicycle', real: true, kind: 'object' }, lookup)
  const asked = web.asked.slice(before).join()
  expect(asked).toContain('commons')
  expect(asked).not.toContain('openfoodfacts')
})

// Either text can make it a food: the wrapper of a "Schokoriegel" outweighs an article about the
// planet, and "tea blend" outweighs a plain tin. Food words that only compare or name a colour or
// material, as in "chocolate-brown" and "milk glass", do not count.
test.each([
  ['Mars ist ein Planet.', 'Rostrot, mit Eis an den Polen', false],
  ['', 'Roter Planet, weißes Eis, Flecken wie aus Schokolade', false],
  ['', 'a chocolate-brown car with milk glass lamps', false],
  ['Mars ist ein Planet.', 'Schokoriegel in schwarzer Hülle', true],
  ['Earl Grey is a tea blend.', 'a tin', true],
])('what is told as “%s” and looks like “%s” is a food: %s', (article, look, isOne) => {
  expect(isFood(article, look)).toBe(isOne)
})

test('search terms become general', () => {
  // The leading "A" falls away first, then everything from "with" on, and at last all but the
  // final word.
  expect(searchTermsOf('A red vintage bicycle with a basket')).toEqual([
    'red vintage bicycle with a basket',
    'red vintage bicycle',
    'bicycle',
  ])
})

// "City gate" passes because it shares "city" with the name and its second word is in lower case.
// "Keiko Whale" shares "whale", but its capital "Whale" marks a page on a named one, which only
// `real` lets through.
test.each([
  ['an article on the thing', { name: 'Bicycle' }, { title: 'Bicycle (vehicle)' }, true],
  ['on the thing in general', { name: 'old city gates' }, { title: 'City gate' }, true],
  ['on a famous one', { name: 'whale' }, { title: 'Keiko Whale', summary: 'A whale' }, false],
  ['on the real one that is meant', { name: 'Keiko', real: true }, { title: 'Keiko Whale' }, true],
  ['on something else', { name: 'lantern' }, { title: 'Bicycle', summary: 'Two wheels' }, false],
])('finds %s', (_, entity, answer, matches) => {
  expect(lookupMatchesEntity({ kind: 'object', ...entity }, answer)).toBe(matches)
})

/**
 * Each question takes the next answer; once they run out the text is empty, which counts as no
 * verdict.
 */
const answering =
  (...answers: string[]): AskVision =>
  async () => ({ ok: true, answer: answers.shift() ?? '' })

test('the entities of a script get what they are, and things a photo that somebody has seen', async () => {
  const onNotice = vi.fn()
  const entities = [
    { id: 'bike', name: 'a red bicycle with a basket', kind: 'object' },
    { id: 'old', name: 'Pedro', kind: 'character', role: 'the old fisherman (narrator)' },
    { id: 'pop', name: 'Moonpop', kind: 'object', real: true },
    { id: 'none', name: 'flugelbinder', kind: 'object' },
  ]
  // The bicycle takes "ja". The fisherman gets no photo and so uses up no answer. Moonpop's first
  // photo takes the "Nein", and its second the empty answer, which keeps that photo with `checked`
  // false.
  const ask = answering('{"shows": "ja"}', 'Nein, ein Plakat.', '')
  const research = await researchEntities(entities, { fetchBytes, ask, language: 'de', onNotice })
  expect(research).toMatchObject({
    bike: { query: 'bicycle', title: 'Bicycle', photo: { checked: true } },
    old: { query: 'old fisherman', title: 'Fisherman', photo: undefined },
    pop: { title: 'Moonpop', photo: { checked: false, source: 'commons.wikimedia.org' } },
  })
  // What has neither a page nor a photo gets no entry at all, not an empty one.
  expect(Object.keys(research)).toHaveLength(3)
  expect(onNotice.mock.calls).toEqual([
    ['Foto für „Moonpop" (openfoodfacts.org) zeigt etwas anderes — nächstes Foto.'],
  ])
})

test('a cancel ends the research at once', async () => {
  // Aborted before the start, so the first check in the page search raises this very error; a
  // failed request there would have been swallowed.
  const signal = AbortSignal.abort(new Error('stopped'))
  const given = researchEntities([{ id: 'a', name: 'Bicycle' }], { fetchBytes, signal })
  await expect(given).rejects.toThrow('stopped')
})

// Without a "look" key the string values are joined, and the number 3 is left out. Braces that
// hold no valid JSON give an empty look, not the raw text.
test.each([
  ['{"look": " a  red boat "}', 'a red boat'],
  ['Here: {"colour": "red", "shape": "boat", "n": 3}', 'red boat'],
  ['A red\nboat', 'A red boat'],
  ['{broken}', ''],
])('a look told as %s is %s', async (answer, look) => {
  expect(await describeLook('AAAA', { ask: answering(answer) })).toBe(look)
})

test('the web search reads real addresses out of a page for people', async () => {
  expect(await searchWeb('bicycle 2026', lookup)).toEqual([
    {
      title: 'Bicycle & more',
      url: 'https://news.example/Bicycle',
      snippet: 'A bicycle is a vehicle with two wheels. It is moved by pedals.',
    },
    expect.objectContaining({ title: 'Bianchi Oltre & more' }),
  ])
  // An address without a protocol gets https, character references are decoded in address and
  // snippet, and a result with an empty title is kept.
  const page = '<a class="result__a" href="//a.de/?b=1&amp;c=2"></a><a class="result__snippet">x&#x27;s</a>'
  expect(parseDuckDuckGo(page)).toEqual([{ title: '', url: 'https://a.de/?b=1&c=2', snippet: "x's" }])
  // A refused search answers with an empty list and does not raise.
  web.refusals.set('/duckduckgo/html/', 503)
  expect(await searchWeb('bicycle', lookup)).toEqual([])
  web.refusals.clear()
})
