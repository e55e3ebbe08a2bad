import { inWords } from '@/common/reasons'
import type { CastEntity } from '@/common/voices'
import type { ScriptLine } from '@/making/voices'

/** "Opa (lacht): Na so was." */
const ROLE = /^([\p{L}][\p{L}\p{N} .'-]{0,30}?)\s*(?:\(([^()]{1,60})\))?\s*:\s+(.+)$/u

/** Lines of a text; "Anna: Guten Tag." gives a role its words, and what stands in brackets is how she says them. */
export function scriptOf(text: string): { lines: ScriptLine[]; roles: CastEntity[] } {
  const roles = new Map<string, CastEntity>()
  const rows = text.split('\n').filter((row) => row.trim())
  const lines = rows.map((row, index): ScriptLine => {
    const [, name, delivery, words] = ROLE.exec(row.trim()) ?? []
    const id = `${index + 1}`
    const way = delivery && { delivery }
    if (!name || !words || /^(erzähler|sprecher|narrator)/i.test(name))
      return { id, text: words ?? row.trim(), ...way }
    const speaker = name.toLowerCase()
    roles.set(speaker, { id: speaker, kind: 'character' })
    return { id, text: words, speaker, ...way }
  })
  return { lines, roles: [...roles.values()] }
}

/** Engines put the kind of their failure first. */
const plain = (error: string) => inWords(error.replace(/^[A-Za-z_.]*(Error|Exception):\s*/, ''))

/** Which lines were not spoken, and why; and that the others are there. */
export function failedLines(failures: readonly { lineId: string; error: string }[], text: string): string {
  const { lines } = scriptOf(text)
  const told = failures.map(({ lineId, error }) => {
    const words = lines.find(({ id }) => id === lineId)?.text ?? ''
    return `Zeile ${lineId} („${words.length > 40 ? `${words.slice(0, 38)}…` : words}“): ${plain(error)}`
  })
  return `Die Aufnahme liegt bei den Medien, aber nicht alles ist gesprochen. ${told.join(' ')}`
}
