/** What FFmpeg's log says, and what that means to someone who waits for a file. */
const CAUSES: readonly [RegExp, string][] = [
  [
    /No space left on device|Disk quota exceeded/,
    'Der Datenträger ist voll: Schaffe Platz und versuche es noch einmal.',
  ],
  [
    /Permission denied|Operation not permitted|Read-only file system/,
    'Hier darf nichts gespeichert werden: Prüfe die Rechte des Ordners oder wähle einen anderen.',
  ],
  [
    /moov atom not found|Format not on whitelist|Invalid data found when processing input|could not find codec parameters|Invalid \w+ header/i,
    'Die Datei ist beschädigt oder hat ein unbekanntes Format.',
  ],
]

/** One sentence for a failure that has a known cause; null for all others. */
export const causeInWords = (log: string): string | null =>
  CAUSES.find(([pattern]) => pattern.test(log))?.[1] ?? null
