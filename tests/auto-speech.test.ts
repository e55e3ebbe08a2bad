import { existsSync, readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, expect, test } from 'vitest'
import type { TimelineFile } from '@/common/project'
import type { AutoVideoManifest } from '@/making/auto'
import { startGeneration } from '@/platform/standins/generation'
import { type ScriptedLlm, startLlm } from '@/platform/standins/llm'
import { sampleAnswer, ZEBRA } from '@/platform/standins/llm/samples'
import { type RunningApp, startApp } from './app'
import { click, foldersIn, prepareTests, testFolder, VOICE_ENV } from './helpers'
import { PATIENCE } from './patience'

const folder = testFolder('auto-speech')
const { projectsRoot, userData } = foldersIn(folder)
let llm: ScriptedLlm
let generation: Awaited<ReturnType<typeof startGeneration>>
let app: RunningApp

async function start() {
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
}

const closeServers = () => Promise.all([llm?.close(), generation?.close()])
prepareTests(async () => {
  await closeServers()
  generation = await startGeneration({ folder: join(folder, 'server'), lacks: ['upscale-x2', 'foley'] })
  llm = await startLlm([
    (request) => {
      const text = sampleAnswer(ZEBRA, request as Parameters<typeof sampleAnswer>[1])
      return text === null ? undefined : { text }
    },
  ])
  await start()
  await app.page.evaluate((brief) => localStorage.setItem('videoeditor_auto_brief', JSON.stringify(brief)), {
    ...ZEBRA.brief,
    subtitles: true,
  })
})
afterAll(async () => {
  await app?.stop()
  await closeServers()
})

const projectFile = (...path: string[]) => join(projectsRoot, readdirSync(projectsRoot)[0]!, ...path)
const read = (path: string) => JSON.parse(readFileSync(path, 'utf8'))
const readTimeline = (): TimelineFile => read(projectFile('timeline/timeline_v1.json'))
function savedRun(): AutoVideoManifest {
  const folder = projectFile('assets/media/autovideo')
  return read(join(folder, readdirSync(folder).find((name) => name.endsWith('.json'))!))
}
const spoken = () => {
  const log = join(userData, 'voices/models/spoken.txt')
  return existsSync(log) ? readFileSync(log, 'utf8').trim().split('\n') : []
}

const say = async (text: string) => {
  await click(app.page, 'textarea[aria-label="Prompt"]')
  await app.page.keyboard.type(text)
  await app.page.keyboard.press('Enter')
}

test('a free voice reads the film; killed in the middle, it goes on with the line it was at', async () => {
  await click(app.page, 'nav[aria-label="Bereiche"] ::-p-text(KI-Chat)')
  await click(app.page, 'button[role=switch] ::-p-text(KI-Videos)')
  await say(ZEBRA.brief.prompt)
  await expect.poll(() => spoken().length).toBeGreaterThan(5)
  const ended = new Promise((resolve) => app.host.once('exit', resolve))
  app.host.kill('SIGKILL')
  await ended
  await app.stop().catch(() => {})
  const recordings = () => Object.values(savedRun().assets.lines).map(({ text, path }) => [text, path])
  const kept = recordings()
  expect(kept.length).toBeGreaterThanOrEqual(4)
  const asked = spoken().length
  await start()
  await click(app.page, 'nav[aria-label="Bereiche"] ::-p-text(KI-Chat)')
  await say('/continue')
  await app.page.waitForSelector('text/In der Timeline:', { timeout: 3 * PATIENCE })
  // What was recorded is neither spoken nor paid again.
  const again = spoken().slice(asked)
  expect(again.filter((text) => kept.some(([known]) => known === text))).toEqual([])
  expect(recordings()).toEqual(expect.arrayContaining(kept))

  const { tracks } = readTimeline()
  const clipsOf = (track: string) => tracks.find(({ name }) => name === track)?.clips ?? []
  const captions = clipsOf('Untertitel')
  const lines = clipsOf('Sprecher')
  expect(lines).toHaveLength(kept.length + again.length)
  for (const { start } of lines)
    expect(captions.some((caption) => Math.abs(caption.start - start) < 0.2)).toBe(true)
  expect(captions.map(({ props }) => props!.text)).toContain('Muster und die Bremse vergisst zu bremsen')
})
