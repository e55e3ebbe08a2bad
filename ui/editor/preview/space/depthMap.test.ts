/*
 * Checks the red channel of depth maps for a picture of 400 by 200 on a clip turned by 30 degrees
 * in a frame of 200 by 200, in three ways of fitting it.
 */
import { expect, test } from 'vitest'
import type { ActiveClip } from '@/common/timeline'
import type { Scene } from '../layers/scene'
import type { PreviewElements } from '../panel/previewScope'
import { depthMapOf } from './depthMap'

const frame = { width: 200, height: 200 }

/** Of a picture twice as wide as its frame, whose right side is turned away. */
function depthsOf(props: object): number[] {
  const clip = { id: 'c', layerKey: 'c', type: 'video', enable3D: true, trackGauge: 100 } as ActiveClip
  clip.props = { rotationY: 30, ...props }
  const scene = { ...frame, time: 0, fps: 30, clips: [clip], tracks: [] } as unknown as Scene
  const elements = { pictures: new Map() } as unknown as PreviewElements
  const { data } = depthMapOf(clip, scene, elements, { width: 400, height: 200 })!
  // Reads red in the top row. Shown whole, the picture's edge lies 100 from the axis, so 100 · sin
  // 30° = 50 deep; at 255 / 200 per unit that is about 64 to either side of 127.5.
  return [0, 100, 200, 300, 399].map((x) => data[4 * x]!)
}

test.each<[string, object, number[]]>([
  ['shown whole', {}, [64, 96, 128, 160, 191]],
  ['that fills the frame with its middle', { fitMode: 'cover' }, [0, 64, 128, 192, 255]],
  ['that fills the frame with its left end', { fitMode: 'cover', fitX: 0 }, [64, 128, 192, 255, 255]],
])('a tilted picture %s is as far away as it is seen', (_, props, depths) =>
  expect(depthsOf(props)).toEqual(depths),
)
