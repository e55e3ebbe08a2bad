import { inWords } from '@/common/reasons'
import type { CastEntity } from '@/common/voices'
import type { ScriptLine } from '@/making/voices'

/** "Opa (lacht): Na so was." */
const LABELLED = /^([\p{L}][\p{L}\p{N} .'-]{0,30}?)\s*(?:\(([^()]{1,60})\))?\s*:\s+(.+)$/u
const NARRATOR = /^(erzähler|sprecher|narrator)/i

const rowsOf = (text: string): { text: string; label?: string; delivery?: string; words?: string }[] =>
  text.split('\n').flatMap((line) => {
    const row = line.trim()
    const [, label, delivery, words] = LABELLED.exec(row) ?? []
    return row ? [{ text: row, label, delivery, words }] : []
  })

const keyOf = (label: string) => label.toLowerCase()

/** What lines begin with that may be a role, "Anna:", or belong to the text, "Tipp:"; sure is who is told how to speak. */
export function labelsOf(text: string): { sure: string[]; unsure: string[]; repeated: string[] } {
  const labelled = rowsOf(text).filter(({ label }) => label && !NARRATOR.test(label))
  const sure = labelled.flatMap(({ label, delivery }) => (delivery ? keyOf(label!) : []))
  const others = labelled.map(({ label }) => label!).filter((label) => !sure.includes(keyOf(label)))
  const isFirst = (label: string, i: number) => others.findIndex((one) => keyOf(one) === keyOf(label)) === i
  const repeated = others.filter((label, i) => !isFirst(label, i) && !/\d/.test(label)).map(keyOf)
  return { sure: [...new Set(sure)], unsure: others.filter(isFirst), repeated }
}

/** Lines of a text; "Anna: Guten Tag." gives a role its words, and what stands in brackets is how she says them. */
export function scriptOf(
  text: string,
  speakers: readonly string[],
): { lines: ScriptLine[]; roles: CastEntity[] } {
  const lines = rowsOf(text).map(({ text, label = '', delivery, words }, index): ScriptLine => {
    const id = `${index + 1}`
    const way = delivery && { delivery }
    if (NARRATOR.test(label)) return { id, text: words, ...way }
    const speaker = keyOf(label)
    return speakers.includes(speaker) ? { id, text: words, speaker, ...way } : { id, text }
  })
  return { lines, roles: speakers.map((id) => ({ id, kind: 'character' })) }
}

/** Engines put the kind of their failure first. */
const plain = (error: string) => inWords(error.replace(/^[A-Za-z_.]*(Error|Exception):\s*/, ''))

export interface FailedLine {
  lineId: string
  text: string
  error: string
}

/** Which lines were not spoken, and why; and that the others are there. */
export function failedLines(failures: readonly FailedLine[]): string {
  const told = failures.map(
    ({ lineId, text, error }) =>
      `Zeile ${lineId} („${text.length > 40 ? `${text.slice(0, 38)}…` : text}“): ${plain(error)}`,
  )
  return `Die Aufnahme liegt bei den Medien, aber nicht alles ist gesprochen. ${told.join(' ')}`
}
