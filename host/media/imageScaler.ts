import { stat } from 'node:fs/promises'
import { basename, join } from 'node:path'
import { contentTypeOf, isDrawing, mayMove, PICTURE_HEAD_BYTES } from '@/common/media'
import { ensureFolder, isPlainFileName, mayFail } from '@/host/ground'
import { pictureInput } from './run/input'
import { runJob } from './run/job'
import { makeFile } from './run/makeFile'
import { runFfprobe } from './run/programs'
import { headOf } from './still/head'
import { sizeInHead } from './still/size'
import { AS_STORED, uprightPicture } from './still/upright'

const MAX_DISPLAY_DIM = 1920
const MIN_BYTES_TO_SCALE = 5 * 1024 * 1024
const MIN_DIM_TO_SCALE = 4096

/** The copy of a large picture that the editor draws; paths are relative to the project folder. */
interface DisplayVersion {
  display_path: string | null
  display_width: number | null
  display_height: number | null
  skipped_reason?: 'stat_failed' | 'unsupported_format' | 'small_enough' | 'resize_failed'
}

const none = (
  skipped_reason: DisplayVersion['skipped_reason'],
  size?: { width: number; height: number },
) => ({
  display_path: null,
  display_width: size?.width ?? null,
  display_height: size?.height ?? null,
  skipped_reason,
})

async function probeSize(path: string): Promise<{ width: number; height: number; pix_fmt?: string }> {
  const { streams } = await runFfprobe<{
    streams?: { width?: number; height?: number; pix_fmt?: string }[]
  }>(['-select_streams', 'v:0', '-show_entries', 'stream=width,height,pix_fmt', ...pictureInput(path)])
  const { width, height, pix_fmt } = streams?.[0] ?? {}
  if (!width || !height) throw new Error('no picture stream')
  return { width, height, pix_fmt }
}

/** Decoding a photo of 50 megapixels costs the editor 200 MB, so it gets a smaller one to draw. */
export async function generateDisplayVersion(
  source: string,
  projectPath: string,
  assetUuid: string,
): Promise<DisplayVersion> {
  const name = basename(source)
  if (!isPlainFileName(assetUuid)) throw new Error(`Invalid asset identifier: ${assetUuid}`)

  const bytes = (await mayFail('[ImageScaler] Source not stat-able:', () => stat(source)))?.size
  if (bytes === undefined) return none('stat_failed')

  // A copy would hold its first picture only.
  const moves = mayMove(await headOf(source, PICTURE_HEAD_BYTES))
  // Pages can't draw every format that projects take.
  const isShown = contentTypeOf(source).startsWith('image/')
  const isSmall = ({ width, height }: { width: number; height: number }) =>
    moves ||
    isDrawing(source) ||
    (isShown && bytes < MIN_BYTES_TO_SCALE && Math.max(width, height) <= MIN_DIM_TO_SCALE)
  const { filters, isOnSide } = await uprightPicture(source)
  const upright = (size: { width: number; height: number }) =>
    isOnSide ? { width: size.height, height: size.width } : size
  const known = await sizeInHead(source).catch(() => null)
  if (known && isSmall(known)) return none('small_enough', upright(known))

  const size = await mayFail(`[ImageScaler] ffprobe failed for ${name}:`, () => probeSize(source))
  if (!size) return none('unsupported_format', known ?? undefined)
  if (isSmall(size)) return none('small_enough', upright(size))

  const hasAlpha = /^(rgba|bgra|argb|abgr|ya|yuva|gbrap|pal8)/.test(size.pix_fmt ?? '')
  const display_path = `assets/media/display/${assetUuid}_display.${hasAlpha ? 'png' : 'jpg'}`
  const path = join(projectPath, display_path)
  await ensureFolder(join(projectPath, 'assets/media/display'))

  const max = MAX_DISPLAY_DIM
  const fit = `scale=w='min(iw,${max})':h='min(ih,${max})':force_original_aspect_ratio=decrease:flags=lanczos`
  const format = hasAlpha ? 'format=rgba' : 'format=yuvj420p'
  const made = await mayFail(`[ImageScaler] ffmpeg resize failed for ${name}:`, () =>
    makeFile(path, (partial) =>
      runJob([
        ...['-v', 'error', '-y', ...AS_STORED, ...pictureInput(source)],
        ...['-frames:v', '1', '-update', '1'],
        ...['-vf', [...filters, fit, format].join(), '-q:v', '2', partial],
      ]),
    ),
  )
  if (made === null) return none('resize_failed')
  const copy = await probeSize(path).catch(() => null)
  return { display_path, display_width: copy?.width ?? null, display_height: copy?.height ?? null }
}
