import type { SocialPlatform, SocialPost, SocialProgress, SocialState, SocialVideo } from '@/host/bridge'

/** What a sign-in gives, as it is kept. */
export interface Tokens {
  access: string
  refresh?: string
  /** Milliseconds since 1970; absent when it doesn't end. */
  expiresAt?: number
}

export interface Account {
  name: string
  /** Where a platform asks for it in its addresses. */
  id?: string
}

export interface Credentials {
  id: string
  secret: string
}

export interface SignIn extends Credentials {
  redirectUri: string
  code: string
  /** Proves that who asks for the tokens began the sign-in. */
  verifier: string
}

export interface Posting {
  video: Required<SocialVideo>
  size: number
  token: string
  account: Account
  signal: AbortSignal
  tell(progress: Pick<SocialProgress, 'sent' | 'total' | 'phase'>): void
  /** Waits between two looks at what the platform still does. */
  pause(): Promise<void>
}

/** One platform; everything that only it does stands in its file. */
export interface Platform
  extends Pick<SocialState, 'label' | 'idLabel' | 'secretLabel' | 'setup' | 'visibilities'> {
  key: SocialPlatform
  signInPage(request: { id: string; redirectUri: string; state: string; verifier: string }): string
  signIn(request: SignIn): Promise<{ tokens: Tokens; account: Account }>
  /** New tokens for those that end. */
  renew(tokens: Tokens, credentials: Credentials): Promise<Tokens>
  post(posting: Posting): Promise<SocialPost>
}
