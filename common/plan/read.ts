export const PLAN_KINDS = [
  'Format',
  'Clip',
  'Insert',
  'Sticker',
  'Sprecher',
  'Auf Box begrenzen',
  'Übergang',
  'Clip-Typ',
  'Spur',
  'Auto-Ducking',
  'Musik',
  'Sound',
  'Grafik',
  'Untertitel',
  'Ende',
  'Thumbnail',
  'Ausgabe',
] as const

export type PlanKind = (typeof PLAN_KINDS)[number] | 'clear track'

export interface PlanLine {
  /** As it was written, without the blanks around it. */
  raw: string
  /** Null for what is no line of a plan. */
  kind: PlanKind | null
  /** What stands in square brackets. */
  names: string[]
  rest: string
}

const CLEAR = /clear track\s*\[([^\]]+)\]/i
const LINE = new RegExp(
  `^(?:[-*•]\\s*)?(${PLAN_KINDS.join('|')})\\s*((?:\\[[^\\]]*\\]\\s*)*):\\s*(.*)$`,
  'iu',
)

function readLine(written: string): PlanLine {
  const raw = written.trim()
  const text = raw.normalize('NFC')
  const [, word, names = '', rest = ''] = LINE.exec(text) ?? []
  const kind = PLAN_KINDS.find((known) => known.toLowerCase() === word?.toLowerCase())
  if (kind)
    return { raw, kind, names: [...names.matchAll(/\[([^\]]*)\]/g)].map(([, name]) => name!.trim()), rest }
  const cleared = CLEAR.exec(text)?.[1]
  return cleared
    ? { raw, kind: 'clear track', names: [cleared.trim()], rest: '' }
    : { raw, kind: null, names: [], rest: text }
}

/** The lines of a plan. Empty ones and those behind a # are for people. */
export const readPlan = (text: string): PlanLine[] =>
  text
    .split(/\r\n?|\n/)
    .map(readLine)
    .filter(({ raw }) => raw !== '' && !raw.startsWith('#'))
