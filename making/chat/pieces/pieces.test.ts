import { expect, test } from 'vitest'
import { acceptedMediaKinds, chatTitleFrom, snappedPlace } from '.'

test.each<[[string, string[]?], string]>([
  [['x'.repeat(41)], `${'x'.repeat(40)}…`],
  [['  ein\n  Titel '], 'ein Titel'],
  [['Ein Film über Wale\nÄnderung: zu lang'], 'Ein Film über Wale'],
  [['', ['', 'wal.mp4']], 'wal.mp4'],
  [['  '], 'Neuer Chat'],
])('the title of %j', (given, title) => {
  expect(chatTitleFrom(...given)).toBe(title)
})

test('small rules of cards and pickers', () => {
  expect(acceptedMediaKinds('video/*, image/png,audio/*')).toEqual(['video/', 'audio/'])
  expect([0.52, 0.53, -1, 2].map(snappedPlace)).toEqual([0.5, 0.53, 0, 1])
})
