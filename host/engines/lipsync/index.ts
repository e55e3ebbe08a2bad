/*
 * Offers local lip sync to the pages in three steps: probing what is there, installing what is
 * missing, and redrawing a clip. Checks on files and packages are done in this process, while
 * model downloads and the drawing are requests to the one shared sidecar. Progress flows back from
 * the engine's messages through `told` to the page that asked. Installing stops the sidecar
 * between packages and models, so the next request meets an engine that sees the new packages.
 */
import { rm, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { OpenRecord } from '@/host/bridge/contract/records'
import { allowedPath, answerOf, EngineError, newId, type SidecarMessage } from '@/host/engines/child'
import { messageOf } from '@/host/ground'
import { handle } from '@/host/handlers'
import { ensureDirs, outDir } from './paths'
import { ensureRuntime, status, weightsState, weightsToInstall } from './runtime'
import { getLipSyncSidecar, stopLipSync } from './sidecar'

/**
 * In milliseconds, so `1.5 * MINUTE` is a limit of 90,000.
 */
const MINUTE = 60_000

type Tell = (progress: OpenRecord) => void

/**
 * All fields are optional because the answer comes from another process; the probe puts in
 * defaults where it needs them.
 */
interface EngineProbe {
  importable?: boolean
  importError?: string
  weightsReady?: boolean
  missingWeights?: string[]
  cuda?: boolean
  freeVramMb?: number
  loaded?: unknown
}

/** Whether a mouth can follow a voice here, and what that would take. Never fails. */
export async function probeLipSync() {
  // A failure becomes its message, so a string here means that the state could not be read, and an
  // object that it could.
  const runtime = await status().catch(messageOf)
  if (typeof runtime === 'string') return { ok: false as const, ready: false, reason: runtime }
  const weights = await weightsState()
  const known = { ...runtime, ...weights, approxBytes: runtime.pipBytes + runtime.weightBytes }
  const { pythonPath, engineSourceOk, packagesReady } = runtime
  if (!pythonPath || !engineSourceOk || !packagesReady) {
    // Without the engine's files an installation has nothing to run, so `installable` follows
    // `engineSourceOk`.
    const reason = engineSourceOk ? 'noch nicht eingerichtet' : 'Engine-Dateien fehlen'
    return { ...known, ok: false as const, ready: false, installable: engineSourceOk, reason }
  }
  // Reached only with an interpreter, the engine's files and all packages in place, since the
  // engine can't answer without them.
  const engine = await getLipSyncSidecar()
    .request<EngineProbe>(newId(), 'probe', {}, { stallTimeoutMs: 1.5 * MINUTE })
    .catch(messageOf)
  if (typeof engine === 'string')
    return { ...known, ok: false as const, ready: false, installable: true, reason: engine }
  // A flag the engine leaves out counts as false, so an incomplete answer never reads as ready.
  const { importable = false, weightsReady = false, importError, missingWeights, freeVramMb, loaded } = engine
  const ready = importable && weightsReady
  // Failed imports are named before missing models. With `importable` false and no `importError`,
  // the reason is the general one about packages.
  const lack = importable ? 'Modelldateien fehlen' : importError || 'Pakete fehlen'
  // `ok` says that the engine answered, `ready` that it can work: with models missing the result
  // is `ok: true, ready: false`.
  return {
    ...known,
    ok: true as const,
    ready,
    installable: true,
    reason: ready ? null : lack,
    engine,
    device: engine.cuda ? 'cuda' : 'cpu',
    freeVramMb,
    loaded,
    weightsReady,
    missingWeights: missingWeights ?? weights.missingWeights,
  }
}

/**
 * `usual` is the phase for messages that name no stage; without it such a message has an undefined
 * phase.
 */
const told = ({ stage, summary, fraction }: SidecarMessage, usual?: string) => ({
  phase: stage ?? usual,
  label: String(summary ?? ''),
  fraction,
})

export async function installLipSync(tell: Tell, signal?: AbortSignal) {
  // Before gigabytes are loaded that nothing could use.
  const weights = await weightsToInstall()
  tell({ phase: 'pip', label: 'Python-Pakete', fraction: 0 })
  // Reports its own phases through `tell`, and nothing at all when every package is there already.
  const runtime = await ensureRuntime({
    signal,
    onProgress: (progress) => tell({ ...progress }),
    // Only the last 200 characters of a log text are sent to the page.
    onLog: (text) => tell({ phase: 'log', label: text.slice(-200) }),
  })
  // A running engine does not see packages that have come since.
  await stopLipSync()
  tell({ phase: 'weights', label: 'Modelldateien', fraction: 0 })
  const result = await getLipSyncSidecar().request<object>(
    newId(),
    'install',
    { weights },
    { stallTimeoutMs: 30 * MINUTE, onProgress: (line) => tell(told(line, 'weights')), signal },
  )
  tell({ phase: 'done', label: 'fertig', fraction: 1 })
  return { ...result, runtime }
}

/** Input that a page holds in memory becomes a file for the engine. */
async function stored(data: unknown, extension: string): Promise<string> {
  // The output folder may not exist yet on a first run, and `writeFile` does not create it.
  await ensureDirs()
  const path = join(outDir(), `in_${newId()}.${extension}`)
  await writeFile(path, data as Uint8Array)
  return path
}

/**
 * Takes two to four letters or digits with or without a dot: `.mp3` gives `mp3`, while `../x` or
 * nothing gives `wav`. As the result becomes part of a file name, no slash may get through.
 */
const soundExtension = (text: unknown) => /^\.?([a-z0-9]{2,4})$/i.exec(String(text ?? ''))?.[1] ?? 'wav'

/** Redraws the mouth in a clip so that it follows a sound; answers the new clip's path. */
export async function syncLips(payload: OpenRecord, tell: Tell = () => {}, signal?: AbortSignal) {
  // Holds only files written by this call; a file that the caller named by path is never removed.
  const temporary: string[] = []
  // A path wins over data when both are given.
  const input = async (path: unknown, data: unknown, extension: string) => {
    if (path) return allowedPath(path)
    if (!data) return null
    const file = await stored(data, extension)
    temporary.push(file)
    return file
  }
  try {
    const given = [payload.videoPath, payload.audioPath]
    // All given paths are checked before any data is written, so a forbidden one leaves no input
    // file behind.
    for (const path of given) if (path) await allowedPath(path)
    const out = payload.outPath
      ? await allowedPath(payload.outPath)
      : join(outDir(), `lipsync_${newId()}.mp4`)
    // Video and audio may come in different ways, such as a path for one and data for the other,
    // but neither may be missing.
    if (!(given[0] || payload.videoData) || !(given[1] || payload.audioData))
      throw new EngineError('Video und Audio werden gebraucht.', 'EPARAM')
    const video = await input(payload.videoPath, payload.videoData, 'mp4')
    const audio = await input(payload.audioPath, payload.audioData, soundExtension(payload.audioExt))
    // Needed when both inputs came as paths: `stored` was not called then, and the default output
    // lies in this folder.
    await ensureDirs()
    // The same id goes into each progress message, so a page can tell which clip it belongs to.
    const jobId = newId()
    const { batchSize, device } = payload
    const params = { video, audio, out, ...(batchSize ? { batchSize } : {}), ...(device ? { device } : {}) }
    // The `await` matters: without it `finally` would remove the input files while the engine is
    // still reading them.
    return await getLipSyncSidecar().request<OpenRecord>(jobId, 'sync', params, {
      stallTimeoutMs: 10 * MINUTE,
      onProgress: (line) => tell({ ...told(line), jobId }),
      signal,
    })
  } finally {
    // Not waited for, and failures are dropped, so the result is not held up or lost over a
    // leftover file.
    for (const path of temporary) void rm(path, { force: true }).catch(() => {})
  }
}

async function unload(): Promise<{ ok: true; unloaded: string[] }> {
  const sidecar = getLipSyncSidecar()
  // An engine that isn't running holds no models, so it is not asked.
  if (!sidecar.isAlive()) return { ok: true, unloaded: [] }
  const { unloaded } = await sidecar
    .request<{ unloaded?: unknown }>(newId(), 'unload', {}, { stallTimeoutMs: MINUTE })
    .catch(() => ({ unloaded: [] }))
  // A failed request or an odd answer counts as nothing unloaded.
  return { ok: true, unloaded: Array.isArray(unloaded) ? unloaded : [] }
}

export function registerLipSyncHandlers() {
  handle('lipsync:probe', probeLipSync)
  // `sender.gone` serves as the abort signal, here and for `lipsync:sync`, and the code is the one
  // `answerOf` is given for failures.
  handle('lipsync:install', (sender) =>
    answerOf('EINSTALL', () =>
      installLipSync((progress) => sender.notify('lipsync:progress', progress), sender.gone),
    ),
  )
  handle('lipsync:sync', (sender, payload) =>
    answerOf('EDEAD', () =>
      syncLips(payload ?? {}, (progress) => sender.notify('lipsync:progress', progress), sender.gone),
    ),
  )
  handle('lipsync:unload', unload)
}

export { stopLipSync }
