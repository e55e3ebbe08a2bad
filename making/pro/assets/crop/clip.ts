/*
 * Cuts the stretch that an insert shows out of a clip, crops it to the wanted shape and stores it
 * in the project. The stretch is settled first, because the frames that tell the size and the
 * black bars are taken from it. The crop window follows from size, marks and bars, and goes to the
 * encoder together with the times.
 */
import { toEven } from '@/common/basics'
import { desktop } from '@/host/bridge'
import { unlessStopped } from '@/making/model'
import { blackBars, cropWindow, frameAt, frameLumaGrid, windowInsideBars } from '@/making/research'
import { persistFileToProject } from '@/making/world/media'
import type { CropOptions, OutsideMedia } from '../types'
import { fullSize } from './canvas'
import { CROP_PAD } from './picture'

/** Where in the shown stretch bars are looked for. */
const BARS_AT = [0.15, 0.85]

/**
 * Rounds down, so that a width of 101 becomes 100 and the window doesn't grow past the picture.
 */
const evenBelow = (pixels: number) => Math.floor(pixels / 2) * 2

/** The part of a clip that its insert shows, in seconds. */
export function shownStretch({ duration, partStartS = 0 }: OutsideMedia, seconds?: number) {
  // Missing or zero seconds count as 3, and less than 0.5 is raised to that. For 4 seconds of a 10
  // second clip whose part starts at 9, the start moves back to 6, so that the full length fits.
  const length = Math.min(duration || Number.POSITIVE_INFINITY, Math.max(0.5, Number(seconds) || 3))
  const latest = Math.max(0, (duration || 0) - length)
  return { startS: Math.min(partStartS, latest), length }
}

async function barsOf(path: string, { startS, length }: ReturnType<typeof shownStretch>) {
  const frames = await Promise.all(BARS_AT.map((share) => frameAt(path, startS + length * share)))
  const grids = await Promise.all(frames.map((frame) => frame && frameLumaGrid(frame.url).catch(() => null)))
  // Frames that couldn't be read are left out, so one good frame is enough to look for bars.
  return blackBars(grids.filter((grid) => grid !== null))
}

/** Cuts the shown part of a clip to its box. */
export async function cropClip(media: OutsideMedia, options: CropOptions): Promise<OutsideMedia | null> {
  const { aspect, seconds, projectPath, marks, frameSize } = options
  const { path } = media
  if (!path) return null
  const stretch = shownStretch(media, seconds)
  const known =
    frameSize ?? (media.width && media.height ? { width: media.width, height: media.height } : null)
  // A frame is only read when neither the options nor the media tell the size. If that fails too,
  // the clip is cut without a crop.
  const size = known ?? (await frameAt(path, stretch.startS))
  const full = fullSize(aspect)
  const [width, height] = [toEven(full.width), toEven(full.height)]
  let fit: 'contain' | undefined
  let crop: { x: number; y: number; w: number; h: number } | undefined
  if (size) {
    const chosen = cropWindow(size.width, size.height, aspect, marks, { ...options, pad: CROP_PAD })
    fit = chosen.fit
    // A window with a fit is taken as it is; bars are only looked for where the picture is really
    // cropped.
    const window = fit
      ? chosen
      : await barsOf(path, stretch)
          .then((bars) => windowInsideBars(chosen, bars, size.width, size.height, aspect))
          .catch(unlessStopped(chosen, '[proOutsideClips] black bars not read, the window stays:'))
    crop = {
      x: evenBelow(window.x),
      y: evenBelow(window.y),
      w: evenBelow(window.w),
      h: evenBelow(window.h),
    }
  }
  const { startS, length } = stretch
  const { ffmpegEncodeAPI, fs } = desktop()
  const cut = await ffmpegEncodeAPI.extractVideoClip(path, {
    startS,
    endS: startS + length,
    crop,
    fit: { width, height, contain: fit === 'contain' },
  })
  if (!cut.success || !cut.path) return null
  // The temporary file goes whether or not storing worked, and a failed deletion doesn't spoil the
  // result.
  const saved = await persistFileToProject(projectPath, cut.path).finally(() =>
    fs.deleteTemp(cut.path!).catch(() => {}),
  )
  return {
    ...saved,
    type: 'video',
    width,
    height,
    duration: length,
    // The piece begins where it is clean.
    partStartS: 0,
    ...(fit && { fit }),
    ...(crop && size && { window: { ...crop, of: [size.width, size.height] as [number, number] } }),
  }
}
