import { expect, test } from 'vitest'
import { croppedBox } from './boxes'

test('a cropped picture has a smaller box, whose middle is that of what is left', () => {
  const moves: number[][] = []
  const matrix = { translate: (...way: number[]) => moves.push(way) && 'moved' } as unknown as DOMMatrix
  const props = { cropLeft: 50, cropTop: 10, cropBottom: 40 }
  const whole = { width: 400, height: 200, matrix }
  expect(croppedBox(whole, { type: 'video', props })).toMatchObject({ width: 200, height: 100 })
  expect(moves[0]!.map(Math.round)).toEqual([100, -30])
  expect(croppedBox(whole, { type: 'text', props })).toBe(whole)
})
