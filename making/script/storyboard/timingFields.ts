import { isRecord } from '@/common/basics'

const TIMING = new Set(
  (
    'duration durations durationseconds durationsec durationsecs seconds secs sec length lengthseconds ' +
    'start end starttime endtime startseconds endseconds startoffset startoffsets offset time timestamp ' +
    'timecode timing timings begin finish at'
  ).split(' '),
)

/** A model's answer without its guesses of lengths and times; all of them are reckoned from the words. */
export function stripTimingFields(value: unknown): { value: unknown; removed: string[] } {
  const removed: string[] = []
  const strip = (part: unknown, path: string): unknown => {
    if (Array.isArray(part)) return part.map((item, index) => strip(item, `${path}[${index}]`))
    if (!isRecord(part)) return part
    const kept: Record<string, unknown> = {}
    for (const [name, member] of Object.entries(part)) {
      const at = path ? `${path}.${name}` : name
      if (TIMING.has(name.toLowerCase().replace(/[_\-\s]/g, ''))) removed.push(at)
      else kept[name] = strip(member, at)
    }
    return kept
  }
  return { value: strip(value, ''), removed }
}
