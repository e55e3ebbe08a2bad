/*
 * Checks the small functions behind the settings without drawing the dialog: the words for faults
 * and warnings, the labels of shortcuts, and how amounts are written. One test goes further and
 * runs the cloud code against faked storage, to prove that both sides use the same names.
 */
import { expect, it, vi } from 'vitest'
import { formatEuro } from '@/common/basics'
import { DuzDashboardClientError } from '@/making/editing-backend'
import { loadCloud } from '@/making/generation'
import { recordedShortcut, shortcutLabel } from '..'
import { comfyWords } from './AiSection'
import { failureText } from './DuzBackendSection'
import { engineWarnings } from './LocalEnginesSection'
import { newPasswordFault } from './password'
import { SERVICE_KEY_ROWS } from './serviceKeys'
import { formatCount, formatStorageSize, formatUsageMonth } from './usageText'

// The first three rows each aim at one fault. „Neu1“ has both cases and a digit but is too short;
// „neues123“ has its eight characters but no capital. Null means that the password is accepted.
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
  // The meta key is written as „Strg“, and the letter appears as a capital.
  expect(shortcutLabel(recordedShortcut({ ...held, key: 'k', metaKey: true, altKey: true }))).toBe(
    'Strg+Alt+K',
  )
  expect(shortcutLabel(null)).toBe('')
})

// Known status codes replace what the backend said with words of their own. Status 0 stands for no
// HTTP answer, so the number is left out and the message itself is shown.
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
  // The tag in „schnitt:7b“ does not stop it from counting as the wanted model, so ComfyUI is the
  // only one complained about.
  const engines = { duz: true, image: true, video: false, comfyUrl: '' }
  expect(engineWarnings(engines, check)).toEqual(['ComfyUI antwortet nicht unter http://127.0.0.1:8188.'])
  // „schnitter“ merely begins with the same letters and must not count. With the image model off,
  // ComfyUI has no say and the Ollama warning stands alone.
  const missing = { ...check, ollama: { ...check.ollama, models: ['schnitter'] } }
  expect(engineWarnings({ ...engines, image: false }, missing)[0]).toContain('ollama pull schnitt')
})

it.each([
  ['on a PC that is away', false, 'Der PC antwortet nicht.'],
  ['that somebody looks after elsewhere', true, 'ComfyUI antwortet nicht unter http://mein-pc:8188.'],
])('a generation server %s is told by the reason alone', (_, installed, error) => {
  // The error is passed on unchanged, whether or not the server is installed on this device.
  expect(comfyWords({ running: false, installed, error })).toBe(error)
})

it('what Cloudinary was told wrong can be mended in the settings', async () => {
  // Each id is given its own label as the stored value, so the config shows which settings rows it
  // was read from. Should an id differ between the settings and the cloud code, the label would
  // not come back.
  const typed = new Map(SERVICE_KEY_ROWS.map(({ id, label }) => [id, label]))
  vi.stubGlobal('localStorage', { getItem: (id: string) => typed.get(id) ?? null })
  const { cloudinary } = await loadCloud()
  // Runs on failure too, so the faked localStorage does not leak into other tests.
  const config = await cloudinary.cloudinaryConfig().finally(vi.unstubAllGlobals)
  expect([config.cloudName, config.uploadPreset]).toEqual([
    'Cloudinary: Cloud-Name',
    'Cloudinary: Upload-Preset',
  ])
})

it('writes amounts as people here read them', () => {
  // Less than a cent, but not nothing, must not look like zero: 0.004 becomes „< 0,01 €“, while 0
  // stays „0,00 €“.
  expect([0.004, 0, 12.5].map(formatEuro)).toEqual(['< 0,01 €', '0,00 €', '12,50 €'])
  expect([5 * 1024 ** 3, 300.5 * 1024 ** 2, 12_288].map(formatStorageSize)).toEqual([
    '5,00 GB',
    '300,5 MB',
    '12 KB',
  ])
  expect(formatCount(50_000)).toBe('50.000')
  // There is no month 13, so the text comes back as it was given.
  expect([formatUsageMonth('2026-03'), formatUsageMonth('2026-13')]).toEqual(['März 2026', '2026-13'])
})
