import type { FFmpeg } from '@ffmpeg/ffmpeg'
import { messageOf } from '@/common/basics'

const LOAD_WITHIN_MS = 60_000

/** FFmpeg within the page, for work on files that only the page has. */
class FFmpegProcessor {
  /** Absent until it is loaded. */
  ffmpeg: FFmpeg | null = null
  private loadPromise: Promise<void> | null = null

  /** All callers share one load; a failed one may be tried again. */
  load(): Promise<void> {
    this.loadPromise ??= this.start().catch((error) => {
      this.loadPromise = null
      console.error('[FFmpeg] Load failed:', error)
      throw new Error(`FFmpeg konnte nicht geladen werden: ${messageOf(error)}`)
    })
    return this.loadPromise
  }

  private async start() {
    const [{ FFmpeg }, { default: coreURL }, { default: wasmURL }] = await Promise.all([
      import('@ffmpeg/ffmpeg'),
      import('@ffmpeg/core?url'),
      import('@ffmpeg/core/wasm?url'),
    ])
    const ffmpeg = new FFmpeg()
    const absolute = (address: string) => new URL(address, document.baseURI).href
    await ffmpeg.load(
      { coreURL: absolute(coreURL), wasmURL: absolute(wasmURL) },
      { signal: AbortSignal.timeout(LOAD_WITHIN_MS) },
    )
    this.ffmpeg = ffmpeg
    console.log('[FFmpeg] Loaded successfully')
  }
}

let shared: FFmpegProcessor | undefined

export function getFFmpegProcessor(): FFmpegProcessor {
  shared ??= new FFmpegProcessor()
  return shared
}
