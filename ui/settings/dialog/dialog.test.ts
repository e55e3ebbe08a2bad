import { expect, it } from 'vitest'
import { DuzDashboardClientError } from '@/making/editing-backend'
import { recordedShortcut, shortcutLabel } from '..'
import { failureText } from './DuzBackendSection'
import { engineWarnings } from './LocalEnginesSection'
import { newPasswordFault } from './password'
import { formatCount, formatEuro, formatStorageSize, formatUsageMonth } from './usageText'

it.each([
  ['Neu12345', 'Neu1234', 'Passwörter stimmen nicht überein'],
  ['Neu1', 'Neu1', 'Passwort muss mindestens 8 Zeichen lang sein'],
  ['neues123', 'neues123', 'Passwort braucht Groß-/Kleinbuchstaben und eine Zahl'],
  ['Neues123', 'Neues123', null],
])('judges the new password %s', (next, repeated, fault) => {
  expect(newPasswordFault(next, repeated)).toBe(fault)
})

it('records keys as they are pressed, and none for a modifier alone', () => {
  const held = { ctrlKey: false, metaKey: false, shiftKey: false, altKey: false }
  expect(recordedShortcut({ ...held, key: 'Shift', shiftKey: true })).toBeNull()
  expect(shortcutLabel(recordedShortcut({ ...held, key: 'k', metaKey: true, altKey: true }))).toBe(
    'Strg+Alt+K',
  )
  expect(shortcutLabel(null)).toBe('')
})

it.each([
  [401, 'Unknown key', 'Verbindung fehlgeschlagen (HTTP 401): Das Backend nimmt den Schlüssel nicht an.'],
  [404, 'Not Found', 'Verbindung fehlgeschlagen (HTTP 404): Unter dieser Adresse antwortet etwas anderes.'],
  [0, 'Es antwortet nicht.', 'Verbindung fehlgeschlagen: Es antwortet nicht.'],
])('an editing backend that answers %i is told in words', (status, said, text) =>
  expect(failureText(new DuzDashboardClientError(said, 'HTTP', status))).toBe(text),
)

it('tells why models of this device will not run', () => {
  const check = {
    ollama: { running: true, models: ['schnitt:7b'], wanted: 'schnitt' },
    comfy: { running: false, url: 'http://127.0.0.1:8188' },
  }
  const engines = { duz: true, image: true, video: false, comfyUrl: '' }
  expect(engineWarnings(engines, check)).toEqual(['ComfyUI antwortet nicht unter http://127.0.0.1:8188.'])
  const missing = { ...check, ollama: { ...check.ollama, models: ['schnitter'] } }
  expect(engineWarnings({ ...engines, image: false }, missing)[0]).toContain('ollama pull schnitt')
})

it('writes amounts as people here read them', () => {
  expect([0.004, 0, 12.5].map(formatEuro)).toEqual(['< 0,01 €', '0,00 €', '12,50 €'])
  expect([5 * 1024 ** 3, 300.5 * 1024 ** 2, 12_288].map(formatStorageSize)).toEqual([
    '5,00 GB',
    '300,5 MB',
    '12 KB',
  ])
  expect(formatCount(50_000)).toBe('50.000')
  expect([formatUsageMonth('2026-03'), formatUsageMonth('2026-13')]).toEqual(['März 2026', '2026-13'])
})
