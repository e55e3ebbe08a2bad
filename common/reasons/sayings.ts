/*
 * Matches the English that programs, browsers and servers produce to German sentences that say
 * what happened and often what to do. Most of it is the ordered table SAYINGS, where the first
 * fitting row decides, so causes stand above symptoms: "No space left on device" comes long before
 * the rows for a helper's exit code or signal. Patterns that must also pick out a program's name
 * are kept apart, each next to the function or sentence that belongs to it. Sentences shared with
 * system errors are fetched from the system tables while this module loads.
 */
import { NETWORK_REASONS, SYSTEM_REASONS } from './system'

/**
 * Called without a path, since the sentence names no file. The exclamation mark relies on ENOMEM
 * being a key of SYSTEM_REASONS; without that key the import itself would throw. Two rows use it:
 * plain memory errors and a helper ended by SIGKILL.
 */
const MEMORY = SYSTEM_REASONS.ENOMEM!()

/** The system only names a file that it does not find. */
export const LACKS_FFMPEG = /spawn \S*ff(mpeg|probe)\S* ENOENT|FFmpeg not (initialized|found)/
/**
 * Belongs to LACKS_FFMPEG, which must be tried before NOT_STARTED: "spawn ffmpeg ENOENT" fits
 * both, and the general one would lose the install command.
 */
export const NO_FFMPEG =
  'FFmpeg fehlt. Installiere es, zum Beispiel mit „sudo apt install ffmpeg“, und versuche es noch einmal.'

/** A helper program that is not there. */
export const NOT_STARTED = /spawn (.+) ENOENT/
/**
 * Expects what NOT_STARTED captured, which may be a full path. Splitting at both kinds of slash
 * keeps the last piece: "/usr/bin/python3" becomes "python3", and a bare name stays whole.
 */
export const programMissing = (program: string) =>
  `Das Programm „${program.split(/[\\/]/).at(-1)}“ fehlt. Installiere es und versuche es noch einmal.`

/** One that is there, but not as a program. */
export const NOT_ALLOWED = /spawn (.+) E(ACCES|PERM)\b/
/**
 * Takes the capture of NOT_ALLOWED, for EACCES as well as EPERM, and shortens it in the same way:
 * "/opt/blender" becomes "blender".
 */
export const programForbidden = (program: string) =>
  `Es fehlt die Berechtigung, das Programm „${program.split(/[\\/]/).at(-1)}“ zu starten.`

/**
 * The answer to 401 and 403 from the gateway. Its row has to stay above the general HTTP rows,
 * because "pro/edit returned 401" also fits the pattern for servers that refuse, whose sentence
 * says nothing about the key.
 */
export const GATEWAY_KEY =
  'Das Gateway nimmt den Schlüssel nicht an. Prüfe ihn in den Einstellungen unter „KI“.'
/**
 * Names address and key together because its pattern accepts any setting that starts with
 * VITE_MGW_ and does not look at which one is unset.
 */
export const GATEWAY_UNSET =
  'Dem Gateway fehlt seine Adresse oder sein Schlüssel. Trage beides in den Einstellungen unter „KI“ ein.'

/** How programs tell that a server refused with one of these codes, or what it said itself. */
const answered = (codes: string, said: string) =>
  new RegExp(
    `(failed:|returned|answered)( HTTP)? (${codes})\\b|^HTTP (${codes})( /|\\W*$|[\\w -]* (for|downloading) )|${said}`,
    'i',
  )

/** What programs, browsers and the host say to programmers, by the first that fits. */
export const SAYINGS: readonly (readonly [words: RegExp, reason: string])[] = [
  [
    /\bTimeoutError\b|aborted due to timeout|signal timed out|^timeout$|no (connection|answer|data) (within|for) [\d.]+ m?s/i,
    NETWORK_REASONS.ETIMEDOUT!(),
  ],
  [
    /\bAbortError\b|(operation|request|signal) (was|is) aborted|\bwas cancell?ed\b|^(cancell?ed|aborted)(\W*$|: | by | before )/i,
    'Abgebrochen.',
  ],
  [
    /no space left on device|not enough (free )?disk|\bdisk (is )?full\b|QuotaExceededError/i,
    SYSTEM_REASONS.ENOSPC!(),
  ],
  [/(permission|access) denied|NotAllowedError/i, 'Es fehlt die Berechtigung.'],
  [
    /failed to fetch|fetch failed|networkerror when|socket hang up|websocket connection|\bnet::\w+/i,
    NETWORK_REASONS.EHOSTUNREACH!(),
  ],
  [/(cuda|vram|gpu|hip|device)\b.*\bmemory|outofmemory/i, 'Der Speicher der Grafikkarte reicht nicht.'],
  [/out of memory|array buffer allocation/i, MEMORY],
  [
    /invalid data found|moov atom|the file can't be (read|decoded)|error (while|during) decoding|EncodingError|unable to decode|invalid \.\w+ file|(valid|unsupported) psd|invalid zip data|section exceeds file size/i,
    'Die Datei ist beschädigt oder hat ein Format, das sich nicht lesen lässt.',
  ],
  [/\bGateway 404\b/, 'Das Gateway hat davon nichts aufgehoben.'],
  [/(\/v1\/\S+ antwortete|\bGateway|(pro\/edit|reference-style) returned) 40[13]\b/, GATEWAY_KEY],
  [
    /(\/v1\/\S+ antwortete|\bGateway|(pro\/edit|reference-style) returned) (429|5\d\d)\b/,
    'Das Gateway ist gerade überlastet oder gestört. Versuche es später noch einmal.',
  ],
  [
    /(\/v1\/\S+ antwortete|(pro\/edit|reference-style) returned) \d/,
    'Das Gateway hat die Anfrage abgelehnt.',
  ],
  [
    /no such file or directory|there is no file \S/i,
    'Es fehlt eine Datei, die dafür gebraucht wird. Wurde sie verschoben?',
  ],
  [
    /Tesseract .*is missing/,
    'Die Texterkennung fehlt. Installiere sie, zum Beispiel mit „sudo apt install tesseract-ocr-deu“, und versuche es noch einmal.',
  ],
  [/the (file|clips) ha(s|ve) no sound/i, 'Darin ist kein Ton.'],
  [
    /neither picture nor sound|no frames in\b|ended without a frame/i,
    'Darin ist kein Bild, das sich lesen lässt.',
  ],
  [
    /not configured\. Configure/,
    'Dafür fehlt ein Schlüssel. Trage ihn in den Einstellungen unter „Stock Medien“ ein.',
  ],
  [
    /configure your .+ key/i,
    'Dafür fehlt ein Schlüssel. Trage ihn in den Einstellungen unter „API-Schlüssel“ ein.',
  ],
  [/VITE_MGW_\w+ not set/, GATEWAY_UNSET],
  [/over the gateway's .+ limit/, 'Das Video ist für das Gateway zu lang. Nimm ein kürzeres.'],
  [/^Download exceeds\b/, 'Die Datei ist zu groß, um sie herunterzuladen.'],
  [
    /\b(invalid|wrong|missing) api.?key\b|^(HTTP 40[13] \/|request failed \(40[13]\))/i,
    'Der Schlüssel wird nicht angenommen. Prüfe ihn in den Einstellungen.',
  ],
  [answered('40[123]', '^(unauthorized|forbidden)(\\W*$|: )'), 'Der Server gibt das nicht heraus.'],
  [answered('404|410', '^((project|job) )?not found\\W*$'), 'Der Server hat es nicht mehr.'],
  [
    answered('429|5\\d\\d', '^(request failed \\(5\\d\\d\\)|internal server error\\W*$)'),
    'Der Server ist gerade überlastet oder gestört. Versuche es später noch einmal.',
  ],
  [/agent loop exceeded/, 'Der Auftrag braucht zu viele Schritte. Teile ihn in kleinere.'],
  [/checksum (mismatch|differs)/i, 'Der Download kam beschädigt an. Versuche es noch einmal.'],
  [/no markers found/i, 'Der erste Clip hat keine Marker. Setze in jedem Clip einen an derselben Stelle.'],
  [/no timecode metadata/i, 'Der erste Clip hat keinen Timecode.'],
  [/timecode (must|contains)|invalid timecode/i, 'Der Timecode eines Clips lässt sich nicht lesen.'],
  [/no project is open/i, 'Es ist kein Projekt offen.'],
  [/the project is gone/i, 'Das Projekt liegt nicht mehr an seinem Ort.'],
  [/too many requests|rate limit/i, 'Der Server bekommt zu viele Anfragen.'],
  [/^(connection reset|broken pipe)(\W*$|: | by )/i, NETWORK_REASONS.ECONNRESET!()],
  [
    /too many redirects|answer is larger than|<(!doctype|html|head)\b/i,
    'Der Server antwortet anders als erwartet.',
  ],
  // How a helper program ended, where it said nothing that is known.
  [/\bkilled with signal SIGKILL/, MEMORY],
  [/\bkilled with signal/, 'Ein Hilfsprogramm ist abgestürzt. Versuche es noch einmal.'],
  [
    /\btimed out (after \d+ ?ms|hitting )|stopped responding/,
    'Das hat zu lange gedauert. Versuche es noch einmal.',
  ],
  [/ff(mpeg|probe)\S* exited (with|\d)/i, 'Die Datei ließ sich nicht verarbeiten.'],
  [/\bexited with code/, 'Ein Hilfsprogramm ist gescheitert. Versuche es noch einmal.'],
]
