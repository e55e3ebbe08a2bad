import { runFfprobe } from '@/host/media'

interface Tagged {
  tags?: Record<string, string>
}

/** When a recording began by the camera's own clock; null where it has none. */
async function timecodeOf(path: string): Promise<string | null> {
  const { format, streams = [] } = await runFfprobe<{ format?: Tagged; streams?: Tagged[] }>([
    ...['-show_entries', 'format_tags=timecode:stream_tags=timecode', path],
  ])
  return [format, ...streams].map((part) => part?.tags?.timecode).find(Boolean) ?? null
}

export const timecodesOf = (paths: readonly string[]) =>
  Promise.all(paths.map((path) => timecodeOf(path).catch(() => null)))
