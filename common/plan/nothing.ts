import { type PlanKind, planKind } from './kinds'
import type { PlanLine } from './read'

const NOTHING =
  /^"?(?:(?:nein|no|none|nichts|kein(?:e[nrs]?|s)?|ohne|aus|off|weg|stumm|mute|remove|delete|entfernen|löschen)(?![\p{L}\d])|[—-]$)"?\s*(.*)$/iu
/** "Spur [Music]: aus" mutes it, and a film without clips is no wish. */
const ALWAYS_MEANT = new Set<PlanKind>(['Clip', 'Spur'])
const CUT = /^(?:\p{L}+ )?(?:cut|schnitt)$/iu
/** Whatever follows a "no" there, they are not wanted. */
const NEVER_BY_WORDS = new Set<PlanKind>(['Untertitel', 'Ende'])

/** "Musik: keine", "Sticker: none" wish for nothing; "Musik: ohne Gesang" does. */
export function isNothing({ kind, rest }: PlanLine & { kind: PlanKind }): boolean {
  if (kind === 'Übergang' && CUT.test(rest)) return true
  const [all, what = ''] = NOTHING.exec(rest) ?? []
  if (all === undefined || ALWAYS_MEANT.has(kind)) return false
  const words = [kind, ...planKind(kind).words].map((word) => word.toLowerCase())
  return what === '' || NEVER_BY_WORDS.has(kind) || words.some((word) => what.toLowerCase().startsWith(word))
}
