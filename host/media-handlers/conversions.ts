import { randomBytes } from 'node:crypto'
import { readFile, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { failed } from '@/host/ground'
import { handleAnswering, handleForPage } from '@/host/handlers'
import { detectHwEncoder, ffmpegHandler } from '@/host/media'
import { validatePath } from '@/host/paths'
import { safeFileName } from './payload'

const ANALYSIS_BYTES = 60 * 1024 * 1024

/** Two requests of one millisecond must not share a file. */
const tempPath = (kind: string, ending: string) =>
  join(tmpdir(), `zq-${kind}-${Date.now()}${randomBytes(2).toString('hex')}${ending}`)

const remove = (path: string | null) => void (path && rm(path, { force: true }).catch(() => {}))

export function registerConversionHandlers() {
  handleAnswering('ffmpeg:conformVFR', (sender, inputPath, outputPath, targetFps) =>
    ffmpegHandler.conformVFR(
      validatePath(inputPath),
      validatePath(outputPath),
      targetFps ?? undefined,
      (progress) => sender.notify('ffmpeg:conformVFRProgress', progress),
      sender.gone,
    ),
  )
  handleAnswering('ffmpeg:interpretFootage', (sender, inputPath, outputPath, interpretation) =>
    ffmpegHandler.interpretFootage(
      validatePath(inputPath),
      validatePath(outputPath),
      interpretation ?? {},
      (progress) => sender.notify('ffmpeg:conformVFRProgress', progress),
      sender.gone,
    ),
  )
  handleAnswering('ffmpeg:smoothMotion', (sender, inputPath, outputPath, targetFps) =>
    ffmpegHandler.smoothMotion(
      validatePath(inputPath),
      validatePath(outputPath),
      targetFps ?? undefined,
      (progress) => sender.notify('ffmpeg:smoothMotionProgress', progress),
      sender.gone,
    ),
  )

  handleAnswering('ffmpeg:transcodeForAnalysis', async (sender, payload) => {
    const { inputPath, fileBytes, fileName, durationS, startTimeSec, jobId, targetBytes } = payload ?? {}
    const copyMode = Boolean(payload?.copyMode)
    if ((!inputPath && !fileBytes) || !Number.isFinite(durationS))
      return failed('transcode-for-analysis: inputPath or fileBytes + durationS required')

    const started = performance.now()
    const output = tempPath('out', `-${safeFileName(jobId || 'tx')}.mp4`)
    const name = safeFileName(fileName || 'clip.mp4').slice(0, 64)
    const ownInput = inputPath ? null : tempPath('in', `-${name}`)
    try {
      if (ownInput) await writeFile(ownInput, fileBytes!)
      const encoder = await detectHwEncoder().catch(() => 'libx264')
      const made = await ffmpegHandler.transcodeForAnalysis(ownInput ?? inputPath!, output, {
        targetBytes: targetBytes || ANALYSIS_BYTES,
        durationS,
        startTimeSec,
        copyMode,
        hwEncoder: encoder === 'libx264' ? null : encoder,
        jobId,
        signal: sender.gone,
        onProgress: (progress) =>
          sender.notify('ffmpeg:transcode-progress', { ...progress, jobId: jobId ?? '' }),
      })
      if (!made.success)
        return { ...failed(made.error || 'unknown ffmpeg error'), cancelled: Boolean(made.cancelled) }
      const bytes = await readFile(output)
      return {
        success: true as const,
        bytes,
        outputSize: bytes.length,
        videoKbps: made.videoKbps,
        targetHeight: made.targetHeight,
        copyMode,
        elapsed_s: (performance.now() - started) / 1000,
      }
    } finally {
      remove(ownInput)
      remove(output)
    }
  })
  handleAnswering('ffmpeg:cancelTranscode', (_, jobId) => ({
    success: true as const,
    cancelled: ffmpegHandler.cancelTranscode(jobId),
  }))

  handleForPage('ffmpeg:stillVideoFromImage', async (_, payload) => {
    const { inputPath, seconds } = payload ?? {}
    if (!inputPath || typeof inputPath !== 'string')
      return failed('still-video-from-image: inputPath required')
    const output = tempPath('still', '.mp4')
    try {
      const length = Number.isFinite(seconds) && seconds! > 0 ? seconds : 4
      const made = await ffmpegHandler.stillVideoFromImage(inputPath, output, { seconds: length })
      if (!made.success) return failed(made.error || 'still video failed')
      const bytes = await readFile(output)
      return { success: true as const, bytes, outputSize: bytes.length }
    } finally {
      remove(output)
    }
  })
}
