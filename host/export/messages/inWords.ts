import { dirname, join, parse } from 'node:path'
import { diskCodeIn } from '@/common/reasons'
import { codeOf, messageOf } from '@/host/ground'
import { KILLED } from '@/host/ground/process'
import { ShownError } from './failures'

interface Refusal {
  codes: readonly string[]
  /** `said` may name the file that was refused. */
  sentence(folder: string, said: string): string
}

export const TOO_LARGE =
  'Der Film wird größer als 4 GB, und so große Dateien nimmt dieser Datenträger nicht: Speichere ihn auf einem anderen oder exportiere ihn in zwei Teilen.'

/** Why a place takes no film, and what helps. */
const REFUSALS: readonly Refusal[] = [
  {
    codes: ['ENOSPC', 'EDQUOT'],
    sentence: () => 'Der Datenträger ist voll: Schaffe Platz und versuche es noch einmal.',
  },
  {
    codes: [KILLED],
    sentence: () =>
      'Der Arbeitsspeicher reicht nicht für diesen Film: Schließe andere Programme und exportiere noch einmal.',
  },
  {
    codes: ['EFBIG'],
    sentence: () => TOO_LARGE,
  },
  {
    codes: ['EROFS'],
    sentence: (folder) =>
      `„${folder}“ liegt auf einem schreibgeschützten Datenträger: Wähle einen anderen Ordner.`,
  },
  {
    codes: ['ENAMETOOLONG'],
    sentence: () => 'Der Name des Films ist zu lang: Wähle einen kürzeren.',
  },
  {
    codes: ['EISDIR'],
    sentence: (folder) => `In „${folder}“ heißt schon ein Ordner so: Wähle einen anderen Namen.`,
  },
  {
    codes: ['EACCES', 'EPERM'],
    sentence: (folder) => `In „${folder}“ darfst du nichts speichern: Wähle einen anderen Ordner.`,
  },
  {
    codes: ['EIO', 'ENODEV', 'ENXIO', 'ESTALE', 'ENOTCONN', 'EHOSTDOWN'],
    sentence: (folder, said) =>
      /[\\/]\S/.test(said) && !said.includes(folder)
        ? 'Der Datenträger mit den Aufnahmen antwortet nicht mehr: Prüfe die Verbindung und exportiere noch einmal.'
        : `Der Datenträger von „${folder}“ antwortet nicht mehr: Prüfe die Verbindung oder wähle einen anderen.`,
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
    const said = [codeOf(cause), diskCodeIn(messageOf(cause))]
    const refusal = REFUSALS.find(({ codes }) => codes.some((code) => said.includes(code)))
    if (refusal) return refusal.sentence(dirname(outputPath), messageOf(cause))
    if (/^(ENOENT|ENOTDIR|EEXIST): .*, mkdir /.test(messageOf(cause)))
      return `Den Ordner „${dirname(outputPath)}“ gibt es nicht, und er lässt sich nicht anlegen: Wähle einen anderen.`
    if (hasLostItsFolder(messageOf(cause), outputPath))
      return `Den Ordner „${dirname(outputPath)}“ gibt es nicht mehr: Wähle einen anderen und exportiere noch einmal.`
  }
  return BY_STEP[codeOf(error) ?? ''] ?? OTHERWISE
}
