export const CLOUD_AWAY = 'Die Cloud ist nicht erreichbar. Prüfe die Verbindung zum Internet.'
const NOT_SIGNED_IN = 'Nicht angemeldet.'
const REFUSED = 'Die Cloud erlaubt das nicht. Melde dich ab und wieder an.'
const FULL = 'In der Cloud ist kein Platz mehr.'
export const CLOUD_LACKS_IT = 'In der Cloud gibt es das nicht mehr.'

/** By the codes of the cloud's stores, without the name of the store. */
const REASONS: Readonly<Record<string, string>> = {
  'retry-limit-exceeded': CLOUD_AWAY,
  'network-request-failed': CLOUD_AWAY,
  unavailable: CLOUD_AWAY,
  'deadline-exceeded': 'Die Cloud hat nicht rechtzeitig geantwortet.',
  unauthenticated: NOT_SIGNED_IN,
  'user-token-expired': NOT_SIGNED_IN,
  unauthorized: REFUSED,
  'permission-denied': REFUSED,
  'quota-exceeded': FULL,
  'resource-exhausted': FULL,
  'object-not-found': CLOUD_LACKS_IT,
  'not-found': CLOUD_LACKS_IT,
  'bucket-not-found': 'Den Speicher der Cloud gibt es nicht: Prüfe die Einstellungen in „.env“.',
  'no-default-bucket': 'Der Speicher der Cloud fehlt in „.env“.',
}

/** The answer of every operation without a sign-in. */
export const NOT_AUTHENTICATED = 'Not authenticated'

export const cloudErrorText = (error: string): string => (error === NOT_AUTHENTICATED ? NOT_SIGNED_IN : error)

/** Why the cloud did not do something, for people. */
export function cloudReason(error: unknown): string {
  const { code } = (error ?? {}) as { code?: unknown }
  const name = String(code ?? '').replace(/^.*\//, '')
  if (Object.hasOwn(REASONS, name)) return REASONS[name]!
  // That is how a browser says that nobody answered.
  if (error instanceof TypeError) return CLOUD_AWAY
  return 'Die Cloud hat den Auftrag nicht ausgeführt. Versuche es später noch einmal.'
}
