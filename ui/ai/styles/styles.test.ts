import { expect, test } from 'vitest'
import { findStyles } from './picker/search'

test('styles are found by name, kind and look, within a category', () => {
  const ids = (search: string, category = 'all') => findStyles(search, category).map(({ id }) => id)
  expect(ids(' NOIR ')).toEqual(ids('noir'))
  expect(ids('retro')).toEqual(expect.arrayContaining(['vhs', 'polaroid', 'retrofilm']))
  expect(ids('retro', 'art')).toEqual([])
  expect(ids('', 'realfilm')).toEqual(['cinematic', 'photoreal', 'noir'])
})
