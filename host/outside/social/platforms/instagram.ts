/*
 * Signs in to Instagram and posts films there as reels. A post creates a container at the
 * platform, uploads the film into it, polls until it has been processed and then publishes it;
 * each step needs the container's id from the first. Signing in trades the browser's code for a
 * first token, that one for another, and uses the second to read the account whose id later posts
 * are addressed to.
 */
import { uploadWhole } from '../pieces'
import { ask, look, platformAddress, refused, type TokenAnswer, tokensOf, withQuery } from '../requests'
import type { Platform, Posting } from '../types'

const LABEL = 'Instagram'
const GRAPH = 'https://graph.instagram.com'
const VERSION = 'v23.0'
/**
 * With the five-second pause that the handlers supply, this comes to about ten minutes, plus the
 * time the requests take.
 */
const MOST_POLLS = 120

/** The platform describes such answers as lists, and mostly gives the only entry as it is. */
async function askOne<Answer>(address: string, question: Parameters<typeof ask>[2]): Promise<Answer> {
  const told = await ask<Answer & { data?: Answer[] }>(LABEL, address, question)
  // Takes the first entry of a `data` list if there is one, otherwise the answer itself.
  return told.data?.[0] ?? told
}

const stateOf = (container: string, { token, signal }: Posting) =>
  look(
    ask<{ status_code: string; status?: string }>(
      LABEL,
      `${GRAPH}/${VERSION}/${container}?fields=status_code,status`,
      { token, signal },
    ),
    signal,
  )

/** The video waits at the platform until it has been processed; only then can it be published. */
async function waitUntilReady(container: string, posting: Posting) {
  const { size, tell, pause } = posting
  for (let poll = 0; poll < MOST_POLLS; poll++) {
    tell({ sent: size, total: size, phase: 'Instagram verarbeitet das Video…' })
    const found = await stateOf(container, posting)
    // A poll that found nothing is neither success nor failure: it uses up one round and the loop
    // goes on.
    if (found?.status_code === 'FINISHED') return
    if (found && ['ERROR', 'EXPIRED'].includes(found.status_code)) throw refused(LABEL, found.status ?? '')
    await pause()
  }
  throw new Error('Instagram ist mit dem Video nicht fertig geworden. Versuche es später noch einmal.')
}

/** Its answer may get lost on the way: a film that is there nevertheless would be posted twice. */
async function publish(user: string, container: string, posting: Posting): Promise<string> {
  const { token, signal } = posting
  try {
    const question = { token, signal, json: { creation_id: container } }
    return (await ask<{ id: string }>(LABEL, `${user}/media_publish`, question)).id
  } catch (error) {
    // The container's own state decides whether the film went out. If it says anything but
    // PUBLISHED, or can't be read, the first error is passed on, not one from this check.
    if ((await stateOf(container, posting))?.status_code !== 'PUBLISHED') throw error
    // The post's own id was lost with the answer, so the container's id stands in for it.
    return container
  }
}

export const instagram: Platform = {
  key: 'instagram',
  label: LABEL,
  idLabel: 'App-ID',
  secretLabel: 'App-Secret',
  setup:
    'Bei „Meta for Developers“ eine App mit „Instagram API mit Instagram Login“ anlegen; das Instagram-Konto muss ein Business- oder Creator-Konto sein.',
  visibilities: ['public'],

  signInPage: ({ id, redirectUri, state }) =>
    withQuery('https://www.instagram.com/oauth/authorize', {
      client_id: id,
      redirect_uri: redirectUri,
      response_type: 'code',
      scope: 'instagram_business_basic,instagram_business_content_publish',
      state,
    }),

  async signIn({ id, secret, redirectUri, code }) {
    const proof = { code, redirect_uri: redirectUri, grant_type: 'authorization_code' }
    const form = { ...proof, client_id: id, client_secret: secret }
    const short = await askOne<TokenAnswer>('https://api.instagram.com/oauth/access_token', { form })
    const exchange = { grant_type: 'ig_exchange_token', client_secret: secret }
    // The first token serves only this exchange; what is kept, and used for the account below, is
    // the token that comes back.
    const tokens = tokensOf(
      await ask(LABEL, withQuery(`${GRAPH}/access_token`, { ...exchange, access_token: short.access_token })),
    )
    const address = `${GRAPH}/${VERSION}/me?fields=user_id,username`
    const me = await askOne<{ user_id: string; username: string }>(address, { token: tokens.access })
    return { tokens, account: { name: me.username, id: String(me.user_id) } }
  },

  // The access token renews itself here: neither a refresh token nor the app's id and secret take
  // part.
  async renew({ access }) {
    const query = { grant_type: 'ig_refresh_token', access_token: access }
    return tokensOf(await ask(LABEL, withQuery(`${GRAPH}/refresh_access_token`, query)))
  },

  async post(posting) {
    const { video, size, token, account, signal } = posting
    // Empty parts are dropped before joining, so a film without a description gets no trailing
    // blank lines.
    const caption = [video.title, video.description].filter(Boolean).join('\n\n')
    const user = `${GRAPH}/${VERSION}/${account.id}`
    const { id: container } = await ask<{ id: string }>(LABEL, `${user}/media`, {
      token,
      signal,
      json: { media_type: 'REELS', upload_type: 'resumable', caption },
    })
    // The whole film goes in a single request, hence offset 0 together with the full size.
    await uploadWhole(posting, {
      label: LABEL,
      url: platformAddress(`https://rupload.facebook.com/ig-api-upload/${VERSION}/${container}`),
      headers: {
        Authorization: `OAuth ${token}`,
        'Content-Type': 'application/octet-stream',
        offset: '0',
        file_size: String(size),
      },
    })
    await waitUntilReady(container, posting)
    const id = await publish(user, container, posting)
    // It is posted, with or without its link.
    const { permalink = null } = await ask<{ permalink?: string }>(
      LABEL,
      `${GRAPH}/${VERSION}/${id}?fields=permalink`,
      { token, signal },
    ).catch(() => ({ permalink: undefined }))
    // A failed lookup leaves `permalink` undefined, which the default turns into null, so the post
    // still counts as done.
    return { id, url: permalink, visibility: 'public' }
  },
}
