export const MISSING_MODEL =
  'Dem KI-Chat fehlt ein Sprachmodell: Starte einen Modellserver, trage seine Adresse als QWEN_BASE_URL in die Datei „.env“ ein und starte Zerquill neu.'

export const silentModel = (address: string | null) =>
  `Das Sprachmodell${address ? ` unter ${address}` : ''} antwortet nicht: Starte seinen Server, dann geht es hier weiter.`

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
  [/^Invalid Qwen base URL/, () => 'Die Adresse des Sprachmodells (QWEN_BASE_URL in „.env“) ist ungültig.'],
  [
    /^Upstream HTTP 40[13]\b/,
    () => 'Das Sprachmodell nimmt den Schlüssel nicht an: Prüfe QWEN_API_KEY in der Datei „.env“.',
  ],
  [
    /^Upstream HTTP 4(02|29)\b/,
    () =>
      'Das Sprachmodell nimmt gerade keine Anfragen an: Das Kontingent ist aufgebraucht, oder es waren zu viele auf einmal. Versuche es später noch einmal.',
  ],
  [
    /^Upstream HTTP 404\b/,
    () =>
      'Dieses Sprachmodell gibt es unter seiner Adresse nicht: Prüfe QWEN_MODEL und QWEN_BASE_URL in der Datei „.env“.',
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
