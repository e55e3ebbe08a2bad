/*
 * Checks four shapes of error: a code behind a store's name, a browser's TypeError, a bare code,
 * and an error with none.
 */
import { expect, test } from 'vitest'
import { cloudReason } from './inWords'

test.each([
  [{ code: 'storage/retry-limit-exceeded', message: 'Max retry time' }, 'nicht erreichbar'],
  [new TypeError('Failed to fetch'), 'nicht erreichbar'],
  [{ code: 'permission-denied' }, 'erlaubt das nicht'],
  [new Error('Firebase Storage: an unknown error'), 'Versuche es später'],
])('what the cloud refuses is said in words: %o', (error, words) => {
  expect(cloudReason(error)).toContain(words)
})
