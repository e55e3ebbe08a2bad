import type { ClipMarker, SyncOffset } from '@/common/project'
import { exactFrameRate, labelledFrame } from '@/common/time'
import { desktop } from '@/host/bridge'

interface SyncClip {
  id: string
}

interface Recording extends SyncClip {
  path: string
}

interface Timecode {
  text: string
  /** Of the camera: its own frames count the last part. */
  fps: number
}

/** By what the cameras heard. */
export const syncClipsByAudio = (
  clips: readonly Recording[],
  { onProgress, signal }: { onProgress?: (percent: number) => void; signal?: AbortSignal } = {},
): Promise<SyncOffset[]> => {
  if (clips.length < 2) return Promise.reject(new Error('At least two clips are required for audio sync'))
  const recordings = clips.map(({ id, path }) => ({ clipId: id, path }))
  return desktop().multicam.soundOffsets(recordings, { onProgress, signal })
}

function secondsOf({ text, fps }: Timecode): number {
  const frame = labelledFrame(text, fps)
  if (frame === null) throw new Error(`Invalid timecode: "${text}"`)
  return frame / exactFrameRate(fps)
}

/** By the cameras' own clocks. */
export function syncClipsByTimecode(
  clips: readonly SyncClip[],
  timecodes: ReadonlyMap<string, Timecode | null>,
): SyncOffset[] {
  const timeOf = ({ id }: SyncClip) => {
    const timecode = timecodes.get(id)
    return timecode ? secondsOf(timecode) : null
  }
  const [reference] = clips
  if (!reference) throw new Error('At least one clip is required')
  const first = timeOf(reference)
  if (first === null) throw new Error(`No timecode metadata found for reference clip "${reference.id}"`)
  return clips.map((clip) => {
    const time = timeOf(clip)
    return time === null
      ? { clipId: clip.id, offset: 0, warning: 'missing_timecode' }
      : { clipId: clip.id, offset: time - first }
  })
}

/** By the first marker of each clip. */
export function syncClipsByMarkers(
  clips: readonly SyncClip[],
  markers: ReadonlyMap<string, readonly Pick<ClipMarker, 'time'>[]>,
): SyncOffset[] {
  const [reference] = clips
  if (!reference) throw new Error('At least one clip is required')
  const first = markers.get(reference.id)?.[0]?.time
  if (first === undefined) throw new Error(`No markers found for reference clip "${reference.id}"`)
  return clips.map(({ id }) => {
    const time = markers.get(id)?.[0]?.time
    return time === undefined
      ? { clipId: id, offset: 0, warning: 'no_markers' }
      : { clipId: id, offset: time - first }
  })
}
