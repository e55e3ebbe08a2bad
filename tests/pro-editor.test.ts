/*
 * Sends a film through the chat beside the open editor and checks the clips on the timeline before
 * the cut, after it and after /revert. The gateway and the language model are scripted servers, so
 * the cut is known beforehand.
 */
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { recordedCut, type ScriptedGateway, startGateway } from '@/platform/standins/gateway'
import { type ScriptedLlm, startLlm } from '@/platform/standins/llm'
import type { RunningApp } from './app'
import { attach, say, untilIdle } from './chat'
import { click, makeFilm, prepareTests, startWithFilm, testFolder } from './helpers'

const folder = testFolder('pro-editor')
let llm: ScriptedLlm
let gateway: ScriptedGateway
let app: RunningApp

prepareTests(async () => {
  ;[llm, gateway] = await Promise.all([startLlm(), startGateway()])
  app = await startWithFilm(folder, { ...gateway.env, QWEN_BASE_URL: llm.url })
  await click(app.page, 'button ::-p-text(KI-Chat)')
})

/**
 * Clip elements with the same text count once, so lists can be compared by what they name.
 */
const clips = async () => [
  ...new Set(await app.page.$$eval('[data-clip-id]', (found) => found.map((clip) => clip.textContent))),
]

test('videos sent beside the open editor are cut into its project, and /revert brings back what was there', async () => {
  const { page } = app
  const before = await clips()
  const path = join(folder, 'Hund.mp4')
  makeFilm(path, 5, { hasSound: true })
  await attach(app, path)
  const instruction = 'Clip [Hund]: Main Track from 1 for 2 s — Hund.mp4'
  // Queued before the message is sent, so that the run finds its answer waiting.
  gateway.add({ events: recordedCut({ requestId: 'run-0000-1', instruction, targets: ['Hund.mp4'] }) })
  await say(app, 'Häng den Hund hinten an')
  await page.waitForSelector('text/Render fertig')
  expect(await clips()).toEqual([...before, expect.stringContaining('Hund.mp4')])
  // The finished render is announced before the chat is necessarily idle, and /revert should not
  // meet a running turn.
  await untilIdle(app)
  await say(app, '/revert')
  await expect.poll(clips).toEqual(before)
  await page.waitForSelector('text/Zurückgesetzt auf den Stand vor „Häng den Hund hinten an“')
})
