const withoutSlashes = (address: string) => address.replace(/\/+$/, '')
const DEFAULT_ADDRESS = import.meta.env.VITE_AUTH_API_URL || 'http://127.0.0.1:8002'

let known: Promise<string> | undefined

async function lookUp(): Promise<string> {
  const reported = await globalThis.desktopApi?.zqapi?.baseUrl().catch(() => null)
  return withoutSlashes(reported || DEFAULT_ADDRESS)
}

/** Where the account API answers; asked once and shared. */
export function authApiBaseUrl(): Promise<string> {
  known ??= lookUp()
  return known
}

export function resetAuthApiBaseUrl(): void {
  known = undefined
}

/** Follows the account backend when it moves to another port. */
export function watchAuthApiBaseUrl(): void {
  void authApiBaseUrl()
  globalThis.desktopApi?.zqapi?.onStatusEvent(({ baseUrl }) => {
    resetAuthApiBaseUrl()
    if (baseUrl) known = Promise.resolve(withoutSlashes(baseUrl))
  })
}
