import { expect, test } from 'vitest'
import { ASPECT_RATIOS } from '@/common/geometry'
import { frameAspectProps, hasFrameAspect, SPLIT_LAYOUTS, splitLayoutProps } from './frameRules'

const ratio = (id: string) => ASPECT_RATIOS.find((entry) => entry.id === id)!
const wide = { width: 1920, height: 1080 }

test.each([
  ['9:16', wide, 34.18, 0],
  ['16:9', { width: 1080, height: 1920 }, 0, 34.18],
  ['16:9', wide, 0, 0],
])('the format %s cuts evenly on both sides', (id, source, across, down) => {
  const props = frameAspectProps(ratio(id), source)
  expect(props).toEqual({
    frameAspect: id,
    cropLeft: across,
    cropRight: across,
    cropTop: down,
    cropBottom: down,
  })
  expect(hasFrameAspect(props, ratio(id), source)).toBe(true)
  expect(hasFrameAspect({ ...props, cropTop: 50 }, ratio(id), source)).toBe(false)
})

test('a quarter of the frame holds the whole clip, whatever the size of the canvas', () => {
  const quarter = SPLIT_LAYOUTS.find(({ id }) => id === 'quad-tr')!
  expect(splitLayoutProps(quarter, { width: 1000, height: 400 })).toMatchObject({
    scale: 50,
    posX: 250,
    posY: -100,
    cropW: 100,
  })
})
