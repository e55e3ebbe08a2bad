/*
 * Imports the same cube three times into one history, to see which track each clip lands on.
 */
import { expect, test } from 'vitest'
import { createEditorHistory } from '@/common/editing'
import { clip, project, track } from '@/common/editing/testing'
import { CUBE_FILES } from '../testing'
import { importModelFile } from './place'

test('a further model stands beside the first, and before a cutaway that has come in front of that', async () => {
  const cutaway = track('cutaways', [clip('cutaway', 10, 5)])
  const editor = createEditorHistory(project([track('t1', [clip('A', 0, 30)])]))
  const [[name, content]] = Object.entries(CUBE_FILES) as [[string, BlobPart]]
  const add = (start: number) => importModelFile({ name, content: new Blob([content]), start }, editor)
  await add(0)
  editor.dispatch({ type: 'ADD_TRACK', payload: { track: cutaway, position: 0 } })
  await add(20)
  await add(11)
  const { tracks } = editor.getState()
  // The clip at 20 fits beside the first. The one from 11 to 16 overlaps the cutaway from 10 to
  // 15, so it gets a track of its own in front.
  expect(tracks.map(({ clips }) => clips.map(({ start }) => start))).toEqual([[11], [10], [0, 20], [0]])
})
