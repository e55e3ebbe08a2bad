import { diskCodeIn, SYSTEM_REASONS } from '@/common/reasons'

const FULL = 'Der Datenträger ist voll: Schaffe Platz und versuche es noch einmal.'
const FORBIDDEN =
  'Hier darf nichts gespeichert werden: Prüfe die Rechte des Ordners oder wähle einen anderen.'

/** Where there is more to say than for files that don't take as long to make. */
const OF_DISKS: Readonly<Record<string, string>> = {
  ENOSPC: FULL,
  EDQUOT: FULL,
  EACCES: FORBIDDEN,
  EROFS: FORBIDDEN,
  // FFmpeg says the same of a recording that breaks off at its begin.
  EIO: 'Die Datei ist beschädigt, oder ihr Datenträger antwortet nicht mehr richtig.',
}

const DAMAGED =
  /moov atom not found|Format not on whitelist|Invalid data found when processing input|could not find codec parameters|Invalid \w+ header/i

/** What FFmpeg's log means to someone who waits for a file, in one sentence; a disk's refusal has its code. */
export function causeIn(log: string): { words: string | null; code?: string } {
  const code = diskCodeIn(log)
  if (code) return { words: OF_DISKS[code] ?? SYSTEM_REASONS[code]!(), code }
  return { words: DAMAGED.test(log) ? 'Die Datei ist beschädigt oder hat ein unbekanntes Format.' : null }
}
