import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { inWords } from '.'

const told = vi.fn()
beforeEach(() => void vi.spyOn(console, 'warn').mockImplementation(told))
afterEach(() => void vi.restoreAllMocks())

const SOMETHING = /^Im Programm ist etwas schiefgegangen/

test.each([
  ["ENOSPC: no space left on device, write '/f/a.mp4'", /^Der Datenträger ist voll\.$/],
  [
    "Speichern fehlgeschlagen: EACCES: permission denied, open '/f/a.mp4'",
    /^Speichern fehlgeschlagen: Es fehlt die Berechtigung für „\/f\/a\.mp4“\.$/,
  ],
  [
    'Strand.mp4: ffmpeg 1: Invalid data found when processing input',
    /^Strand\.mp4: Die Datei ist beschädigt/,
  ],
  [
    'Das Sprachmodell: upstream HTTP 503: overloaded',
    /^Das Sprachmodell: Der Server hat gerade eine Störung/,
  ],
  ['Pexels API key not configured. Configure API key in Settings', /^Es fehlt ein gültiger Schlüssel/],
  ['Download fehlgeschlagen: Pexels API error: 429', /^Download fehlgeschlagen: Der Server bekommt zu viele/],
  [
    'ComfyUI-Job fehlgeschlagen: KSampler: would exceed device memory. (out of memory)',
    /: Der Speicher der Grafikkarte reicht nicht\.$/,
  ],
  ['cannot decode Möwen.mp4', /^Die Datei ist beschädigt/],
  [new TypeError('Failed to fetch'), /^Der Server ist nicht erreichbar\.$/],
  [new TypeError("Cannot read properties of undefined (reading 'id')"), SOMETHING],
  ['The host has closed the connection', /^Die Verbindung zum Programm war unterbrochen/],
  ['undefined', SOMETHING],
  [undefined, SOMETHING],
])('%s is put into words, and the log keeps it', (failure, words) => {
  told.mockClear()
  expect(inWords(failure)).toMatch(words)
  expect(told).toHaveBeenCalledWith('[failure]', failure)
})

test.each([
  'Das Projekt ist schon offen.',
  'Es fehlt „/home/ada/The Best of/no name.mp4“. Wurde es verschoben?',
  'Noch nicht in der Cloud: Möwen.mp4',
  'Abgebrochen',
])('%s stays as it is', (text) => expect(inWords(text)).toBe(text))

test('codes and quotes that only reports need are left out', () => {
  expect(inWords('Der Clip fehlt (ffmpeg 1: Invalid data found).')).toMatch(
    /^Der Clip fehlt \(Die Datei ist beschädigt.*lässt\)\.$/,
  )
  expect(inWords('Der Server ist nicht erreichbar (ECONNREFUSED).')).toBe('Der Server ist nicht erreichbar.')
})
