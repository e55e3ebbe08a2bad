import { readdirSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, expect, test } from 'vitest'
import { recordedCut, type ScriptedGateway, startGateway } from '@/platform/standins/gateway'
import { type ScriptedLlm, startLlm } from '@/platform/standins/llm'
import { frameNumber, startVideoSite } from '@/platform/standins/videosite'
import { startWeb } from '@/platform/standins/web'
import { type RunningApp, startApp } from './app'
import { click, foldersIn, makeFilm, prepareTests, testFolder, VOICE_ENV } from './helpers'
import { PATIENCE } from './patience'

const folder = testFolder('compiled-film')
const { projectsRoot } = foldersIn(folder)
const reference = join(folder, 'Vorlage.mp4')
let llm: ScriptedLlm
let gateway: ScriptedGateway
let site: Awaited<ReturnType<typeof startVideoSite>>
let web: Awaited<ReturnType<typeof startWeb>>
let app: RunningApp

const closeServers = () => Promise.all([llm?.close(), gateway?.close(), site?.close(), web?.close()])
prepareTests(async () => {
  await closeServers()
  const pick = { when: 'Pick the ONE passage', text: '{"pick": 1, "why": "ein ganzer Satz"}', times: 9 }
  ;[llm, gateway, site, web] = await Promise.all([
    startLlm([pick], { installed: ['gemma4:12b'] }),
    startGateway(),
    startVideoSite(),
    startWeb(),
  ])
  makeFilm(reference, 6, { hasSound: true })
  app = await startApp({
    devPage: 'runs',
    ...foldersIn(folder),
    env: {
      ...VOICE_ENV,
      ...web.env,
      ...site.env,
      ...gateway.env,
      QWEN_BASE_URL: llm.url,
      OLLAMA_BASE_URL: llm.url,
    },
  })
})
afterAll(async () => {
  await app?.stop()
  await closeServers()
})

const WISHES = {
  request_id: 'wishes-1',
  topic: 'Der Hafen',
  wishes: [
    { id: 'auf', line: 'Boote fahren aus', seconds: 3, queries: ['Hafen'] },
    { id: 'zu', line: 'Gute Nacht', seconds: 3, queries: ['Nachtruhe'] },
  ],
}

test('a reference and a topic become a film of what others say; places without a clip are named', async () => {
  const { page } = app
  gateway.add(
    { events: [{ event: 'clip_wishes', data: WISHES }] },
    {
      events: recordedCut({
        requestId: 'run-0000-1',
        instruction: 'Clip [Boote]: Main Track from 1 for 3 s — clip-1-reisezeit.mp4',
        targets: ['clip-1-reisezeit.mp4'],
      }),
    },
  )
  await click(page, 'nav[aria-label="Bereiche"] ::-p-text(KI-Chat)')
  app.chooseFiles([reference])
  await click(page, 'button[aria-label="Referenzvideo hochladen"]')
  await page.waitForSelector('button[aria-label="Vorlage.mp4 ansehen"] img')
  await click(page, 'textarea[aria-label="Prompt"]')
  await page.keyboard.type('Sätze über den Hafen')
  await page.keyboard.press('Enter')
  await page.waitForSelector('text/Clips suchen — 1 von 2', { timeout: PATIENCE })
  await page.waitForSelector('text/Render fertig', { timeout: PATIENCE })

  const second = gateway.edits()[1]!
  expect(second.files('target_video')).toEqual(['clip-1-reisezeit.mp4'])
  const note = JSON.parse(second.text('narration')!)
  expect(note).toMatchObject({
    compilation: true,
    clips: [{ wish: 'auf', file: 'clip-1-reisezeit.mp4', start_s: 0.4, end_s: 4.9 }],
  })
  const film = readdirSync(projectsRoot, { recursive: true, encoding: 'utf8' }).find((name) =>
    /Renders.*\.mp4$/.test(name),
  )
  // The clip begins 0.4 s into its video, and the film a second later.
  const shown = await frameNumber(join(projectsRoot, film!), 1)
  expect(shown / 25).toBeCloseTo(0.4 + 1 + 1, 0)
})
