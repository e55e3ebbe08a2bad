/*
 * Signs a user in to YouTube, renews the tokens and posts a video, all through one platform object
 * that the social service calls. Posting takes two steps: a first request carries the title,
 * description and visibility and brings back an upload address, then the film's bytes go to that
 * address in pieces. Nothing is remembered here between calls; credentials, tokens and the abort
 * signal come from the caller.
 */
import { createHash } from 'node:crypto'
import { readText, send } from '@/host/ground/http'
import { uploadInPieces } from '../pieces'
import { ask, platformAddress, proofOf, refusalOf, type TokenAnswer, tokensOf, withQuery } from '../requests'
import type { Platform, Posting } from '../types'

const LABEL = 'YouTube'
const TOKEN = 'https://oauth2.googleapis.com/token'
const API = 'https://www.googleapis.com'
/**
 * Posting needs the upload scope; the channel lookup in `signIn` needs the read-only one.
 */
const SCOPES = ['youtube.upload', 'youtube.readonly'].map((name) => `https://www.googleapis.com/auth/${name}`)
const VISIBILITIES = ['public', 'unlisted', 'private']
const MOST_TITLE = 100

/**
 * Answers the address from the `location` header. A title that is empty after the brackets and
 * outer spaces are gone, such as "<>", becomes "Video".
 */
async function openUpload({ video, size, token, signal }: Posting, visibility: string): Promise<string> {
  // Angle brackets are refused.
  const title = video.title.replace(/[<>]/g, '').trim().slice(0, MOST_TITLE) || 'Video'
  const description = video.description.replace(/[<>]/g, '')
  const body = JSON.stringify({
    snippet: { title, description },
    status: { privacyStatus: visibility, selfDeclaredMadeForKids: false },
  })
  const answer = await send({
    url: platformAddress(`${API}/upload/youtube/v3/videos?uploadType=resumable&part=snippet,status`),
    method: 'POST',
    headers: {
      Authorization: `Bearer ${token}`,
      'Content-Type': 'application/json; charset=UTF-8',
      'X-Upload-Content-Type': 'video/mp4',
      'X-Upload-Content-Length': String(size),
    },
    body,
    within: 60_000,
    signal,
  })
  const { location } = answer.headers
  // A good status without an address counts as a refusal too, since there would be nowhere to send
  // the film. The body must still be unread here, because `refusalOf` reads it.
  if (!answer.isOk || !location) throw await refusalOf(LABEL, answer)
  // Nobody reads this body, so it is dropped; the empty listener keeps a late stream error from
  // ending the process.
  answer.body.on('error', () => {}).destroy()
  return location
}

export const youtube: Platform = {
  key: 'youtube',
  label: LABEL,
  idLabel: 'Client-ID',
  secretLabel: 'Client-Secret',
  setup:
    'In der Google Cloud Console ein Projekt anlegen, die „YouTube Data API v3“ einschalten und unter „Anmeldedaten“ eine OAuth-Client-ID für eine Webanwendung erstellen.',
  visibilities: VISIBILITIES,

  signInPage: ({ id, redirectUri, state, verifier }) =>
    withQuery('https://accounts.google.com/o/oauth2/v2/auth', {
      client_id: id,
      redirect_uri: redirectUri,
      response_type: 'code',
      scope: SCOPES.join(' '),
      access_type: 'offline',
      prompt: 'consent',
      state,
      code_challenge: createHash('sha256').update(verifier).digest('base64url'),
      code_challenge_method: 'S256',
    }),

  async signIn({ id, secret, ...request }) {
    const form = { ...proofOf(request), client_id: id, client_secret: secret }
    const tokens = tokensOf(await ask<TokenAnswer>(LABEL, TOKEN, { form }))
    const { items = [] } = await ask<{ items?: { id: string; snippet?: { title?: string } }[] }>(
      LABEL,
      `${API}/youtube/v3/channels?part=snippet&mine=true`,
      { token: tokens.access },
    )
    // Thrown before any tokens are returned, so the caller has nothing to store.
    if (!items[0]) throw new Error('Zu diesem Google-Konto gibt es keinen YouTube-Kanal.')
    return { tokens, account: { name: items[0].snippet?.title ?? '', id: items[0].id } }
  },

  async renew(tokens, { id, secret }) {
    const form = { client_id: id, client_secret: secret, grant_type: 'refresh_token' }
    const refresh_token = tokens.refresh ?? ''
    return tokensOf(await ask<TokenAnswer>(LABEL, TOKEN, { form: { ...form, refresh_token } }), tokens)
  },

  async post(posting) {
    const asked = posting.video.visibility
    // A value outside the list falls back to the most closed setting.
    const visibility = VISIBILITIES.includes(asked) ? asked : 'private'
    // A `range` of "bytes=0-999" makes the next piece start at 1000; without that header the sum
    // is -1 + 1, so sending starts at 0.
    const answer = await uploadInPieces(posting, {
      label: LABEL,
      url: await openUpload(posting, visibility),
      // It says how much of the piece it has taken.
      nextStart: ({ headers }) => Number(/-(\d+)$/.exec(headers.range ?? '')?.[1] ?? -1) + 1,
    })
    const { id, status } = JSON.parse(await readText(answer)) as {
      id: string
      status?: { privacyStatus?: string }
    }
    // The platform's own word wins over what was asked for, and the note appears when the two
    // differ.
    const set = status?.privacyStatus ?? visibility
    const note =
      set === visibility
        ? undefined
        : 'YouTube hat eine andere Sichtbarkeit gesetzt. Bei neuen Entwickler-Apps bleiben Videos privat, bis Google die App geprüft hat.'
    return { id, url: `https://youtu.be/${id}`, visibility: set, note }
  },
}
