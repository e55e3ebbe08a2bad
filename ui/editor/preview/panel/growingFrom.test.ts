import { expect, test } from 'vitest'
import type { ActiveClip } from '@/common/timeline'
import { growingFrom } from './growingFrom'

const there = { transformOrigin: 'calc(50% + -450px) calc(50% + 360px)' }

test.each([
  ['a name grows where it stands', 'text', 100, 'scale(2)', there],
  ['so does a small picture', 'image', 35, 'scale(1.5)', there],
  ['a picture that fills the frame grows from its middle', 'image', 120, 'scale(2)', {}],
  ['a name is pushed as far as all else', 'text', 100, 'translateX(-25%)', {}],
])('in a transition %s', (_, type, scale, transform, origin) => {
  const clip = { id: 't', type, start: 0, duration: 4, props: { posX: -450, posY: 360, scale } }
  const scene = { width: 1920, height: 1080, time: 1, fps: 25, clips: [clip], tracks: [] }
  expect(growingFrom(clip as unknown as ActiveClip, scene as never, { transform })).toEqual(origin)
})
