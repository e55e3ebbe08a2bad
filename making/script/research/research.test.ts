import { expect, test } from 'vitest'
import { lookupMatchesEntity, searchTermsOf } from './terms'

test('search terms become general', () => {
  expect(searchTermsOf('A red vintage bicycle with a basket')).toEqual([
    'red vintage bicycle with a basket',
    'red vintage bicycle',
    'bicycle',
  ])
})

test.each([
  ['an article on the thing', { name: 'Bicycle' }, { title: 'Bicycle (vehicle)' }, true],
  ['on the thing in general', { name: 'old city gates' }, { title: 'City gate' }, true],
  ['on a famous one', { name: 'whale' }, { title: 'Keiko Whale', summary: 'A whale' }, false],
  ['on the real one that is meant', { name: 'Keiko', real: true }, { title: 'Keiko Whale' }, true],
  ['on something else', { name: 'lantern' }, { title: 'Bicycle', summary: 'Two wheels' }, false],
])('finds %s', (_, entity, answer, matches) => {
  expect(lookupMatchesEntity({ kind: 'object', ...entity }, answer)).toBe(matches)
})
