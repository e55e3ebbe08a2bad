import { open, readdir, rm } from 'node:fs/promises'
import { join } from 'node:path'
import { ensureFolder } from '@/host/ground'
import { numberedIn, runJob } from '@/host/media'
import { ZipWriter } from '@/host/projects'
import { againIfKilled } from '../encoding/pieces'
import type { FilmParts } from './types'

/** Other programs take the numbers of this format as light, not as what a screen is sent. */
const LINEAR = 'zscale=tin=iec61966-2-1:t=linear:min=gbr:m=gbr:pin=709:p=709:rin=full:r=full'

/** How single pictures are written; PNG files come out of the pieces as they are. */
const PICTURES: Readonly<Record<string, (hasAlpha: boolean) => string[]>> = {
  png: () => ['-c', 'copy'],
  tiff: (hasAlpha) => ['-pix_fmt', hasAlpha ? 'rgba' : 'rgb48le'],
  dpx: () => ['-pix_fmt', 'gbrp10le'],
  exr: () => ['-vf', `format=gbrp,${LINEAR},format=gbrpf32le`],
}

/** Where this format says how its numbers become light, and which primaries they have. */
const DPX_COLOUR_AT = 801
const ITU_709 = 6

/** FFmpeg calls all of them linear; other programs would show them far too pale. */
async function tellDpxColour(path: string) {
  const file = await open(path, 'r+')
  await file.write(Buffer.of(ITU_709, ITU_709), 0, 2, DPX_COLOUR_AT).finally(() => file.close())
}

export async function makeSequence(target: string, parts: FilmParts) {
  const { pieces, codecWord, hasAlpha = false, totalFrames, onProgress, signal } = parts
  // Beside the film: the pictures may need more room than the disk for temporary files has.
  const folder = `${pieces[0]!.path}.pictures`
  const zip = await ZipWriter.create(target)
  let count = 0
  try {
    for (const { path } of pieces) {
      await ensureFolder(folder)
      const pattern = numberedIn(folder, `frame_%05d.${codecWord}`)
      const numbers = ['-f', 'image2', '-start_number', `${count + 1}`]
      const picture = PICTURES[codecWord]!(hasAlpha)
      const args = ['-i', path, '-fps_mode', 'passthrough', ...picture, ...numbers, pattern]
      await againIfKilled(() => runJob(args, { signal }))
      await rm(path)
      // "frame_100000" comes after "frame_99999".
      for (const name of (await readdir(folder)).sort((a, b) => a.length - b.length || (a < b ? -1 : 1))) {
        signal.throwIfAborted()
        if (codecWord === 'dpx') await tellDpxColour(join(folder, name))
        await zip.addFile(name, join(folder, name))
        count++
        onProgress?.(count / totalFrames)
      }
      await rm(folder, { recursive: true })
    }
    if (count !== totalFrames) throw new Error(`the archive has ${count} of ${totalFrames} pictures`)
    await zip.finish()
  } finally {
    await zip.close()
  }
}
