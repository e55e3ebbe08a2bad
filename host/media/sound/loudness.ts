import { extname } from 'node:path'
import { clamp, jsonOrNull } from '@/common/basics'
import type { HandlerResult } from '@/common/results'
import { failed } from '@/host/ground'
import { inputSeconds } from '../run/job'
import { encodeTo } from '../run/makeFile'
import { NOT_INITIALIZED, programs, runFfmpeg } from '../run/programs'

interface LoudnessOptions {
  targetLufs?: number
  /** dBTP */
  truePeak?: number
}

type LoudnessResult = HandlerResult<{ inputLufs: number; outputLufs: number; skipped?: true }>

/** Quieter sound than this is silence, which must not be blown up. */
const SILENCE_LUFS = -70

/** The filter needs so much sound; of shorter ones it makes almost silence. */
const SHORT_S = 3.5

const CODECS: Record<string, string[]> = {
  '.mp3': ['-c:a', 'libmp3lame', '-b:a', '192k'],
  '.flac': ['-c:a', 'flac'],
  '.m4a': ['-c:a', 'aac', '-b:a', '192k'],
  '.aac': ['-c:a', 'aac', '-b:a', '192k'],
  '.ogg': ['-c:a', 'libvorbis'],
}

const settle = (value: unknown, fallback: number, from: number, to: number) =>
  clamp(Number(value) || fallback, from, to)

export async function normalizeAudio(
  audioPath: string,
  options: LoudnessOptions = {},
): Promise<LoudnessResult> {
  if (!programs.initialized) return NOT_INITIALIZED
  if (!audioPath || typeof audioPath !== 'string') return failed('audioPath required')
  const target = settle(options.targetLufs, -23, -40, -8)
  const truePeak = settle(options.truePeak, -1.5, -9, 0)
  // A mono sound is heard from both sides.
  const loudnorm = `loudnorm=I=${target}:TP=${truePeak}:LRA=11:dual_mono=true`

  const measured = await runFfmpeg([
    ...['-v', 'info', '-nostats', '-i', audioPath, '-vn', '-af', `${loudnorm}:print_format=json`],
    ...['-f', 'null', '-'],
  ])
  if (measured.spawnError) return failed(`ffmpeg: ${measured.spawnError}`)
  const values = readMeasurement(measured.stderr)
  if (!values?.input_i) return failed(`loudnorm measure failed: ${measured.stderr.slice(-200)}`)
  const inputLufs = Number(values.input_i)
  if (!Number.isFinite(inputLufs) || inputLufs < SILENCE_LUFS) {
    const lufs = Number.isFinite(inputLufs) ? inputLufs : -99
    return { success: true, inputLufs: lufs, outputLufs: lufs, skipped: true }
  }

  const extension = extname(audioPath).toLowerCase()
  const limit = 10 ** (truePeak / 20)
  const correction =
    (inputSeconds(measured.stderr) || Infinity) < SHORT_S
      ? `volume=${target - inputLufs}dB,alimiter=limit=${limit.toFixed(4)}:level=false`
      : [
          loudnorm,
          `measured_I=${values.input_i}:measured_TP=${values.input_tp}:measured_LRA=${values.input_lra}`,
          `measured_thresh=${values.input_thresh}:offset=${values.target_offset}:linear=true`,
        ].join(':')
  const codec = CODECS[extension] ?? ['-c:a', 'pcm_s16le']
  return encodeTo(audioPath, ['-i', audioPath, '-vn', '-af', correction, '-ar', '48000', ...codec]).then(
    () => ({ success: true, inputLufs, outputLufs: target }),
    failed,
  )
}

const readMeasurement = (text: string): Record<string, string> | null =>
  jsonOrNull(text.slice(text.lastIndexOf('{'), text.lastIndexOf('}') + 1))
