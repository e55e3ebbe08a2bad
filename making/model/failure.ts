export const MISSING_MODEL =
  'Dem KI-Chat fehlt ein Sprachmodell: Trage seine Adresse in den Einstellungen unter „KI“ ein.'

export const silentModel = (address: string | null) =>
  `Das Sprachmodell${address ? ` unter ${address}` : ''} antwortet nicht: Starte seinen Server, oder ändere die Adresse in den Einstellungen unter „KI“.`

/** Servers wrap their reason in JSON, each in its own way. */
function reasonOf(body: string): string {
  try {
    const { error, message, detail } = JSON.parse(body)
    const reason = error?.message ?? error ?? message ?? detail
    return typeof reason === 'string' ? reason : body
  } catch {
    return body
  }
}

const SENTENCES: readonly [RegExp, (found: RegExpExecArray) => string][] = [
  [/is not set in \.env/, () => MISSING_MODEL],
  [
    /^Invalid Qwen base URL/,
    () => 'Die Adresse des Sprachmodells ist ungültig: Prüfe sie in den Einstellungen unter „KI“.',
  ],
  [
    /^Upstream HTTP 40[13]\b/,
    () => 'Das Sprachmodell nimmt den Schlüssel nicht an: Prüfe ihn in den Einstellungen unter „KI“.',
  ],
  [
    /^Upstream HTTP 4(02|29)\b/,
    () =>
      'Das Sprachmodell nimmt gerade keine Anfragen an: Das Kontingent ist aufgebraucht, oder es waren zu viele auf einmal. Versuche es später noch einmal.',
  ],
  [
    /^Upstream HTTP 404\b/,
    () =>
      'Dieses Sprachmodell gibt es unter seiner Adresse nicht: Prüfe Modell und Adresse in den Einstellungen unter „KI“.',
  ],
  [
    /^Upstream HTTP 4\d\d: [\s\S]*(context (length|size|window)|too (long|large|many tokens)|maximum[\s\S]*tokens)/i,
    () => 'Das Gespräch ist für das Sprachmodell zu lang geworden. Teile den Auftrag in kleinere Schritte.',
  ],
  [
    /^Upstream HTTP 50[234]\b/,
    () => 'Das Sprachmodell ist noch nicht bereit oder überlastet. Versuche es gleich noch einmal.',
  ],
  [/^Upstream HTTP 200: ([\s\S]*)/, ([, body]) => `Das Sprachmodell meldet einen Fehler: ${reasonOf(body!)}`],
  [
    /^Upstream HTTP (\d+): ([\s\S]*)/,
    ([, status, body]) => `Das Sprachmodell meldet Fehler ${status}: ${reasonOf(body!)}`,
  ],
  [
    /^Server response wasn't JSON|^Unexpected JSON shape/,
    () => 'Die Antwort des Sprachmodells war nicht lesbar.',
  ],
]

const AWAY = /ECONNREFUSED|ENOTFOUND|EHOSTUNREACH|ENETUNREACH|ETIMEDOUT|EAI_AGAIN/

/** What the host reports of a call, as a person can act on it. */
export function modelFailure(error: string, address: string | null): string {
  if (AWAY.test(error)) return silentModel(address)
  for (const [pattern, sentence] of SENTENCES) {
    const found = pattern.exec(error)
    if (found) return sentence(found)
  }
  return error
}

/** Nobody can carry a request out; the message says all that people need to know. */
export class WithoutModel extends Error {
  override readonly name = 'WithoutModel'
}

/** Whether a failed call says that no model is there; one that is busy or still loads will answer. */
export const isWithoutModel = (error: string): boolean =>
  AWAY.test(error) || /is not set in \.env|^Invalid Qwen base URL|^Upstream HTTP 40[134]\b/.test(error)
