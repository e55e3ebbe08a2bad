import type { ClipMarker, SyncOffset, TimelineClip } from '@/common/project'
import { exactFrameRate, labelledFrame } from '@/common/time'
import { desktop } from '@/host/bridge'

/** What a camera's clock showed when it began, or the seconds of the day that a recorder counted. */
export type Began = { text: string; fps: number } | { seconds: number }

/** By what the cameras heard. */
export const syncClipsByAudio = (
  clips: { clipId: string; path: string }[],
  { onProgress, signal }: { onProgress?: (percent: number) => void; signal?: AbortSignal } = {},
): Promise<SyncOffset[]> => {
  if (clips.length < 2) return Promise.reject(new Error('At least two clips are required for audio sync'))
  return desktop().multicam.soundOffsets(clips, { onProgress, signal })
}

function secondsOf(began: Began, isCounted: boolean): number {
  if ('seconds' in began) return began.seconds
  const { text, fps } = began
  const frame = labelledFrame(text, fps)
  if (frame === null) throw new Error(`Invalid timecode: "${text}"`)
  return frame / (isCounted || text.includes(';') ? exactFrameRate(fps) : Math.round(fps))
}

/**
 * By the cameras' own clocks. At 23.976 pictures a second, a clock that has counted them since it was set is 3.6 s an hour
 * behind the day's; others are set anew for each recording.
 */
export function syncClipsByTimecode(
  clips: readonly Pick<TimelineClip, 'id'>[],
  timecodes: ReadonlyMap<string, Began | null>,
  isCounted = false,
): SyncOffset[] {
  const [reference] = clips
  if (!reference) throw new Error('At least one clip is required')
  const began = timecodes.get(reference.id)
  if (!began) throw new Error(`No timecode metadata found for reference clip "${reference.id}"`)
  const midnight = 'text' in began && { ...began, text: began.text.replace(/\d+/g, '00').replace('00', '24') }
  const day = midnight ? secondsOf(midnight, isCounted) : 86_400
  const times = [...timecodes.values()].flatMap((time) => (time ? secondsOf(time, isCounted) : []))
  const since = (first: number, time: number) => (time - first + day) % day
  const lengthFrom = (first: number) => Math.max(...times.map((time) => since(first, time)))
  // A feast may go on behind midnight: it began with the one that all others follow soonest.
  const [first = 0] = times.toSorted((a, b) => lengthFrom(a) - lengthFrom(b))
  const placeOf = (time: Began) => since(first, secondsOf(time, isCounted))
  return clips.map(({ id: clipId }) => {
    const time = timecodes.get(clipId)
    return time
      ? { clipId, offset: placeOf(time) - placeOf(began) }
      : { clipId, offset: 0, warning: 'missing_timecode' }
  })
}

/** By markers of one name, or else by the first one of each clip. */
export function syncClipsByMarkers(clips: readonly Pick<TimelineClip, 'id' | 'markers'>[]): SyncOffset[] {
  const [reference] = clips
  if (!reference) throw new Error('At least one clip is required')
  const [first] = reference.markers ?? []
  if (!first) throw new Error(`No markers found for reference clip "${reference.id}"`)
  return clips.map(({ id, markers = [] }) => {
    const same = (one: ClipMarker) => markers.find(({ label }) => label && label === one.label)
    const common = reference.markers?.find(same) ?? first
    const found = same(common) ?? markers[0]
    return found
      ? { clipId: id, offset: found.time - common.time }
      : { clipId: id, offset: 0, warning: 'no_markers' }
  })
}
