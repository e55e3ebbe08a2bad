import { tmpdir } from 'node:os'
import { resolve } from 'node:path'
import { isEqualOrUnder } from '@/host/ground'
import { handleAnswering } from '@/host/handlers'
import { ffmpegHandler } from '@/host/media'

/** Frames and sound come as bytes; older callers send base64 text. */
function toBinaryPayload(data: unknown): Buffer {
  if (typeof data === 'string') return Buffer.from(data, 'base64')
  if (Buffer.isBuffer(data)) return data
  if (ArrayBuffer.isView(data)) return Buffer.from(data.buffer, data.byteOffset, data.byteLength)
  return Buffer.from(data as number[])
}

/** A folder that lies inside of the system's temporary folder, or an error. */
function insideTemp(folder: unknown, refusal: string): string {
  const path = resolve(String(folder ?? ''))
  if (!isEqualOrUnder(path, tmpdir()) || isEqualOrUnder(tmpdir(), path)) throw new Error(refusal)
  return path
}

const NO_WRITE = 'Access denied: framesDir must be inside temp directory'
const NO_CLEANUP = 'Access denied: can only cleanup directories inside temp directory'

/** The first start may have failed because FFmpeg was not there yet. */
export async function ensureToolkit() {
  if (!ffmpegHandler.initialized) await ffmpegHandler.initialize()
}

/** Pictures that a page renders: written one by one into a folder, or streamed into the encoder. */
export function registerFrameHandlers() {
  handleAnswering('ffmpeg:createFramesDir', async () => {
    await ensureToolkit()
    return { success: true as const, dir: await ffmpegHandler.createFramesDir() }
  })
  handleAnswering('ffmpeg:writeFrame', async (_, framesDir, index, png) => {
    const folder = insideTemp(framesDir, NO_WRITE)
    const path = await ffmpegHandler.writeFrame(folder, index, toBinaryPayload(png))
    return { success: true as const, path }
  })
  handleAnswering('ffmpeg:writeAudio', async (_, framesDir, wav) => {
    const path = await ffmpegHandler.writeAudio(insideTemp(framesDir, NO_WRITE), toBinaryPayload(wav))
    return { success: true as const, path }
  })
  handleAnswering('ffmpeg:encodeFrameSequence', async (_, config) => {
    await ensureToolkit()
    return ffmpegHandler.encodeFrameSequence(config)
  })
  handleAnswering('ffmpeg:cleanupFramesDir', async (_, framesDir) => {
    await ffmpegHandler.cleanupFramesDir(insideTemp(framesDir, NO_CLEANUP))
    return { success: true as const }
  })

  handleAnswering('ffmpeg:beginFrameStream', async (sender, config) => {
    await ensureToolkit()
    const begun = ffmpegHandler.beginFrameStream(config)
    if (begun.success) endWithPage(sender.gone, begun.streamId)
    return begun
  })
  handleAnswering('ffmpeg:pushFrame', (_, streamId, frame) =>
    ffmpegHandler.pushFrame(streamId, toBinaryPayload(frame)),
  )
  handleAnswering('ffmpeg:endFrameStream', (_, streamId) => {
    forget(streamId)
    return ffmpegHandler.endFrameStream(streamId)
  })
  handleAnswering('ffmpeg:abortFrameStream', (_, streamId) => {
    forget(streamId)
    return ffmpegHandler.abortFrameStream(streamId)
  })
}

const watches = new Map<string, () => void>()

/** Nobody will send the rest of a film whose page has gone; its encoder would wait for ever. */
function endWithPage(gone: AbortSignal, streamId: string) {
  const abort = () => {
    watches.delete(streamId)
    ffmpegHandler.abortFrameStream(streamId)
  }
  // The page may have gone while the encoder was starting.
  if (gone.aborted) return abort()
  gone.addEventListener('abort', abort)
  watches.set(streamId, () => gone.removeEventListener('abort', abort))
}

function forget(streamId: string) {
  watches.get(streamId)?.()
  watches.delete(streamId)
}
