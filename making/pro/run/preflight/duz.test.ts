import { expect, test, vi } from 'vitest'
import { duzPreflight } from './duz'

const found = vi.hoisted(() => ({ diagnosis: {} as object }))
vi.mock('@/making/backends', () => ({
  probeGatewayDiagnose: async () => ({ reason: 'Grund.', needsDuz: false, ...found.diagnosis }),
}))

test.each([
  ['that only answers late', { code: 'unreachable', isLate: true }, false, null, 'ok'],
  ['that is away', { code: 'unreachable' }, false, 'Das Gateway ist nicht erreichbar.', 'blocked'],
  ['that is away, when the user sends again', { code: 'unreachable' }, true, null, 'override'],
  [
    'that refuses the key',
    { code: 'auth', reason: 'Gateway lehnt Auth ab (401) — VITE_MGW_API_KEY prüfen.' },
    true,
    'Das Gateway nimmt den Schlüssel nicht an. Prüfe ihn in den Einstellungen unter „KI“.',
    'skipped',
  ],
])('a gateway %s', async (_, diagnosis, override, refusal, stamp) => {
  found.diagnosis = diagnosis
  const { signal } = new AbortController()
  expect(await duzPreflight({ override, signal })).toMatchObject({ refusal, stamp, cards: [{}] })
})
