import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, expect, test } from 'vitest'
import type { TimelineFile } from '@/common/project'
import { startGeneration } from '@/platform/standins/generation'
import { type ScriptedLlm, startLlm } from '@/platform/standins/llm'
import { ADVERT, sampleAnswer } from '@/platform/standins/llm/samples'
import { type RunningApp, startApp } from './app'
import { click, foldersIn, prepareTests, testFolder, VOICE_ENV } from './helpers'

const folder = testFolder('clip-again')
const { projectsRoot } = foldersIn(folder)
let llm: ScriptedLlm
let generation: Awaited<ReturnType<typeof startGeneration>>
let app: RunningApp

const closeServers = () => Promise.all([llm?.close(), generation?.close()])
prepareTests(async () => {
  await closeServers()
  generation = await startGeneration({ folder: join(folder, 'server'), lacks: ['upscale-x2', 'foley'] })
  llm = await startLlm([
    (request) => {
      // It only talks where it should work: the requests themselves say what they need.
      if (request.tools) return { text: 'Das ist dein Film.' }
      const text = sampleAnswer(ADVERT, request as Parameters<typeof sampleAnswer>[1])
      return text === null ? undefined : { text }
    },
  ])
  app = await startApp({
    devPage: 'runs',
    ...foldersIn(folder),
    env: {
      ...VOICE_ENV,
      QWEN_BASE_URL: llm.url,
      COMFYUI_HOME: join(folder, 'server'),
      COMFYUI_PORT: new URL(generation.url).port,
    },
  })
  await app.page.evaluate((brief) => {
    localStorage.setItem('videoeditor_auto_brief', JSON.stringify(brief))
    localStorage.setItem('videoeditor_agent_review', 'false')
  }, ADVERT.brief)
})
afterAll(async () => {
  await app?.stop()
  await closeServers()
})

const say = async (text: string) => {
  await click(app.page, 'textarea[aria-label="Prompt"]')
  await app.page.keyboard.type(text)
  await app.page.keyboard.press('Enter')
}

/** The clips of the only project, from left to right. */
function clips() {
  const [project] = readdirSync(projectsRoot)
  const file = readFileSync(join(projectsRoot, project!, 'timeline/timeline_v1.json'), 'utf8')
  const { tracks }: TimelineFile = JSON.parse(file)
  return tracks
    .flatMap((track) => (track.type === 'video' ? track.clips : []))
    .map(({ start, duration, mediaId, path }) => ({ start, duration, mediaId, path }))
    .sort((a, b) => a.start - b.start)
}

const prompts = () => generation.seen.graphs.map((graph) => JSON.stringify(graph))

test('a film is made of one request, and one of its clips again, twice, while all others stay', async () => {
  const { page } = app
  await click(page, 'nav[aria-label="Bereiche"] ::-p-text(KI-Chat)')
  await say('Dreh mir einen kurzen Werbespot über Rossi')
  await page.waitForSelector('text/In der Timeline: „Rossi gegen Dienstag“ — 6 Clips')
  await page.waitForSelector('button[aria-label="Generieren stoppen"]', { hidden: true })

  for (const wish of ['ein roter Schal', 'ein blauer Schal']) {
    const before = clips()
    const made = prompts().length
    await say(`Mach Clip 3 neu: ${wish}`)
    await expect.poll(() => clips()[2]!.mediaId).not.toBe(before[2]!.mediaId)
    const after = clips()
    const { start, duration, path } = after[2]!
    expect([start, duration]).toEqual([before[2]!.start, before[2]!.duration])
    expect(path).not.toBe(before[2]!.path)
    expect(after.toSpliced(2, 1)).toEqual(before.toSpliced(2, 1))
    expect(prompts().slice(made)).toEqual([expect.stringContaining(wish)])
    await page.waitForSelector('button[aria-label="Generieren stoppen"]', { hidden: true })
  }

  const [first, second] = [clips(), await page.$$('button ::-p-text(Rückgängig)')]
  await second.at(-1)!.click()
  await page.waitForSelector('text/Zurückgesetzt auf den Stand')
  await expect.poll(() => clips()[2]!.mediaId).not.toBe(first[2]!.mediaId)
  expect(clips()).toHaveLength(6)
})
