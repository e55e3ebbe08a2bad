/*
 * Pins down whom `meantBy` picks from a list of known people, places and things, and when it must
 * pick nobody. The first table gives only a name, together with the others named in the same film.
 * The second gives an id as well and no such others, which also switches off the rules that depend
 * on them.
 */
import { expect, test } from 'vitest'
import { meantBy } from './names'

/**
 * Several entries collide on purpose for the rules: two are called Karl and two Berger, so either
 * word alone is ambiguous and finds nobody.
 */
const PEOPLE = [
  { id: 'ida', name: 'Ida' },
  { id: 'oma-vera', name: 'Oma Vera' },
  { id: 'anna-berger', name: 'Anna Berger' },
  { id: 'karl-berger', name: 'Karl Berger' },
  { id: 'karl-sommer', name: 'Karl Sommer' },
  { id: 'kern', name: 'Kern' },
  { id: 'lena', name: 'Lena Simon' },
  { id: 'rosa', name: 'Frau Rosa' },
  { id: 'dog', name: 'Mann mit Hund' },
  { id: 'mother', name: "Tom's mother" },
  { id: 'sister', name: 'Schwester von Paul' },
  { id: 'otto', name: 'Otto von Berg' },
  { id: 'toni', name: 'Antonia Müller', formerNames: ['Toni', 'Tante Toni'] },
]

// The columns are the case, the name said, the others beside it and the expected name. "Vera
// Winter" matches no name outright, but "Oma Vera" without its title is "vera", the first of the
// two words, so she is taken to have gained a surname. With "Ida Sommer" beside "Ida Winter", that
// step is barred, as both could be Ida.
test.each([
  ['in other letters', 'ÍDA', [], 'Ida'],
  ['as it is typed elsewhere', 'Antonia Mueller', [], 'Antonia Müller'],
  ['without a title', 'Vera', [], 'Oma Vera'],
  ['by the first name', 'Anna', [], 'Anna Berger'],
  ['by a first name that two have', 'Karl', [], undefined],
  ['by a surname that two have', 'Berger', [], undefined],
  ['with a new surname', 'Ida Winter', [], 'Ida'],
  ['with a surname and no title', 'Vera Winter', [], 'Oma Vera'],
  ['with a title', 'Dr. Kern', [], 'Kern'],
  ['as the wife of somebody', 'Frau Kern', [], undefined],
  ['as others by their surname', 'Simon Krug', [], undefined],
  ['by a name of two words', 'Ida-Marie', [], undefined],
  ['as anybody', 'Eine Frau', [], undefined],
  ['as who goes beside them', 'Der Hund', [], undefined],
  ['as whose mother she is', 'Tom', [], undefined],
  ['as whose sister she is', 'Paul', [], undefined],
  ['by a surname of two words', 'Berg', [], 'Otto von Berg'],
  ['with other words than a surname', 'Ida als Kind', [], undefined],
  ['as somebody of theirs', 'Mutter von Ida', [], undefined],
  ['with another surname', 'Anna Winter', [], undefined],
  ['by the name of before', 'Tante Toni', [], 'Antonia Müller'],
  ['beside whom it names exactly', 'Anna', ['Anna Berger'], undefined],
  ['beside who has that first name as well', 'Ida Winter', ['Ida Sommer'], undefined],
  ['beside who has the name now', 'Toni', ['Antonia Müller'], undefined],
])('somebody who is called %s: "%s" beside %j', (_, name, others, expected) => {
  // The name itself is in the list too, as in patch.ts, and `meantBy` ignores it there. Passing a
  // list at all makes a bare "Eine Frau" mean nobody.
  const beside = [name, ...others].map((called) => ({ name: called }))
  expect(meantBy({ name }, PEOPLE, { isPerson: true, beside })?.name).toBe(expected)
})

const SEEN = [
  { id: 'kitchen', name: 'Annas Küche' },
  { id: 'castle', name: 'Burg' },
  { id: 'inn', name: 'Haus am Wald' },
  { id: 'vera', name: 'Vera Sommer' },
  { id: 'baker', name: 'Der Bäcker' },
  { id: 'rosa', name: 'Frau Rosa' },
  { id: 'red-key', name: 'Roter Schlüssel' },
]

// The id decides only after the name has failed. For id "vera", "Die Alte" finds Vera Sommer
// because the name doesn't contain "vera"; "Vera Kern" does contain it and adds a foreign surname,
// so she is somebody else. Without a `beside` list, "Die Frau" may mean the only "Frau Rosa".
test.each([
  ['kitchen', 'Die Küche', false, 'Annas Küche'],
  ['kitchen', 'Küche der Burg', false, undefined],
  ['forest', 'Wald', false, undefined],
  ['x', 'Haus', false, 'Haus am Wald'],
  ['x', 'Die Burg', false, 'Burg'],
  ['key', 'Schlüssel', false, 'Roter Schlüssel'],
  ['castle', 'Burg am Meer', false, undefined],
  ['vera', 'Frau Sommer', true, 'Vera Sommer'],
  ['x', 'Die Frau', true, 'Frau Rosa'],
  ['vera', 'Die Alte', true, 'Vera Sommer'],
  ['vera', 'Vera Kern', true, undefined],
  ['baker', 'Die Bäckerin', true, undefined],
])('a model that writes id "%s" and name "%s" means %s, %s', (id, name, isPerson, expected) => {
  expect(meantBy({ id, name }, SEEN, { isPerson })?.name).toBe(expected)
})
