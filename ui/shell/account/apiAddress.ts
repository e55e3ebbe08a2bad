import { withoutSlashes } from '@/common/basics'

/** On a computer with other users, anybody may listen on the port that developers use. */
const DEFAULT_ADDRESS =
  import.meta.env.VITE_AUTH_API_URL || (import.meta.env.DEV ? 'http://127.0.0.1:8002' : '')

let known: Promise<string> | undefined

const reportedAddress = async () => (await globalThis.desktopApi?.zqapi?.baseUrl().catch(() => null)) ?? null

const lookUp = async (): Promise<string> => withoutSlashes((await reportedAddress()) || DEFAULT_ADDRESS)

/** Whether anybody has said where the account API is; the default address may lead nowhere. */
export const isAuthApiAnnounced = async (): Promise<boolean> =>
  Boolean(import.meta.env.VITE_AUTH_API_URL || (await reportedAddress()))

/** Where the account API answers; asked once and shared. Empty while nobody has said it. */
export function authApiBaseUrl(): Promise<string> {
  known ??= lookUp()
  return known
}

/** Follows the account backend when it moves to another port. */
export function watchAuthApiBaseUrl(): void {
  void authApiBaseUrl()
  globalThis.desktopApi?.zqapi?.onStatusEvent(({ baseUrl }) => {
    known = baseUrl ? Promise.resolve(withoutSlashes(baseUrl)) : undefined
  })
}
