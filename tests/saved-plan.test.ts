import { join } from 'node:path'
import { expect, test } from 'vitest'
import { recordedCut, type ScriptedGateway, startGateway } from '@/platform/standins/gateway'
import { type ScriptedLlm, startLlm } from '@/platform/standins/llm'
import type { RunningApp } from './app'
import { attach, say, section, startChat, untilIdle } from './chat'
import { click, makeFilm, prepareChain, testFolder } from './helpers'

const folder = testFolder('saved-plan')
const [example, trip] = ['Vorlage.mp4', 'Ausflug.mp4'].map((name) => join(folder, name)) as [string, string]
let llm: ScriptedLlm
let gateway: ScriptedGateway
let app: RunningApp

const start = () => startChat(folder, { ...gateway.env, QWEN_BASE_URL: llm.url })
prepareChain(async () => {
  ;[llm, gateway] = await Promise.all([startLlm(), startGateway()])
  for (const path of [example, trip]) makeFilm(path, 6, { size: '180x320', hasSound: true })
  app = await start()
})

test('a plan that was saved is carried out again after a restart, without another look at its videos', async () => {
  const instruction = 'Clip [A]: Main Track from 2 for 2 s — Ausflug.mp4'
  const events = recordedCut({ requestId: 'run-0000-1', instruction, targets: ['Ausflug.mp4'] })
  const analysis = { deep_analysis_markdown: 'Viel Wasser.' }
  const parts = {
    plan: { editing_plan: { plan: instruction }, plan_ready: { request_id: 'run-0000-1', instruction } },
    reference: { analysis },
    target: { analysis },
    style: { document: 'Ruhige Einstellungen', reference_analysis: analysis },
  }
  gateway.runs.set('run-0000-1', { parts })
  gateway.add({ events })
  await attach(app, example, 'Referenzvideo')
  await attach(app, trip)
  await say(app, 'Schneide den Ausflug wie die Vorlage')
  await app.page.waitForSelector('text/Render fertig')
  // Space is for the film, and not for the button that opens it in another program.
  await click(app.page, 'button[title="Im Großformat ansehen"]')
  await app.page.waitForSelector('[role=dialog] video:focus')
  await app.page.keyboard.press('Escape')
  // The service forgets its runs after some hours.
  gateway.runs.clear()
  await click(app.page, 'button[title="Schnittplan speichern"]')
  await app.page.waitForSelector('button[title^="Gespeichert — liegt im Dashboard"]')
  await click(app.page, 'button ::-p-text(Stil speichern)')
  await app.page.waitForSelector('text/Stil gespeichert:')
  const card = 'article[aria-label="Schnittplan: Schneide den Ausflug wie die Vorlage"]'
  // What was deleted can be saved once more.
  await click(app.page, section('Gespeichert'))
  await click(app.page, `${card} button[title="Löschen"]`)
  await click(app.page, '[role=dialog] button ::-p-text(Löschen)')
  await click(app.page, section('KI-Chat'))
  await click(app.page, 'button[title="Schnittplan speichern"]')
  await app.page.waitForSelector('button[title^="Gespeichert — liegt im Dashboard"]')

  await app.stop()
  app = await start()
  await click(app.page, 'button ::-p-text(Neuer Chat)')
  // The last film was made by a model.
  await click(app.page, 'button[role=switch] ::-p-text(KI-Videos)')
  await click(app.page, section('Gespeichert'))
  await app.page.waitForSelector(card)
  await app.page.waitForSelector(`${card} ::-p-text(Fertiges Video)`)
  // Pictures of upright films fill their places, and make none higher.
  const isWide = (picture: Element) => picture.clientWidth > picture.clientHeight
  expect(await app.page.$eval(`${card} img`, isWide)).toBe(true)
  await click(app.page, `${card} ::-p-text(Im Pro-Chat verwenden)`)
  await app.page.waitForSelector('button[aria-label="Ausflug.mp4 ansehen"] img')
  expect(await app.page.$eval('button[aria-label="Ausflug.mp4 ansehen"] img', isWide)).toBe(true)
  const asked = gateway.requests.length
  await say(app, 'Noch einmal')
  await app.page.waitForSelector('text/wird direkt auf seine Videos angewendet')
  await app.page.waitForSelector('text/Render fertig')
  const paths = gateway.requests.slice(asked).map(({ path }) => path)
  expect(paths.filter((path) => /edit|analysis|director/.test(path))).toEqual([])

  // A style stands for its video.
  await untilIdle(app)
  await click(app.page, 'button ::-p-text(Neuer Chat)')
  await click(app.page, section('Gespeichert'))
  await click(app.page, 'article[aria-label="Stil: Vorlage.mp4"] ::-p-text(Im Pro-Chat verwenden)')
  await attach(app, trip)
  gateway.add({ events: recordedCut({ requestId: 'run-0000-2', instruction, targets: ['Ausflug.mp4'] }) })
  await say(app, 'In diesem Stil')
  await app.page.waitForSelector('text/Render fertig')
  const [, styled] = gateway.edits()
  expect([styled!.files('reference_style'), styled!.files('reference_video')]).toEqual([
    ['style_pack.json'],
    [],
  ])
})

test('another cut of the same videos gets its own project and builds on what is known of them', async () => {
  const { page } = app
  await untilIdle(app)
  const instruction = 'Clip [A]: Main Track from 1 for 3 s — Ausflug.mp4'
  gateway.add({ events: recordedCut({ requestId: 'run-0000-3', instruction, targets: ['Ausflug.mp4'] }) })
  const request = 'Mach ein neues Video daraus, diesmal lustig'
  llm.add(
    { reads: request, text: '{"want": "cut"}' },
    { calls: [{ name: 'recut_in_new_project', arguments: { prompt: request } }] },
    { text: 'Das neue Video ist in Arbeit.', times: 5 },
  )
  await say(app, request)
  await page.waitForSelector('text/neuer Schnitt aus gespeicherten Einträgen')
  await page.waitForSelector('text/Render fertig')
  const last = gateway.edits().at(-1)!
  expect([last.text('parent_request_id'), last.files('target_video')]).toEqual(['run-0000-2', []])
})
