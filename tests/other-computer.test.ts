import { existsSync, mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { hostname } from 'node:os'
import { join } from 'node:path'
import puppeteer from 'puppeteer-core'
import { expect, test } from 'vitest'
import { startApp } from './app'
import { foldersIn, prepareTests, testFolder } from './helpers'

const folder = testFolder('other-computer')
prepareTests()

const lockOf = (userData: string) => JSON.parse(readFileSync(join(userData, '.lock'), 'utf8'))

test('a start with settings that another computer has open asks first, and takes nothing from it', async () => {
  const { userData, projectsRoot } = foldersIn(folder)
  const scratch = join(folder, 'scratch')
  for (const path of [userData, scratch]) mkdirSync(path)
  const other = { user: 'eva', hostname: 'raum-12', pid: 4711, openedAt: new Date().toISOString() }
  writeFileSync(join(userData, '.lock'), JSON.stringify(other))
  const starting = startApp({ userData, projectsRoot, env: { TMPDIR: scratch } })

  // The file is there before its two lines.
  const address = () =>
    readdirSync(scratch)
      .map((name) => join(scratch, name, 'asking/DevToolsActivePort'))
      .filter((path) => existsSync(path))
      .flatMap((path) => readFileSync(path, 'utf8').split('\n'))
  await expect.poll(address).toHaveLength(2)
  const [port, path] = address()
  const browser = await puppeteer.connect({ browserWSEndpoint: `ws://127.0.0.1:${port}${path}` })
  const question = await (
    await browser.waitForTarget((target) => target.url().includes('dialog.html'))
  ).page()
  await question!.waitForSelector('text/schon auf „raum-12“ geöffnet')
  expect(lockOf(userData)).toEqual(other)
  expect(existsSync(join(userData, 'browser'))).toBe(false)
  // Its page may be gone before it has answered that it was clicked.
  await question!.click('::-p-text(Trotzdem starten)').catch(() => {})

  const app = await starting
  expect(lockOf(userData).pid).toBe(app.host.pid)
  await app.stop()
  expect(existsSync(join(userData, '.lock'))).toBe(false)
})

test('what a crash on this computer left behind asks nothing, whoever has its number now', async () => {
  const { userData, projectsRoot } = foldersIn(join(folder, 'crash'))
  mkdirSync(userData, { recursive: true })
  writeFileSync(
    join(userData, '.lock'),
    JSON.stringify({ user: 'eva', hostname: hostname(), pid: process.pid }),
  )
  const app = await startApp({ userData, projectsRoot })
  expect(lockOf(userData).pid).toBe(app.host.pid)
  await app.stop()
})
