import { expect, test } from 'vitest'
import type { EditorAction } from '@/common/editing'
import { clip, clipOf, project, round, run, track } from '@/common/editing/testing'
import { lowerPlan } from '@/common/plan'
import type { EditorState, TimelineClip } from '@/common/project'
import { endFade, mixer } from './mixer'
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

test.each(['Main Track', 'Voice'])(
  'music under photos gives way to somebody’s own voice there: [%s]',
  async (name) => {
    const sound = (id: string, start: number, duration: number) =>
      clip(id, start, duration, { type: 'audio' })
    let state = project([
      track('main', [clip('print', 0, 30, { type: 'image' })], { name: 'Main Track' }),
      track('a1', [sound('door', 1, 1)], { name: 'SFX', type: 'audio' }),
      track('q', [sound('question', 20, 2)], { name: 'Fragen', type: 'audio' }),
      track('a2', [sound('granny', 5, 12)], { name: 'Audio 2', type: 'audio' }),
      track('a3', [sound('waltz', 0, 30)], { name: 'Music', type: 'audio' }),
    ])
    const change = async (actionsFor: (now: EditorState) => readonly EditorAction[]) => {
      state = run(state, ...actionsFor(state))
    }
    const lowering = lowerPlan(state, `Auto-Ducking [Music] [${name}]: 9 dB`)
    await mixer.run({ project: { change }, lowering, unapplied: [] } as unknown as PassWork)
    const low = clipOf(state, 'waltz').keyframes?.volume?.filter(({ value }) => Number(value) < 40)
    expect(low?.map(({ time }) => round(time))).toEqual([5, 17.3])
  },
)

test.each(['Main Track', 'Voice'])('music gives way to all who speak over photos: [%s]', async (name) => {
  const talk = (id: string, start: number) =>
    track(id, [clip(id, start, 5, { type: 'audio', props: { isSpeech: true } })], { name: id, type: 'audio' })
  let state = project([
    track('main', [clip('print', 0, 30, { type: 'image' })], { name: 'Main Track' }),
    talk('Oma', 2),
    talk('Opa', 12),
    track('a3', [clip('waltz', 0, 30, { type: 'audio' })], { name: 'Music', type: 'audio' }),
  ])
  const change = async (actionsFor: (now: EditorState) => readonly EditorAction[]) => {
    state = run(state, ...actionsFor(state))
  }
  const lowering = lowerPlan(state, `Auto-Ducking [Music] [${name}]: 9 dB`)
  await mixer.run({ project: { change }, lowering, unapplied: [] } as unknown as PassWork)
  const low = clipOf(state, 'waltz').keyframes?.volume?.filter(({ value }) => Number(value) < 40)
  expect(low?.map(({ time }) => round(time))).toEqual([2, 7.3, 12, 17.3])
})
