import type { ModelCallFailure, ModelFaultCode } from '@/common/models'

export const MISSING_MODEL =
  'Dem KI-Chat fehlt ein Sprachmodell: Trage seine Adresse in den Einstellungen unter „KI“ ein.'

export const silentModel = (address: string | null) =>
  `Das Sprachmodell${address ? ` unter ${address}` : ''} antwortet nicht: Starte seinen Server, oder ändere die Adresse in den Einstellungen unter „KI“.`

/** Servers wrap their reason in JSON, each in its own way; a web page says nothing about the model. */
function reasonOf(body: string): string {
  if (/^\s*</.test(body)) return ''
  try {
    const { error, message, detail } = JSON.parse(body)
    const reason = error?.message ?? error ?? message ?? detail
    return typeof reason === 'string' ? reason : body
  } catch {
    return body
  }
}

type Failure = Pick<ModelCallFailure, 'error' | 'code' | 'status'>

const NO_KEY = 'Das Sprachmodell nimmt den Schlüssel nicht an: Prüfe ihn in den Einstellungen unter „KI“.'
const NOT_READY = 'Das Sprachmodell ist noch nicht bereit oder überlastet. Versuche es gleich noch einmal.'

const BY_CODE = {
  unset: () => MISSING_MODEL,
  address: () => 'Die Adresse des Sprachmodells ist ungültig: Prüfe sie in den Einstellungen unter „KI“.',
  away: silentModel,
  unreadable: () => 'Die Antwort des Sprachmodells war nicht lesbar.',
} satisfies Record<ModelFaultCode, (address: string | null) => string>

const BY_STATUS: Readonly<Record<number, string>> = {
  401: NO_KEY,
  403: NO_KEY,
  404: 'Dieses Sprachmodell gibt es unter seiner Adresse nicht: Prüfe Modell und Adresse in den Einstellungen unter „KI“.',
  402: 'Das Guthaben für das Sprachmodell ist aufgebraucht: Lade es bei seinem Anbieter auf.',
  429: 'Das Sprachmodell nimmt gerade keine Anfragen an: Das Kontingent ist aufgebraucht, oder es waren zu viele auf einmal. Versuche es später noch einmal.',
  502: NOT_READY,
  503: NOT_READY,
  504: NOT_READY,
  529: NOT_READY,
}

/** How servers say that a conversation is longer than their model's memory: they have no status of its own for it. */
const TOO_LONG = /context (length|size|window)|too (long|large|many tokens)|maximum[\s\S]*tokens/i

/** What the host reports of a call, as a person can act on it. */
export function modelFailure({ error = '', code, status }: Failure, address: string | null): string {
  if (code) return BY_CODE[code](address)
  if (!status) return error
  const known = BY_STATUS[status]
  if (known) return known
  if (status >= 400 && status < 500 && TOO_LONG.test(error))
    return 'Das Gespräch ist für das Sprachmodell zu lang geworden. Teile den Auftrag in kleinere Schritte.'
  const reason = reasonOf(error.replace(/^Upstream HTTP \d+: /, ''))
  const fault = `Das Sprachmodell meldet ${status === 200 ? 'einen Fehler' : `Fehler ${status}`}`
  return reason ? `${fault}: „${reason}“` : `${fault}. Versuche es noch einmal.`
}

/** Nobody can carry a request out; the message says all that people need to know. */
export class WithoutModel extends Error {
  override readonly name = 'WithoutModel'
}

/** Whether a failed call says that no model is there; one that is busy or still loads will answer. */
export const isWithoutModel = ({ code, status = 0 }: Failure): boolean =>
  code ? code !== 'unreadable' : [401, 402, 403, 404].includes(status)
