import { expect, test } from 'vitest'
import { orderedMusic } from './music'

const none = { present: false }

test.each([
  ['Ein Film über Füchse. Ohne Musik!', undefined, none],
  ['Ein Film über Füchse, bitte keine Hintergrundmusik', undefined, none],
  ['Das Meer, ohne Sprecher und ohne Musik', undefined, none],
  ['Foxes at night - no music, just the forest', undefined, none],
  ['Ein Leben ohne Musik', undefined, null],
  ['Ohne Musik kann Anna nicht leben', undefined, null],
  ['Ein Film über Füchse, ohne Musik\nDoch mit ruhiger Musik', undefined, null],
  ['Ein Film über Füchse mit Musik\nDoch ohne Musik', undefined, none],
  ['Ein Film über Füchse\nÄnderung: bitte keine Musik mehr', undefined, none],
  ['Ein Film über Füchse, ohne Musik\nAuf Englisch', undefined, none],
  ['Ein Film über Füchse', '', none],
  ['Ein Film über Füchse', 'Jazz', { present: true, mood: 'Jazz' }],
])('"%s" with the music %j orders %j', (prompt, musicWord, music) => {
  expect(orderedMusic({ prompt, musicWord })).toEqual(music)
})
