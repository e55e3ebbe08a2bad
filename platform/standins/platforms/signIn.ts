import { createHash } from 'node:crypto'

/** An application that somebody registered with the platforms, and the account that signs in. */
export const APP = { id: 'app-1', secret: 'hush' }
export const ACCOUNT = 'Ada dreht Filme'

interface Begun {
  challenge: string | null
  redirectUri: string
}

const begun = new Map<string, Begun>()

/** Signs in at once and leads the browser back with a code. */
export function authorize({ searchParams }: URL): string {
  const redirectUri = searchParams.get('redirect_uri') ?? ''
  const back = new URL(redirectUri)
  back.searchParams.set('state', searchParams.get('state') ?? '')
  const app = searchParams.get('client_id') ?? searchParams.get('client_key')
  if (app !== APP.id) back.searchParams.set('error_description', 'unknown application')
  else {
    const code = `code-${begun.size + 1}`
    begun.set(code, { redirectUri, challenge: searchParams.get('code_challenge') })
    back.searchParams.set('code', code)
  }
  return back.href
}

/** Whether whoever asks for the tokens is the one who began, with the application's secret. */
export function proves(form: URLSearchParams): boolean {
  if (form.get('client_secret') !== APP.secret) return false
  if (form.get('grant_type') === 'refresh_token') return form.get('refresh_token') === 'refresh-1'
  const known = begun.get(form.get('code') ?? '')
  const digest = createHash('sha256').update(form.get('code_verifier') ?? '')
  const answers = [digest.copy().digest('base64url'), digest.digest('hex')]
  const isOwner = !known?.challenge || answers.includes(known.challenge)
  return known !== undefined && known.redirectUri === form.get('redirect_uri') && isOwner
}
