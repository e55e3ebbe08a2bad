/*
 * Takes a still picture out of a film, as base64 and as a data URL. grabFrame asks the host first
 * if there is a path; when that brings no picture, it logs the reason and tries the address in the
 * page. There placesOf gives the times to try, and draw turns the first usable frame into a JPEG.
 */
import { mayFail, messageOf } from '@/common/basics'
import type { DesktopApi } from '@/host/bridge'
import { withVideoFrame } from './load'
import { toJpeg } from './thumbnails'

interface FrameGrab {
  base64: string
  mimeType: string
  dataUrl: string
  /** As asked for; 0 for the film's own size. */
  width: number
  height: number
}

type Position = 'first' | 'last' | number
type Size = { width?: number; height?: number }
type FrameApi = { ffmpegEncodeAPI: Pick<DesktopApi['ffmpegEncodeAPI'], 'extractFrame'> }

const FIRST_S = 0.04
/** Some films have no picture at their very end. */
const BEFORE_END_S = [2 / 30, 4 / 30, 8 / 30]
const QUALITY = 0.92

function placesOf(position: Position): ((duration: number) => number)[] {
  // Tried in this order, closest to the end first: a film of 10 s is read at about 9.93, 9.87 and
  // 9.73 s. One shorter than the gap is read at 0.
  if (position === 'last') return BEFORE_END_S.map((gap) => (duration) => Math.max(0, duration - gap))
  const at = position === 'first' ? FIRST_S : Math.max(0, position)
  return [() => at]
}

function draw(video: HTMLVideoElement, wanted: Size) {
  const [width, height] = [wanted.width || video.videoWidth, wanted.height || video.videoHeight]
  const dataUrl = toJpeg(video, width, height, QUALITY)
  return dataUrl && { dataUrl, base64: dataUrl.split(',')[1]!, mimeType: 'image/jpeg', width, height }
}

/** Null when the page can't show the film. */
async function grabFrameInPage(
  address: string | null | undefined,
  { position = 'last', ...size }: Size & { position?: Position } = {},
): Promise<FrameGrab | null> {
  if (!address || typeof document === 'undefined') return null
  for (const at of placesOf(position)) {
    // Each try opens the film anew. withVideoFrame hands a length that isn't finite on as 0, which
    // would pass the film's start off as its last frame, so such a film gives null.
    const frame = await mayFail('[videoFrames] extraction failed:', () =>
      withVideoFrame(
        address,
        (video) => (position === 'last' && !Number.isFinite(video.duration) ? null : draw(video, size)),
        { at },
      ),
    )
    if (frame) return frame
  }
  return null
}

/** By the host where the film lies on the disk, else by the page. */
export async function grabFrame(
  { path, url }: { path?: string | null; url?: string | null },
  position: Position,
  { width = 0, height = 0 }: Size = {},
  api: FrameApi | undefined = globalThis.desktopApi,
): Promise<FrameGrab | null> {
  if (path && api) {
    // The cast only suits the type; last and numbers go to the host as they are. A rejected call
    // becomes an answer like any other failure.
    const answer = await api.ffmpegEncodeAPI
      .extractFrame(path, { width, height, position: position as 'first' })
      .catch((error) => ({ success: false as const, error: messageOf(error) }))
    if (answer.success && answer.base64) {
      const { base64, mimeType = 'image/jpeg' } = answer
      return { base64, mimeType, dataUrl: `data:${mimeType};base64,${base64}`, width, height }
    }
    const reason = answer.success ? 'no picture' : answer.error
    console.warn('[frameChain] main-process frame grab failed, falling back to DOM:', reason)
  }
  return grabFrameInPage(url, { position, width, height })
}
