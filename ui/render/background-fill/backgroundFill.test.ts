import { expect, test } from 'vitest'
import type { ClipProps } from '@/common/project'
import { bgBlurPart } from '.'

test.each<[string, ClipProps | undefined, number[]]>([
  ['all of a picture', undefined, [0, 0, 1920, 1080]],
  ['an upright film without the bars of its wide file', { cropLeft: 35, cropRight: 35 }, [672, 0, 576, 1080]],
  ['the same side of a mirrored one', { cropLeft: 25, cropTop: 10, flipH: true }, [480, 108, 1440, 972]],
])('the ground beside a picture shows %s', (_, props, expected) => {
  const { x, y, w, h } = bgBlurPart(1920, 1080, props)
  expect([x, y, w, h].map(Math.round)).toEqual(expected)
})
