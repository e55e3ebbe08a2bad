/*
 * Packs the built app twice, once under its own version and once as 99.0.0, and lets the first
 * copy update itself from a local server that hands out the second one's folder. The server notes
 * each request and spoils the zip while isDamaged is set. What came of it is read from the app's
 * output and from the installed package.json. The last test starts the installed copy through its
 * desktop entry.
 */
import { execFileSync, spawn } from 'node:child_process'
import { mkdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, expect, test } from 'vitest'
import { type StandInServer, startServer } from '@/platform/standins/server'
import { packApplication, writeFeed } from '@/scripts/package.mjs'
import { startApp } from './app'
import { builtApp } from './build'
import { foldersIn, prepareTests, testFolder } from './helpers'

const folder = testFolder('update')
const asked: { url: string; at: number }[] = []
let isDamaged = false
let server: StandInServer
let installed: string
const build = process.env.ZRQ_TEST_BUILD ?? builtApp()

prepareTests(async () => {
  asked.length = 0
  await server?.close()
  const [here, next] = ['here', 'next'].map((name) => join(folder, name)) as [string, string]
  for (const place of [here, next]) mkdirSync(place, { recursive: true })
  server = await startServer((request, response) => {
    asked.push({ url: request.url!, at: Date.now() })
    const file = Buffer.from(readFileSync(join(next, request.url!)))
    // One flipped bit leaves the length as it was, so it is the checksum that has to tell.
    if (isDamaged && request.url!.endsWith('.zip')) file[30]! ^= 1
    response.end(file)
  })
  installed = packApplication({ build, folder: here, feed: server.url })
  await writeFeed({
    app: packApplication({ build, folder: next, version: '99.0.0', feed: server.url }),
    folder: next,
  })
})
afterAll(() => server?.close())

const versionThere = () => JSON.parse(readFileSync(join(installed, 'package.json'), 'utf8')).version

/**
 * startApp is awaited inside the try: with a bare return, finally would put the variable back
 * before the start was over.
 */
const start = async () => {
  process.env.ZRQ_TEST_BUILD = installed
  try {
    // The new version lies there and is needed until after the end.
    return await startApp(foldersIn(folder))
  } finally {
    process.env.ZRQ_TEST_BUILD = build
  }
}

test('a damaged new version is refused and the old one starts again; a whole one is there after quitting', async () => {
  isDamaged = true
  const begun = Date.now()
  const first = await start()
  await expect.poll(() => first.output()).toContain('the download is damaged (checksum differs)')
  expect(asked[0]!.url).toBe('/latest-linux.yml')
  expect(asked[0]!.at - begun).toBeGreaterThan(14_000)
  await first.stop()

  isDamaged = false
  const second = await start()
  await expect.poll(() => second.output()).toContain('downloaded 99.0.0')
  expect(versionThere()).not.toBe('99.0.0')
  await second.stop()
  await expect.poll(versionThere).toBe('99.0.0')
})

test('a packed copy starts by its desktop entry alone', async () => {
  const entry = join(installed, 'Zerquill.desktop')
  // A desktop puts the path of the entry in place of %k. Here the line goes straight to sh, so the
  // test fills it in.
  const exec = /^Exec=(.*)$/m.exec(readFileSync(entry, 'utf8'))![1]!.replace('%k', `'${entry}'`)
  const { userData, projectsRoot } = foldersIn(folder)
  // Neither npm nor the sources are near.
  const child = spawn('sh', ['-c', `exec ${exec}`], {
    cwd: '/',
    env: {
      ...process.env,
      ZRQ_TEST: '1',
      ZRQ_HEADLESS: '1',
      ZRQ_OAUTH_PORT: '0',
      ZRQ_USER_DATA: userData,
      ZRQ_PROJECTS_ROOT: projectsRoot,
    },
    stdio: ['ignore', 'pipe', 'pipe'],
  })
  let output = ''
  for (const stream of [child.stdout, child.stderr]) stream.on('data', (text) => (output += text))
  // Listened for before any check can fail, so that the wait in finally also ends when the app has
  // exited early.
  const ended = new Promise((resolve) => child.once('exit', resolve))
  try {
    await expect.poll(() => output).toContain('[boot]')
    // Through exec the entry's command took the place of the shell, so child.pid is its own and
    // both ps and the signal below reach it.
    expect(execFileSync('ps', ['-o', 'args=', '-p', `${child.pid}`], { encoding: 'utf8' })).toContain(
      installed,
    )
  } finally {
    child.kill('SIGTERM')
    await ended
  }
})
