import { existsSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Page } from 'puppeteer-core'
import { expect, test } from 'vitest'
import { startApp } from './app'
import { click, foldersIn, importFilm, makeFilm, prepareTests, testFolder } from './helpers'

const folder = testFolder('recovery')
prepareTests()
const projects = foldersIn(folder).projectsRoot

const open = (page: Page, name: string) => click(page, `[aria-label="${name} öffnen"]`)
const goHome = (page: Page) => click(page, '[title="Zurück zum Dashboard"]')

test('leaving a project frees it and keeps its last state, from which a damaged timeline comes back', async () => {
  const app = await startApp(foldersIn(folder))
  const { page } = app
  await app.signIn()
  await page.evaluate(async () => {
    for (const name of ['Film', 'Namenlos', 'Index']) await desktopApi!.projectAPI.create(name)
    await desktopApi!.projectAPI.close()
  })
  // One odd file must not hide the others.
  writeFileSync(join(projects, 'Namenlos/project.json'), '{"project_id":"x","name":{"a":1}}')
  writeFileSync(join(projects, 'Index/assets/index.json'), '{"assets":{"a":null}}')
  await page.reload()
  for (const name of ['Film', 'Namenlos', 'Index'])
    await page.waitForSelector(`[aria-label="${name} öffnen"]`)

  await open(page, 'Film')
  const film = join(folder, 'Strand.mp4')
  makeFilm(film, 2)
  await (await importFilm(app, film)).click()
  await page.waitForSelector('[data-clip-id]')
  await page.waitForSelector('[title^="Gespeichert um"]')
  const history = join(projects, 'Film/timeline/history')
  expect(readdirSync(history)).toEqual([])
  await goHome(page)
  await expect.poll(() => existsSync(join(projects, 'Film/.lock'))).toBe(false)
  await expect.poll(() => readdirSync(history)).toHaveLength(1)

  const timeline = join(projects, 'Film/timeline/timeline_v1.json')
  const broken = JSON.stringify({ ...JSON.parse(readFileSync(timeline, 'utf8')), tracks: 5 })
  writeFileSync(timeline, broken)
  await open(page, 'Film')
  await page.waitForSelector('text/Die Timeline dieses Projekts ist nicht lesbar')
  await click(page, `::-p-xpath(//main//button[contains(., ".${new Date().getFullYear()}")])`)
  await page.waitForSelector('[data-clip-id]')
  await expect.poll(() => JSON.parse(readFileSync(timeline, 'utf8')).tracks).toHaveLength(2)
  const kept = readdirSync(join(timeline, '..')).filter((name) => name.includes('.damaged-'))
  expect(kept.map((name) => readFileSync(join(timeline, '..', name), 'utf8'))).toEqual([broken])
  await app.stop()
})
