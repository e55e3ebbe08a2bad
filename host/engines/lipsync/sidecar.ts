/*
 * Holds the one child process that runs the Python lip-sync engine, with its environment, limits
 * and German messages. The `Sidecar` object is made when the module loads, but folders and
 * interpreter are looked up only when its `command` is called. Callers share it through
 * `getLipSyncSidecar`, so stopping it ends the engine for all of them.
 */
import { join } from 'node:path'
import { Sidecar } from '@/host/engines/child'
import { resolveFfmpegPath, resolveFfprobePath } from '@/host/media'
import { engineParent, ensureDirs, homeDir, modelsDir } from './paths'
import { status } from './runtime'

/** The environment of the engine, also for whoever runs it by hand. */
const engineEnv = (): NodeJS.ProcessEnv => ({
  ...process.env,
  PYTHONUTF8: '1',
  PYTHONIOENCODING: 'utf-8',
  PYTHONPATH: engineParent(),
  PYTHONPYCACHEPREFIX: join(homeDir(), 'cache/python'),
  LIPSYNC_MODELS_DIR: modelsDir(),
  LIPSYNC_FFMPEG: process.env.ZQ_LIPSYNC_FFMPEG || resolveFfmpegPath(),
  LIPSYNC_FFPROBE: process.env.ZQ_LIPSYNC_FFPROBE || resolveFfprobePath(),
  HF_HOME: join(modelsDir(), 'hf'),
  TORCH_HOME: join(modelsDir(), 'torch'),
  NUMBA_CACHE_DIR: join(homeDir(), 'cache/numba'),
  // The card is shared with other models.
  PYTORCH_CUDA_ALLOC_CONF: 'expandable_segments:True',
})

const sidecar = new Sidecar({
  tag: '[lipsync]',
  // An interpreter installed since the last start is found here. Without one, `python3` of the
  // search path is tried.
  command: async () => {
    await ensureDirs()
    return {
      program: (await status()).pythonPath || 'python3',
      args: ['-X', 'utf8', '-u', '-m', 'lipsync_engine'],
      cwd: engineParent(),
      env: engineEnv(),
    }
  },
  onAbort: { tellsEngine: true },
  deadCode: 'EDEAD',
  startAbortCode: 'EABORT',
  logEntries: 300,
  longestLine: 4 * 1024 ** 2,
  words: {
    notStarted: (message) => `Lippensynchronisation konnte nicht gestartet werden: ${message}`,
    // `wasReady` parts a crash during work from an engine that never came up.
    ended: (wasReady, reason, log) =>
      `Die Lippensynchronisation ${wasReady ? 'ist abgestürzt' : 'konnte nicht starten'} (${reason}).\n${log(600)}`,
    notReady: (seconds, log) =>
      `Die Lippensynchronisation meldete sich nicht innerhalb von ${seconds}s.\n${log(600)}`,
    // Tells the user which command stalled and that the engine was started anew.
    stalled: ({ minutes, command }, log) =>
      `Die Lippensynchronisation antwortet seit ${minutes} Minuten nicht ("${command}") und wurde neu gestartet.\n${log(400)}`,
    notRunning: 'Die Lippensynchronisation läuft nicht.',
    aborted: 'Abgebrochen',
    engineError: 'Fehler der Lippensynchronisation',
    signal: 'Signal',
    exitCode: 'Code',
  },
})

/** The one lip-sync engine of this host; its models stay loaded between clips. */
export const getLipSyncSidecar = () => sidecar

/**
 * Never rejects, so it can be awaited during clean-up. The object stays in place, and a later
 * request may use it again, as the installation does.
 */
export const stopLipSync = () => sidecar.stop().catch(() => {})
