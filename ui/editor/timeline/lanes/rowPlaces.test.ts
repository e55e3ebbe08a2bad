import { expect, test } from 'vitest'
import type { TimelineClip } from '@/common/project'
import { rowPlaces } from './rowPlaces'

const clip = (id: string, start: number, duration: number) => ({ id, start, duration }) as TimelineClip

test('sounds share the height only with those they are heard with', () => {
  const clips = [clip('b', 2, 4), clip('a', 0, 5), clip('after', 6, 1), clip('c', 5, 1)]
  expect(Object.fromEntries(rowPlaces(clips))).toEqual({
    a: { row: 0, rows: 2 },
    b: { row: 1, rows: 2 },
    c: { row: 0, rows: 2 },
    after: { row: 0, rows: 1 },
  })
})
