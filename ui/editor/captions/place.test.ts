import { expect, test } from 'vitest'
import { clip, project, run, track } from '@/common/editing/testing'
import { captionClipActions } from './place'

test.each([
  ['that count from 01:00:00 lie over the film', 16, 3602, [2, 4]],
  ['of a film that is as long stay at their times', 4000, 3602, [3602, 3604]],
  ['stay at their times where there is no film yet', 0, 3602, [3602, 3604]],
  ['behind the film that count from its beginning stay there', 16, 20, [20, 22]],
])('captions %s', (_, length, start, expected) => {
  const film = project([track('v', length ? [clip('film', 0, length)] : [])])
  const captions = [0, 2].map((later) => ({ start: start + later, end: start + later + 1, text: 'Hallo' }))
  const after = run(film, ...captionClipActions(film, captions))
  expect(after.tracks[0]!.clips.map((one) => one.start)).toEqual(expected)
})
