import { expect, test } from 'vitest'
import type { ExportProgressEvent } from '@/common/export'
import { progressSink } from './progress'

test('why the bar of a film stands still is told as long as it does', () => {
  const told: ExportProgressEvent[] = []
  const { write } = progressSink('film', (message) => told.push(message))
  for (const frame of [50, 80, 20, 60, 90]) write({ event: 'progress', frame, total: 100 })
  const isAgain = told.slice(1).map(({ status }) => status.includes('noch einmal'))
  expect(isAgain).toEqual([false, false, true, true, false])
  expect(told.slice(-3).map(({ percent }) => percent)).toEqual([78, 78, 86])
})
