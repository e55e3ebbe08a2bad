/*
 * Measures camera movement by letting ffmpeg's vidstabdetect write its findings to a file and
 * turning each picture's fields into a move. The detection sees a smaller picture, and the moves
 * are scaled back to the size of the film.
 */
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { CameraMotion } from '@/common/motion'
import { inTempFolder, runJob } from '@/host/media'
import { fieldsOf, pictureMove } from './fields'
import { openStretch, type Stretch } from './stretch'

export interface MotionJob {
  signal: AbortSignal
  progress(percent: number): void
}

const FOUND = 'motion.trf'

/** How the camera moved while it took a stretch of a film. */
export async function cameraMotion(stretch: Stretch, { signal, progress }: MotionJob): Promise<CameraMotion> {
  const { fps, first, width, height, small, input, filter, seconds } = await openStretch(stretch)
  return inTempFolder('motion', async (folder) => {
    // The bare file name works because ffmpeg runs in that folder, and it spares escaping a path
    // inside the filter.
    const detect = `vidstabdetect=result=${FOUND}:shakiness=8:accuracy=15`
    // The null output discards the pictures; only the file of the filter matters.
    await runJob([...input, '-vf', `${filter},${detect}`, '-f', 'null', '-'], {
      cwd: folder,
      signal,
      background: true,
      durationS: seconds,
      onProgress: ({ percent = 0 }) => progress(Math.round(percent)),
    })
    const pictures = fieldsOf(await readFile(join(folder, FOUND), 'latin1'))
    // With a film 1920 wide examined at 640, a shift of 1 pixel counts as 3.
    const scale = width / small.width
    const moves = pictures.map((fields) => pictureMove(fields, small.width, small.height, scale))
    return { fps, start: first, width, height, moves }
  })
}
