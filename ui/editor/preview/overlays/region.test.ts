/*
 * Checks which clips isOutside lets the preview leave out while only a region at the upper left,
 * from 2 to 18 percent each way, is of interest. Each case changes one plain image clip and puts
 * it into a scene together with the leader.
 */
import { expect, test } from 'vitest'
import { PIN_CORNERS } from '@/common/motion'
import type { ActiveClip } from '@/common/timeline'
import { isOutside } from './region'

const frame = { width: 1920, height: 1080, time: 1, fps: 30, tracks: [] }
const clip = (extra: Partial<ActiveClip>) =>
  ({ id: 'c', type: 'image', start: 0, duration: 4, clipTime: 1, trackGauge: 100, ...extra }) as ActiveClip
/**
 * An offset of -768 of 1920 and -432 of 1080 is -40 percent, so the centre moves from 50 to 10
 * percent; a clip of scale 20 led there covers 0 to 20.
 */
const leader = clip({ id: 'leader', props: { posX: -768, posY: -432 } })
/** On the first fifth of the frame. */
const pins = Object.fromEntries(
  PIN_CORNERS.flatMap((corner, i) => [
    [`${corner}X`, i === 1 || i === 2 ? 20 : 0],
    [`${corner}Y`, i > 1 ? 20 : 0],
  ]),
)

test.each<[string, boolean, Partial<ActiveClip>]>([
  ['fills the frame', false, {}],
  ['is small, in the middle', true, { props: { scale: 20 } }],
  ['is small, on its own blurred picture', false, { props: { scale: 20, bgBlur: { enabled: true } } }],
  ['is pinned to a surface there', false, { props: { ...pins, scale: 20 } }],
  ['is small, led there by another clip', false, { props: { scale: 20 }, parentClipId: 'leader' }],
  [
    'has keyframes and stands elsewhere',
    true,
    { props: { scale: 20 }, keyframes: { posX: [{ time: 0, value: 0 }] } },
  ],
])('in a region at the upper left a clip that %s is left out: %s', (_, isLeftOut, extra) => {
  const subject = clip(extra)
  const scene = { ...frame, clips: [subject, leader] }
  expect(isOutside(subject, { x: 2, y: 2, w: 16, h: 16 }, scene)).toBe(isLeftOut)
})
