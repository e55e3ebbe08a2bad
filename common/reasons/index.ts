import { messageOf } from '@/common/basics'
import { isEnglish, isEnglishFault, isGerman } from './foreign'
import {
  LACKS_FFMPEG,
  NO_FFMPEG,
  NOT_ALLOWED,
  NOT_STARTED,
  programForbidden,
  programMissing,
  SAYINGS,
} from './sayings'
import { diskCodeIn, NETWORK_REASONS, SYSTEM_REASONS } from './system'

export { isEnglish, isGerman } from './foreign'
export { gatewayReason } from './gateway'
export { platformReason } from './platforms'
export { NO_FFMPEG } from './sayings'
export { diskCodeIn, isDiskFull, SYSTEM_REASONS } from './system'

const OTHERWISE =
  'Im Programm ist etwas schiefgegangen. Versuche es noch einmal, und starte Zerquill neu, wenn das nicht hilft.'

const CODES = [...Object.keys(SYSTEM_REASONS), ...Object.keys(NETWORK_REASONS)].join('|')
const CODE = new RegExp(`\\b(${CODES})\\b`)
/** Behind a sentence, for reports. */
const ADDED_CODE = new RegExp(` ?\\((${CODES})\\)`, 'g')
/** What only tells programmers something. */
const SLIP =
  /^(undefined|null|\[object Object\])$|^[{[]"|Traceback \(most recent|\bffmpeg \d+: |\b(Type|Reference|Range|Syntax|Runtime|Value|Key|Attribute|Index|Assertion)Error\b|cannot (read|set) propert|(is not|isn't) (a function|defined|iterable|valid json)|unexpected (token|end of)|no module named/i

/** Refusals of the system that nobody can do anything about. */
const OTHER_CODE = /\b(EINVAL|EBADF|EAGAIN|EFAULT|ENOSYS|ENOTSUP|EMLINK|EPROTO|ERANGE|UNKNOWN): /

/** What saving says when the file was held to the last try, with the codes of its two ways. */
const HELD_TO_THE_END =
  /Failed to write (.+) after \d+ rename attempts \(.*?\) and direct-write fallback \((.+)\) — .*/s
/** Virus scanners answer with a missing permission. */
const asSystemSays = (_: string, path: string, why: string) =>
  `${/^(EPERM|EACCES|EXDEV)$/.test(why) ? 'EBUSY' : why}: '${path}'`

/** So pages tell what nobody has caught; its words say enough. */
const UNCAUGHT = /^(Uncaught (\(in promise\) )?)?Error: (?=\S)/

/** Sentences of ours whose colon leads to a reason; behind others stand names, in whichever language. */
const LEADS_TO_REASON =
  /(fehlgeschlagen|Fehler( beim [^:]+)?|(?<!wurden )nicht (gefunden|geladen|gelungen|gelesen)|(konnte|wurde|ließ|lässt) [^:]*nicht \p{L}+( werden)?|konnten [^:]*nicht \p{L}+ werden): $/u

/** Where others may begin to speak. */
const BREAK = /(?<=: | — |[.!?] |\n)/
/** So no sentence of ours begins, whatever German names stand further on. */
const STARTS_FOREIGN = new RegExp(`^(${CODES}|spawn|Traceback|[<{[])`)

/** What stands between our quotation marks is a name or somebody's words, and no reason. */
const QUOTED = /„[^“”"]*[“”"]/g
const HIDDEN = /„\uE000(\d+)“/g
const FILE_NAME = /\.[a-z]\w{1,4}: $/i
/** "Ton fehlt für 2 Clip(s): You must not sleep.mp4, Strand.mp4." */
const FILE_NAMES = /^([^'"\\/]|\b'\b)+\.[a-z]\w{1,4}[. ]*$/i

/** Paths have quotes or slashes. */
const isSentence = (part: string) => isGerman(part) && !STARTS_FOREIGN.test(part) && !/['"\\/]/.test(part)

/** Where a text goes on with what follows from the failure: "… — das Video bleibt ohne Musik." */
function consequenceAt(parts: readonly string[]): number {
  const first = parts.findLastIndex((part) => !isSentence(part)) + 1
  const at = parts.findIndex((_, at) => at > 0 && at >= first && /( — |[.!?] )$/.test(parts[at - 1]!))
  return at < 0 ? parts.length : at
}

export function reasonFor(raw: string): string | undefined {
  if (LACKS_FFMPEG.test(raw)) return NO_FFMPEG
  const program = NOT_STARTED.exec(raw)?.[1]
  if (program) return programMissing(program)
  const forbidden = NOT_ALLOWED.exec(raw)?.[1]
  if (forbidden) return programForbidden(forbidden)
  // Names may hold an apostrophe.
  const path = /'(.+?)'(?![\p{L}\d])/u.exec(raw)?.[1]
  const code = CODE.exec(raw)?.[0] ?? ''
  if (Object.hasOwn(SYSTEM_REASONS, code)) return SYSTEM_REASONS[code]!(path)
  if (Object.hasOwn(NETWORK_REASONS, code)) return NETWORK_REASONS[code]!()
  const saying = SAYINGS.find(([words]) => words.test(raw))?.[1]
  const ofDisk = diskCodeIn(raw)
  if (saying || ofDisk) return saying ?? SYSTEM_REASONS[ofDisk!]!(path)
  return SLIP.test(raw) || OTHER_CODE.test(raw) ? OTHERWISE : undefined
}

/** Within a sentence there is no room for the advice that fits everything. */
const withinSentence = (reason: string) => reason.replace(/(\. Versuche es noch einmal)?\.$/, '')

/** A sentence of ours may quote others in brackets. */
const bracketsInWords = (text: string) =>
  text.replace(/(?<=\S) ?\(([^()]*)\)(?!\.?\w)/g, (whole, inner: string, at: number) => {
    const reason = reasonFor(inner) ?? (isEnglishFault(inner) && OTHERWISE)
    const isCode = /^HTTP \d+$/.test(inner)
    if (!reason || isCode || isEnglish(text.slice(0, at).split(BREAK).at(-1)!)) return whole
    return reason === OTHERWISE ? '' : ` (${withinSentence(reason)})`
  })

/** Where something follows from it, an unknown reason is not worth a word. */
function joined(lead: string, reason: string, consequence: string, hasDash: boolean): string {
  if (!consequence || (!lead && reason === OTHERWISE)) return lead + reason
  const told = reason === OTHERWISE ? lead.replace(/(:|\.| —) $/, '.') : lead + reason
  return hasDash ? `${withinSentence(told)} — ${consequence}` : `${told} ${consequence}`
}

const logged = new Set<string>()
function logOnce(text: string, failure: unknown) {
  if (!logged.has(text)) console.warn('[failure]', failure)
  logged.add(text)
}

/**
 * Why something failed, for people: what this program says stays, what the system, the browser and other programs
 * say is put into words, and only the log keeps what nobody knows yet. Such a text often stands behind one of ours:
 * "Speichern fehlgeschlagen: ENOSPC: no space left on device, write".
 */
export function inWords(failure: unknown): string {
  const said = failure === undefined || failure === null ? '' : messageOf(failure).trim()
  const quoted: string[] = []
  const text = bracketsInWords(
    said
      .replace(QUOTED, (name) => `„\uE000${quoted.push(name) - 1}“`)
      .replace(UNCAUGHT, '')
      .replace(HELD_TO_THE_END, asSystemSays)
      .replace(ADDED_CODE, ''),
  )
  const withQuotes = (words: string) => words.replace(HIDDEN, (_, at) => quoted[Number(at)]!)
  const parts = text.split(BREAK)
  const end = consequenceAt(parts)
  const before = (at: number) => parts.slice(0, at).join('')
  const othersFrom = (at: number) => parts.slice(at, end).join('')
  const isForeign = (at: number) => {
    const isReason = at === 0 ? end === parts.length : LEADS_TO_REASON.test(before(at))
    return (isReason ? isEnglish : isEnglishFault)(othersFrom(at))
  }
  const areNames = (part: string, at: number) =>
    FILE_NAMES.test(part) && isGerman(parts[at - 1] ?? '') && !LEADS_TO_REASON.test(before(at))
  const isOurs = (part: string, at: number) =>
    !STARTS_FOREIGN.test(part) &&
    (isGerman(part) || areNames(part, at) || (FILE_NAME.test(part) && isGerman(parts[at + 1] ?? '')))
  const isOfOthers = (part: string, at: number) =>
    !isOurs(part, at) && (reasonFor(part) || (isEnglish(part) && isForeign(at)))
  const at = text ? parts.findIndex(isOfOthers) : 0
  if (at < 0) return withQuotes(text)
  logOnce(said, failure)
  return withQuotes(
    joined(
      before(at),
      reasonFor(othersFrom(at)) ?? OTHERWISE,
      parts.slice(end).join(''),
      /— $/.test(parts[end - 1]!),
    ),
  )
}
