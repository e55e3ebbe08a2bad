import { desktop } from '@/host/bridge'

/** Smaller videos may travel as they are. */
const SURELY_SHRUNK_BYTES = 200 * 1024 * 1024
/** By then a run that has taken the video over waits for its copy too. */
const TAKEN_OVER_WITHIN_MS = 30_000

/**
 * Begins the copy in which a large video travels while its request is being written; the run asks for the same, or does
 * without.
 */
export function prepareUpload(path: string, bytes: number, isHeld: () => boolean): void {
  if (bytes <= SURELY_SHRUNK_BYTES) return
  const stop = new AbortController()
  let ending: ReturnType<typeof setTimeout> | undefined
  const onProgress = () => {
    if (!isHeld()) ending ??= setTimeout(() => stop.abort(), TAKEN_OVER_WITHIN_MS)
  }
  desktop()
    .ffmpegEncodeAPI.transcodeForAnalysis({ inputPath: path }, { signal: stop.signal, onProgress })
    .catch((error) => console.warn('[chat] no copy for the upload yet:', error))
    .finally(() => clearTimeout(ending))
}
