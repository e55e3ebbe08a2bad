import { runFfprobe } from '@/host/media'

/** When a recording began: by the camera's own clock, or in seconds of the day by a recorder's; null where it has none. */
export async function timecodeOf(path: string): Promise<string | number | null> {
  const { format, streams = [] } = await runFfprobe<{
    format?: { tags?: Record<string, string> }
    streams?: { tags?: Record<string, string>; sample_rate?: string }[]
  }>(['-show_entries', 'format_tags=timecode,time_reference:stream=sample_rate:stream_tags=timecode', path])
  const label = [format, ...streams].map((part) => part?.tags?.timecode).find(Boolean)
  // Recorders count samples since midnight; those without a clock write 0.
  const samples = Number(format?.tags?.time_reference) || 0
  const rate = Number(streams.find(({ sample_rate }) => sample_rate)?.sample_rate)
  return label ?? (samples > 0 && rate > 0 ? samples / rate : null)
}
