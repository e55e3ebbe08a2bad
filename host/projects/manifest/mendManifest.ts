import { isRecord } from '@/common/basics'
import type { ProjectManifest } from '@/common/project'
import { newManifest } from './initialFiles'

type Check = (value: unknown) => boolean

const isText: Check = (value) => typeof value === 'string' && value.trim() !== ''
const isDate: Check = (value) => isText(value) && !Number.isNaN(Date.parse(value as string))
const isPositive: Check = (value) => Number.isFinite(value) && (value as number) > 0
const isLocalPath: Check = (value) => isText(value) && !/^([a-z]:)?[/\\]|\.\./i.test(value as string)

/** What everybody who reads a manifest relies on. */
const CHECKS: [keyof ProjectManifest, Check][] = [
  ['project_id', isText],
  ['name', isText],
  ['created_at', isDate],
  ['last_saved_at', isDate],
  ['fps', isPositive],
  ['resolution', (value) => isRecord(value) && isPositive(value.width) && isPositive(value.height)],
  ['sample_rate', isPositive],
  ['active_timeline', isLocalPath],
  ['assets_index', isLocalPath],
  ['settings_file', isLocalPath],
]

/**
 * A manifest that nothing stumbles over, whoever wrote it: what is missing or of another kind gets the value of a new
 * project of this name.
 */
export function mendManifest(record: Record<string, unknown>, folderName: string): ProjectManifest {
  const broken = CHECKS.filter(([key, isSound]) => !isSound(record[key]))
  const mended: Record<string, unknown> = { ...record }
  if (broken.length) {
    const fresh = newManifest(folderName)
    for (const [key] of broken) mended[key] = fresh[key]
    // Of two dates, one is better than today's.
    if (!isDate(record.created_at) && isDate(record.last_saved_at)) mended.created_at = record.last_saved_at
    if (!isDate(record.last_saved_at) && isDate(record.created_at)) mended.last_saved_at = record.created_at
  }
  const { duration, duz_origin: origin } = record
  if (duration !== undefined && !Number.isFinite(duration)) delete mended.duration
  if (origin !== undefined && !isRecord(origin)) delete mended.duz_origin
  return mended as ProjectManifest
}

const SALVAGED = /"(\w+)"\s*:\s*("(?:[^"\\\n]|\\.)*"|-?\d+(?:\.\d+)?)/g

/** What a manifest that was cut off or overwritten in part still says of itself. */
export function salvageManifest(text: string): Record<string, unknown> {
  const found: Record<string, unknown> = {}
  for (const [, key, value] of text.matchAll(SALVAGED)) {
    try {
      found[key!] ??= JSON.parse(value!)
    } catch {
      // An escape that was cut in two.
    }
  }
  const { width, height, ...rest } = found
  return { ...rest, resolution: { width, height } }
}
