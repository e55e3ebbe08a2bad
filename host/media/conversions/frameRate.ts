import { readTraits, wholePictures } from '../footage'
import { answer } from '../run/answer'
import { runJob } from '../run/job'
import { writeWhole } from '../run/makeFile'
import { type OnProgress, reporting } from '../run/reporting'
import { streamsOf } from '../sound/channels'
import { soundArgs } from '../sound/microphones'

/** Sound that an MP4 holds as it is. */
const MP4_SOUND = new Set(['aac', 'ac3', 'alac', 'eac3', 'mp2', 'mp3', 'opus', 'vorbis'])

async function heardArgs(inputPath: string, outputPath: string): Promise<string[]> {
  const { sound, microphones } = await streamsOf(inputPath)
  const isHeld = !sound || MP4_SOUND.has(sound.codec_name ?? '') || !/\.(mp4|m4v)$/i.test(outputPath)
  const isCopied = isHeld && microphones === 1
  return [...soundArgs(microphones), ...(isCopied ? ['-c:a', 'copy'] : ['-c:a', 'aac', '-b:a', '320k'])]
}

/** Gives a video a constant frame rate, so that it stays in step with its sound on the timeline. */
export function conformVFR(
  inputPath: string,
  outputPath: string,
  targetFps = 30,
  onProgress?: OnProgress | null,
  signal?: AbortSignal,
) {
  return answer('VFR conform', async () => {
    const sound = await heardArgs(inputPath, outputPath)
    const { firstPicture } = await readTraits(inputPath)
    const picture = [
      // Clips count from the first one, so their cuts stay where they are.
      ...wholePictures({ fields: null, firstPicture }),
      // Left to the encoder, a lower rate would show everything up to two pictures late.
      `fps=${targetFps}`,
      // Recorded windows have any size, the encoder takes even ones.
      'crop=trunc(iw/2)*2:trunc(ih/2)*2',
    ]
    await writeWhole(outputPath, (partial) =>
      runJob(
        [
          ...['-i', inputPath, '-map', '0:V:0', '-y', ...sound],
          ...['-c:v', 'libx264', '-vf', picture.join()],
          ...['-preset', 'medium', '-crf', '18', '-vsync', 'cfr', partial],
        ],
        { signal, onProgress: reporting(onProgress) },
      ),
    )
    console.log('[FFmpeg] VFR conform complete:', outputPath)
    return { outputPath }
  })
}

/** Draws the frames in between instead of showing each one longer. Writes no sound. */
export function smoothMotion(
  inputPath: string,
  outputPath: string,
  targetFps = 32,
  onProgress?: OnProgress | null,
  signal?: AbortSignal,
) {
  return answer('Smooth motion', async () => {
    const filter = `minterpolate=fps=${targetFps}:mi_mode=mci:mc_mode=aobmc:me_mode=bidir:vsbmc=1`
    await writeWhole(outputPath, (partial) =>
      runJob(
        [
          ...['-i', inputPath, '-y', '-an', '-c:v', 'libvpx-vp9', '-vf', filter],
          ...['-crf', '24', '-b:v', '0', '-row-mt', '1', '-pix_fmt', 'yuv420p', partial],
        ],
        { signal, onProgress: reporting(onProgress) },
      ),
    )
    return { outputPath }
  })
}
