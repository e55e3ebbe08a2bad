import { expect, test } from 'vitest'
import { filmPictureSize } from './pictureSize'

const frame = { width: 1920, height: 1080 }

test.each([
  ['a photo of any size', [5760, 3240], {}, [1920, 1080, 1]],
  ['a small one', [192, 108], {}, [1920, 1080, 1]],
  ['one that is enlarged on the way', [5760, 3240], { zoom: 2 }, [3840, 2160, 2]],
  ['one that has no more pixels to show', [2880, 1620], { zoom: 4 }, [2880, 1620, 1.5]],
  ['a panorama', [20_000, 1000], {}, [1920, 96, 1]],
  ['a panorama that fills the frame', [20_000, 1000], { fit: 'cover' as const }, [7680, 384, 0.3556]],
])('%s is drawn as the film shows it', (_, [width, height], placed, [wide, high, scale]) => {
  const size = filmPictureSize({ width: width!, height: height! }, { frame, fit: 'contain', ...placed })
  expect([size.width, size.height]).toEqual([wide, high])
  expect(size.scale).toBeCloseTo(scale!, 3)
})
