import { expect, test } from 'vitest'
import type { EditorAction } from '@/common/editing'
import { layout } from '@/common/editing/testing'
import { applyPlan, buildPlan } from './plan'
import { readAgentReviewMode, recallPlan, rememberPlan } from './planMemory'
import { localCheck, openProject } from './testing'

const actions: EditorAction[] = [
  { type: 'SPLIT_CLIP', payload: { clipId: 'a', splitTime: 2 } },
  { type: 'DELETE_CLIP', payload: { clipId: 'a_b' } },
]
const change = (property: string): EditorAction => ({
  type: 'UPDATE_CLIP_PROPS',
  payload: { clipId: 'b', property, value: 50 },
})
const nudge: EditorAction = {
  type: 'TRIM_CLIP_FULL',
  payload: { clipId: 'b', newStart: 4.001, newDuration: 3, newInPoint: 0, newOutPoint: 3 },
}

async function planned() {
  const { history, project } = openProject()
  const plan = (await buildPlan({ baseState: project.state(), actions, check: localCheck }))!
  return { history, project, plan }
}

test('a plan is applied whole, as one step', async () => {
  const { history, project, plan } = await planned()
  expect(plan.steps.map(({ status }) => status)).toEqual(['ok', 'ok'])
  project.apply([change('opacity')])
  expect(applyPlan(plan, project)).toEqual({ ok: true, applied: 2 })
  expect(layout(history.getState(), 'v2')).toBe('a_a 0–2, b 4–8')
  history.undo()
  expect(layout(history.getState(), 'v2')).toBe('a 0–4, b 4–8')
})

test('a plan goes on after changes by hand that leave it its clips', async () => {
  const { history, project, plan } = await planned()
  project.apply([nudge])
  expect(applyPlan(plan, project)).toEqual({ ok: true, applied: 2 })
  expect(layout(history.getState(), 'v2')).toBe('a_a 0–2, b 4.001–7.001')
})

const trim = (newDuration: number): EditorAction => ({
  type: 'TRIM_CLIP_FULL',
  payload: { clipId: 'a', newStart: 0, newDuration, newInPoint: 0, newOutPoint: newDuration },
})

test.each<[string, EditorAction[], boolean]>([
  ['a trim', [trim(3)], false],
  ['a split', actions, false],
  ['a cut through all tracks', [{ type: 'EXTRACT_RANGE', payload: { inTime: 0, outTime: 1 } }], false],
  ['a look', [{ type: 'UPDATE_CLIP_PROPS', payload: { clipId: 'a', property: 'scale', value: 50 } }], true],
  ['a removal', [{ type: 'DELETE_CLIP', payload: { clipId: 'a' } }], true],
])('%s does not undo how its clip was cut by hand since', async (_, wanted, isMade) => {
  const { history, project } = openProject()
  const plan = (await buildPlan({ baseState: project.state(), actions: wanted, check: localCheck }))!
  project.apply([trim(1.5)])
  const byHand = history.getState()
  expect(applyPlan(plan, project).ok).toBe(isMade)
  if (!isMade) expect(history.getState()).toBe(byHand)
})

test('a plan whose clip is gone changes nothing', async () => {
  const { history, project, plan } = await planned()
  project.apply([{ type: 'DELETE_CLIP', payload: { clipId: 'a' } }])
  const before = history.getState()
  expect(applyPlan(plan, project)).toMatchObject({ ok: false, stale: true })
  expect(history.getState()).toBe(before)
})

test('a written plan of which nothing could be done still tells its lines', async () => {
  const { project } = openProject()
  const source = { baseState: project.state(), actions: [] }
  expect(await buildPlan(source)).toBeNull()
  const lowering = { unrecognizedLines: ['Mach es bunt'] }
  expect(await buildPlan({ ...source, lowering })).toMatchObject({
    steps: [],
    lowering: { dropped: ['Mach es bunt'] },
  })
})

test('a stored plan finds its changes again, and people review unless they switched it off', async () => {
  const { plan } = await planned()
  rememberPlan('msg_1', plan)
  expect(recallPlan('msg_1', { ...plan, actions: [] })).toBe(plan)
  const stored = (value: string | null) => ({ getItem: () => value })
  expect([null, 'true', 'false'].map((value) => readAgentReviewMode(stored(value)))).toEqual([
    true,
    true,
    false,
  ])
})
