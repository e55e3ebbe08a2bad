import { describe, expect, test } from 'vitest'
import { type ActiveClip, motionBlurAt, motionBlurSettings, smearFromMotion } from '.'

const on = { enabled: true, shutterAngle: 180, strength: 100 }

test.each([
  [true, on],
  [
    { enabled: true, strength: 50 },
    { ...on, strength: 50 },
  ],
  [{ enabled: false, shutterAngle: 90 }, null],
  [7, null],
  [undefined, null],
])('stored as %j it means %j', (motionBlur, settings) => {
  expect(motionBlurSettings({ props: { motionBlur } })).toEqual(settings)
})

describe('a movement leaves a smear', () => {
  const motion = (dx: number, dy = 0, radialPx = 0) => ({ dx, dy, radialPx })
  test.each([
    ['half as long as the way', on, motion(20, -10), [10, 5]],
    ['that a wider shutter lengthens', { ...on, shutterAngle: 400 }, motion(20), [20, 0]],
    ['of a limited length', { ...on, shutterAngle: 360 }, motion(100), [32, 0]],
    ['on all sides of a growing picture', on, motion(0, 0, 10), [5, 5]],
    ['only when it can be seen', on, motion(0.5, 0.5), null],
    ['but not through a closed shutter', { ...on, shutterAngle: -10 }, motion(50), null],
    ['and none without strength', { ...on, strength: -50 }, motion(50), null],
  ])('%s', (_, settings, way, smear) => {
    expect(smearFromMotion(settings, way)).toEqual(smear)
  })
})

test('a clip is blurred while its keyframes move it', () => {
  const posX = [
    { time: 0, value: 0 },
    { time: 1, value: 300 },
  ]
  const at = (timelineClipTime: number) =>
    motionBlurAt(
      {
        timelineClipTime,
        duration: 3,
        keyframes: { posX },
        props: { motionBlur: true },
      } as unknown as ActiveClip,
      { fps: 30, width: 1920, height: 1080 },
    )?.map((deviation) => deviation * Math.sqrt(12))
  expect(at(0.5)![0]).toBeCloseTo(5)
  expect(at(2)).toBeUndefined()
})

test.each([
  ['stands still before it jumps', 'hold', 0.5, undefined],
  ['moves fast at the beginning', 'ease-out', 0.05, 8],
])('a clip that %s is blurred as it moves', (_, easing, timelineClipTime, least) => {
  const posX = [
    { time: 0, value: 0, easing },
    { time: 1, value: 300 },
  ]
  const clip = { timelineClipTime, duration: 3, keyframes: { posX }, props: { motionBlur: true } }
  const blur = motionBlurAt(clip as unknown as ActiveClip, { fps: 30, width: 1920, height: 1080 })
  const smear = blur && blur[0] * Math.sqrt(12)
  if (least === undefined) expect(smear).toBeNull()
  else expect(smear).toBeGreaterThan(least)
})
