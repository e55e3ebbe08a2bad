/*
 * Checks the sentences that describeProviderState makes from a provider's name and state,
 * including none for a working provider.
 */
import { expect, test } from 'vitest'
import { describeProviderState } from '.'

test.each([
  ['openai', undefined, 'OpenAI: kein API-Key.'],
  ['openai', { ok: true }, ''],
  ['elevenlabs', { ok: false, reason: 'Kontingent aufgebraucht' }, 'ElevenLabs: Kontingent aufgebraucht'],
  [
    'piper',
    { ok: false, installable: true, approxBytes: 3.1e8 },
    'Piper (lokal): noch nicht eingerichtet (lädt etwa 0,3 GB).',
  ],
  ['piper', { ok: false }, 'Piper (lokal): nicht verfügbar'],
])('%s with %j says “%s”', (provider, state, text) => {
  // The size is rounded and written the German way: 3.1e8 bytes read as 0,3 GB.
  expect(describeProviderState(provider, state)).toBe(text)
})

test('a service that the computer diverts to itself says how to end that', () => {
  const state = { ok: false, faultCode: 'unreachable', reason: 'connect ECONNREFUSED 127.0.0.1:443' }
  expect(describeProviderState('openai', state)).toContain('/etc/hosts')
})
