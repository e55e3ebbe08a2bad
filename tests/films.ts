import { existsSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { TimelineFile } from '@/common/project'
import type { AutoVideoManifest } from '@/making/auto'
import { startGeneration } from '@/platform/standins/generation'
import { type ChatRequest, type ScriptedAnswer, startLlm } from '@/platform/standins/llm'
import { type ScriptSample, sampleAnswer } from '@/platform/standins/llm/samples'
import type { RunningApp } from './app'
import { foldersIn, VOICE_ENV } from './helpers'
import { PATIENCE } from './patience'

interface StudioOptions {
  /** Answers before the script does. */
  answer?: (request: ChatRequest) => ScriptedAnswer | undefined
  /** The models that look at pictures. */
  installed?: string[]
}

/** All that a film needs that is made from one sentence: a model that knows its script, clips and voices. */
export async function startStudio(folder: string, sample: ScriptSample, options: StudioOptions = {}) {
  const { answer, installed } = options
  const generation = await startGeneration({
    folder: join(folder, 'server'),
    lacks: ['upscale-x2', 'foley'],
  })
  const fromScript = (request: ChatRequest) => {
    const text = sampleAnswer(sample, request as Parameters<typeof sampleAnswer>[1])
    return text === null ? undefined : { text }
  }
  const llm = await startLlm([(request) => answer?.(request) ?? fromScript(request)], { installed })
  const memory = join(folder, 'server', 'memory')
  writeFileSync(memory, 'MemAvailable: 99999999 kB')
  const env = {
    ...VOICE_ENV,
    ZRQ_MEMORY_FACTS: memory,
    QWEN_BASE_URL: llm.url,
    COMFYUI_HOME: join(folder, 'server'),
    COMFYUI_PORT: String(generation.port),
  }
  return { llm, generation, env }
}

export type Studio = Awaited<ReturnType<typeof startStudio>>

const read = (...path: string[]) => JSON.parse(readFileSync(join(...path), 'utf8'))

/** Until the film stands on the timeline: on a busy machine its clips take minutes. */
export const untilFilm = ({ page }: RunningApp, title = '„Rossi gegen Dienstag“ — 6 Clips') =>
  page.waitForSelector(`text/In der Timeline: ${title}`, { timeout: 3 * PATIENCE })

/** The folder of the only project. */
export function projectIn(folder: string): string {
  const { projectsRoot } = foldersIn(folder)
  const [project] = readdirSync(projectsRoot).filter((name) => !name.startsWith('.'))
  return join(projectsRoot, project!)
}

/** The only project's film, as it lies on the disk. */
export const savedFilm = (folder: string): TimelineFile =>
  read(projectIn(folder), 'timeline/timeline_v1.json')

/** Its clips, from left to right. */
export const clipsOf = ({ tracks }: TimelineFile) =>
  tracks.flatMap(({ type, clips }) => (type === 'video' ? clips : [])).sort((a, b) => a.start - b.start)

/** What the run that made the only project's film has kept. */
export function savedRun(folder: string): AutoVideoManifest {
  const runs = join(projectIn(folder), 'assets/media/autovideo')
  return read(runs, readdirSync(runs).find((name) => name.endsWith('.json'))!)
}

/** The films that were rendered. */
export function rendersIn(folder: string): string[] {
  const { projectsRoot } = foldersIn(folder)
  const names = readdirSync(projectsRoot, { recursive: true, encoding: 'utf8' })
  return names.filter((name) => /Renders.*\.mp4$/.test(name)).map((name) => join(projectsRoot, name))
}

/** What any free voice has said, line by line. */
export function spokenIn(folder: string): string[] {
  const log = join(foldersIn(folder).userData, 'voices/models/spoken.txt')
  return existsSync(log) ? readFileSync(log, 'utf8').trim().split('\n') : []
}
