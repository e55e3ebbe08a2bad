/*
 * Checks on which frames a stroke made at frame 10 is seen. Frames 9 and 21 lie just outside the
 * range, whose two ends count, and a stroke without a durationType is never seen.
 */
import { expect, test } from 'vitest'
import type { PaintStroke } from '@/common/project'
import { isPaintedAt } from './paint'

const stroke: PaintStroke = {
  frame: 10,
  tool: 'brush',
  points: [],
  brush: { size: 2, hardness: 80, opacity: 100, flow: 100, color: '#f00' },
}

test.each<[Partial<PaintStroke>, number[]]>([
  [{ durationType: 'all' }, [0, 9, 10, 20, 21]],
  [{ durationType: 'single' }, [10]],
  [{ durationType: 'range', frameRange: [10, 20] }, [10, 20]],
  [{}, []],
])('a stroke with %j is seen on the pictures %j', (changes, seen) => {
  const shown = [0, 9, 10, 20, 21].filter((frame) => isPaintedAt({ ...stroke, ...changes }, frame))
  expect(shown).toEqual(seen)
})
