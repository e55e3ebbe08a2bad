/*
 * Sends plain HTTP requests to the account API and checks who gets settings and edit results and
 * who is turned away. A second server plays the cloud that judges tokens not signed here. Both
 * start once for all tests, so what the token check remembers lasts from one test to the next.
 */
import { createHmac } from 'node:crypto'
import { request } from 'node:http'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { type StandInServer, startServer } from '@/platform/standins/server'
import { createAccountApi, createTokenCheck } from '.'

const ORIGIN = 'http://zerquill.localhost'
const secret = Buffer.from('of this run')
/**
 * Builds a signed token by hand: head, claims and an HMAC over both, joined by dots. `exp` is in
 * seconds, hence the division; -1 gives a token that ended a second ago, and another key gives one
 * from a foreign start.
 */
const tokenBy = (key: Buffer, seconds = 60) => {
  const encode = (value: object) => Buffer.from(JSON.stringify(value)).toString('base64url')
  const text = `${encode({ alg: 'HS256' })}.${encode({ sub: 'me', exp: Date.now() / 1000 + seconds })}`
  return `${text}.${createHmac('sha256', key).update(text).digest('base64url')}`
}
const token = tokenBy(secret)

let server: StandInServer
let cloud: StandInServer
/**
 * Counts the questions that reach the cloud.
 */
let asked = 0
beforeAll(async () => {
  cloud = await startServer(async (question, response) => {
    asked++
    let body = ''
    for await (const piece of question) body += piece
    // The cloud knows a single token and refuses all others, so a token with a wrong signature
    // finds no help there either.
    response.writeHead(JSON.parse(body).idToken === 'of the cloud' ? 200 : 400).end('{}')
  })
  // Needs the cloud's address, so the cloud has to be listening before. The secret is the one that
  // `tokenBy` signs with.
  const isSignedIn = createTokenCheck({ secret, cloud: { address: cloud.url, apiKey: 'web' } })
  const stockKeys = async () => ({ pexelsApiKey: 'shared' })
  server = await startServer(createAccountApi({ origin: ORIGIN, isSignedIn, stockKeys }))
})
afterAll(() => Promise.all([server.close(), cloud.close()]))

interface Answer {
  status: number
  origin?: string
  body: string
}

/**
 * Plain `request` lets a test set `host` and `origin` itself. The method follows from the body
 * unless it is given, as for OPTIONS.
 */
const ask = (path: string, headers: Record<string, string>, body?: object, method = body ? 'POST' : 'GET') =>
  new Promise<Answer>((resolve, reject) => {
    const sent = request(server.url + path, { method, headers }, async (response) => {
      let text = ''
      for await (const piece of response) text += piece
      const origin = response.headers['access-control-allow-origin']
      resolve({ status: response.statusCode!, origin, body: text })
    })
    sent.on('error', reject)
    sent.end(body && JSON.stringify(body))
  })

/**
 * One empty track and the deletion of a clip that isn't on it: a valid timeline with an edit that
 * has to be rejected.
 */
const edits = {
  timeline: { tracks: [{ id: 'v', name: 'v', type: 'video', clips: [] }] },
  ops: [{ id: 'x#0', type: 'DELETE_CLIP', payload: { clipId: 'c' } }],
  ui: { editMode: 'overwrite', soloEditClipId: null },
}

it('tries edits for those who are signed in', async () => {
  const headers = { authorization: `Bearer ${token}`, origin: ORIGIN }
  const tried = await ask('/v1/edl/simulate', headers, edits)
  expect(tried).toMatchObject({ status: 200, origin: ORIGIN })
  // An edit that can't be done is a result within a 200 answer, not a failed request.
  expect(JSON.parse(tried.body)).toMatchObject({
    results: [{ id: 'x#0', status: 'rejected', code: 'CLIP_NOT_FOUND' }],
  })
  expect(JSON.parse((await ask('/v1/edl/validate', headers, edits)).body)).toMatchObject({ errorCount: 0 })
  const plan = await ask('/v1/edl/lower-plan', headers, {
    ...edits,
    planText: 'Ausgabe: film.mp4\nSchneller!',
  })
  expect(JSON.parse(plan.body)).toMatchObject({ deliveryFile: 'film.mp4', unrecognizedLines: ['Schneller!'] })
  // The film plays a short working file, which nobody else could look for.
  const short = {
    id: 's',
    name: 'Ausschnitt',
    type: 'video',
    excerptOf: 'c',
    excerptStartS: 8,
    url: '/p/s.mp4',
  }
  const camera = { id: 'c', name: 'C0001', type: 'video', duration: 3600, url: '/card/C0001.MP4' }
  // The clip plays seconds 2 to 6 of the excerpt, which itself starts at second 8 of the camera
  // file. The list must therefore name C0001 from 8 + 2 = 10 to 8 + 6 = 14 seconds.
  const clips = [{ id: 'k', type: 'video', mediaId: 's', start: 0, duration: 4, inPoint: 2, outPoint: 6 }]
  const timeline = { tracks: [{ ...edits.timeline.tracks[0], clips }], media: [camera, short] }
  const list = { timeline, fps: 25, title: 'Am Meer' }
  const { edl } = JSON.parse((await ask('/v1/edl/export-edl', headers, list)).body)
  expect(edl).toMatch(/^TITLE: Am Meer\r\n/)
  expect(edl).toMatch(/C0001 .* 00:00:10:00 00:00:14:00 /)
  expect(JSON.parse((await ask('/v1/edl/otio', headers, list)).body)).toMatchObject({ name: 'Am Meer' })
  // Signed in and sent by POST, so it gets as far as the table of operations and fails only by its
  // name.
  expect((await ask('/v1/edl/unknown', headers, edits)).status).toBe(404)
  expect((await ask('/config/stock-media', headers)).body).toBe('{"stockMedia":{"pexelsApiKey":"shared"}}')
})

it('asks the cloud once about its tokens', async () => {
  const headers = { authorization: 'Bearer of the cloud' }
  // The count is shared, so whatever earlier tests caused is taken off first.
  asked = 0
  expect((await ask('/config/stock-media', headers)).status).toBe(200)
  expect((await ask('/config/stock-media', headers)).status).toBe(200)
  // The second request was answered from what the check kept of the first.
  expect(asked).toBe(1)
})

// The first three send no origin and pass as far as the token, hence 401. The last two hold a good
// token but are refused by origin or host before it is looked at, hence 403.
it.each<[string, Record<string, string>, number]>([
  ['nobody', {}, 401],
  ['somebody of another start', { authorization: `Bearer ${tokenBy(Buffer.from('other'))}` }, 401],
  ['somebody whose time is over', { authorization: `Bearer ${tokenBy(secret, -1)}` }, 401],
  ['a foreign page', { authorization: `Bearer ${token}`, origin: 'http://evil.example' }, 403],
  ['a foreign name for this machine', { authorization: `Bearer ${token}`, host: 'evil.example' }, 403],
])('tells nothing to %s', async (_, headers, status) => {
  // The body is checked besides the status, so that a refusal can't carry the keys along.
  expect(await ask('/config/stock-media', headers)).toMatchObject({
    status,
    body: expect.not.stringContaining('shared'),
  })
})

it('says which service it is, and lets only our page ask', async () => {
  expect(JSON.parse((await ask('/health', {})).body)).toMatchObject({ service: 'zq-api' })
  // A browser sends no authorization with this question ahead of the real one, so it must be
  // answered without a token.
  expect(await ask('/health', { origin: ORIGIN }, undefined, 'OPTIONS')).toMatchObject({
    status: 204,
    origin: ORIGIN,
  })
})
