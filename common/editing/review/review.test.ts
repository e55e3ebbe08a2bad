import { expect, test } from 'vitest'
import type { OpenProject } from '../openProject'
import type { EditorAction } from '../reducer/table'
import { clip, layout, project, run, track } from '../testing'
import { timelineFingerprint } from './fingerprint'
import { createShadow } from './shadow'

const state = project([track('v2', [clip('a', 0, 4, { title: 'Strand $&' })])], { projectName: '' })
const split: EditorAction = { type: 'SPLIT_CLIP', payload: { clipId: 'a', splitTime: 1.5 } }

test('the fingerprint follows places, not looks', () => {
  expect(timelineFingerprint(null)).toBe('0')
  expect(timelineFingerprint(project([], { projectName: '', media: [] }))).toBe('811c9dc5')
  const faded = run(state, {
    type: 'UPDATE_CLIP_PROPS',
    payload: { clipId: 'a', property: 'opacity', value: 10 },
  })
  expect(timelineFingerprint(faded)).toBe(timelineFingerprint(state))
  const moved = project([track('v2', [clip('a', 0.001, 4)])], { projectName: '' })
  expect(timelineFingerprint(moved)).not.toBe(timelineFingerprint(state))
})

test('a shadow takes edits that the project never sees', () => {
  const open = { path: '', state: () => state, signal: new AbortController().signal } as OpenProject
  const shadow = createShadow(open)
  shadow.apply([split])
  expect(layout(shadow.state(), 'v2')).toBe('a_a 0–1.5, a_b 1.5–4')
  expect(layout(state, 'v2')).toBe('a 0–4')
  expect(shadow.actions).toEqual([split])
})
