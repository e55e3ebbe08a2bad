/*
 * Pins down that thoughts go only from the front: an unclosed tag in the middle of a sentence
 * stays.
 */
import { expect, test } from 'vitest'
import { withoutThoughts } from '.'

test.each([
  ['<think>Hm. {"a": 1}</think>\n\nFertig.', 'Fertig.'],
  ['Hm, was will er?\n</think>\n\nFertig.', 'Fertig.'],
  ['<think>\nHm, was will er', ''],
  ['Denk an <think> nichts.', 'Denk an <think> nichts.'],
])('of %j people read %j', (answer, read) => {
  expect(withoutThoughts(answer)).toBe(read)
})
