/*
 * Rewrites a saved project so that its clips carry expressions that do not come to an end, then
 * opens it in a new app and expects two warnings and a working save. The order matters: save, stop
 * the app, change the timeline file, start again on the same folders.
 */
import { readFileSync, writeFileSync } from 'node:fs'
import { expect, test } from 'vitest'
import { type RunningApp, startApp } from './app'
import { foldersIn, prepareTests, saveProject, startWithFilm, testFolder, timelineFileIn } from './helpers'

const folder = testFolder('strange-code')
let app: RunningApp
prepareTests(async () => {
  app = await startWithFilm(folder)
})

/**
 * The first calls itself again in each finally once the stack is full, so the calls multiply with
 * the depth; the second builds 30 million characters per round, forever.
 */
const ENDLESS = ['(function f() { try { f() } finally { f() } })()', 'while (true) "x".repeat(3e7).trim()']

test('a project with endless code opens, its clips say what is wrong with them, and it can be saved', async () => {
  await saveProject(app.page, folder)
  // An open editor would save its own state over what is written here.
  await app.stop()
  const file = timelineFileIn(folder)
  const saved = JSON.parse(readFileSync(file, 'utf8'))
  const { clips } = saved.tracks.find(({ type }: { type: string }) => type === 'video')
  const [posX, opacity] = ENDLESS.map((__customCode) => ({ type: 'custom', params: { __customCode } }))
  clips[0].props = { ...clips[0].props, expressions: { posX, opacity } }
  const props = { text: 'Titel', contentExpression: `${ENDLESS[0]};` }
  const title = { id: 'title', type: 'text', title: 'Titel', start: 0, duration: 6, props }
  saved.tracks.unshift({ id: 'text', name: 'Text', type: 'text', clips: [title] })
  writeFileSync(file, JSON.stringify(saved))

  const { page } = await startApp({ devPage: 'editor-window', isSeen: true, ...foldersIn(folder) })
  await page.waitForSelector('[data-clip-id]')
  const told = () => page.$$eval('[data-clip-id] [title*="rechnet zu lange"]', (badges) => badges.length)
  // Three endless expressions sit in two clips, and two badges are expected.
  await expect.poll(told).toBe(2)
  await saveProject(page, folder)
})
