import { expect, test } from 'vitest'
import { cleanExportBaseName, frameBaseName } from './fileName'

test.each([
  ['Mein Film.MP4', 'Mein Film'],
  ['Mein:Film.mov?', 'MeinFilm'],
  ['.mp4', ''],
  ['..My:Clip?. ', 'MyClip'],
  ['a'.repeat(200), 'a'.repeat(120)],
  ['字'.repeat(200), '字'.repeat(66)],
])('a film named %j', (typed, name) => expect(cleanExportBaseName(typed)).toBe(name))

test.each([
  ['Urlaub', 3723.5, 30, 'Urlaub_01-02-03-15'],
  ['...', -5, 30, 'frame_00-00-00-00'],
  ['Urlaub', 60 / 29.97, 29.97, 'Urlaub_00-00-02-00'],
  ['Urlaub', 360_000, 0, 'Urlaub_100-00-00-00'],
])('a frame of %j at %d s', (project, time, fps, name) =>
  expect(frameBaseName(project, time, fps)).toBe(name),
)
