/*
 * Signs in with Google by the OAuth code flow with PKCE. The browser gets a question with a hashed
 * secret, the host waits for the code on a loopback port, and the code is then exchanged for an ID
 * token together with the secret itself. The result is a Firebase credential; signing in with it
 * is left to the caller.
 */
import { GoogleAuthProvider, type OAuthCredential } from 'firebase/auth'
import { desktop } from '@/host/bridge'
import { apiRequest, getConfig } from '@/making/world/proxy'
import { accountHome } from './cloud'
import { cloudProject } from './cloudProject'
import { authError } from './errors'

const CLIENT_ID = cloudProject?.googleClientId ?? ''
const USUAL_PORT = 19842

/** The sign-in needs a cloud project and a registered desktop client. */
export const hasGoogleSignIn = accountHome === 'cloud' && CLIENT_ID !== '' && Boolean(globalThis.desktopApi)

/**
 * The URL-safe alphabet without padding, which PKCE demands for the challenge.
 */
const base64Url = (bytes: Uint8Array) =>
  btoa(String.fromCharCode(...bytes))
    .replaceAll('+', '-')
    .replaceAll('/', '_')
    .replaceAll('=', '')
/**
 * 32 random bytes make 43 characters once the padding is gone, the shortest verifier that PKCE
 * allows.
 */
const randomText = () => base64Url(crypto.getRandomValues(new Uint8Array(32)))

/** Signs in through the user's own browser, whose answer the host hears on this machine. */
export async function googleCredential(): Promise<OAuthCredential> {
  // Used twice, since Google accepts the code only with the same redirect address that the
  // question named.
  const redirect = `http://127.0.0.1:${(await getConfig('OAUTH_PORT')) || USUAL_PORT}/oauth/callback`
  const state = randomText()
  const verifier = randomText()
  // Only the hash goes through the browser; the verifier follows with the code, which is of no use
  // without it.
  const digest = await crypto.subtle.digest('SHA-256', new TextEncoder().encode(verifier))
  const question = new URLSearchParams({
    client_id: CLIENT_ID,
    redirect_uri: redirect,
    response_type: 'code',
    scope: 'openid email profile',
    state,
    code_challenge: base64Url(new Uint8Array(digest)),
    code_challenge_method: 'S256',
  })
  // Asked for before the window opens and awaited after it, so that a quick answer finds the host
  // already waiting.
  const answer = desktop().waitForOAuthCode({ state })
  window.open(`https://accounts.google.com/o/oauth2/v2/auth?${question}`, '_blank', 'noopener')
  const code = await answer
  if (!code) throw authError('GOOGLE_CANCELLED', 'Google sign-in was cancelled')
  const tokens = await apiRequest<{ id_token?: string }>({
    url: 'https://oauth2.googleapis.com/token',
    method: 'POST',
    headers: { 'Content-Type': 'application/x-www-form-urlencoded' },
    body: new URLSearchParams({
      client_id: CLIENT_ID,
      client_secret: cloudProject?.googleClientSecret ?? '',
      code,
      code_verifier: verifier,
      grant_type: 'authorization_code',
      redirect_uri: redirect,
    }).toString(),
  })
  if (!tokens.body?.id_token) throw authError('GOOGLE_FAILED', 'Google login failed. Please try again.')
  return GoogleAuthProvider.credential(tokens.body.id_token)
}
