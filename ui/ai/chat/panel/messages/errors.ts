/*
 * Turns the raw error of a run into what people read: a label for the step, a sentence, and a hint
 * at what helps. The sentence and the hint are worked out separately from the same raw message, so
 * the hint still sees status codes and words that the sentence has replaced. Both go through
 * ordered pattern tables in which the first match wins. A last check tells whether a sentence has
 * already been said since the latest request.
 */
import { inWords } from '@/common/reasons'
import type { ChatMessage, MessageOf } from '@/making/chat/messages'

const STEP_LABELS: Readonly<Record<string, string>> = {
  autovideo: 'KI-Video',
  duz_preflight: 'DUZ-Vorprüfung',
  transcode: 'Transcode',
  vdm2_analysis: 'VDM2-Analyse',
  render_edit: 'Render (DUZ)',
  download: 'Download',
  pipeline: 'Pro-Modus',
  unknown: 'Unbekannt',
}

/**
 * A step without a label is shown with spaces for its underscores: plan_into_project becomes "plan
 * into project".
 */
export const errorStepLabel = (step?: string): string =>
  step ? (STEP_LABELS[step] ?? step.replaceAll('_', ' ')) : 'unknown'

/** The short sentence of a refusal, where it has one. */
function detailOf(refusal: string): string {
  // Takes the first detail, message or error string of a JSON body, if it has 1 to 200 characters,
  // else the whole refusal.
  const said = /"(?:detail|message|error)"\s*:\s*"([^"]{1,200})"/.exec(refusal)?.[1] ?? refusal
  // Markup, JSON and long texts are dropped: one <, { or [ or more than 200 characters gives an
  // empty string. The result brings its own colon, so that "(429" plus ": Too many requests" plus
  // ")" reads well, and a bare status needs no separator.
  return /^[^<{[]{1,200}$/.test(said.trim()) ? `: ${said.trim().replace(/\.$/, '')}` : ''
}

/** What runs note of the gateway, for people. */
const OF_GATEWAY: readonly [RegExp, (...found: string[]) => string][] = [
  [
    /^pro\/edit returned (\d+):?\s*([\s\S]*)$/,
    (_, status = '', refusal = '') =>
      `Das Gateway hat die Anfrage abgelehnt (${status}${detailOf(refusal)}).`,
  ],
  [/^Network error during pro\/edit(?=:|$)/, () => 'Das Gateway war mitten im Lauf nicht mehr da'],
  [
    /^Das Gateway hat den Stream ohne [\s\S]*$/,
    () =>
      'Das Gateway hat aufgehört, bevor der Schnitt geplant war. Entweder ist die Verbindung abgerissen, oder das Gateway ist veraltet.',
  ],
]

/**
 * Without a matching pattern the message goes to inWords as it is. A pattern may cover just the
 * start: of "Network error during pro/edit: socket hang up" the part from the colon on is kept and
 * then put into words by inWords.
 */
export function errorText(message: string): string {
  const [pattern, words] = OF_GATEWAY.find(([one]) => one.test(message)) ?? []
  return inWords(pattern ? message.replace(pattern, words!) : message)
}

/** Numbers also stand in names and sizes. */
const STATUS = /(?<=HTTP |status |returned |error )[45]\d\d\b|(?<=^|\()[45]\d\d(?=[:)]|$)/i
/**
 * Quoted names are cut out before a hint is sought, else a file called „GOPR 0429 Network.mp4“
 * would bring up the hint about the connection.
 */
const NAMES = /„[^“]*“/g

/**
 * The order matters: the gateway's 401 and 403 stand before the general ones, which would match
 * the same text. Patterns that begin with a number rely on errorHint putting the status in front.
 */
const HINTS: readonly [RegExp, string][] = [
  [
    /^ComfyUI ist nicht installiert/,
    'Installiere es, oder trage seinen Ordner oder seine Adresse in den Einstellungen unter „KI“ ein.',
  ],
  [/^40[13]\b.*(pro\/edit|Gateway)/s, 'Prüfe den Schlüssel des Gateways in den Einstellungen unter „KI“.'],
  [
    /^40[13]\b|unauthori[sz]ed|forbidden/i,
    'Prüfe den Schlüssel des Dienstes in den Einstellungen unter „API-Schlüssel“.',
  ],
  [
    /^429\b|quota|rate limit/i,
    'Der Dienst nimmt gerade nichts mehr an. Warte etwas, dann „Nochmal versuchen“.',
  ],
  [/^5\d\d\b/, 'Der Dienst hat gerade selbst ein Problem. Später „Nochmal versuchen“.'],
  [
    /ENOSPC|no space|Speicherplatz|Datenträger ist (voll|zu wenig Platz)/i,
    'Schaffe Platz auf dem Datenträger, dann „Nochmal versuchen“.',
  ],
  [
    /ECONN|network|fetch failed|timed? ?out|nicht (erreichbar|rechtzeitig)|Verbindung (zum Netz|ist abgebrochen)/i,
    'Prüfe die Verbindung, dann „Nochmal versuchen“.',
  ],
]

/** What helps against an error, when it says enough. */
export function errorHint({ upstream_status: status, message }: MessageOf<'pro_error'>): string | null {
  const said = message.replace(NAMES, '')
  // The given status wins over one found in the text. "Runway error 503" becomes "503 Runway error
  // 503" and matches the 5xx hint, while "500 Bilder" has no marker before its number and adds
  // none. Trimming lets patterns anchored at the start match when there is no status.
  const text = `${status ?? STATUS.exec(said)?.[0] ?? ''} ${said}`.trim()
  return HINTS.find(([pattern]) => pattern.test(text))?.[1] ?? null
}

/** Whether what came of the last request says this already; an earlier session may be out of date. */
export function isToldIn(messages: readonly ChatMessage[], sentence: string): boolean {
  // With no user message the index is -1, so the slice below starts at 0 and takes the whole list.
  const asked = messages.findLastIndex(({ role }) => role === 'user')
  return messages.slice(asked + 1).some((message) => {
    // Depending on its role a message keeps its words in a different field, so the three possible
    // ones are read through one loose type.
    const said = message as { text?: string; content?: string; message?: string; restored?: boolean }
    return !said.restored && [said.text, said.content, said.message].some((text) => text?.includes(sentence))
  })
}
