const named = (path?: string): string => (path ? `„${path}“` : 'eine Datei')

const missing = (path?: string) =>
  `Es fehlt ${named(path)}. Wurde es verschoben oder ein Datenträger entfernt?`
const forbidden = (path?: string) => `Es fehlt die Berechtigung für ${named(path)}.`
const removed = () => 'Der Datenträger wurde entfernt.'

const away = () => 'Der Server ist nicht erreichbar.'
const offline = () => 'Es besteht keine Verbindung zum Netz.'
const broken = () => 'Die Verbindung ist abgebrochen.'

/** What the system's refusals mean for the person in front of it. */
export const SYSTEM_REASONS: Readonly<Record<string, (path?: string) => string>> = {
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
  ESTALE: () => 'Das Netzlaufwerk ist nicht mehr verbunden.',
  ENAMETOOLONG: () => 'Der Name ist zu lang für diesen Datenträger.',
  EMFILE: () => 'Es sind zu viele Dateien offen.',
  ENOMEM: () => 'Der Arbeitsspeicher reicht nicht.',
}

/** The same for connections. */
export const NETWORK_REASONS: Readonly<Record<string, () => string>> = {
  ECONNREFUSED: away,
  EHOSTUNREACH: away,
  ENOTFOUND: away,
  ENETUNREACH: offline,
  EAI_AGAIN: offline,
  ECONNRESET: broken,
  EPIPE: broken,
  ETIMEDOUT: () => 'Der Server hat nicht rechtzeitig geantwortet.',
}
