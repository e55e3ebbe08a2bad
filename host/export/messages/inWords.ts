import { dirname, join, parse } from 'node:path'
import { codeOf, messageOf } from '@/host/ground'
import { ShownError } from './failures'

interface Refusal {
  codes: readonly string[]
  /** How FFmpeg writes it into its log. */
  text: RegExp
  sentence(folder: string): string
}

/** Why a place takes no film, and what helps. */
const REFUSALS: readonly Refusal[] = [
  {
    codes: [],
    text: /^(ENOENT|ENOTDIR|EEXIST): .*, mkdir /,
    sentence: (folder) =>
      `Den Ordner „${folder}“ gibt es nicht, und er lässt sich nicht anlegen: Wähle einen anderen.`,
  },
  {
    codes: ['ENOSPC', 'EDQUOT'],
    text: /No space left on device|Disk quota exceeded/,
    sentence: () => 'Der Datenträger ist voll: Schaffe Platz oder speichere den Film an einem anderen Ort.',
  },
  {
    codes: ['EROFS'],
    text: /Read-only file system/,
    sentence: (folder) =>
      `„${folder}“ liegt auf einem schreibgeschützten Datenträger: Wähle einen anderen Ordner.`,
  },
  {
    codes: ['ENAMETOOLONG'],
    text: /File name too long/,
    sentence: () => 'Der Name des Films ist zu lang: Wähle einen kürzeren.',
  },
  {
    codes: ['EISDIR'],
    text: /Is a directory/,
    sentence: (folder) => `In „${folder}“ heißt schon ein Ordner so: Wähle einen anderen Namen.`,
  },
  {
    codes: ['EACCES', 'EPERM'],
    text: /Permission denied|Operation not permitted/,
    sentence: (folder) => `In „${folder}“ darfst du nichts speichern: Wähle einen anderen Ordner.`,
  },
  {
    codes: ['EIO', 'ENODEV', 'ENXIO', 'ESTALE'],
    text: /Input\/output error|No such device|Stale file handle/,
    sentence: (folder) =>
      `Der Datenträger von „${folder}“ antwortet nicht mehr: Prüfe die Verbindung oder wähle einen anderen.`,
  },
]

const BY_STEP: Readonly<Record<string, string>> = {
  MOUNT_FAILED: 'Schließe andere Programme und versuche es noch einmal.',
}
const OTHERWISE =
  'Der Film konnte nicht fertiggestellt werden: Versuche es noch einmal, und starte Zerquill neu, wenn das nicht hilft.'

/** Whether the film's own files can't be found: its folder went away while it was made. */
function hasLostItsFolder(text: string, outputPath: string) {
  const { dir, name } = parse(outputPath)
  return /no such file or directory/i.test(text) && text.includes(join(dir, name))
}

/** Why there is no film, in one sentence; all the rest is in the log. */
export function failureInWords(error: unknown, outputPath: string): string {
  for (let cause = error; cause instanceof Error; cause = cause.cause) {
    if (cause instanceof ShownError) return cause.message
    const code = codeOf(cause) ?? ''
    const refusal = REFUSALS.find(({ codes, text }) => codes.includes(code) || text.test(messageOf(cause)))
    if (refusal) return refusal.sentence(dirname(outputPath))
    if (hasLostItsFolder(messageOf(cause), outputPath))
      return `Den Ordner „${dirname(outputPath)}“ gibt es nicht mehr: Wähle einen anderen und exportiere noch einmal.`
  }
  return BY_STEP[codeOf(error) ?? ''] ?? OTHERWISE
}
