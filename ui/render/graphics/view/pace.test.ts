import { expect, test } from 'vitest'
import { BlurPace } from './pace'

test('slow pictures get fewer moments, as many as there is time for, and all of them again later', () => {
  const pace = new BlurPace()
  expect(pace.limit).toBeUndefined()
  pace.took(80)
  expect(pace.limit).toBe(3)
  pace.took(900, 3)
  expect(pace.limit).toBe(2)
  pace.took(2, 2)
  expect(pace.limit).toBeUndefined()
})
