/*
 * Answers the `blockout:` calls of a page: it draws a shot or a plan, joins finished sketches, and
 * installs or looks for Blender. A drawing job gets an id, waits until Blender is there, turns its
 * layout and shot into files and hands their paths to `runBlender`. Progress flows back through
 * `Tell` to the page that asked, marked with the job's id. Installing and drawing run under one
 * name that the cancel call ends; joining is tied just to its page.
 */
import { stat } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import type { OpenRecord } from '@/host/bridge/contract/records'
import { allowedPath, answerOf, EngineError } from '@/host/engines/child'
import { cancelNamed, ensureFolder, messageOf, pathExists, runNamed, writeJsonFile } from '@/host/ground'
import { endingWith } from '@/host/ground/process'
import { handle, type Sender } from '@/host/handlers'
import { install, type Steps, status } from './blender'
import { concat } from './concat'
import { ensureDirs, jobsDir, newJobId, outDir } from './paths'
import { runBlender } from './run'

const JOB = 'blockout'

type Tell = (progress: OpenRecord) => void

async function probe() {
  try {
    // The program's path is left out of what the page gets.
    const { program: _, ...state } = await status()
    const missing = state.installable
      ? 'Blender ist noch nicht eingerichtet'
      : `kein Blender-Build für ${state.platform}`
    return { ok: true as const, ...state, reason: state.ready ? null : missing }
  } catch (error) {
    return { ok: false as const, ready: false, reason: messageOf(error) }
  }
}

/** Loads Blender with the first job that needs it. */
async function ensureBlender(steps: Steps) {
  const { ready, installable, platform } = await status()
  if (ready) return
  if (!installable) throw new EngineError(`Kein Blender-Build für ${platform}.`, 'EMISSING')
  await install(steps).catch((error) => {
    // A cancel has to leave as the abort it is; below, every other error becomes EMISSING.
    steps.signal?.throwIfAborted()
    throw new EngineError(messageOf(error), 'EMISSING')
  })
}

/** The script reads files: a record becomes one. */
async function inputFile(name: 'layout' | 'shot', input: unknown, jobId: string): Promise<string> {
  // A non-empty string is a path to a file that is already there; it is used in place, after
  // `allowedPath` has passed it. An empty string, null or a number falls through to the EPARAM
  // below.
  if (typeof input === 'string' && input) {
    const path = await allowedPath(input)
    if (!(await pathExists(path))) throw new EngineError(`${name}.json nicht gefunden: ${path}`, 'EPARAM')
    return path
  }
  if (!input || typeof input !== 'object') throw new EngineError(`${name} fehlt`, 'EPARAM')
  // Each job has its own folder, so two jobs do not overwrite each other's input.
  const path = join(jobsDir(), jobId, `${name}.json`)
  await ensureFolder(dirname(path))
  await writeJsonFile(path, input)
  return path
}

async function timed(args: readonly string[], steps: Steps): Promise<OpenRecord & { seconds: number }> {
  // The clock starts after Blender is installed and the inputs are written, so `seconds` is the
  // time of the Blender run alone.
  const started = performance.now()
  const result = await runBlender(args, steps)
  return { ...result, seconds: (performance.now() - started) / 1000 }
}

async function begin(tell: Tell, signal?: AbortSignal) {
  // The id is made before Blender is looked for, so that the progress of a download carries it
  // too.
  const jobId = newJobId()
  const steps: Steps = { onProgress: (progress) => tell({ ...progress, jobId }), signal }
  await ensureBlender(steps)
  await ensureDirs()
  return { jobId, steps }
}

/** A shot of a planned place as a moving clay sketch, with its first frame. */
export async function render(request: OpenRecord, tell: Tell = () => {}, signal?: AbortSignal) {
  const { jobId, steps } = await begin(tell, signal)
  const layout = await inputFile('layout', request.layout, jobId)
  const shot = await inputFile('shot', request.shot, jobId)
  const folder = request.outDir ? await allowedPath(request.outDir) : join(outDir(), jobId)
  await ensureFolder(folder)
  const keeps = request.keepFrames === true ? ['--keep-frames'] : []
  const result = await timed(['--layout', layout, '--shot', shot, '--out', folder, ...keeps], steps)
  return { ...result, outDir: folder }
}

/** A planned place from above, with the names of everything in it. */
export async function plan(request: OpenRecord, tell: Tell = () => {}, signal?: AbortSignal) {
  const { jobId, steps } = await begin(tell, signal)
  const layout = await inputFile('layout', request.layout, jobId)
  const path = request.out ? await allowedPath(request.out) : join(outDir(), `plan_${jobId}.png`)
  await ensureFolder(dirname(path))
  return timed(['--layout', layout, '--plan', path], steps)
}

async function joinSketches(request: OpenRecord) {
  const given = Array.isArray(request.videos)
    ? await Promise.all(request.videos.map((video) => allowedPath(String(video))))
    : []
  const found = await Promise.all(given.map((path) => stat(path).catch(() => null)))
  // Paths that are missing or are no plain files are dropped without a word, and the rest keep
  // their order; with none left it fails.
  const videos = given.filter((_, i) => found[i]?.isFile())
  if (videos.length === 0) throw new EngineError('Keine Skizzen zum Zusammenfügen.', 'EPARAM')
  await ensureDirs()
  const path = request.out ? await allowedPath(request.out) : join(outDir(), `scene_${newJobId()}.mp4`)
  await concat(videos, path)
  return { path }
}

export function registerBlockoutHandlers() {
  const tell =
    (sender: Sender): Tell =>
    (progress) =>
      sender.notify('blockout:progress', progress)
  // `probe` turns its own errors into `ok: false`, so it needs no `answerOf`.
  handle('blockout:probe', probe)
  /** It ends with its page, and when the user stops it. */
  const asJob = <Result extends OpenRecord>(sender: Sender, work: (signal: AbortSignal) => Promise<Result>) =>
    runNamed(JOB, work, sender.gone)
  // Reaches installing, rendering and planning, which share the name `JOB`, but not joining.
  handle('blockout:cancel', () => cancelNamed(JOB))
  handle('blockout:install', (sender) =>
    answerOf('EINSTALL', () =>
      asJob(sender, (signal) => install({ onProgress: (progress) => tell(sender)(progress), signal })),
    ),
  )
  handle('blockout:render', (sender, payload) =>
    answerOf('EDEAD', () => asJob(sender, (signal) => render(payload ?? {}, tell(sender), signal))),
  )
  handle('blockout:plan', (sender, payload) =>
    answerOf('EDEAD', () => asJob(sender, (signal) => plan(payload ?? {}, tell(sender), signal))),
  )
  handle('blockout:concat', ({ gone }, payload) =>
    answerOf('EDEAD', () => endingWith(gone, () => joinSketches(payload ?? {}))),
  )
}
