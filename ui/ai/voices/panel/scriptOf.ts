import type { CastEntity } from '@/common/voices'
import type { ScriptLine } from '@/making/voices'

const ROLE = /^([\p{L}][\p{L}\p{N} .'-]{0,30}):\s+(.+)$/u

/** Lines of a text; "Anna: Guten Tag." gives a role its words. */
export function scriptOf(text: string): { lines: ScriptLine[]; roles: CastEntity[] } {
  const roles = new Map<string, CastEntity>()
  const rows = text.split('\n').filter((row) => row.trim())
  const lines = rows.map((row, index): ScriptLine => {
    const [, name, words] = ROLE.exec(row.trim()) ?? []
    const id = `${index + 1}`
    if (!name || !words || /^(erzähler|sprecher|narrator)/i.test(name))
      return { id, text: words ?? row.trim() }
    const speaker = name.toLowerCase()
    roles.set(speaker, { id: speaker, kind: 'character' })
    return { id, text: words, speaker }
  })
  return { lines, roles: [...roles.values()] }
}
