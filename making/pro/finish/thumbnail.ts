import { bytesOf, withSlashes } from '@/common/media'
import { findFreeName } from '@/common/names'
import { inWords } from '@/common/reasons'
import { desktop } from '@/host/bridge'
import type { RenderedVideo } from '@/making/pro/render'
import { canvasRasterize } from '@/making/research'

const AT_S = 1

async function thumbnailOf(videoPath: string, extension: string, atS: number) {
  const { extractFrame } = desktop().ffmpegEncodeAPI
  const frame = await extractFrame(videoPath, { atS })
  // A film may be over by then.
  const found = frame.success && frame.base64 ? frame : await extractFrame(videoPath, { position: 'first' })
  if (!found.success || !found.base64) throw new Error((!found.success && found.error) || 'kein Bild gelesen')
  const jpeg = bytesOf(found.base64)
  // Pages that take thumbnails refuse files that are something else than they are called.
  return /^\.jpe?g$/i.test(extension)
    ? jpeg
    : (await canvasRasterize(jpeg, found.mimeType || 'image/jpeg')).bytes
}

/** Writes a picture of a film beside it, under a name of its own, and tells the user of it or why there is none. */
export async function writeThumbnail(
  { outputPath }: Pick<RenderedVideo, 'outputPath'>,
  { file: wished, atS = AT_S }: { file?: string; atS?: number },
  { report, unapplied }: { report: string[]; unapplied: string[] },
): Promise<{ path: string } | null> {
  const file = (wished || 'thumbnail.png').replace(/[\\/]/g, '_')
  try {
    const { fs } = desktop()
    const folder = withSlashes(outputPath).replace(/\/[^/]*$/, '')
    const [base, extension = '.png'] = /^(.*?)(\.\w+)?$/.exec(file)!.slice(1)
    // The picture of an earlier film stays that film's.
    const isTaken = async (name: string) => (await fs.exists(`${folder}/${name}`)).exists
    const name = await findFreeName(base!, isTaken, { extension })
    const written = await fs.writeFile(
      `${folder}/${name}`,
      (await thumbnailOf(outputPath, extension, atS)).buffer,
    )
    if (!written.success) throw new Error(written.error || 'nicht gespeichert')
    report.push(`Thumbnail: „${name}“ liegt neben dem Film`)
    return { path: `${folder}/${name}` }
  } catch (error) {
    unapplied.push(`Thumbnail: (${file}) — ${inWords(error)}`)
    return null
  }
}
