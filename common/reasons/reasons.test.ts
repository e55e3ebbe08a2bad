/*
 * Pins down the sentences that inWords and platformReason give for raw failures. The first table
 * also checks that the log receives the failure itself. The later ones check that finished German
 * text passes through untouched, that whatever surrounds a failure survives, and that technical
 * codes drop out. Most expectations rest on wording in the neighbouring tables of reasons, so a
 * changed sentence there has to be changed here too.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { inWords, platformReason } from '.'

/**
 * Shared by all tests and called in place of console.warn, so it records what would have been
 * logged and keeps the test output quiet.
 */
const told = vi.fn()
// The void matters: the chain yields the spy, which is itself a function, and vitest runs a
// function returned from beforeEach as clean-up after the test.
beforeEach(() => void vi.spyOn(console, 'warn').mockImplementation(told))
// Gives console.warn back its real behaviour, so that each test starts by spying on it afresh.
afterEach(() => void vi.restoreAllMocks())

/**
 * The start of the general sentence, for failures that mean nothing to a user. The anchor also
 * proves that no English text is left in front of it.
 */
const SOMETHING = /^Im Programm ist etwas schiefgegangen/

// Each row pairs a failure with the sentence expected. Failures may be strings, error objects or
// undefined. A German lead-in such as "Export fehlgeschlagen:" has to survive, while the part
// behind it is replaced. Several rows hold two clues and fix which one wins: "FFmpeg was
// cancelled, killed with signal SIGKILL" is a cancellation and not a lack of memory, "exited with
// code 1" with "No space left on device" is a full disk, and ENOSPC beats the EBUSY that stands
// before it in the same message.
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
    'Export fehlgeschlagen: ffmpeg 8: Option not found',
    /^Export fehlgeschlagen: Im Programm ist etwas schief/,
  ],
  ['Export fehlgeschlagen: spawn ffmpeg ENOENT', /^Export fehlgeschlagen: FFmpeg fehlt\./],
  [
    'Der Clip konnte nicht umgekehrt werden: FFmpeg was killed with signal SIGKILL',
    /^Der Clip konnte nicht umgekehrt werden: Der Arbeitsspeicher reicht nicht\. Schließe/,
  ],
  ['FFmpeg exited with code 187: [libx264 @ 0x55] bad: x\n\nno', /^Die Datei ließ sich nicht verarbeiten\.$/],
  ['ffmpeg exited with code 1: av_interleaved: No space left on device', /^Der Datenträger ist voll\.$/],
  ['FFmpeg was cancelled, killed with signal SIGKILL', /^Abgebrochen\.$/],
  ['VDM2 stage "faces" stopped responding — no output for 7 minutes.', /^Das hat zu lange gedauert\./],
  ["Server response wasn't JSON: oops. First 200 chars: oops", SOMETHING],
  ['yt-dlp timed out after 60000ms', /^Das hat zu lange gedauert\./],
  [
    'Traceback (most recent call last):\n  File "/x/y.py", line 3\nModuleNotFoundError: No module named torch',
    SOMETHING,
  ],
  ['Gateway: <!doctype html><p>Bad gateway', /^Gateway: Der Server antwortet anders als erwartet\.$/],
  ['Blender: RuntimeError: bad node tree', /^Blender: Im Programm ist etwas schief/],
  [
    'Der Ton wurde nicht gelesen: The file has no sound',
    /^Der Ton wurde nicht gelesen: Darin ist kein Ton\.$/,
  ],
  ['spawn /usr/bin/python3 ENOENT', /^Das Programm „python3“ fehlt\. Installiere es/],
  ['spawn /opt/blender EACCES', /^Es fehlt die Berechtigung, das Programm „blender“ zu starten\.$/],
  ['ENOENT: no such file or directory', /^Es fehlt eine Datei\. Wurde sie verschoben/],
  [
    'Pexels API key not configured. Configure API key in Settings',
    /^Dafür fehlt ein Schlüssel\. Trage ihn in den Einstellungen unter „Stock Medien“ ein/,
  ],
  ["The file can't be decoded: no frame", /^Die Datei ist beschädigt/],
  ['Vorlage.mogrt wurde nicht importiert: invalid zip data', /importiert: Die Datei ist beschädigt/],
  ['Flyer.psd wurde nicht importiert: Section exceeds file size', /importiert: Die Datei ist beschädigt/],
  ['There is no file /f/a.mp4', /^Es fehlt eine Datei/],
  [
    'Tesseract with its German data is missing (Debian: tesseract-ocr-deu)',
    /^Die Texterkennung fehlt\. Installiere sie/,
  ],
  ['Verbindung fehlgeschlagen (HTTP 401): Invalid API key', /Der Schlüssel wird nicht angenommen\./],
  ['Import fehlgeschlagen: HTTP 500 /v1/jobs/3', /^Import fehlgeschlagen: Der Server ist gerade überlastet/],
  [
    'Projektarchiv nicht verwendbar: Not Found. Das Projekt enthält nur das fertige Video.',
    /^Projektarchiv nicht verwendbar: Der Server hat es nicht mehr\. Das Projekt/,
  ],
  ['HTTP 403 downloading https://a.example/b.mp4', /^Der Server gibt das nicht heraus\.$/],
  ['Download failed: HTTP 503', /^Der Server ist gerade überlastet/],
  [
    'Analyse einrichten fehlgeschlagen: HTTP 503 Service Unavailable for https://a.example/b.gguf',
    /^Analyse einrichten fehlgeschlagen: Der Server ist gerade überlastet/,
  ],
  ['HTTP 404 Not Found for https://a.example/b.gguf', /^Der Server hat es nicht mehr\.$/],
  ['HTTP 403', /^Der Server gibt das nicht heraus\.$/],
  ['Download failed: 404', /^Der Server hat es nicht mehr\.$/],
  ['reference-style returned 502: Bad gateway', /^Das Gateway ist gerade überlastet/],
  ['pro/edit returned 401: {"detail":"Invalid key"}', /^Das Gateway nimmt den Schlüssel nicht an\./],
  [
    'Freistellen fehlgeschlagen: /v1/pro/cutout antwortete 502: {"detail":"Bad gateway"}',
    /^Freistellen fehlgeschlagen: Das Gateway ist gerade überlastet/,
  ],
  ['/v1/pro/tts antwortete 422: no text', /^Das Gateway hat die Anfrage abgelehnt\.$/],
  ['Gateway 401: Invalid key', /^Das Gateway nimmt den Schlüssel nicht an\./],
  ['VITE_MGW_API_KEY not set', /^Dem Gateway fehlt seine Adresse oder sein Schlüssel\. Trage/],
  [
    "target_analysis is 61.2 MB, over the gateway's 50 MB limit. Shorten the clip or use a lighter preset.",
    /^Das Video ist für das Gateway zu lang\./,
  ],
  ['Import fehlgeschlagen: Download exceeds 500MB limit', /^Import fehlgeschlagen: Die Datei ist zu groß/],
  [
    'Sync fehlgeschlagen: No markers found for reference clip "clip_7"',
    /^Sync fehlgeschlagen: Der erste Clip hat keine Marker\./,
  ],
  [
    'Grafik: The canvas could not be drawn. Try again.',
    /^Grafik: Im Programm ist etwas schiefgegangen[^E]*hilft\.$/,
  ],
  ['Das Bild konnte nicht gelesen werden: no picture at 3 s', /^Das Bild konnte.+: Im Programm ist etwas/],
  ['Uncaught Error: image x did not load', SOMETHING],
  ["EINVAL: invalid argument, open '/f/a.mp4'", SOMETHING],
  [
    'Speichern fehlgeschlagen: Failed to write C:\\Filme\\No. 1: Meer (neu)\\timeline.json after 5 rename attempts (EPERM) and direct-write fallback (EBUSY) — destination is held by another process (antivirus scan, cloud-sync placeholder, or another editor)',
    /^Speichern fehlgeschlagen: Ein anderes Programm benutzt „timeline\.json“, etwa ein Virenscanner/,
  ],
  [
    'Failed to write /f/t.json after 5 rename attempts (EBUSY) and direct-write fallback (ENOSPC) — destination is held by another process (antivirus scan)',
    /^Der Datenträger ist voll\.$/,
  ],
  [new DOMException('Unable to decode audio data', 'EncodingError'), /^Die Datei ist beschädigt/],
  [new TypeError('Failed to fetch'), /^Der Server ist nicht erreichbar\.$/],
  [new TypeError("Cannot read properties of undefined (reading 'id')"), SOMETHING],
  [
    "„Access denied“ wurde nicht kopiert: ENOENT: no such file or directory, open '/f/Ada's schöne „Tage“.mp4'",
    /^„Access denied“ wurde nicht kopiert: Es fehlt „\/f\/Ada's schöne „Tage“\.mp4“\./,
  ],
  ['HTTP 404 downloading https://a.example/x.mp4', /^Der Server hat es nicht mehr\.$/],
  ['ffmpeg exited 1: [libx264 @ 0x55] bad', /^Die Datei ließ sich nicht verarbeiten\.$/],
  [
    'Der Clip wurde nicht gespeichert: could not write it (Permission denied)',
    /^Der Clip wurde nicht gespeichert: Es fehlt die Berechtigung\.$/,
  ],
  ['undefined', SOMETHING],
  [undefined, SOMETHING],
])('%s is put into words, and the log keeps it', (failure, words) => {
  // toHaveBeenCalledWith is content with any recorded call, so calls left from an earlier row must
  // go before this row's failure is put into words.
  told.mockClear()
  expect(inWords(failure)).toMatch(words)
  // The log has to get the whole failure as it came in, error objects included, because the
  // sentence shown drops paths, codes and exit numbers.
  expect(told).toHaveBeenCalledWith('[failure]', failure)
})

// These texts are already fit for people and must come back letter for letter. Many carry English
// titles or file names that look like failures: "Access denied.mp4", "Out of memory" or "fetch
// failed" inside quotation marks. A pattern in SAYINGS that is applied too widely shows up here
// first.
test.each([
  'Das Projekt ist schon offen.',
  'Es fehlt „/home/ada/The Best of/no name.mp4“. Wurde es verschoben?',
  'Noch nicht in der Cloud: Möwen.mp4',
  'Abgebrochen',
  'The Best of Ada.mp4: Darin ist kein Ton.',
  'Grafik: The Sound of Rain',
  'Diese Effekte oder Schriften konnten nicht gezeichnet werden und fehlen im Film: Edge of Light.',
  'Timeout (>5000 ms) — Host nicht erreichbar.',
  'Ollama antwortet nicht (HTTP 500)',
  'Ton fehlt für 2 Clip(s): The Sound of Rain, Broken Heart.mp4',
  "Ton fehlt für 2 Clip(s): You must not sleep.mp4, I can't.mp4. Das Ergebnis ist unvollständig.",
  'Im Film fehlen Medien, deren Datei nicht gefunden wurde: Access denied.mp4.',
  'Clip [A]: „The end is near“ bleibt stehen.',
  'Ton fehlt für 2 Clip(s): Forbidden City, Strand',
  'The Sound of Rain: nichts gefunden (YouTube)',
  'Forbidden City.mp4 wurde nicht importiert: Das Format ist unbekannt.',
  'Permission Denied (Cancelled).mp4: Darin ist kein Ton.',
  '„Teil 1: Out of memory“ bleibt in der Cloud.',
  'Eine wartende Anweisung konnte nicht laufen („Schreib: fetch failed“): Das Projekt ist nicht offen.',
])('%s stays as it is', (text) => expect(inWords(text)).toBe(text))

// Only the failure may change, not the German text on either side. In brackets the reason shrinks
// to its first sentence without the full stop, so "Das hat zu lange gedauert" stands there alone.
// A search without a match adds nothing to "nicht gefunden", so its reason and the colon vanish.
// In the last row the file name itself contains ". Es ist da", which must not be mistaken for the
// sentence that follows the failure.
test.each([
  [
    'Musik („Rain“) nicht gefunden: fetch failed — das Video bleibt ohne Musik.',
    'Musik („Rain“) nicht gefunden: Der Server ist nicht erreichbar — das Video bleibt ohne Musik.',
  ],
  [
    'Musik („Rain“) nicht gefunden: No track matched the search — das Video bleibt ohne Musik.',
    'Musik („Rain“) nicht gefunden — das Video bleibt ohne Musik.',
  ],
  [
    'Der neue Versuch ist gescheitert (Request timed out after 5000ms) — der vorige Clip bleibt.',
    'Der neue Versuch ist gescheitert (Das hat zu lange gedauert) — der vorige Clip bleibt.',
  ],
  [
    "Der Clip wurde nicht gespeichert: ENOSPC: no space left on device, open '/f/Das Meer. Es ist da.mp4'. Bis zum Schließen ist er noch da.",
    'Der Clip wurde nicht gespeichert: Der Datenträger ist voll. Bis zum Schließen ist er noch da.',
  ],
])('%s keeps what follows from the failure', (text, words) => expect(inWords(text)).toBe(words))

// The English lead-in goes, and the German sentence behind it needs no translation. With unknown
// English behind the same lead-in, the first table expects the general sentence.
test('an error that nobody caught says its words alone', () =>
  expect(inWords('Uncaught Error: Das Projekt ist schon offen.')).toBe('Das Projekt ist schon offen.'))

test('codes and quotes that only reports need are left out', () => {
  // The exit number and the English words give way to the reason inside the brackets. Its own full
  // stop is dropped there, so the text ends in a bracket and one stop.
  expect(inWords('Der Clip fehlt (ffmpeg 1: Invalid data found).')).toMatch(
    /^Der Clip fehlt \(Die Datei ist beschädigt.*lässt\)\.$/,
  )
  // ECONNREFUSED stands for the very sentence that precedes it, so the bracket disappears together
  // with the space before it.
  expect(inWords('Der Server ist nicht erreichbar (ECONNREFUSED).')).toBe('Der Server ist nicht erreichbar.')
})

// Status 400 yields no word of its own, so the text alone decides. The first two rows share
// invalid_grant and guard the order of REFUSALS: "expired or revoked" reaches the lapsed sign-in,
// "Bad proof" falls through to the app's credentials. The third is recognised by its code 10 and
// not by its message.
test.each([
  ['{"error":"invalid_grant","error_description":"Token has been expired or revoked."}', 'gilt nicht mehr'],
  ['{"error":"invalid_grant","error_description":"Bad proof"}', 'Zugangsdaten der Entwickler-App'],
  ['{"error":{"message":"Application does not have permission","code":10}}', 'das Posten nicht erlaubt'],
])('a platform that refuses a sign-in with %s', (said, words) =>
  expect(platformReason('YouTube', said, 400)).toContain(words),
)
