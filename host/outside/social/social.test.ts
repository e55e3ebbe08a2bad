/*
 * Runs the social service against a local server that plays the platforms, with a film of random
 * bytes in a temporary folder. The tests share one service and one store and depend on their
 * order: the first connects all three accounts, the middle ones post with them, and a later one
 * ends the TikTok and YouTube sign-ins. Tests that move the clock or the platforms' address put
 * both back at their end, since the next test needs them.
 */
import { randomBytes } from 'node:crypto'
import { appendFileSync } from 'node:fs'
import { copyFile, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import type { SocialPlatform, SocialProgress } from '@/host/bridge'
import { openSecretStore } from '@/platform/secrets'
import { ACCOUNT, APP, digestOf, startPlatforms } from '@/platform/standins/platforms'
import { startServer } from '@/platform/standins/server'
import { PIECE_BYTES } from './pieces'
import { piecesOf } from './platforms/tiktok'
import { createSocial, type Social } from './service'

let folder: string
let platforms: Awaited<ReturnType<typeof startPlatforms>>
let social: Social
const film = () => join(folder, 'film.mp4')
/**
 * Its controller is not kept, so nothing can abort it.
 */
const never = new AbortController().signal

/**
 * Each call builds a new service over the same folder, which is how a restart is played.
 */
const open = () =>
  createSocial({
    userData: folder,
    secrets: openSecretStore(folder, null),
    // The user's browser: it follows the platform back to us.
    openLink: async (page) => {
      // Not awaited, so `openLink` returns while the page is still loading.
      void fetch(page)
      return ''
    },
    // Returns at once, so repeated looks at a platform cost no time.
    pause: async () => {},
  })

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'zq-social-'))
  platforms = await startPlatforms()
  // `platformAddress` reads this variable on each call, so later tests can point the running
  // service elsewhere.
  vi.stubEnv('ZQ_PUBLISHING_BASE', platforms.url)
  vi.stubEnv('ZQ_SOCIAL_PORT', '19854')
  // Two full pieces and a remainder; random content lets the digest show a piece that is missing
  // or out of place.
  await writeFile(film(), randomBytes(2.3 * PIECE_BYTES))
  social = open()
})
afterAll(async () => {
  vi.unstubAllEnvs()
  await platforms.close()
  await rm(folder, { recursive: true })
})

/**
 * Posts the shared film and also returns each progress report and the newest upload the server has
 * seen, which is this one because the tests run in turn.
 */
const post = async (platform: SocialPlatform, video: { title?: string; visibility?: string } = {}) => {
  const told: Pick<SocialProgress, 'sent' | 'total' | 'phase'>[] = []
  const given = { filePath: film(), description: 'Am Meer', ...video }
  const result = await social.post(platform, given, {
    signal: never,
    tell: (progress) => told.push(progress),
  })
  return { result, told, upload: platforms.uploads.at(-1)! }
}

test('an account needs an application of the right secret, and is there after a restart', async () => {
  await expect(social.connect('youtube', never)).rejects.toThrow('fehlen die Zugangsdaten')
  // The secret is wrong first, then the id, so each is shown to matter by itself.
  await social.setCredentials('youtube', { id: APP.id, secret: 'wrong' })
  await expect(social.connect('youtube', never)).rejects.toThrow(
    'YouTube nimmt die Zugangsdaten der Entwickler-App nicht an.',
  )
  await social.setCredentials('youtube', { id: 'other', secret: APP.secret })
  await expect(social.connect('youtube', never)).rejects.toThrow('YouTube nimmt die Zugangsdaten')
  for (const key of ['youtube', 'instagram', 'tiktok'] as const) {
    // The spaces around the id must be gone before it is sent, or the sign-in would fail.
    await social.setCredentials(key, { id: ` ${APP.id} `, secret: APP.secret })
    expect(await social.connect(key, never)).toMatchObject({ connected: true, account: { name: ACCOUNT } })
  }
  expect((await open().status()).tiktok).toMatchObject({ connected: true, hasCredentials: true })
  // Neither the application's secret, a token nor the account's name may be readable in the stored
  // file.
  for (const secret of [APP.secret, 'access-1', ACCOUNT])
    expect(await readFile(join(folder, 'social-accounts.enc'), 'utf8')).not.toContain(secret)
})

// Each row holds the platform, what the user gives, what the server must have received and what
// the caller gets back. TikTok is asked for "public" but receives "SELF_ONLY", so its answer has
// to carry a note.
test.each([
  [
    'youtube',
    {},
    { visibility: 'private', title: 'Video' },
    { visibility: 'private', url: 'https://youtu.be/yt0' },
  ],
  [
    'instagram',
    { title: 'Strand' },
    { title: 'Strand\n\nAm Meer' },
    { visibility: 'public', url: 'https://www.instagram.com/reel/1' },
  ],
  [
    'tiktok',
    { title: 'Strand', visibility: 'public' },
    { title: 'Strand Am Meer', visibility: 'SELF_ONLY' },
    { visibility: 'Privat', note: expect.any(String), url: 'https://www.tiktok.com/@ada/video/42' },
  ],
] as const)('%s gets the whole film, equal to the last byte', async (platform, video, received, answer) => {
  // Sets trouble for one piece and one look; the post has to succeed all the same.
  Object.assign(platforms.trouble, { pieces: 1, looks: 1 })
  const { result, told, upload } = await post(platform, video)
  expect(upload).toMatchObject({ platform, isPublished: true, ...received })
  expect(digestOf(upload.bytes)).toBe(digestOf(await readFile(film())))
  expect(result).toMatchObject(answer)
  const sent = told.map((one) => one.sent)
  // Progress may stand still but not run backwards, and one report must reach the total.
  expect(sent).toEqual(sent.toSorted((a, b) => a - b))
  expect(told.find((one) => one.sent === one.total)).toBeTruthy()
})

test('a film that Instagram has posted counts as posted, also when the answer got lost', async () => {
  // The post is published but its answer is missing, so the result has no address and yet must not
  // be an error.
  platforms.trouble.answers = 1
  const { result, upload } = await post('instagram', { title: 'Strand' })
  expect(upload.isPublished).toBe(true)
  expect(result).toMatchObject({ visibility: 'public', url: null })
})

// The first reason has its own wording, the second gets the general sentence for unknown ones.
test.each([
  ['frame_rate_check_failed', /^TikTok nimmt das Video nicht an: Seine Bildrate passt nicht\. Exportiere/],
  ['new_check_failed', /^TikTok hat aus einem Grund abgelehnt, der hier nicht bekannt ist\./],
])('a film that is refused for "%s" is told in words', async (reason, words) => {
  platforms.trouble.film = reason
  await expect(post('tiktok')).rejects.toThrow(words)
})

test.each(['youtube', 'instagram'] as const)(
  'a film that another program is still writing is not posted half to %s',
  async (platform) => {
    // A copy, because the shared film must keep its bytes for the other tests.
    const growing = join(folder, 'growing.mp4')
    await copyFile(film(), growing)
    const { length } = platforms.uploads.filter(({ isPublished }) => isPublished)
    // Each progress report makes the file longer than the size taken before the upload.
    const tell = () => appendFileSync(growing, 'more')
    await expect(social.post(platform, { filePath: growing }, { signal: never, tell })).rejects.toThrow(
      'Die Videodatei hat sich während des Hochladens geändert.',
    )
    // Only published uploads are counted: one may have begun, but none may have been completed.
    expect(platforms.uploads.filter(({ isPublished }) => isPublished)).toHaveLength(length)
  },
)

test('an account whose sign-in can not be renewed offline need not be connected anew', async () => {
  // About 31 years ahead, so the stored token has ended and `freshToken` can't fall back on it
  // when the renewal fails.
  vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 1e12)
  vi.stubEnv('ZQ_PUBLISHING_BASE', 'http://127.0.0.1:9')
  await expect(post('youtube')).rejects.toThrow('ECONNREFUSED')
  vi.stubEnv('ZQ_PUBLISHING_BASE', platforms.url)
  vi.restoreAllMocks()
})

test('a sign-in that is refused in the dress of an answer is no sign-in, and the earlier one stays', async () => {
  vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 1e12)
  // The status is good and only the body holds the error, so `ask` has to notice it there.
  const server = await startServer((_, response) => response.end('{"error":"invalid_grant"}'))
  vi.stubEnv('ZQ_PUBLISHING_BASE', server.url)
  await expect(post('tiktok')).rejects.toThrow('nimmt die Zugangsdaten')
  await server.close()
  vi.stubEnv('ZQ_PUBLISHING_BASE', platforms.url)
  // The clock is still ahead, so this renews again and works only if the earlier refresh token was
  // kept.
  await expect(post('tiktok')).resolves.toBeTruthy()
  vi.restoreAllMocks()
})

test('another application of the user ends the sign-in, the same one does not', async () => {
  // Equal credentials cause no write, which is why the connection survives.
  expect(await social.setCredentials('tiktok', APP)).toMatchObject({ connected: true })
  const changed = await social.setCredentials('tiktok', { ...APP, secret: 'new' })
  expect(changed).toMatchObject({ connected: false, hasCredentials: true, account: null })
  await expect(post('tiktok')).rejects.toThrow('kein Konto verbunden')
  expect(await social.disconnect('youtube')).toMatchObject({ connected: false, hasCredentials: true })
})

test('a film that is gone is named', async () => {
  // YouTube is disconnected by now, but the file is checked before the token, so these errors
  // still come first.
  const given = { signal: never, tell() {} }
  await expect(social.post('youtube', { filePath: '' }, given)).rejects.toThrow('Kein Video zum Posten.')
  await expect(social.post('youtube', { filePath: '/gone.mp4' }, given)).rejects.toThrow(
    'Die Videodatei ist nicht mehr da: /gone.mp4',
  )
})

// Sizes and lengths are in units of `PIECE_BYTES`. The last piece takes the remainder: 3.2 becomes
// 1, 1 and 1.2, and 1.9 stays whole instead of leaving a piece of 0.9.
test.each([
  [0.4, [0.4]],
  [1.9, [1.9]],
  [3.2, [1, 1, 1.2]],
])('%s pieces of a film go to TikTok as %j', (size, lengths) => {
  const pieces = piecesOf(size * PIECE_BYTES).map(({ start, end }) => (end - start) / PIECE_BYTES)
  expect(pieces.map((length) => Number(length.toFixed(3)))).toEqual(lengths)
})
