import { messageOf } from '@/common/basics'
import { LACKS_FFMPEG, NO_FFMPEG, SAYINGS } from './sayings'
import { NETWORK_REASONS, SYSTEM_REASONS } from './system'

export { NO_FFMPEG } from './sayings'
export { SYSTEM_REASONS } from './system'

const OTHERWISE =
  'Im Programm ist etwas schiefgegangen. Versuche es noch einmal, und starte es neu, wenn das nicht hilft.'

const CODES = [...Object.keys(SYSTEM_REASONS), ...Object.keys(NETWORK_REASONS)].join('|')
const CODE = new RegExp(`\\b(${CODES})\\b`)
/** Behind a sentence, for reports. */
const ADDED_CODE = new RegExp(` ?\\((${CODES})\\)`, 'g')
/** What only tells programmers something. */
const SLIP =
  /^(undefined|null|\[object Object\])$|\bffmpeg \d+: |\b(Type|Reference|Range|Syntax)Error\b|cannot (read|set) propert|(is not|isn't) (a function|defined|iterable|valid json)|unexpected (token|end of)/i

/** Where others may begin to speak. */
const BREAK = /(?<=: | — |[.!?] |\n)/

function reasonFor(raw: string): string | undefined {
  if (LACKS_FFMPEG.test(raw)) return NO_FFMPEG
  const path = /'([^']+)'/.exec(raw)?.[1]
  const code = CODE.exec(raw)?.[0] ?? ''
  if (Object.hasOwn(SYSTEM_REASONS, code)) return SYSTEM_REASONS[code]!(path)
  if (Object.hasOwn(NETWORK_REASONS, code)) return NETWORK_REASONS[code]!()
  return SAYINGS.find(([words]) => words.test(raw))?.[1] ?? (SLIP.test(raw) ? OTHERWISE : undefined)
}

/** A sentence of ours may quote others in brackets. */
const bracketsInWords = (text: string) =>
  text.replace(/(?<=\S) ?\(([^()]*)\)/g, (whole, inner: string) => {
    const reason = reasonFor(inner)
    if (!reason) return whole
    return reason === OTHERWISE ? '' : ` (${reason.replace(/\.$/, '')})`
  })

const logged = new Set<string>()
function logOnce(text: string, failure: unknown) {
  if (!logged.has(text)) console.warn('[failure]', failure)
  logged.add(text)
}

/**
 * Why something failed, for people: what this program says stays, what the system, the browser and other programs
 * say is put into words. Such a text often stands behind one of ours: "Speichern fehlgeschlagen: ENOSPC: no space
 * left on device, write".
 */
export function inWords(failure: unknown): string {
  const said = failure === undefined || failure === null ? '' : messageOf(failure).trim()
  const text = bracketsInWords(said.replace(ADDED_CODE, ''))
  const parts = text.split(BREAK)
  const at = text ? parts.findIndex(reasonFor) : 0
  if (at < 0) return text
  logOnce(said, failure)
  return parts.slice(0, at).join('') + (reasonFor(parts.slice(at).join('')) ?? OTHERWISE)
}
