/*
 * Checks how the limit on blur moments follows the times reported to it, and how the moments of a
 * frame are counted.
 */
import { expect, test } from 'vitest'
import { buildRenderFrame } from '@/common/graphics'
import { COMP, Desk } from '@/common/graphics/testing'
import { BlurPace, momentsIn } from './pace'

// The steps build on one another: the same pace is slowed down twice before a quick picture lifts
// the limit.
test('slow pictures get fewer moments, as many as there is time for, and all of them again later', () => {
  const pace = new BlurPace()
  expect(pace.limit).toBeUndefined()
  pace.took(80)
  expect(pace.limit).toBe(3)
  pace.took(900, 3)
  expect(pace.limit).toBe(2)
  pace.took(2, 2)
  expect(pace.limit).toBeUndefined()
})

// The box lies in a nested composition while the frame is built for the outer one. The count
// becomes 8, the number of samples set.
test('only blurred movements have moments, also those within compositions', () => {
  const desk = new Desk()
  const outer = desk.compId
  desk.run('comp.new', COMP).run('layer.new.shape', { layerId: 'box', shape: { type: 'rect' } })
  desk.run('layer.new.precomp', { compId: outer, sourceCompId: desk.compId })
  const moments = () => momentsIn(buildRenderFrame(desk.doc, outer, 0, { motionBlur: true }))
  expect(moments()).toBe(0)
  desk
    .run('comp.settings', { motionBlur: { enabled: true, shutterAngle: 180, shutterPhase: -90, samples: 8 } })
    .run('layer.switch', { layerId: 'box', switch: 'motionBlur', value: true })
  expect(moments()).toBe(8)
})
