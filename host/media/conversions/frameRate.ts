import { type OnProgress, reporting } from '../encode/convert'
import { answer } from '../run/answer'
import { runJob } from '../run/job'
import { writeWhole } from '../run/makeFile'

/** Gives a video a constant frame rate, so that it stays in step with its sound on the timeline. */
export function conformVFR(
  inputPath: string,
  outputPath: string,
  targetFps = 30,
  onProgress?: OnProgress | null,
) {
  return answer('VFR conform', async () => {
    await writeWhole(outputPath, (partial) =>
      runJob(
        [
          ...['-i', inputPath, '-y', '-c:a', 'copy', '-c:v', 'libx264', '-r', `${targetFps}`],
          ...['-preset', 'medium', '-crf', '18', '-vsync', 'cfr', partial],
        ],
        { onProgress: reporting(onProgress) },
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
) {
  return answer('Smooth motion', async () => {
    const filter = `minterpolate=fps=${targetFps}:mi_mode=mci:mc_mode=aobmc:me_mode=bidir:vsbmc=1`
    await writeWhole(outputPath, (partial) =>
      runJob(
        [
          ...['-i', inputPath, '-y', '-an', '-c:v', 'libvpx-vp9', '-vf', filter],
          ...['-crf', '24', '-b:v', '0', '-row-mt', '1', '-pix_fmt', 'yuv420p', partial],
        ],
        { onProgress: reporting(onProgress) },
      ),
    )
    return { outputPath }
  })
}
