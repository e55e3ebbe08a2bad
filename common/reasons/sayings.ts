import { NETWORK_REASONS, SYSTEM_REASONS } from './system'

const AWAY = NETWORK_REASONS.EHOSTUNREACH!()
const TOO_LONG = 'Es hat zu lange gedauert. Versuche es noch einmal.'
const BROKEN_FILE = 'Die Datei ist beschädigt oder hat ein Format, das sich nicht lesen lässt.'
const STOPPED = 'Ein Teil des Programms hat aufgehört zu arbeiten. Versuche es noch einmal.'

/** By the status of a server's answer, from the highest. */
export const STATUS_REASONS: readonly (readonly [from: number, reason: string])[] = [
  [500, 'Der Server hat gerade eine Störung. Versuche es später noch einmal.'],
  [429, 'Der Server bekommt zu viele Anfragen. Versuche es gleich noch einmal.'],
  [413, 'Das ist dem Server zu groß.'],
  [409, 'Der Server nimmt das nicht an.'],
  [408, 'Der Server hat nicht rechtzeitig geantwortet.'],
  [405, 'Der Server nimmt das nicht an.'],
  [404, 'Das gibt es auf dem Server nicht.'],
  [401, 'Der Server verweigert den Zugang. Prüfe den Schlüssel in den Einstellungen.'],
  [400, 'Der Server nimmt das nicht an.'],
]

/** What programs, browsers, services and libraries say, by the first that fits. */
export const SAYINGS: readonly (readonly [words: RegExp, reason: string])[] = [
  [/\babort(ed)?\b|cancell?ed/i, 'Abgebrochen.'],
  [
    /api key|client id/i,
    'Es fehlt ein gültiger Schlüssel. Trage ihn in den Einstellungen unter „API-Schlüssel“ ein.',
  ],
  [/\.env|not configured|base url/i, 'Das ist noch nicht eingerichtet.'],
  [/rate limit|too many requests/i, STATUS_REASONS[1]![1]],
  [/no space left|QuotaExceededError/i, SYSTEM_REASONS.ENOSPC!()],
  [/quota|billing|credits?\b|balance/i, 'Das Guthaben bei diesem Dienst ist aufgebraucht.'],
  [/permission denied|access denied|NotAllowedError/i, 'Es fehlt die Berechtigung.'],
  [/failed to fetch|fetch failed|networkerror|^load failed|net::|socket hang up|websocket/i, AWAY],
  [/closed the connection/i, 'Die Verbindung zum Programm war unterbrochen. Versuche es noch einmal.'],
  [/time(d |-)?out|no (answer|data|connection) (within|for)|\b(stalled|idle)\b/i, TOO_LONG],
  [/(up|down)load failed/i, 'Die Übertragung ist fehlgeschlagen. Versuche es noch einmal.'],
  [/(cuda|vram|gpu|hip|device).*memory|outofmemory/i, 'Der Speicher der Grafikkarte reicht nicht.'],
  [/out of memory|allocation|array buffer/i, SYSTEM_REASONS.ENOMEM!()],
  [
    /returned|empty (response|image)|no video url/i,
    'Der Dienst hat kein Ergebnis geliefert. Versuche es noch einmal.',
  ],
  [
    /(generation|translation|upscale)\b.*failed/i,
    'Der Dienst hat den Auftrag nicht geschafft. Versuche es noch einmal.',
  ],
  [/webgl/i, 'Die Grafikausgabe dieses Computers kann das nicht.'],
  [/timecode/i, 'Ein Clip hat keinen lesbaren Timecode.'],
  [/no markers/i, 'Dem ersten Clip fehlt eine Marke.'],
  [/no sound|no audio/i, 'Die Datei hat keinen Ton.'],
  [/neither picture nor sound/i, 'Der Clip hat weder Bild noch Ton.'],
  [/no (video|pictures?|frames)\b/i, 'Die Datei hat kein Bild.'],
  [/too large|larger than|exceeds/i, 'Die Datei ist zu groß.'],
  [/already running/i, 'Das läuft schon.'],
  [/no project is open/i, 'Es ist kein Projekt offen.'],
  [/import failed|registered with the project/i, 'Die Datei ließ sich nicht ins Projekt aufnehmen.'],
  [
    /could not be started|spawn|not initialized/i,
    'Ein Programm, das dafür gebraucht wird, lässt sich nicht starten.',
  ],
  [/not running|has ended|has gone|crashed|given up/i, STOPPED],
  [
    /invalid data|moov atom|decod|demux|corrupt|damaged|unsupported|unreadable|(in|not a )valid \.?\w+ file/i,
    BROKEN_FILE,
  ],
  [/\bmodel\b.*(not found|not exist|unknown)|unknown model/i, 'Der Server kennt dieses Modell nicht.'],
  [/context (length|window|size)|too many tokens/i, 'Das ist zu viel Text für das Modell.'],
  [/no such file|is gone/i, 'Es fehlt eine Datei, die dafür gebraucht wird. Wurde sie verschoben?'],
  [/not found/i, 'Es fehlt etwas, das dafür gebraucht wird.'],
]
