/*
 * Sets up the one child process that runs the Python module vdm2_engine, and hands the same
 * instance to every caller. Importing only constructs it; folders, interpreter and environment are
 * worked out when its `command` is called. The rest of the options are limits and the wording of
 * its failures.
 */
import { delimiter, join } from 'node:path'
import { Sidecar } from '@/host/engines/child'
import { FILE_FORMATS } from '@/host/ground/process'
import { resolveFfmpegPath, resolveFfprobePath } from '@/host/media'
import { cacheDir, enginesFolder, ensureDirs, logsDir, modelsDir } from './paths'
import { venvPython } from './runtime'

const STALL_TIMEOUT_MS = 10 * 60_000
const CANCEL_GRACE_MS = 4000

/**
 * Keys after the spread win over inherited ones. The engines folder comes first in PYTHONPATH, and
 * the filter keeps an unset variable from leaving an empty entry behind the delimiter.
 */
export const engineEnvironment = (): NodeJS.ProcessEnv => ({
  ...process.env,
  PYTHONUTF8: '1',
  PYTHONIOENCODING: 'utf-8',
  // A user's own packages, such as a speech model's, stay within reach.
  PYTHONPATH: [enginesFolder(), process.env.PYTHONPATH].filter(Boolean).join(delimiter),
  PYTHONPYCACHEPREFIX: join(cacheDir(), 'python'),
  VDM2_MODELS_DIR: modelsDir(),
  VDM2_CACHE_DIR: cacheDir(),
  VDM2_LOGS_DIR: logsDir(),
  VDM2_FFMPEG: resolveFfmpegPath(),
  VDM2_FFPROBE: resolveFfprobePath(),
  VDM2_FORMATS: FILE_FORMATS,
  VDM2_NODE: process.execPath,
})

const sidecar = new Sidecar({
  tag: '[vdm2]',
  // Asks for the interpreter on each call, since an install may have changed the stamp that
  // `venvPython` reads.
  command: async () => {
    await ensureDirs()
    return {
      program: await venvPython(),
      args: ['-X', 'utf8', '-u', '-m', 'vdm2_engine'],
      cwd: enginesFolder(),
      env: engineEnvironment(),
    }
  },
  onAbort: { tellsEngine: true, waitsMs: CANCEL_GRACE_MS },
  stallMs: STALL_TIMEOUT_MS,
  longestLine: 8 * 1024 ** 2,
  words: {
    notStarted: (message) => `VDM2 engine failed to start: ${message}`,
    ended: (wasReady, reason, log) =>
      `VDM2 engine ${wasReady ? 'exited unexpectedly' : 'could not start'} (${reason}). Last log:\n${log(800)}`,
    notReady: (seconds, log) => `VDM2 engine did not signal ready within ${seconds}s. Log:\n${log(800)}`,
    // Without a stage the command stands in, as in: VDM2 stage "analyze" stopped responding.
    stalled: ({ command, stage, minutes }, log) =>
      `VDM2 stage "${stage ?? command}" stopped responding — no output for ${minutes} minutes. The engine was restarted. Last log:\n${log(600)}`,
    notRunning: 'VDM2 engine is not running',
    aborted: 'Aborted',
    engineError: 'VDM2 engine error',
    signal: 'signal',
    exitCode: 'exit code',
  },
})

export const getSidecar = () => sidecar
