/*
 * Checks with a faked `fetch` that a refused repeat keeps the code already shown, and that it
 * fails for an address without one.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { requestLocalCode, shownCode } from './localCodes'

afterEach(() => void vi.unstubAllGlobals())

test('whoever asks for a code again too soon goes on with the one that is there, if there is one', async () => {
  // Each call replaces the stub, so it sets the answer for the requests after it.
  const answers = (status: number, answer: object) =>
    vi.stubGlobal('fetch', async () => Response.json(answer, { status }))
  answers(200, { oobCode: '123456' })
  await requestLocalCode('PASSWORD_RESET', 'lena@example.com')
  answers(400, { error: { message: 'RESEND_TOO_SOON : Please wait a minute.' } })
  // Capitals and the trailing space don't matter: both spellings lead to the same stored code.
  await requestLocalCode('PASSWORD_RESET', 'Lena@example.com ')
  expect(shownCode('PASSWORD_RESET', 'lena@example.com')).toBe('123456')
  await expect(requestLocalCode('PASSWORD_RESET', 'mara@example.com')).rejects.toThrow(
    'Please wait a minute.',
  )
})
