/*
 * Asks `respond` for local files by address and checks status, headers and body. Most tests share
 * one temporary folder, whose files are written on loading or by the test that needs them, and go
 * through `ask`, which adds a `validate` that refuses paths outside that folder. Others call
 * `respond` directly to pass their own `restore` or `draw`, or to have a real film answered by a
 * picture.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { buffer } from 'node:stream/consumers'
import { afterAll, expect, test } from 'vitest'
import { drawingUrl, filePathOf, smallPictureUrl, toLocalMediaUrl } from '@/common/media'
import { greyOf, prepareTestMedia } from '@/tests/fixtures/media'
import { type MediaRequest, respond } from './respond'

const media = prepareTestMedia()
const folder = mkdtempSync(join(tmpdir(), 'zq-protocol-'))
afterAll(() => rmSync(folder, { recursive: true }))

/**
 * The pattern repeats after 251 bytes, so a piece from the wrong place shows: byte 500 is 249,
 * whereas a period of 250 would make both halves of the file equal.
 */
const bytes = Buffer.from(Array.from({ length: 1000 }, (_, i) => i % 251))
/**
 * The space and the question mark must be escaped in an address; a bare `?` would begin a query.
 */
const clip = join(folder, 'Ferien 1?.mp4')
writeFileSync(clip, bytes)
writeFileSync(join(folder, 'leer.png'), '')
// A folder with a picture's ending, so the name alone cannot decide that there is a file to serve.
mkdirSync(join(folder, 'ordner.png'))

const played = (path: string) => `local-file://f/${encodeURIComponent(path)}`
const shown = (path: string) => `local-media://${encodeURIComponent(path)}`
const validate = async (path: string) => {
  if (!path.startsWith(folder)) throw new Error('outside')
}
const ask = (address: string, more: Partial<MediaRequest> = {}) =>
  respond({ address, ...more }, { validate, log: () => {} })

// Ranges within the file give 206, with ends cut to its size; those it cannot meet give 416.
// Several ranges, other units and a bare dash are ignored, and the whole file is served with 200.
test.each([
  ['bytes=0-499', 206, 'bytes 0-499/1000', 500],
  ['bytes=500-', 206, 'bytes 500-999/1000', 500],
  ['bytes=-200', 206, 'bytes 800-999/1000', 200],
  ['bytes=-5000', 206, 'bytes 0-999/1000', 1000],
  [' bytes=900-2000 ', 206, 'bytes 900-999/1000', 100],
  ['bytes=1000-', 416, 'bytes */1000', 0],
  ['bytes=5-3', 416, 'bytes */1000', 0],
  ['bytes=-0', 416, 'bytes */1000', 0],
  ['bytes=0-1,5-9', 200, undefined, 1000],
  ['items=0-5', 200, undefined, 1000],
  ['bytes=-', 200, undefined, 1000],
])('a player asks for %s', async (range, status, contentRange, length) => {
  const answer = await ask(played(clip), { range })
  expect([answer.status, answer.headers['Content-Range']]).toEqual([status, contentRange])
  const body = answer.body ? await buffer(answer.body) : Buffer.alloc(0)
  expect(body.length).toBe(length)
  const start = Number(/bytes (\d+)/.exec(contentRange ?? '')?.[1] ?? 0)
  expect(body.equals(bytes.subarray(start, start + length))).toBe(true)
})

test('sound and video are sent on to the address that has an origin, everything else is not', async () => {
  const answer = await ask(shown(clip))
  expect(answer.status).toBe(307)
  expect(answer.headers.Location).toBe(played(clip))
  expect((await ask(played(clip))).status).toBe(200)
  // A picture is answered under the short address itself, even an empty one.
  expect((await ask(shown(join(folder, 'leer.png')))).status).toBe(200)
})

// The web address gets 400 although `validate` would refuse it as well, so the form of an address
// is judged before its place.
test.each([
  ['a broken escape', 'local-media://%E0%A4%A', 400],
  ['a web address', shown('https://example.com/a.png'), 400],
  ['a file of somebody else', shown('/etc/passwd'), 403],
  ['a missing file', shown(join(folder, 'weg.png')), 404],
  ['a folder', shown(join(folder, 'ordner.png')), 404],
])('refuses %s', async (_name, address, status) => {
  expect(await ask(address)).toEqual({ status, headers: {} })
})

test('a file that can be made again is waited for', async () => {
  const lost = join(folder, 'verloren.mp4')
  // Answers true only for the file that it has just written; the other path stays missing and
  // gives 404.
  const restore = async (path: string) => {
    if (path === lost) writeFileSync(lost, bytes)
    return path === lost
  }
  const statusOf = async (path: string) => (await respond({ address: played(path) }, { restore })).status
  expect([await statusOf(lost), await statusOf(join(folder, 'weg.mp4'))]).toEqual([200, 404])
})

test('an empty file and a question for the head alone have no body', async () => {
  const empty = await ask(shown(join(folder, 'leer.png')))
  expect([empty.status, empty.headers['Content-Length'], empty.body]).toEqual([200, '0', undefined])
  // An empty file has no byte 0, so even the widest range cannot be met.
  expect((await ask(shown(join(folder, 'leer.png')), { range: 'bytes=0-' })).headers['Content-Range']).toBe(
    'bytes */0',
  )
  // The length is still that of the whole file, though no body comes with it.
  const head = await ask(played(clip), { method: 'head' })
  expect([head.headers['Content-Length'], head.body]).toEqual(['1000', undefined])
})

test('a drawing is answered by its picture, as large as it is asked for, and never by itself', async () => {
  const drawing = join(folder, 'Logo.svg')
  const picture = join(folder, 'Logo.png')
  writeFileSync(drawing, '<svg/>')
  writeFileSync(picture, bytes)
  const sides: number[] = []
  const draw = async (_: string, side: number) => {
    // `push` answers the new length, so the third drawing fails and the request ends in 415
    // instead of handing out the SVG.
    if (sides.push(side) > 2) throw new Error('too much')
    return picture
  }
  for (const [address, ...answer] of [
    [shown(drawing), 200, 'image/png'],
    [drawingUrl(drawing, 8192), 200, 'image/png'],
    [shown(drawing), 415, undefined],
  ] as const) {
    const { status, headers } = await respond({ address }, { validate, log: () => {}, draw })
    expect([status, headers['Content-Type']]).toEqual(answer)
  }
  // An address that names no size is drawn at 2048.
  expect(sides).toEqual([2048, 8192, 2048])
})

test('a film is answered by one of its pictures, as it is asked for', async () => {
  // Brightness is 40 for the first two seconds and 200 after that, so a picture's grey tells which
  // side of the change it was taken from.
  const light = "color=black:s=160x90:r=30:d=3,geq=lum='if(lt(T,2),40,200)':cb=128:cr=128"
  const film = await media.make('film.mp4', '-f', 'lavfi', '-i', light, '-pix_fmt', 'yuv420p')
  const greys = [1, 2.5].map(async (at) => {
    const { headers, body } = await respond({ address: toLocalMediaUrl(film, at)! })
    expect(headers['Content-Type']).toBe('image/jpeg')
    const picture = join(folder, `${at}.jpg`)
    writeFileSync(picture, await buffer(body!))
    return (await greyOf(media, picture))[0]! > 128
  })
  // At 1 s the film is dark, at 2.5 s light; `Promise.all` keeps this order whichever picture is
  // ready first.
  expect(await Promise.all(greys)).toEqual([false, true])
  expect(filePathOf(toLocalMediaUrl(film, 2.5))).toBe(film)
})

test('a small picture has another address for each file that lay in its place', async () => {
  const picture = join(folder, 'Bild 1?.jpg')
  writeFileSync(picture, bytes)
  const addresses = [smallPictureUrl(picture), smallPictureUrl(picture)]
  // Two calls for the same path must differ, yet both addresses lead back to the same file and are
  // served.
  expect(new Set(addresses).size).toBe(2)
  for (const address of addresses) {
    expect(filePathOf(address)).toBe(picture)
    expect((await ask(address)).status).toBe(200)
  }
})
