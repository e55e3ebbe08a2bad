import { exactFrameRate } from '@/common/time'
import { colourLabels, decoderArgs, readTraits, wholePictures } from '../footage'
import { factsOf, probe } from '../probe'
import { answer } from '../run/answer'
import { encodeTo } from '../run/makeFile'
import { type OnProgress, reporting } from '../run/reporting'
import { lastingEncoder, lastingPictures, lastingSound } from './encoder'

/** Gives a video a constant frame rate, so that it stays in step with its sound on the timeline. */
export const conformVFR = (
  inputPath: string,
  outputPath: string,
  targetFps = 30,
  onProgress?: OnProgress | null,
  signal?: AbortSignal,
) =>
  answer('VFR conform', async () => {
    const sound = await lastingSound(inputPath, outputPath)
    const { pixelFormat } = factsOf(await probe(inputPath))
    const traits = await readTraits(inputPath)
    const picture = [
      // Clips count from the first one, so their cuts stay where they are.
      ...wholePictures(traits),
      // Left to the encoder, a lower rate would show everything up to two pictures late.
      `fps=${exactFrameRate(targetFps)}`,
      ...lastingPictures(traits),
      // Recorded windows have any size, the encoder takes even ones.
      'crop=trunc(iw/2)*2:trunc(ih/2)*2',
    ]
    const args = [
      ...[...decoderArgs(traits), '-i', inputPath, '-map', '0:V:0', ...sound],
      ...['-vf', picture.join(), ...lastingEncoder(traits, pixelFormat), '-vsync', 'cfr'],
    ]
    await encodeTo(outputPath, args, { signal, onProgress: reporting(onProgress) })
    console.log('[FFmpeg] VFR conform complete:', outputPath)
    return { outputPath }
  })

/** Draws the frames in between instead of showing each one longer. Writes no sound. */
export const smoothMotion = (
  inputPath: string,
  outputPath: string,
  targetFps = 32,
  onProgress?: OnProgress | null,
  signal?: AbortSignal,
) =>
  answer('Smooth motion', async () => {
    const filter = `minterpolate=fps=${targetFps}:mi_mode=mci:mc_mode=aobmc:me_mode=bidir:vsbmc=1`
    const args = [
      ...['-i', inputPath, '-an', '-c:v', 'libvpx-vp9', '-vf', filter],
      ...['-crf', '24', '-b:v', '0', '-row-mt', '1', '-pix_fmt', 'yuv420p'],
      ...colourLabels(await readTraits(inputPath)),
    ]
    await encodeTo(outputPath, args, { signal, onProgress: reporting(onProgress) })
    return { outputPath }
  })
