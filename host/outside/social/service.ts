/*
 * Keeps the user's accounts on the social platforms and posts videos through them. Each platform
 * has one JSON entry in an encrypted store, holding the application's credentials and, once
 * connected, tokens and account. Credentials have to be set before `connect`, and `connect` has to
 * succeed before `post`. Every call reads the store anew, so a second instance over the same
 * folder sees the same accounts.
 */
import { stat } from 'node:fs/promises'
import { pasted, pick } from '@/common/basics'
import {
  SOCIAL_PLATFORMS,
  type SocialPlatform,
  type SocialPost,
  type SocialState,
  type SocialVideo,
} from '@/host/bridge'
import { createUserKeyStore } from '@/host/keys'
import type { SecretStore } from '@/platform/secrets'
import { newSecret, redirectUri, waitForCode } from './callback'
import { instagram } from './platforms/instagram'
import { tiktok } from './platforms/tiktok'
import { youtube } from './platforms/youtube'
import { platformAddress } from './requests'
import type { Account, Credentials, Platform, Posting, Tokens } from './types'

const PLATFORMS: Readonly<Record<SocialPlatform, Platform>> = { youtube, instagram, tiktok }
const ACCOUNTS_FILE = 'social-accounts.enc'
/** An upload takes a while, and a sign-in for two months can't be renewed any more once it has ended. */
const SOON_MS = 50 * 24 * 3600_000

/**
 * Credentials alone mean "set up but not connected"; tokens and account are added by `connect`.
 */
interface Kept extends Partial<Credentials> {
  tokens?: Tokens
  account?: Account
}

interface SocialOptions {
  userData: string
  secrets: SecretStore
  /** Shows a page in the user's browser; answers why that failed. */
  openLink(address: string): Promise<string>
  /** Between two looks at what a platform still does. */
  pause(signal: AbortSignal): Promise<void>
}

/**
 * The own-property check turns away keys such as "constructor", which a plain lookup would find on
 * the prototype.
 */
function platformOf(key: SocialPlatform): Platform {
  if (!Object.hasOwn(PLATFORMS, key)) throw new Error(`Unbekannte Plattform: ${key}`)
  return PLATFORMS[key]
}

export function createSocial({ userData, secrets, openLink, pause }: SocialOptions) {
  const store = createUserKeyStore(userData, secrets, ACCOUNTS_FILE)
  // A platform without an entry reads as an empty object, so all fields are undefined.
  const read = async (key: SocialPlatform): Promise<Kept> => JSON.parse((await store.load())[key] ?? '{}')
  // Loads all entries and replaces one, because saving writes the whole set.
  const write = async (key: SocialPlatform, kept: Kept) => {
    const all = await store.load()
    all[key] = JSON.stringify(kept)
    await store.save(all)
  }

  // Tells whether secrets and tokens exist, but doesn't hand them out.
  async function stateOf(key: SocialPlatform): Promise<SocialState> {
    const { id, secret, tokens, account } = await read(key)
    return {
      ...pick(platformOf(key), ['label', 'idLabel', 'secretLabel', 'setup', 'visibilities']),
      hasCredentials: Boolean(id && secret),
      connected: Boolean(tokens),
      account: account ? { name: account.name } : null,
      redirectUri: redirectUri(),
    }
  }

  async function credentialsOf({ label }: Platform, { id, secret }: Kept): Promise<Credentials> {
    if (!id || !secret) throw new Error(`Für ${label} fehlen die Zugangsdaten der Entwickler-App.`)
    return { id, secret }
  }

  // With 60 days left a token is used as it is; with 40 left it is renewed first. One that lasts
  // an hour is therefore renewed before each post, and one without an end is not renewed at all.
  async function freshToken(platform: Platform, kept: Kept): Promise<string> {
    const { tokens } = kept
    if (!tokens) throw new Error(`Mit ${platform.label} ist kein Konto verbunden.`)
    if (!tokens.expiresAt || tokens.expiresAt - Date.now() > SOON_MS) return tokens.access
    try {
      const renewed = await platform.renew(tokens, await credentialsOf(platform, kept))
      await write(platform.key, { ...kept, tokens: renewed })
      return renewed.access
    } catch (error) {
      // A failed renewal, including one for lack of credentials, doesn't stop the post while the
      // old token still runs.
      if (tokens.expiresAt > Date.now()) return tokens.access
      throw error
    }
  }

  return {
    async status(): Promise<Record<SocialPlatform, SocialState>> {
      const states = await Promise.all(SOCIAL_PLATFORMS.map(async (key) => [key, await stateOf(key)]))
      return Object.fromEntries(states)
    },

    async setCredentials(key: SocialPlatform, given: Credentials): Promise<SocialState> {
      // Called just for its error, before the store is touched.
      platformOf(key)
      const [id, secret] = [given?.id, given?.secret].map((text) => pasted(String(text ?? '')))
      const kept = await read(key)
      // An account belongs to the application that it was connected to.
      if (kept.id !== id || kept.secret !== secret) await write(key, { id, secret })
      return stateOf(key)
    },

    async connect(key: SocialPlatform, signal: AbortSignal): Promise<SocialState> {
      const platform = platformOf(key)
      const credentials = await credentialsOf(platform, await read(key))
      // `state` goes to the page and to the wait for the code, `verifier` to the page request and
      // later to `signIn`, so both must come from the same attempt.
      const [state, verifier] = [newSecret(), newSecret()]
      const request = { ...credentials, redirectUri: redirectUri(), verifier }
      const page = platformAddress(
        platform.signInPage({ id: credentials.id, redirectUri: request.redirectUri, state, verifier }),
      )
      const code = await waitForCode(platform.label, state, () => openLink(page), signal)
      // `signIn` finishes before `write` begins, so a refused sign-in leaves the earlier entry as
      // it was.
      await write(key, { ...credentials, ...(await platform.signIn({ ...request, code })) })
      return stateOf(key)
    },

    async disconnect(key: SocialPlatform): Promise<SocialState> {
      platformOf(key)
      const { id, secret } = await read(key)
      // The credentials stay, so connecting again needs no new input.
      await write(key, { id, secret })
      return stateOf(key)
    },

    async post(
      key: SocialPlatform,
      video: SocialVideo,
      { signal, tell }: Pick<Posting, 'signal' | 'tell'>,
    ): Promise<SocialPost> {
      const platform = platformOf(key)
      if (!video?.filePath) throw new Error('Kein Video zum Posten.')
      // A file that can't be examined and a folder end in the same error. The size taken here is
      // what the upload works with.
      const file = await stat(video.filePath).catch(() => null)
      if (!file?.isFile()) throw new Error(`Die Videodatei ist nicht mehr da: ${video.filePath}`)
      // Read before the renewal, which replaces the tokens only, so the account in it still holds.
      const kept = await read(key)
      const token = await freshToken(platform, kept)
      const { filePath, title = '', description = '', visibility = 'private' } = video
      return platform.post({
        video: { filePath, title: title.trim(), description: description.trim(), visibility },
        size: file.size,
        token,
        account: kept.account ?? { name: '' },
        signal,
        tell,
        pause: () => pause(signal),
      })
    },
  }
}

export type Social = ReturnType<typeof createSocial>
