import { existsSync } from 'node:fs'
import { resolve } from 'node:path'
import { messageOf } from '@/common/basics'
import { failureOf, type RunOptions, type RunResult, runProgram } from '@/host/ground/process'
import { findH264, USUAL_H264, withH264 } from './h264'

/** The programs in use. `null` until `initialize` has looked for them. */
export const programs = {
  initialized: false,
  ffmpegPath: null as string | null,
  ffprobePath: null as string | null,
  /** The encoder for H.264; null where this FFmpeg has none. */
  h264: USUAL_H264 as string | null,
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
  // A build says what it was made with, so that nothing has to be tried where all is well.
  programs.h264 = stdout.includes('--enable-libx264') ? USUAL_H264 : await findH264(resolveFfmpegPath())
  if (programs.h264 !== USUAL_H264) console.warn('[FFmpeg] No x264 in it; H.264 is made by', programs.h264)
}

export const resolveFfmpegPath = () => programs.ffmpegPath ?? 'ffmpeg'
export const resolveFfprobePath = () => programs.ffprobePath ?? 'ffprobe'

const NO_H264 =
  'Das installierte FFmpeg kann keine H.264-Filme schreiben. Installiere eines mit x264 oder OpenH264 ' +
  '(Fedora: „sudo dnf install openh264 libavcodec-freeworld“) und starte Zerquill neu.'

/** The arguments with the H.264 encoder that is there; fails with what helps when there is none. */
export function argsForThisFfmpeg(args: readonly string[]): readonly string[] {
  if (programs.h264 === USUAL_H264 || !args.includes(USUAL_H264)) return args
  if (!programs.h264) throw new Error(NO_H264)
  return withH264(args, programs.h264)
}

export function runFfmpeg(args: readonly string[], options?: RunOptions): Promise<RunResult> {
  try {
    return runProgram(resolveFfmpegPath(), argsForThisFfmpeg(args), options)
  } catch (error) {
    const nothing = { code: null, killedBy: null, stdout: Buffer.alloc(0), stderr: '', cancelled: false }
    return Promise.resolve({ ...nothing, spawnError: messageOf(error) })
  }
}

/** What FFmpeg gives out; fails with its words. */
export async function ffmpegOutput(args: readonly string[], options?: RunOptions): Promise<Buffer> {
  const result = await runFfmpeg(args, options)
  const failure = failureOf('FFmpeg', result)
  if (failure) throw new Error(failure)
  return result.stdout
}

export async function runFfprobe<T>(args: readonly string[], options?: RunOptions): Promise<T> {
  const result = await runProgram(resolveFfprobePath(), ['-v', 'error', '-of', 'json', ...args], options)
  const failure = failureOf('ffprobe', result)
  if (failure) throw new Error(failure)
  return JSON.parse(result.stdout.toString('utf8')) as T
}
