/*
 * Checks the pure helpers behind the account screens with tables of input and expected result:
 * registration faults, codes from pasted text and masked addresses.
 */
import { expect, it } from 'vitest'
import { maskEmail, pastedCode } from './screens/codeInput'
import { checkRegistration } from './screens/registration'

/**
 * Passes every check by itself, so each row below changes only the fields whose faults it expects.
 */
const form = { email: 'a@b.de', displayName: 'Ada', password: 'Geheim12', confirmation: 'Geheim12' }

it.each([
  [{}, {}],
  [{ email: 'a@b' }, { email: 'Please enter a valid email address' }],
  [
    { displayName: 'A', password: 'Kurz123', confirmation: 'x' },
    {
      displayName: 'Display name must be at least 2 characters',
      password: 'Password must be at least 8 characters',
      confirmation: 'Passwords do not match',
    },
  ],
  [
    { password: 'allesklein1', confirmation: 'allesklein1' },
    { password: 'Password must contain uppercase, lowercase, and a number' },
  ],
])('names all faults of a registration at once (%o)', (changes, faults) => {
  expect(checkRegistration({ ...form, ...changes })).toEqual(faults)
})

// Separators are dropped and a seventh digit is cut off; five digits are too few and give no code
// at all.
it.each([
  ['12-34 56', '123456'],
  ['1234567', '123456'],
  ['12345', undefined],
])('takes the code out of "%s"', (text, code) => expect(pastedCode(text)?.join('')).toBe(code))

// A name of one letter stays as it is, and an empty address stays empty.
it.each([
  ['anna@example.com', 'an***@example.com'],
  ['a@example.com', 'a@example.com'],
  ['', ''],
])('hides most of %s', (email, masked) => expect(maskEmail(email)).toBe(masked))
