import { existsSync } from 'node:fs'
import { resolve } from 'node:path'
import { failureOf, type RunOptions, runProgram } from '@/host/ground/process'

/** The programs in use. `null` until `initialize` has looked for them. */
export const programs = {
  initialized: false,
  ffmpegPath: null as string | null,
  ffprobePath: null as string | null,
}

export const NOT_INITIALIZED = { success: false, error: 'FFmpeg not initialized' } as const

/** A program that lies in the installation itself, beside the host's folder. */
function ownProgram(name: string): string | null {
  const file = process.platform === 'win32' ? `${name}.exe` : name
  const path = resolve(import.meta.dirname, '..', 'bin', file)
  return existsSync(path) ? path : null
}

/** Finds and verifies FFmpeg. Runs in full each time, so a failed start can be mended later. */
export async function initialize(): Promise<boolean> {
  try {
    programs.ffmpegPath = ownProgram('ffmpeg')
    if (programs.ffmpegPath) {
      programs.ffprobePath = ownProgram('ffprobe')
      if (!programs.ffprobePath) console.warn('[FFmpeg] No FFprobe of our own, using the one of the system')
    } else {
      programs.ffmpegPath = 'ffmpeg'
      programs.ffprobePath = null
    }
    console.log('[FFmpeg] Using', programs.ffmpegPath)
    await verifyInstallation()
    programs.initialized = true
    console.log('[FFmpeg] Handler initialized successfully')
  } catch (error) {
    programs.initialized = false
    console.error('[FFmpeg] Initialization failed:', error)
  }
  return programs.initialized
}

export async function verifyInstallation(): Promise<void> {
  const { code, stdout, spawnError } = await runFfmpeg(['-version'])
  if (spawnError) throw new Error(`FFmpeg not found: ${spawnError}`)
  if (code !== 0 && !stdout.includes('ffmpeg version')) throw new Error('FFmpeg verification failed')
}

export const resolveFfmpegPath = () => programs.ffmpegPath ?? 'ffmpeg'
export const resolveFfprobePath = () => programs.ffprobePath ?? 'ffprobe'

export const runFfmpeg = (args: readonly string[], options?: RunOptions) =>
  runProgram(resolveFfmpegPath(), args, options)

/** Asks FFprobe for JSON; fails with its message. */
export async function runFfprobe<T>(args: readonly string[], options?: RunOptions): Promise<T> {
  const result = await runProgram(resolveFfprobePath(), ['-v', 'error', '-of', 'json', ...args], options)
  const failure = failureOf('ffprobe', result)
  if (failure) throw new Error(failure)
  return JSON.parse(result.stdout.toString('utf8')) as T
}
