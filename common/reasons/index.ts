import { messageOf } from '@/common/basics'
import { SAYINGS, STATUS_REASONS } from './sayings'
import { NETWORK_REASONS, SYSTEM_REASONS } from './system'

export { SYSTEM_REASONS } from './system'

const OTHERWISE =
  'Im Programm ist etwas schiefgegangen. Versuche es noch einmal, und starte es neu, wenn das nicht hilft.'

const GERMAN =
  /[äöüß]|\b(nicht|kein|keine|keinen|ist|sind|wird|wurde|werden|kann|lässt|ein|eine|einen|der|das|dem|und|oder|mit|von|vom|zu|zum|zur|auf|aus|bei|beim|es|gibt|fehlt|fehlen|schon|noch|sich|dieser|dieses|abgebrochen|fehlgeschlagen|nur|ohne|nach|hier|du)\b/i
const ENGLISH =
  /\b(the|not|no|is|are|of|to|for|with|from|failed|failure|invalid|required|missing|unknown|cannot|could|unable|error|must|should|has|have|been|unexpected|undefined|null|denied|aborted|refused|unsupported|timeout|timed|large|needs|needed|requires|cancell?ed|wasn't|returned|answered|unavailable|unreadable|incomplete|redirects|request|response|idle|configure|exceeds?|exceeded|would|allowed|memory|device|while|too|already|without|than|only|there|nothing|ended|empty|exit|exited|spawn|ffmpeg|upstream|socket|fetch)\b/i
const CODES = [...Object.keys(SYSTEM_REASONS), ...Object.keys(NETWORK_REASONS), 'HPE_\\w+'].join('|')
const CODE = new RegExp(
  `\\b(${CODES}|HTTP \\d{3}|[A-Z]\\w*(Error|Exception)|net::\\w+|[a-z]+[A-Z]\\w*(?=:))\\b`,
)
/** Behind a sentence, for reports. */
const ADDED_CODE = new RegExp(` ?\\((${CODES})\\)`, 'g')
/** What somebody else has named may be in any language. */
const NAMES = /„[^“]*“|"[^"]*"|'[^']*'|(?:\/[^\s:]+){2,}|[^\s:]+\.[a-z]\w{1,3}\b/g

/** Where others may begin to speak. */
const BREAK = /(?<=: | — |[.!?] |\n)/

const isGerman = (text: string) => GERMAN.test(text.replace(NAMES, ''))
const isRaw = (text: string) => CODE.test(text) || ENGLISH.test(text.replace(NAMES, ''))

function reasonFor(raw: string): string | undefined {
  const path = /'([^']+)'/.exec(raw)?.[1]
  const code = CODE.exec(raw)?.[0] ?? ''
  if (Object.hasOwn(SYSTEM_REASONS, code)) return SYSTEM_REASONS[code]!(path)
  if (Object.hasOwn(NETWORK_REASONS, code)) return NETWORK_REASONS[code]!()
  const status = Number(/\b(?:HTTP|status|code|error|Fehler|answered|fetch)\W{1,3}(\d{3})\b/i.exec(raw)?.[1])
  const byStatus = STATUS_REASONS.find(([first]) => status >= first)
  return byStatus?.[1] ?? SAYINGS.find(([words]) => words.test(raw))?.[1]
}

/** A sentence of ours may quote others in brackets; names of files stay. */
const bracketsInWords = (text: string) =>
  text.replace(/ ?\(([^()]*)\)/g, (whole, inner: string, at: number) => {
    const isName = /\.\w{2,4}$/.test(inner) && !CODE.test(inner)
    const isOurs = isGerman(text.slice(0, at).split(BREAK).at(-1)!)
    if (!isOurs || isName || !isRaw(inner) || isGerman(inner)) return whole
    const reason = reasonFor(inner)
    return reason ? ` (${reason.replace(/\.$/, '')})` : ''
  })

const logged = new Set<string>()
function logOnce(text: string, failure: unknown) {
  if (!logged.has(text)) console.warn('[failure]', failure)
  logged.add(text)
}

/**
 * Why something failed, for people: sentences of ours stay, what others say is put into words. Such a text often
 * stands behind one of ours: "Speichern fehlgeschlagen: ENOSPC: no space left on device, write".
 */
export function inWords(failure: unknown): string {
  const said = failure === undefined || failure === null ? '' : messageOf(failure).trim()
  const text = said.replace(ADDED_CODE, '')
  const parts = bracketsInWords(text).split(BREAK)
  let kept = parts.length
  while (kept > 0 && !isGerman(parts[kept - 1]!)) kept--
  // A name may stand in front.
  while (kept < parts.length && !isRaw(parts[kept]!)) kept++
  if (text && kept === parts.length) return parts.join('')
  logOnce(said, failure)
  return (
    parts.slice(0, kept).join('') + (reasonFor(parts.slice(kept).join('')) ?? reasonFor(text) ?? OTHERWISE)
  )
}
