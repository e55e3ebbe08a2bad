/*
 * Answers for three platforms from a table that leads from method and address to a function. An
 * upload begins with a request that adds a record to the shared list; its index there becomes part
 * of the id or address given back, and later requests find the record by it. Removing a record
 * would shift the indexes of those after it. Where a film comes in pieces, they must arrive in
 * order, and a piece that doesn't follow is refused.
 */
import type { IncomingHttpHeaders } from 'node:http'
import { ACCOUNT, authorize, proves } from './signIn'
import { addPiece, type Upload } from './uploads'

export interface PlatformRequest {
  url: URL
  headers: IncomingHttpHeaders
  body: Buffer
  /** The address of this server. */
  base: string
  uploads: Upload[]
}

export interface PlatformAnswer {
  status?: number
  headers?: Record<string, string>
  json?: unknown
}

type Route = (request: PlatformRequest, ...parts: string[]) => PlatformAnswer

/**
 * An empty body reads as no fields.
 */
const jsonOf = ({ body }: PlatformRequest) => JSON.parse(body.toString() || '{}')
const signIn: Route = ({ url }) => ({ status: 302, headers: { location: authorize(url) } })

const tokens: Route = ({ body }) => {
  const form = new URLSearchParams(body.toString())
  if (!proves(form)) return { status: 400, json: { error: 'invalid_grant', error_description: 'Bad proof' } }
  return { json: { access_token: 'access-1', refresh_token: 'refresh-1', expires_in: 60, user_id: 7 } }
}

function begin(request: PlatformRequest, upload: Omit<Upload, 'bytes'>): number {
  // `push` gives the new length, so one less is the index: 0 for the first upload.
  return request.uploads.push({ ...upload, bytes: Buffer.alloc(0) }) - 1
}

/** Takes three quarters of a piece at first, as it does when it is busy. */
const youtubePiece: Route = ({ uploads, headers, body }, at) => {
  const upload = uploads[Number(at)]!
  if (!addPiece(upload, String(headers['content-range']), body))
    return { status: 400, json: { error: 'range' } }
  if (upload.bytes.length < upload.size) {
    // True just for the first piece, because the record was empty before. Of 100 bytes in a film
    // of 200, 75 stay and the range reads `bytes=0-74`, so the client must go on at byte 75. A
    // film sent whole isn't cut.
    if (upload.bytes.length === body.length)
      upload.bytes = upload.bytes.subarray(0, Math.ceil((body.length * 3) / 4))
    return { status: 308, headers: { range: `bytes=0-${upload.bytes.length - 1}` } }
  }
  upload.isPublished = true
  return { json: { id: `yt${at}`, status: { privacyStatus: upload.visibility } } }
}

const tiktok = (data: unknown): PlatformAnswer => ({ json: { data, error: { code: 'ok' } } })

/** By method, host and path; parts in brackets of the path are handed on. */
export const ROUTES: Readonly<Record<string, Route>> = {
  'GET accounts.google.com/o/oauth2/v2/auth': signIn,
  'GET www.instagram.com/oauth/authorize': signIn,
  'GET www.tiktok.com/v2/auth/authorize/': signIn,
  'POST oauth2.googleapis.com/token': tokens,
  'POST api.instagram.com/oauth/access_token': (request) => {
    // `tokens` sets a status just when it refuses; a granted token is wrapped in a list here.
    const { status, json } = tokens(request)
    return status ? { status, json } : { json: { data: [json] } }
  },
  'POST open.tiktokapis.com/v2/oauth/token/': tokens,

  'GET www.googleapis.com/youtube/v3/channels': () => ({
    json: { items: [{ id: 'UC1', snippet: { title: ACCOUNT } }] },
  }),
  'POST www.googleapis.com/upload/youtube/v3/videos': (request) => {
    const { snippet, status } = jsonOf(request)
    const size = Number(request.headers['x-upload-content-length'])
    // The snippet is spread in last and brings the title and, if given, the description.
    const at = begin(request, { platform: 'youtube', size, visibility: status.privacyStatus, ...snippet })
    return { headers: { location: `${request.base}/youtube-pieces/${at}` } }
  },
  'PUT youtube-pieces/(\\d+)': youtubePiece,

  'GET graph.instagram.com/(?:refresh_)?access_token': () => ({
    json: { access_token: 'access-1', expires_in: 5_000_000 },
  }),
  'GET graph.instagram.com/v[\\d.]+/me': () => ({ json: { user_id: 7, username: ACCOUNT } }),
  'POST graph.instagram.com/v[\\d.]+/7/media': (request) => {
    // The size isn't known yet; it comes with the film itself.
    const upload = { platform: 'instagram', title: jsonOf(request).caption, visibility: 'public', size: 0 }
    return { json: { id: String(begin(request, upload)) } }
  },
  'POST rupload.facebook.com/ig-api-upload/v[\\d.]+/(\\d+)': ({ uploads, headers, body }, at) => {
    // The film arrives whole, so there is no range to check.
    Object.assign(uploads[Number(at)]!, { bytes: body, size: Number(headers.file_size) })
    return { json: { success: true } }
  },
  'POST graph.instagram.com/v[\\d.]+/7/media_publish': (request) => {
    const at = Number(jsonOf(request).creation_id)
    request.uploads[at]!.isPublished = true
    // The prefix sends later questions about this id to the route for the link, not to the one for
    // the state.
    return { json: { id: `ig${at}` } }
  },
  'GET graph.instagram.com/v[\\d.]+/ig(\\d+)': (_, at) => ({
    json: { permalink: `https://www.instagram.com/reel/${at}` },
  }),
  'GET graph.instagram.com/v[\\d.]+/(\\d+)': ({ uploads }, at) => {
    // It is still at work when it is asked first.
    const upload = uploads[Number(at)]! as Upload & { isSeen?: boolean }
    // Until it is published, the first look gives `IN_PROGRESS` and later ones `FINISHED`.
    const status_code = upload.isPublished ? 'PUBLISHED' : upload.isSeen ? 'FINISHED' : 'IN_PROGRESS'
    upload.isSeen = true
    return { json: { status_code } }
  },

  'GET open.tiktokapis.com/v2/user/info/': () => tiktok({ user: { open_id: 'o1', display_name: ACCOUNT } }),
  'POST open.tiktokapis.com/v2/post/publish/creator_info/query/': () =>
    tiktok({ privacy_level_options: ['MUTUAL_FOLLOW_FRIENDS', 'SELF_ONLY'], creator_username: 'ada' }),
  'POST open.tiktokapis.com/v2/post/publish/video/init/': (request) => {
    const { post_info, source_info } = jsonOf(request)
    const { video_size: size } = source_info
    const at = begin(request, {
      platform: 'tiktok',
      title: post_info.title,
      visibility: post_info.privacy_level,
      size,
    })
    return tiktok({ publish_id: `p${at}`, upload_url: `${request.base}/tiktok-pieces/${at}` })
  },
  'PUT tiktok-pieces/(\\d+)': ({ uploads, headers, body }, at) => {
    const upload = uploads[Number(at)]!
    // A piece out of order leaves the bytes as they were.
    if (!addPiece(upload, String(headers['content-range']), body)) return { status: 416 }
    upload.isPublished = upload.bytes.length === upload.size
    // 201 once the last byte is there, 206 before that.
    return { status: upload.isPublished ? 201 : 206 }
  },
  'POST open.tiktokapis.com/v2/post/publish/status/fetch/': () =>
    tiktok({ status: 'PUBLISH_COMPLETE', publicaly_available_post_id: [42] }),
}
