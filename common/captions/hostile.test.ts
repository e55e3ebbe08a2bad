/*
 * Feeds the caption reader very long lines of repeated fragments, which would expose patterns that
 * backtrack, and requires a quick answer.
 */
import { expect, test } from 'vitest'
import { readCaptions } from '.'

const MANY = 5_000_000

test.each([
  ['digits', '1'],
  ['digits and colons', '1:'],
  ['blanks', ' '],
  ['begun marks', '<a'],
  ['begun styles', '{\\'],
  ['begun entities', '&#'],
  ['times', '1:00 '],
  ['times of words', '<1:00'],
])('a caption file with one long line of %s is read at once', (_, piece) => {
  // Dividing by the length of the piece keeps each line near five million characters, whichever
  // fragment is repeated.
  const line = piece.repeat(MANY / piece.length)
  const start = performance.now()
  const captions = readCaptions(
    `1\n00:00:01,000 --> 00:00:02,000\nHallo\n\n${line}\n00:00:03.000 --> 00:00:04.000\n${line}`,
  )
  expect(captions.map(({ text }) => text)).toEqual(['Hallo'])
  // It took minutes; a busy computer may take a while for the rest.
  expect(performance.now() - start).toBeLessThan(3000)
})
