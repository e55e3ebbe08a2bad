import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { cancelNamed, failed, runNamed } from '@/host/ground'
import { endingWith } from '@/host/ground/process'
import { handle, handleAnswering, handleForPage, type Sender } from '@/host/handlers'
import { ffmpegHandler, inTempFolder } from '@/host/media'
import { validatePath } from '@/host/paths'

const nameOf = (inputPath: string) => `conversion ${inputPath}`
const untilGivenUp = <T>({ gone }: Sender, inputPath: string, work: () => Promise<T>) =>
  runNamed(nameOf(inputPath), (signal) => endingWith(signal, work), gone)

export function registerConversionHandlers() {
  handleAnswering('ffmpeg:conformVFR', (sender, inputPath, outputPath, targetFps) =>
    untilGivenUp(sender, inputPath, async () =>
      ffmpegHandler.conformVFR(
        await validatePath(inputPath),
        await validatePath(outputPath),
        targetFps ?? undefined,
        (progress) => sender.notify('ffmpeg:conformVFRProgress', { ...progress, inputPath }),
      ),
    ),
  )
  handleAnswering('ffmpeg:interpretFootage', (sender, inputPath, outputPath, interpretation) =>
    untilGivenUp(sender, inputPath, async () =>
      ffmpegHandler.interpretFootage(
        await validatePath(inputPath),
        await validatePath(outputPath),
        interpretation ?? {},
        (progress) => sender.notify('ffmpeg:conformVFRProgress', { ...progress, inputPath }),
      ),
    ),
  )
  handle('ffmpeg:cancelConversion', (_, inputPath) => cancelNamed(nameOf(inputPath)))
  handleAnswering('ffmpeg:smoothMotion', async (sender, inputPath, outputPath, targetFps) =>
    ffmpegHandler.smoothMotion(
      await validatePath(inputPath),
      await validatePath(outputPath),
      targetFps ?? undefined,
      (progress) => sender.notify('ffmpeg:smoothMotionProgress', progress),
      sender.gone,
    ),
  )

  handleForPage('ffmpeg:stillVideoFromImage', async (_, payload) => {
    const { inputPath, seconds } = payload ?? {}
    if (!inputPath || typeof inputPath !== 'string')
      return failed('still-video-from-image: inputPath required')
    return inTempFolder('still', async (folder) => {
      const output = join(folder, 'still.mp4')
      const length = Number.isFinite(seconds) && seconds! > 0 ? seconds : 4
      const made = await ffmpegHandler.stillVideoFromImage(inputPath, output, { seconds: length })
      if (!made.success) return failed(made.error || 'still video failed')
      const bytes = await readFile(output)
      return { success: true as const, bytes, outputSize: bytes.length }
    })
  })
}
