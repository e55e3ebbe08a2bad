/*
 * Checks how a slot's fields become titles, phrases, a wish and a language, and how prerank orders
 * candidates. The slots are plain objects with just the fields a case needs. The candidates come
 * from found and differ mainly in their titles, so the expected orders rest on the words in them.
 */
import { expect, test } from 'vitest'
import { prerank } from '../candidates'
import type { ClipCandidate, InsertSlot } from '../types'
import { listTitle, namesItem, slotLanguage, slotQueries, slotWant, withListNeighbours } from '.'

test('a slot is searched by its list item, then by its phrases, each of them once', () => {
  const slot = {
    list_item: 'the Eiffel Tower,',
    list_category: 'sights',
    queries: ['Paris', 'paris '],
    query: 'PARIS',
  }
  // "paris " and "PARIS" count as repeats of "Paris": blanks and case make no new phrase, and the
  // first spelling stays.
  expect(slotQueries(slot)).toEqual(['Sights of Eiffel Tower', 'Paris'])
  expect(listTitle({ query: 'Paris' })).toBe('')
  const others = withListNeighbours([slot, { list_item: 'Rome' }, { query: 'x' }]).map(
    (one) => one.other_list_items,
  )
  // The third slot names no item, so it has nothing of its own to leave out and gets both names.
  expect(others).toEqual([['Rome'], ['Eiffel Tower'], ['Eiffel Tower', 'Rome']])
  // An item must match at the start of a word: "parisian" begins with "paris", "comparison" only
  // contains it.
  expect([namesItem('A Parisian street', 'Paris'), namesItem('comparison', 'Paris')]).toEqual([true, false])
})

// In the last row "die" counts as German, but this, is, a, of and the outvote it five to one, so
// the title takes the English order.
test.each([
  ['der Kölner Dom,', 'Kirchen', 'Das ist der Kölner Dom', 'Kölner Dom Kirchen'],
  ['und das Münster', 'Kirchen', 'und das Münster', 'Münster Kirchen'],
  ['Die Hard', 'films', 'this is Die Hard, a film of the eighties', 'Films of Die Hard'],
])('an item of a list is searched in its own language: %s', (list_item, list_category, said, title) =>
  expect(listTitle({ list_item, list_category, said })).toBe(title),
)

test('a first name alone counts less than the rest of a name', () => {
  const slot = { query: 'speech', named: 'Angela Merkel', person: 'Angela Merkel' }
  const list = [found('Angela Davis in Berlin'), found('Rede von Merkel'), found('speech of a politician')]
  expect(prerank(slot, list)[0]!.title).toBe('Rede von Merkel')
  expect(prerank(slot, [list[0]!, found('speech of Angela, a nurse')])[0]!.title).toContain('speech')
})

test.each<[InsertSlot, string, string]>([
  [{ want: 'Bild', kind: 'stock_video' }, 'picture', 'en'],
  [{ kind: 'map_image', sentence: 'Das ist die Karte von Rom' }, 'picture', 'de'],
  [{ kind: 'b_roll', said: 'this is the map of Rome' }, 'video', 'en'],
])('of %j the wish is a %s, and %s is spoken', (slot, want, language) => {
  expect([slotWant(slot), slotLanguage(slot)]).toEqual([want, language])
})

/**
 * The tests above may use this const because they reach it only inside their callbacks, which run
 * once the module has loaded. Titles of equal length share a url, so the key, which is the title,
 * tells them apart.
 */
const found = (title: string, more: Partial<ClipCandidate> = {}): ClipCandidate => ({
  key: title,
  kind: 'picture',
  source: 'Web-Bild',
  title,
  description: '',
  url: `https://a.example/${title.length}`,
  thumbnail: null,
  query: '',
  ...more,
})

test('words that name the very thing count most; photos of libraries stand behind their equals', () => {
  const slot = { query: 'football final', named: 'World Cup 2014' }
  const stock = { stock: {} as ClipCandidate['stock'] }
  const list = [
    found('World Cup 2018 final'),
    found('football final', stock),
    found('football final 2'),
    found('World Cup 2014 final'),
    found('World Cup night'),
  ]
  expect(prerank(slot, list).map(({ title }) => title)).toEqual([
    'World Cup 2014 final',
    'World Cup night',
    'World Cup 2018 final',
    'football final 2',
    'football final',
  ])
})
