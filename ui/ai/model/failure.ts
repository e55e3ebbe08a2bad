/**
 * Turns the raw error text of a model call into a German sentence that says what to do. Network
 * failures are checked first, then a list of patterns in order; a text that fits none is returned
 * unchanged.
 */
export const MISSING_MODEL =
  'Dem KI-Chat fehlt ein Sprachmodell: Starte einen Modellserver, trage seine Adresse als QWEN_BASE_URL in die Datei „.env“ ein und starte Zerquill neu.'

export const silentModel = (address: string | null) =>
  `Das Sprachmodell${address ? ` unter ${address}` : ''} antwortet nicht: Starte seinen Server, dann geht es hier weiter.`

/** Servers wrap their reason in JSON, each in its own way. */
function reasonOf(body: string): string {
  try {
    const { error, message, detail } = JSON.parse(body)
    // Covers {"error":{"message":"x"}}, {"error":"x"}, {"message":"x"} and {"detail":"x"}. If what
    // is found is not a string, the whole body is shown.
    const reason = error?.message ?? error ?? message ?? detail
    return typeof reason === 'string' ? reason : body
  } catch {
    return body
  }
}

/**
 * The first match wins, so 401 and 403 must stand before the general HTTP pattern, which would
 * take them too.
 */
const SENTENCES: readonly [RegExp, (found: RegExpExecArray) => string][] = [
  [/is not set in \.env/, () => MISSING_MODEL],
  [/^Invalid Qwen base URL/, () => 'Die Adresse des Sprachmodells (QWEN_BASE_URL in „.env“) ist ungültig.'],
  [
    /^Upstream HTTP 40[13]\b/,
    () => 'Das Sprachmodell nimmt den Schlüssel nicht an: Prüfe QWEN_API_KEY in der Datei „.env“.',
  ],
  [
    /^Upstream HTTP (\d+): ([\s\S]*)/,
    ([, status, body]) => `Das Sprachmodell meldet Fehler ${status}: ${reasonOf(body!)}`,
  ],
  [
    /^Server response wasn't JSON|^Unexpected JSON shape/,
    () => 'Die Antwort des Sprachmodells war nicht lesbar.',
  ],
]

/**
 * Found anywhere in the text, so an HTTP error that quotes ECONNREFUSED also counts as a silent
 * server.
 */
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
