/*
 * Pins the translation of single words and whole prompts, the padding of image prompts, and the
 * shape of the word table. The expected texts depend on the table's entries as well as on the
 * code.
 */
import { expect, it } from 'vitest'
import { GERMAN_ENGLISH_WORDS } from './germanWords'
import { enhanceImagePrompt, translateGermanWord, translatePrompt } from './translate'

it.each([
  ['Katzen', 'cats'],
  ['Rotes', 'red'],
  ['Sonnenuntergang', 'sunset'],
  ['Nachthimmel', 'night sky'],
  ['Drachenfeuer', 'dragons fire'],
  ['Waldhaus', 'forest house'],
  ['Schnee-Eule', 'snow owl'],
  ['Foo-Eule', 'foo owl'],
  ['Lebensbaum', 'Lebensbaum'],
])('%s is %s', (german, english) => expect(translateGermanWord(german)).toBe(english))

// The English rows must come back unchanged although they hold words such as "hat" and "man"; the
// last row mixes both languages and still counts as German.
it.each([
  ['Eine Katze, 2 Hunde und ein roter Ball am Strand!', 'a cat, 2 dogs and a red ball at the beach!'],
  ['Drache über Köln\nbei Nacht', 'dragon over Köln\nbei night'],
  ['a red hat', 'a red hat'],
  ['a man in the rain, wind in his hair', 'a man in the rain, wind in his hair'],
  ['cinematic shot of a wolf in the snow', 'cinematic shot of a wolf in the snow'],
  ['Wolf im Schnee, cinematic style', 'wolf in the snow, cinematic style'],
])('%j reads %j', (prompt, english) => expect(translatePrompt(prompt)).toBe(english))

it.each([
  ['make the sky red', /^abstract digital artwork with a dramatic color palette of sky red, glowing/],
  [
    'a castle on a hill at night',
    'a castle on a hill at night, professional digital art, high quality, detailed, cinematic lighting',
  ],
  ['make it', /^make it, professional/],
])('%j becomes a full description', (prompt, text) => {
  expect(enhanceImagePrompt(prompt)).toEqual(expect.stringMatching(text))
})

it('holds each word once', () => {
  // A repeated key would not raise the size, so adding a word means raising this number too. Keys
  // must be lower case because lookups are.
  expect(GERMAN_ENGLISH_WORDS.size).toBe(996)
  for (const word of GERMAN_ENGLISH_WORDS.keys()) expect(word).toMatch(/^[a-zäöüß]{2,22}$/)
})
