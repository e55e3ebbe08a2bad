/*
 * Two apps with separate user data but the same projects folder act as two computers sharing it.
 * The first creates a project and keeps it open, the second takes it over once the lock looks old,
 * and then the first saves again. Each step builds on what the one before left on disk, so the
 * test waits for files as well as for texts on the page.
 */
import { mkdirSync, readdirSync, readFileSync, utimesSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Page } from 'puppeteer-core'
import { expect, test } from 'vitest'
import { type RunningApp, startApp } from './app'
import { click, prepareTests, testFolder } from './helpers'

const folder = testFolder('shared-folder')
const root = join(folder, 'Serie')
let apps: RunningApp[]
prepareTests(async () => {
  // Somebody's footage, under the name that the project will have.
  mkdirSync(join(root, 'Folge 3'), { recursive: true })
  writeFileSync(join(root, 'Folge 3/Drehtag.mp4'), 'x')
  apps = []
  for (const name of ['hier', 'dort'])
    apps.push(await startApp({ userData: join(folder, name), projectsRoot: root }))
  for (const app of apps) await app.signIn()
})

/**
 * The name is already taken by the footage folder, so the project's folder gets a number, while
 * its title stays "Folge 3".
 */
const project = join(root, 'Folge 3 (2)')
const nameOnDisk = () =>
  JSON.parse(readFileSync(join(project, 'timeline/timeline_v1.json'), 'utf8')).projectName

/** Ends in a save, as every edit does. */
async function rename(page: Page, name: string) {
  await click(page, 'button[title="Projektname bearbeiten"]')
  await page.waitForSelector('input[aria-label="Projektname"]')
  await page.keyboard.type(name)
  await page.keyboard.press('Enter')
  await page.keyboard.down('Control')
  await page.keyboard.press('s')
  await page.keyboard.up('Control')
  // The exact name must be on disk, so text left over in the field would fail here, and the next
  // step starts only after the save.
  await expect.poll(nameOnDisk).toBe(name)
}

test('what somebody has done in a shared folder while this computer slept is told, and can be kept', async () => {
  const [here, there] = apps.map(({ page }) => page) as [Page, Page]
  await click(here, 'button ::-p-text(Leeres Projekt)')
  await here.waitForSelector('[role=dialog] input:focus')
  await here.keyboard.type('Folge 3')
  await here.keyboard.press('Enter')
  await here.waitForSelector('text/Editor — Folge 3')
  expect(readdirSync(join(root, 'Folge 3'))).toEqual(['Drehtag.mp4'])

  // `utimesSync` takes seconds, `Date.now()` gives milliseconds. The lock then looks untouched for
  // two hours, though the first app still has the project open.
  const whenItSlept = Date.now() / 1000 - 2 * 60 * 60
  utimesSync(join(project, '.lock'), whenItSlept, whenItSlept)
  // This app started before the project existed, so its dashboard is loaded anew.
  await there.reload()
  await click(there, '[aria-label="Folge 3 öffnen"]')
  await there.waitForSelector('text/Editor — Folge 3')
  await rename(there, 'Folge 3, Schnitt von Eva')
  await click(there, '[title="Zurück zum Dashboard"]')
  // The second app must have let go of the project before the first one saves.
  await expect.poll(() => readdirSync(project)).not.toContain('.lock')

  await rename(here, 'Folge 3, fertig')
  await here.waitForSelector('text/Im Projekt lag inzwischen ein anderer Stand')
  await click(here, 'button ::-p-text(Eigenes Projekt daraus machen)')
  await here.waitForSelector(
    'text/Der Stand ist jetzt das Projekt „Folge 3, Schnitt von Eva (anderer Stand)“',
  )
})
