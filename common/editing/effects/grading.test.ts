/*
 * Checks the wheel arithmetic by itself, then runs the plans for looks and effects through the
 * real reducer and reads what the clip holds afterwards. State is carried from step to step, and
 * each plan is made from the clip as it is by then, because what a look puts back depends on what
 * earlier ones left.
 */
import { expect, test } from 'vitest'
import { editorInitialState, editorReducer } from '@/common/editing'
import {
  COLOR_LOOKS,
  clipById,
  instanceOfEffect,
  isWheelNeutral,
  matchingLookId,
  planEffectParams,
  planLook,
  rgbToWheel,
  simpleColorOf,
  wheelToRgb,
} from '@/common/editing/effects'
import { effectParamsAt, getEffectDefinition } from '@/common/effects'
import type { EditorState, TimelineClip } from '@/common/project'

const close = (values: number[], digits = 4) => values.map((value) => expect.closeTo(value, digits))

test('a wheel and its colour are one thing', () => {
  // An x of 2 counts as the rim, 1: red gets 0.25, green and blue half of that the other way.
  expect(wheelToRgb('lift', { x: 2, y: 0 })).toEqual(close([0.25, -0.125, -0.125]))
  // The mean 1.167 is 0.167 over neutral and red is 0.333 over that mean; both come out doubled,
  // rounded to three places.
  expect(rgbToWheel('gamma', [1.5, 1, 1])).toEqual({ pos: { x: 0.667, y: 0 }, luma: 0.333 })
  const { pos, luma } = rgbToWheel('gain', wheelToRgb('gain', { x: 0, y: 1 }, 0.2))
  expect([pos.x, pos.y, luma]).toEqual(close([0, 1, 0.2]))
  expect(rgbToWheel('gain', ['x']).luma).toBe(0)
  expect(isWheelNeutral('gain', [1, 1, 1.01])).toBe(false)
  // Red of the lift is 0.25 * 0.45 * cos(190°) = -0.1108.
  const { lift, gain } = COLOR_LOOKS[0]!.wheels!
  expect([lift, gain]).toEqual([close([-0.1108, 0.0385, 0.0723]), close([1.1299, 1, 0.8701])])
})

test('a look takes its wheels with it, but not those set by hand', () => {
  const clip = { id: 'c', type: 'video', start: 0, duration: 5, props: {} } as TimelineClip
  // Exposure is none of the sliders that a look sets, so it has to outlast all of them.
  clip.props = { simpleColor: { adjust: { light: { exposure: 20 } } } }
  let state = {
    ...editorInitialState,
    tracks: [{ id: 't', name: 't', type: 'video', clips: [clip] }],
  } as EditorState
  const current = () => clipById(state, 'c')!
  // Puts a look on and gives back the id that the sliders match afterwards, null when they match
  // none.
  const look = (id: string | null) => {
    state = planLook(current(), id).reduce(editorReducer, state)
    return matchingLookId(simpleColorOf(current()).adjust!)
  }
  const gain = () => instanceOfEffect(current(), 'liftGammaGain')!.params!.gain
  expect(look('teal-orange')).toBe('teal-orange')
  expect(gain()).toEqual(COLOR_LOOKS[0]!.wheels!.gain)
  expect(look('warm')).toBe('warm')
  // The look "warm" has no wheels and none had been set by hand, so those of teal-orange give way
  // to neutral ones.
  expect(gain()).toEqual([1, 1, 1])
  // These wheels match no look, so taking the look away must leave them alone.
  state = planEffectParams(current(), 'liftGammaGain', { gain: [1.2, 1, 1] }).reduce(editorReducer, state)
  expect(look(null)).toBeNull()
  expect(gain()).toEqual([1.2, 1, 1])
  expect(current().effectInstances).toHaveLength(1)
  expect(simpleColorOf(current()).adjust!.light!.exposure).toBe(20)
})

test('what was set by hand comes back when a look is taken away, also after others were tried', () => {
  // Contrast and temperature are overwritten by the looks, while shadows is never touched by them.
  const byHand = { light: { contrast: 25, shadows: 30 }, color: { temperature: 12 } }
  const start = { id: 'c', type: 'video', start: 0, duration: 5, props: { simpleColor: { adjust: byHand } } }
  const wheels = { gain: [1.2, 1, 1], gamma: [1, 1.1, 1], lift: [0, 0, 0.1] }
  let state = {
    ...editorInitialState,
    tracks: [{ id: 't', name: 't', type: 'video', clips: [start as unknown as TimelineClip] }],
  } as EditorState
  const current = () => clipById(state, 'c')!
  state = planEffectParams(current(), 'liftGammaGain', wheels).reduce(editorReducer, state)
  // For "warm" the wheels set by hand come back, as it has none, and the second teal-orange
  // remembers them anew. The sliders are carried along in beforeLook all the while.
  for (const look of ['teal-orange', 'warm', 'teal-orange', null])
    state = planLook(current(), look).reduce(editorReducer, state)
  expect(simpleColorOf(current()).adjust).toMatchObject(byHand)
  expect(instanceOfEffect(current(), 'liftGammaGain')!.params).toMatchObject(wheels)
})

test('a value that moves is changed at the playhead, as where its keyframes were set', () => {
  const keyframes = { saturation: [{ time: 0, value: 0, easing: 'linear' }] }
  const effect = {
    instanceId: 'i',
    effectId: 'hslSecondary',
    name: 'HSL',
    enabled: true,
    params: {},
    keyframes,
  }
  const clip = { id: 'c', type: 'video', start: 10, duration: 5, effectInstances: [effect] } as TimelineClip
  const tracks = [{ id: 't', name: 't', type: 'video', clips: [clip] }]
  const state = { ...editorInitialState, tracks } as EditorState
  // The clip starts at 10, so time 12 is 2 s inside of it. Saturation has a keyframe and gets
  // another one there; hueShift has none and changes for the whole clip.
  const plan = planEffectParams(clip, 'hslSecondary', { saturation: 60, hueShift: 20 }, { time: 12, fps: 25 })
  const after = instanceOfEffect(clipById(plan.reduce(editorReducer, state), 'c')!, 'hslSecondary')!
  const shown = (time: number) => effectParamsAt(getEffectDefinition('hslSecondary')!, after, time)
  expect([shown(0), shown(2)]).toMatchObject([
    { saturation: 0, hueShift: 20 },
    { saturation: 60, hueShift: 20 },
  ])
})
