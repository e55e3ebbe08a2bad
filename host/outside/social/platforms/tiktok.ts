/*
 * Signs in to TikTok and posts films there. A post first asks which visibilities the account
 * allows, then announces the film with its size and pieces, uploads those pieces to the address it
 * gets back and polls until the platform reports an end. The announced pieces and the uploaded
 * ones come from the same list and have to agree. Running out of polls is not an error here: the
 * result is marked as pending.
 */
import { createHash } from 'node:crypto'
import { PIECE_BYTES, uploadInPieces } from '../pieces'
import { ask, look, proofOf, refused, type TokenAnswer, tokensOf, withQuery } from '../requests'
import type { Platform, Posting } from '../types'

const LABEL = 'TikTok'
const API = 'https://open.tiktokapis.com/v2'
const MOST_CAPTION = 2200
/**
 * With the five-second pause that the handlers supply, this is about five minutes, plus the time
 * of the requests.
 */
const MOST_POLLS = 60

const LEVELS: Readonly<Record<string, string>> = {
  public: 'PUBLIC_TO_EVERYONE',
  friends: 'MUTUAL_FOLLOW_FRIENDS',
  private: 'SELF_ONLY',
}
const LEVEL_WORDS: Readonly<Record<string, string>> = {
  PUBLIC_TO_EVERYONE: 'Öffentlich',
  MUTUAL_FOLLOW_FRIENDS: 'Freunde',
  FOLLOWER_OF_CREATOR: 'Follower',
  SELF_ONLY: 'Privat',
}

/** Every answer wraps what was asked for, and may name an error in spite of its status. */
async function askData<Data>(path: string, question: Parameters<typeof ask>[2]): Promise<Data> {
  const { data, error } = await ask<{ data: Data; error?: { code?: string; message?: string } }>(
    LABEL,
    `${API}${path}`,
    question,
  )
  // An error object alone proves nothing, since its code may be `ok`; any other code is thrown
  // before `data` is used.
  if (error?.code && error.code !== 'ok') throw refused(LABEL, `${error.code} ${error.message ?? ''}`)
  return data
}

/** Equal pieces, the last of which takes the rest along. */
export function piecesOf(size: number): { start: number; end: number }[] {
  // Rounding down leaves the remainder to the last piece: 20 MiB gives two, 0–8 and 8–20 MiB. The
  // last one thus stays below 16 MiB, and a film under 8 MiB is a single piece.
  const count = Math.max(1, Math.floor(size / PIECE_BYTES))
  return Array.from({ length: count }, (_, at) => ({
    start: at * PIECE_BYTES,
    end: at === count - 1 ? size : (at + 1) * PIECE_BYTES,
  }))
}

function levelFor(asked: string, allowed: readonly string[]): string {
  const wanted = LEVELS[asked] ?? 'SELF_ONLY'
  // Falls back towards the most private level: `public` becomes SELF_ONLY if the account allows
  // only that and FOLLOWER_OF_CREATOR. The first allowed level is taken only where SELF_ONLY is
  // missing too, and an empty list still gives SELF_ONLY.
  return [wanted, 'SELF_ONLY'].find((level) => allowed.includes(level)) ?? allowed[0] ?? 'SELF_ONLY'
}

interface Status {
  status: string
  fail_reason?: string
  /** The platform's own spelling. */
  publicaly_available_post_id?: (string | number)[]
}

async function waitUntilPosted(publishId: string, { token, signal, size, tell, pause }: Posting) {
  for (let poll = 0; poll < MOST_POLLS; poll++) {
    tell({ sent: size, total: size, phase: 'TikTok verarbeitet das Video…' })
    const json = { publish_id: publishId }
    const found = await look(askData<Status>('/post/publish/status/fetch/', { token, signal, json }), signal)
    // A poll without a result just uses up a round; only FAILED ends the wait with an error.
    if (found?.status === 'PUBLISH_COMPLETE') return found
    if (found?.status === 'FAILED') throw refused(LABEL, found.fail_reason ?? '')
    await pause()
  }
  // Null means that no end was seen in time, which the caller must keep apart from a failure: the
  // film has been uploaded already.
  return null
}

export const tiktok: Platform = {
  key: 'tiktok',
  label: LABEL,
  idLabel: 'Client-Key',
  secretLabel: 'Client-Secret',
  setup:
    'Bei „TikTok for Developers“ eine App mit „Login Kit“ für den Desktop und „Content Posting API“ (Direct Post) anlegen.',
  visibilities: ['public', 'friends', 'private'],

  signInPage: ({ id, redirectUri, state, verifier }) =>
    withQuery('https://www.tiktok.com/v2/auth/authorize/', {
      client_key: id,
      redirect_uri: redirectUri,
      response_type: 'code',
      scope: 'user.info.basic,video.publish',
      state,
      // Unlike others, it wants the digest in hexadecimal digits.
      code_challenge: createHash('sha256').update(verifier).digest('hex'),
      code_challenge_method: 'S256',
    }),

  // What remains after id and secret goes to `proofOf`, while the client's key and secret are
  // added by hand under this platform's names.
  async signIn({ id, secret, ...request }) {
    const form = { ...proofOf(request), client_key: id, client_secret: secret }
    const tokens = tokensOf(await ask<TokenAnswer>(LABEL, `${API}/oauth/token/`, { form }))
    const { user } = await askData<{ user: { open_id: string; display_name: string } }>(
      '/user/info/?fields=open_id,display_name',
      { token: tokens.access },
    )
    return { tokens, account: { name: user.display_name, id: user.open_id } }
  },

  async renew({ refresh = '' }, { id, secret }) {
    const form = {
      client_key: id,
      client_secret: secret,
      grant_type: 'refresh_token',
      refresh_token: refresh,
    }
    return tokensOf(await ask<TokenAnswer>(LABEL, `${API}/oauth/token/`, { form }))
  },

  async post(posting) {
    const { video, size, token, signal } = posting
    // The cut comes after joining, so a long description loses its end while the title in front is
    // kept.
    const title = [video.title, video.description].filter(Boolean).join(' ').slice(0, MOST_CAPTION)
    const creator = await askData<{ privacy_level_options: string[]; creator_username: string }>(
      '/post/publish/creator_info/query/',
      { token, signal, json: {} },
    )
    const level = levelFor(video.visibility, creator.privacy_level_options)
    const pieces = piecesOf(size)
    // A single piece can hold nearly 16 MiB, more than `PIECE_BYTES`, so its real size is declared
    // as the chunk size.
    const source = {
      source: 'FILE_UPLOAD',
      video_size: size,
      chunk_size: pieces.length === 1 ? size : PIECE_BYTES,
      total_chunk_count: pieces.length,
    }
    const json = { post_info: { title, privacy_level: level }, source_info: source }
    const upload = await askData<{ publish_id: string; upload_url: string }>('/post/publish/video/init/', {
      token,
      signal,
      json,
    })
    // Passing the pieces along matters: without them the upload would cut every 8 MiB and send the
    // remainder as a piece of its own, unlike the count announced above.
    await uploadInPieces(posting, { label: LABEL, url: upload.upload_url, pieces })
    const posted = await waitUntilPosted(upload.publish_id, posting)
    // Both a pending post and a finished one without a public id leave this undefined; the publish
    // id is then returned, with no link.
    const id = posted?.publicaly_available_post_id?.[0]
    // The note appears whenever the level used differs from the one asked for, for example when a
    // public film could only be posted as private.
    return {
      id: String(id ?? upload.publish_id),
      url: id ? `https://www.tiktok.com/@${creator.creator_username}/video/${id}` : null,
      visibility: LEVEL_WORDS[level] ?? level,
      note:
        level === LEVELS[video.visibility]
          ? undefined
          : 'Dein TikTok-Konto erlaubt dieser App keine andere Sichtbarkeit.',
      pending: posted === null ? true : undefined,
    }
  },
}
