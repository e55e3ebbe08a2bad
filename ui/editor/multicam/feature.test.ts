import { expect, test } from 'vitest'
import { createEditorHistory } from '@/common/editing'
import { clip, project, track } from '@/common/editing/testing'
import type { MediaItem } from '@/common/project'
import type { EditorContextValue } from '@/ui/editor/state'
import { multicamFeature } from './feature'

const camera = (id: string, start: number) => clip(id, start, 4, { type: 'video', mediaId: id })

test.each([
  [['A', 'B'], 'A', 1],
  [['A'], 'A', 0],
  [['A', 'B'], 'C', 0],
])('with %j chosen, the menu of %s brings recordings in step: %i', (selectedClipIds, id, count) => {
  const clips = [camera('A', 0), camera('B', 4), camera('C', 8)]
  const media = ['A', 'B', 'C'].map((name) => ({ id: name, name, type: 'video' }) as MediaItem)
  const { getState } = createEditorHistory(project([track('t1', clips)], { media, selectedClipIds }))
  const editor = { getState } as EditorContextValue
  expect(multicamFeature.clipMenu!(editor, clips.find((one) => one.id === id)!)).toHaveLength(count)
})
