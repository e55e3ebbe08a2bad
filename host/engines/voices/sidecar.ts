import { join } from 'node:path'
import { findInterpreter } from '@/host/analysis'
import { newId, type RequestOptions, Sidecar } from '@/host/engines/child'
import { resolveFfmpegPath } from '@/host/media'
import { cacheDir, engineParent, ensureDirs, modelsDir } from './paths'
import { status } from './runtime'

const sidecar = new Sidecar({
  tag: '[voices]',
  command: async () => {
    await ensureDirs()
    return {
      // What needs no voice model runs on the analysis's interpreter too.
      program: (await status()).pythonPath || (await findInterpreter()) || 'python3',
      args: ['-X', 'utf8', '-u', '-m', 'voice_engine'],
      cwd: engineParent(),
      env: {
        ...process.env,
        PYTHONUTF8: '1',
        PYTHONIOENCODING: 'utf-8',
        PYTHONPATH: engineParent(),
        PYTHONPYCACHEPREFIX: join(cacheDir(), 'python'),
        VOICES_MODELS_DIR: modelsDir(),
        VOICES_FFMPEG: resolveFfmpegPath(),
        HF_HOME: join(modelsDir(), 'hf'),
        TORCH_HOME: join(modelsDir(), 'torch'),
      },
    }
  },
  onAbort: { tellsEngine: false },
  logEntries: 300,
  longestLine: 4 * 1024 ** 2,
  words: {
    notStarted: (message) => `Die lokalen Stimmen konnten nicht gestartet werden: ${message}`,
    ended: (wasReady, reason, log) =>
      `Die lokalen Stimmen ${wasReady ? 'sind abgestürzt' : 'konnten nicht starten'} (${reason}).\n${log(600)}`,
    notReady: (seconds, log) =>
      `Die lokalen Stimmen meldeten sich nicht innerhalb von ${seconds}s.\n${log(600)}`,
    stalled: ({ minutes, command }, log) =>
      `Die lokalen Stimmen antworten seit ${minutes} Minuten nicht ("${command}") und wurden neu gestartet.\n${log(400)}`,
    notRunning: 'Die lokalen Stimmen laufen nicht.',
    aborted: 'Abgebrochen',
    engineError: 'Fehler der lokalen Stimmen',
    signal: 'Signal',
    exitCode: 'Code',
  },
})

/** The one voice engine of this host; models stay loaded between lines. */
export const getVoiceSidecar = () => sidecar

export const stopVoices = () => sidecar.stop().catch(() => {})

let restarts = 0
let restart = Promise.resolve()

/** For new packages, which a running engine doesn't see, and to end what it does for nobody. */
export function restartVoices(): Promise<void> {
  restarts++
  restart = stopVoices()
  return restart
}

/** Asks the engine; a request that a restart cuts short is asked again, for it has not failed. */
export async function askVoices<Data>(
  command: string,
  params: object,
  options: RequestOptions = {},
): Promise<Data> {
  for (;;) {
    await restart
    const before = restarts
    try {
      return await sidecar.request<Data>(newId(), command, params, options)
    } catch (error) {
      // Failures of the process itself have no code.
      if (restarts === before || (error as { code?: string }).code) throw error
    }
  }
}
