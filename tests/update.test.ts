import { execFileSync } from 'node:child_process'
import { createHash } from 'node:crypto'
import { mkdirSync, readFileSync, symlinkSync, writeFileSync } from 'node:fs'
import { join, resolve } from 'node:path'
import { afterAll, expect, test } from 'vitest'
import { type StandInServer, startServer } from '@/platform/standins/server'
import { startApp } from './app'
import { builtApp } from './build'
import { foldersIn, prepareTests, testFolder } from './helpers'

const folder = testFolder('update')
const installed = join(folder, 'zerquill')
const main = join(installed, 'host/main.js')
const asked: { url: string; at: number }[] = []
let archive: Buffer
let server: StandInServer
const build = process.env.ZRQ_TEST_BUILD ?? builtApp()

prepareTests(async () => {
  asked.length = 0
  await server?.close()
  // A packaged copy; its files are the build's own.
  execFileSync('cp', ['-al', build, installed])
  symlinkSync(resolve('node_modules'), join(folder, 'node_modules'))
  const next = join(folder, 'next/zerquill/host')
  mkdirSync(next, { recursive: true })
  writeFileSync(join(next, 'main.js'), 'new version')
  execFileSync('zip', ['-qr', '../next.zip', 'zerquill'], { cwd: join(folder, 'next') })
  archive = readFileSync(join(folder, 'next.zip'))
  const sha512 = createHash('sha512').update(archive).digest('base64')
  server = await startServer((request, response) => {
    asked.push({ url: request.url!, at: Date.now() })
    const feed = `version: 99.0.0\nfiles:\n  - url: next.zip\n    sha512: ${sha512}\n`
    response.end(request.url === '/next.zip' ? archive : feed)
  })
  writeFileSync(join(installed, 'app-update.yml'), `provider: generic\nurl: ${server.url}\n`)
})
afterAll(() => server?.close())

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
  const whole = archive
  archive = Buffer.from(whole)
  archive[30]! ^= 1
  const begun = Date.now()
  const first = await start()
  await expect.poll(() => first.output()).toContain('the download is damaged (checksum differs)')
  expect(asked[0]!.url).toBe('/latest-linux.yml')
  expect(asked[0]!.at - begun).toBeGreaterThan(14_000)
  await first.stop()

  archive = whole
  const second = await start()
  await expect.poll(() => second.output()).toContain('downloaded 99.0.0')
  expect(readFileSync(main, 'utf8')).not.toBe('new version')
  await second.stop()
  await expect.poll(() => readFileSync(main, 'utf8')).toBe('new version')
})
