import { messageOf } from '@/common/basics'
import { inWords, isEnglish } from '@/common/reasons'
import { apiBodyText } from './answerText'

/** A service that refused, did not answer or gave nothing of use. */
export class ServiceError extends Error {
  override readonly name = 'ServiceError'
  constructor(
    /** As people know it. */
    readonly label: string,
    message: string,
    /** 0 when there was no answer, or none was asked for. */
    readonly status = 0,
    readonly body: unknown = null,
  ) {
    super(message)
  }
}

/** There was nothing to ask with. */
export class MissingKeyError extends ServiceError {}

/** A job that its service has ended without a result, whatever the reason sounds like: nobody waits for it any more. */
export class JobFailedError extends ServiceError {}

/** It says that its work is done, and nothing of use of what it made: another order would cost the same again. */
export class NoResultError extends JobFailedError {}

type Rule = readonly [
  /** `said` is the service's own part of the text. */
  fits: (status: number, text: string, said: string) => boolean,
  sentence: (label: string, text: string) => string,
]

/** "String should have at most 4096 characters", "max_character_limit_exceeded" */
const IS_TOO_LONG =
  /\b(string|text|prompt)\b(?!.?image).{0,40}(too.?long|exceed)|character.?limit|(at most|<=|maximum of) ?[\d,.]+ characters/i
function tooLong(label: string, text: string): string {
  // Some count the text, too, which is longer.
  const counts = Array.from(text.matchAll(/([\d,.]{3,}) characters/gi), ([count]) =>
    count.replaceAll(/\D/g, ''),
  )
  const most = Math.min(...counts.map(Number))
  return `${label} nimmt ${most < Infinity ? `höchstens ${most} Zeichen` : 'so lange Texte nicht'} auf einmal. Kürze den Text, oder teile ihn auf.`
}

/** "White balance", "insufficient resolution" and credits that come back cost nothing. */
const IS_UNPAID =
  /^(?!.*(refund|credits?\b.{0,20}\breturned)).*(quota|billing|credit|\bfunds\b|(?<!(white|colou?r) )balance)/is
const unpaid = (label: string) => `Das Guthaben bei ${label} ist aufgebraucht.`

/** "Your subscription has no access to …", "… maximum amount of custom voices (3 / 3). You can upgrade …" */
const IS_BEYOND_PLAN = /\b(subscription|upgrade|your (current )?plan)\b/i

/** A picture that can be read may still have a size that nobody takes. */
const IS_UNREADABLE =
  /^(?!.*(video|audio|ratio|resolution|dimension|width|height|pixel|size|small|auflösung)).*(image|picture|bild|decode)/is

/** Such refusals also speak of keys, credits and pictures. */
const IS_UNWANTED = /moderat|safety|content.?policy|\bflagged\b/i
const unwanted = (label: string) => `${label} lehnt diesen Inhalt ab. Beschreibe es anders.`

const IS_TOO_LARGE = /(file|size|video|audio|entity|payload).{0,40}too.?(large|big)|\(413\)/i
const tooLarge = (label: string) =>
  `${label} nimmt so große Dateien nicht an. Nimm einen kürzeren Clip oder eine kleinere Datei.`

const keyPageOf = (label: string) =>
  ['Pexels', 'Pixabay', 'Freesound', 'Jamendo'].includes(label) ? 'Stock Medien' : 'API-Schlüssel'

/** What a refusal means for the user, by the first rule that fits. */
const RULES: readonly Rule[] = [
  [(status, text) => status === 413 || IS_TOO_LARGE.test(text), tooLarge],
  [(_status, text) => IS_UNWANTED.test(text), unwanted],
  // Whoever has a fault of its own has looked at no account, key or picture.
  [(status) => status >= 500, (label) => `${label} antwortet gerade nicht. Versuche es später noch einmal.`],
  [(status, text) => status === 402 || IS_UNPAID.test(text), unpaid],
  [(_status, text) => IS_TOO_LONG.test(text), tooLong],
  [
    (status, text) => status !== 429 && IS_BEYOND_PLAN.test(text),
    (label) =>
      `Dein Tarif bei ${label} lässt das nicht zu. Ändere ihn dort, oder lösche dort, was du nicht mehr brauchst.`,
  ],
  [
    (status, text) =>
      status === 401 || (status === 403 && !/\bregion\b/i.test(text)) || /api.?key/i.test(text),
    (label, text) =>
      /permission|\bscopes?\b|verified/i.test(text)
        ? `${label} kennt den Schlüssel, er darf das aber noch nicht. Schalte es in deinem Konto dort frei.`
        : `${label} nimmt den Schlüssel nicht an. Prüfe ihn in den Einstellungen unter „${keyPageOf(label)}“.`,
  ],
  [
    (status, text) => status === 404 && /\b(poll|task|job)\b|(^|request )not found/i.test(text),
    (label) => `${label} kennt diesen Auftrag nicht. Trage den Schlüssel ein, mit dem er bestellt wurde.`,
  ],
  [
    (status) => status === 429,
    (label, text) =>
      `${label} bekommt zu viele Anfragen. Versuche es ${/\bdaily\b/i.test(text) ? 'morgen' : 'gleich'} noch einmal.`,
  ],
  [
    (_status, _text, said) => IS_UNREADABLE.test(said),
    (label) => `${label} kann dieses Bild nicht lesen. Nimm eine PNG- oder JPEG-Datei.`,
  ],
]

/** What a job of a service came to, where the service did not refuse. */
const OUTCOMES: readonly (readonly [RegExp, (label: string) => string])[] = [
  [IS_TOO_LARGE, tooLarge],
  [IS_UNWANTED, unwanted],
  [IS_UNPAID, unpaid],
  [/time[d ]?.?out/i, (label) => `${label} hat zu lange gebraucht. Versuche es später noch einmal.`],
  [/was cancelled/i, (label) => `${label} hat den Auftrag abgebrochen.`],
  [
    /returned no|no image|empty/i,
    (label) => `${label} hat kein Ergebnis geliefert. Versuche es noch einmal.`,
  ],
]

/** Each service has one fixed address: where its name leads nowhere, nothing does. */
const IS_OFFLINE =
  /\b(ENOTFOUND|EAI_AGAIN|ENETUNREACH|EHOSTUNREACH)\b|failed to fetch|fetch failed|netzwerkfehler|network error|networkerror|err_(internet|name|network)/i

const CANCELLED = new Set(['AbortError', 'JobCancelled', 'AutoVideoCancelled'])

/** Whether the user ended it. */
export const isCancelled = (error: unknown) => error instanceof Error && CANCELLED.has(error.name)

/** A line that broke, or a server that was silent. */
const NO_ANSWER = /\b(ETIMEDOUT|ECONN(RESET|REFUSED|ABORTED)|EPIPE|EPROTO)\b|socket hang up/

/** The host tells as an answer of its own that it got none. */
function gotNoAnswer(error: unknown, signs: RegExp): boolean {
  if (!(error instanceof Error)) return false
  const { status = 0, body = null } = error as Partial<ServiceError>
  const said = `${error.message} ${(error.cause as Error)?.message ?? ''} ${apiBodyText(body)}`
  return (status === 0 || status >= 500) && signs.test(said)
}

/** Whether nothing outside could be reached. */
export const isOffline = (error: unknown) => gotNoAnswer(error, IS_OFFLINE)

/** Whether nobody knows what came of a request: it may have been carried out, and cost something. */
export const isUnanswered = (error: unknown) => isOffline(error) || gotNoAnswer(error, NO_ANSWER)

/** It takes longer, or is ready and could not be loaded; what a service has thrown away is gone for good. */
const MAY_COME = /timed?[- ]?out|zu lange|zeitüberschreitung|(download|no media)(?!.*\(4(?!08|29)\d\d\))/i
/** Its key has to be mended first, also where another account's knows nothing of the order, or it has no time. */
const ASK_LATER = new Set([401, 403, 404, 408, 429])

/** Whether an order may still be asked for: services throw their results away after some days. */
export const isKeptThere = ({ at = Date.now() }: { at?: number }) => Date.now() - at < 3 * 24 * 3600_000

/** Whether a service may still deliver what it was ordered: then nobody orders and pays it again. */
export function isUnderWay(error: unknown): boolean {
  if (error instanceof JobFailedError) return false
  const { status = 0 } = (error ?? {}) as Partial<ServiceError>
  if (error instanceof MissingKeyError || ASK_LATER.has(status) || status >= 500) return true
  return isUnanswered(error) || MAY_COME.test(messageOf(error))
}

/** "ElevenLabs clone error (500)": some clients tell the status only in their words. */
const WITH_STATUS = /^([\p{L}\d.]+)(?: [\w-]+)* error \((\d{3})\)/iu

/** What a service says in words that can be looked up, behind a sentence of ours. */
function quoted(said: string): string {
  const words = /"(?:message|msg|errors)":\[?"([^"]+)"/.exec(said)?.[1] ?? said
  return /^[^{}<>[\]]{3,160}$/.test(words) ? `: „${words.replace(/\.$/, '')}“` : ''
}

/** What came of a job or an answer that nobody foresaw. */
function unforeseen({ label, message }: ServiceError): string {
  const [, said = ''] = /(?:failed|fehlgeschlagen): (.+)$/s.exec(message) ?? []
  if (!isEnglish(said || message)) return inWords(message)
  return `${label} hat den Auftrag nicht ausgeführt${quoted(said)}. Ändere die Beschreibung oder versuche es später noch einmal.`
}

export const SAYS_BUSY = /too many|rate.?limit/i

function withStatus(error: Error): Error {
  const { cause } = error
  // Its words are those of the service.
  if (cause instanceof ServiceError && cause.message === error.message) return cause
  const { faultCode } = error as { faultCode?: unknown }
  const [speaker] = /^(OpenAI|ElevenLabs)\b/.exec(error.message) ?? []
  if (speaker && faultCode === 'quota')
    return new ServiceError(speaker, error.message, SAYS_BUSY.test(error.message) ? 429 : 402)
  if (speaker && faultCode === 'auth') return new ServiceError(speaker, error.message, 401)
  const [, label, status] = (!(error instanceof ServiceError) && WITH_STATUS.exec(error.message)) || []
  return label ? new ServiceError(label, error.message, Number(status), messageOf(error.cause ?? '')) : error
}

/** "…/account/billing" is where limits are raised, and 'gpt-image-1' no picture. */
const NO_REASON = /https?:\S+|(['`])[\w.-]+\1/g

/** One German sentence for whatever ended a job. */
export function explainFailure(failure: unknown): string {
  if (!(failure instanceof Error)) return 'Vorgang fehlgeschlagen.'
  const error = withStatus(failure)
  if (isCancelled(error)) return 'Abgebrochen.'
  if (isOffline(failure)) return 'Keine Verbindung zum Internet.'
  if (!(error instanceof ServiceError)) return inWords(error)
  const { label } = error
  const said = apiBodyText(error.body)
  console.warn('[failure]', label, error.status, error.message, said)
  if (error instanceof MissingKeyError)
    return `Für ${label} fehlt der Schlüssel. Trage ihn in den Einstellungen unter „${keyPageOf(label)}“ ein.`
  if (error.status === 0 && !error.body)
    return OUTCOMES.find(([words]) => words.test(error.message))?.[1](label) ?? unforeseen(error)
  const [reason = '', message = ''] = [said, error.message].map((text) => text.replace(NO_REASON, ''))
  const rule = RULES.find(([fits]) => fits(error.status, `${reason} ${message}`, reason || message))
  if (rule) return rule[1](label, `${reason} ${message}`)
  return error.status >= 400
    ? `${label} hat die Anfrage abgelehnt${quoted(said) || ` (${error.status})`}. Ändere die Beschreibung oder die Einstellungen.`
    : unforeseen(error)
}

/** The same for work that a service or this computer may have done: what fails here says nothing of the internet. */
export function failureInWords(failure: unknown): string {
  const error = failure instanceof Error ? withStatus(failure) : failure
  return error instanceof ServiceError ? explainFailure(error) : inWords(error)
}
