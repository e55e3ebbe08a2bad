/*
 * Checks how a model's account of a change of clothes becomes the full outfit of a character, and
 * how outfits and required items are compared. The table runs many ways of telling a change
 * against the same worn outfit, and the last test takes an entity through the parser first.
 */
import { expect, test } from 'vitest'
import { parseEntities } from '../storyboard'
import { isSameOutfit, mustsIn, outfitAfter } from './clothes'

const WORN = 'soaked red wool jumper, blue jeans, brown boots'

// Each row has a title, what the model tells and the exact text expected: new pieces come first,
// then the kept ones in the words of the old outfit. So "jeans" comes back as "blue jeans", and a
// garment named as both new and kept appears once.
test.each<[string, object, string]>([
  [
    'the new piece, and what is kept',
    { puts_on: 'a yellow coat', keeps_on: 'jumper, jeans, boots' },
    `a yellow coat, ${WORN}`,
  ],
  ['the new piece alone', { puts_on: 'a yellow coat' }, `a yellow coat, ${WORN}`],
  ['everything else', { puts_on: 'a yellow coat', keeps_on: 'everything else' }, `a yellow coat, ${WORN}`],
  [
    'a whole outfit',
    { puts_on: ['a black suit', 'a white shirt', 'black shoes'] },
    'a black suit, a white shirt, black shoes',
  ],
  [
    'a whole outfit with what is kept',
    { puts_on: `a yellow coat, ${WORN}`, keeps_on: WORN },
    `a yellow coat, ${WORN}`,
  ],
  ['another outfit of fewer pieces', { wears: 'a red dress, silver shoes' }, 'a red dress, silver shoes'],
  ['a whole outfit of one piece', { wears: 'a white nightgown' }, 'a white nightgown'],
  ['the only thing that is left', { puts_on: 'a bathing suit', keeps_on: '' }, 'a bathing suit'],
  ['what is taken off', { puts_on: '', keeps_on: 'the jeans and the boots' }, 'blue jeans, brown boots'],
  [
    'what is under it',
    { puts_on: '', keeps_on: 'a white vest, jeans, boots' },
    'a white vest, blue jeans, brown boots',
  ],
  [
    'a garment as it is by now',
    { puts_on: 'dry red wool jumper', keeps_on: 'jeans, boots' },
    'dry red wool jumper, blue jeans, brown boots',
  ],
  [
    'two in one',
    { puts_on: 'a black and white shirt and grey trousers', keeps_on: 'boots' },
    'a black and white shirt, grey trousers, brown boots',
  ],
  ['the dots of the example', { puts_on: 'a yellow coat', keeps_on: '...' }, `a yellow coat, ${WORN}`],
  ['nothing', { puts_on: '', keeps_on: '' }, WORN],
  ['nothing in other words', { puts_on: 'none', keeps_on: '...' }, WORN],
])('a model that tells %s dresses somebody right', (_, told, outfit) => {
  expect(outfitAfter(told as Record<string, unknown>, WORN)).toBe(outfit)
})

test('who takes the apron off needn’t have it, and who gets it back is dressed as ever', () => {
  const [vera] = parseEntities(
    [
      {
        kind: 'character',
        name: 'Vera',
        descriptor: 'x',
        wardrobe: 'white shirt',
        gear: 'a blue apron',
        must: ['the blue apron', 'a scar'],
      },
    ],
    [],
  )
  // The apron is part of the described outfit but not of what is worn now, so it is no longer
  // required; the scar is no garment and stays.
  expect(mustsIn('white shirt', vera!)).toEqual(['a scar'])
  expect(isSameOutfit('the blue apron, white shirt', 'white shirt, a blue apron')).toBe(true)
  // Order and articles don't count, but each word worn now must be in the description, and
  // "soaked" isn't.
  expect(isSameOutfit('a blue apron, soaked white shirt', 'white shirt, a blue apron')).toBe(false)
})
