/*
 * Explains error codes of the operating system and the network in German. SYSTEM_REASONS holds
 * functions that take an optional path, so one entry serves both a known and an unknown file;
 * NETWORK_REASONS needs no path. Where a program's log holds only words, diskCodeIn finds the code
 * for them, and each code it can return is also a key of SYSTEM_REASONS.
 */
import { messageOf } from '@/common/basics'

/**
 * An empty path counts as none, so no empty quotation marks appear.
 */
const named = (path?: string): string => (path ? `„${path}“` : 'eine Datei')

/**
 * The pronoun follows the wording of named: "es" for a quoted path, "sie" for "eine Datei".
 */
const missing = (path?: string) =>
  `Es fehlt ${named(path)}. Wurde ${path ? 'es' : 'sie'} verschoben oder ein Datenträger entfernt?`
/** The folder says nothing to whoever looks for the program. */
const held = (path?: string) =>
  `Ein anderes Programm benutzt ${named(path?.split(/[\\/]/).at(-1))}, etwa ein Virenscanner oder ein Cloud-Ordner. Schließe es, dann versuche es noch einmal.`
const forbidden = (path?: string) => `Es fehlt die Berechtigung für ${named(path)}.`
const crowded = () => 'Es sind zu viele Dateien offen.'
const removed = () => 'Der Datenträger wurde entfernt.'
const unplugged = () => 'Das Netzlaufwerk ist nicht mehr verbunden.'

const away = () => 'Der Server ist nicht erreichbar.'
const offline = () => 'Es besteht keine Verbindung zum Netz.'
const broken = () => 'Die Verbindung ist abgebrochen.'

/** What the system's refusals mean for the person in front of it. */
export const SYSTEM_REASONS: Readonly<Record<string, (path?: string) => string>> = {
  // isDiskFull also recognises this sentence, so a new wording here needs a matching change there.
  ENOSPC: () => 'Der Datenträger ist voll.',
  EDQUOT: () => 'Dein Speicherplatz auf diesem Datenträger ist aufgebraucht.',
  EROFS: () => 'Der Datenträger ist schreibgeschützt.',
  EACCES: forbidden,
  EPERM: forbidden,
  ENOENT: missing,
  EEXIST: (path) => `Es gibt schon ${named(path)}.`,
  EISDIR: (path) => `Ein Ordner liegt, wo eine Datei hingehört: ${named(path)}.`,
  ENOTDIR: (path) => `Eine Datei liegt, wo ein Ordner hingehört: ${named(path)}.`,
  ELOOP: (path) => `Die Verknüpfung ${named(path)} führt im Kreis.`,
  EIO: () => 'Der Datenträger antwortet nicht mehr richtig.',
  ENODEV: removed,
  ENXIO: removed,
  ESTALE: unplugged,
  ENOTCONN: unplugged,
  ENAMETOOLONG: () => 'Der Name ist zu lang für diesen Datenträger.',
  EMFILE: crowded,
  ENFILE: crowded,
  ENOMEM: () => 'Der Arbeitsspeicher reicht nicht. Schließe andere Programme und versuche es noch einmal.',
  EBUSY: held,
  ETXTBSY: held,
  // Does without named, whose fallback "eine Datei" would be wrong for a folder. The space sits
  // inside the optional part, so leaving out the path leaves no double space.
  ENOTEMPTY: (path) => `Der Ordner ${path ? `„${path}“ ` : ''}ist nicht leer.`,
  EXDEV: (path) => `Auf einen anderen Datenträger lässt sich ${named(path)} nur kopieren, nicht verschieben.`,
  EFBIG: (path) =>
    `Für diesen Datenträger ist ${named(path)} zu groß: Mit FAT32 nimmt er nur Dateien bis 4 GB. Nimm einen anderen.`,
  EADDRINUSE: () => 'Ein anderes Programm belegt den Anschluss, der dafür gebraucht wird.',
}

/** Nothing more can be kept, whoever makes it. */
export const isDiskFull = (error: unknown): boolean =>
  /ENOSPC|No space left|Datenträger ist (voll|zu wenig Platz)/.test(messageOf(error))

/** How programs write the refusals of disks into their logs. */
const DISK_WORDS: Readonly<Record<string, RegExp>> = {
  ENOSPC: /No space left on device/,
  EDQUOT: /Disk quota exceeded/,
  EROFS: /Read-only file system/,
  EFBIG: /File too large/,
  ENAMETOOLONG: /File name too long/,
  EISDIR: /Is a directory/,
  EACCES: /Permission denied|Operation not permitted/,
  EIO: /Input\/output error|Remote I\/O error|i\/o error/,
  ENODEV: /No such device|No medium found/,
  ESTALE: /Stale file handle|Transport endpoint is not connected|Host is down/,
}

/**
 * With several matches the order of DISK_WORDS decides: a log with both "No space left on device"
 * and "Permission denied" gives ENOSPC. Without a match the result is undefined.
 */
export const diskCodeIn = (log: string): string | undefined =>
  Object.keys(DISK_WORDS).find((code) => DISK_WORDS[code]!.test(log))

/** The same for connections. */
export const NETWORK_REASONS: Readonly<Record<string, () => string>> = {
  ECONNREFUSED: away,
  EHOSTUNREACH: away,
  EHOSTDOWN: away,
  ENOTFOUND: away,
  ENETUNREACH: offline,
  EAI_AGAIN: offline,
  ECONNRESET: broken,
  EPIPE: broken,
  ETIMEDOUT: () => 'Der Server hat nicht rechtzeitig geantwortet.',
}
