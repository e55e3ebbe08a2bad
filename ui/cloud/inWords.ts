import { byWord, lookUp } from '@/common/basics'

export const CLOUD_AWAY = 'Die Cloud ist nicht erreichbar. Prüfe die Verbindung zum Internet.'
const NOT_SIGNED_IN = 'Nicht angemeldet.'
export const CLOUD_LACKS_IT = 'In der Cloud gibt es das nicht mehr.'

/** By the codes of the cloud's stores, without the name of the store. */
const REASONS = byWord({
  [CLOUD_AWAY]: 'retry-limit-exceeded network-request-failed unavailable',
  'Die Cloud hat nicht rechtzeitig geantwortet.': 'deadline-exceeded',
  [NOT_SIGNED_IN]: 'unauthenticated user-token-expired',
  'Die Cloud erlaubt das nicht. Melde dich ab und wieder an.': 'unauthorized permission-denied',
  'In der Cloud ist kein Platz mehr.': 'quota-exceeded resource-exhausted',
  [CLOUD_LACKS_IT]: 'object-not-found not-found',
  'Den Speicher der Cloud gibt es nicht: Prüfe die Einstellungen in „.env“.': 'bucket-not-found',
  'Der Speicher der Cloud fehlt in „.env“.': 'no-default-bucket',
})

/** The answer of every operation without a sign-in. */
export const NOT_AUTHENTICATED = 'Not authenticated'

export const cloudErrorText = (error: string): string => (error === NOT_AUTHENTICATED ? NOT_SIGNED_IN : error)

/** Why the cloud did not do something, for people. */
export function cloudReason(error: unknown): string {
  const { code } = (error ?? {}) as { code?: unknown }
  const known = lookUp(REASONS, String(code ?? '').replace(/^.*\//, ''))
  if (known) return known
  // That is how a browser says that nobody answered.
  if (error instanceof TypeError) return CLOUD_AWAY
  return 'Die Cloud hat den Auftrag nicht ausgeführt. Versuche es später noch einmal.'
}
