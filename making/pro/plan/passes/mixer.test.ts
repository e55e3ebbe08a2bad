import { expect, test } from 'vitest'
import { clip, project, track } from '@/common/editing/testing'
import type { EditorState, TimelineClip } from '@/common/project'
import { endFade } from './mixer'
import type { PassWork } from './types'

test('what the user has laid at the end of a film keeps its own way out', async () => {
  const animation = { out: { presetId: 'fade', durationMs: 800, delayMs: 0 } } as TimelineClip['animation']
  const state = project([
    track('titles', [clip('own', 8, 2)]),
    track('inserts', [clip('made', 8, 2, { runId: 'run' })]),
    track('main', [clip('last', 0, 10, { type: 'video', runId: 'run', animation })], { name: 'Main Track' }),
  ])
  let changed: unknown[] = []
  const change = async (actionsFor: (now: EditorState) => readonly { payload?: unknown }[]) => {
    changed = actionsFor(state).map(({ payload }) => (payload as { clipId: string }).clipId)
  }
  await endFade.run({ project: { change } } as unknown as PassWork)
  expect(changed).toEqual(['made'])
})
