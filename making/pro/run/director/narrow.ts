import type { Vdm2Record } from '@/common/analysis'
import { isNumber, isRecord } from '@/common/basics'
import type { Windows } from '@/making/analysis'
import { EDGE_S } from './mergeShots'
import { recordOf, withRecord } from './records'
import type { Analyses, DirectorMove, DirectorResults } from './types'
import { isIn } from './windows'

/** Who speaks, and what, is told by the whole video. */
const WHOLE_STAGES = new Set(['asr', 'speakers'])

const timeOf = (entry: unknown): number | undefined => {
  if (!isRecord(entry)) return undefined
  const time = entry.start_s ?? entry.start ?? entry.time_s
  return isNumber(time) ? time : undefined
}

/** Also what began before a window and goes on in it: many a film is one single shot. */
function isSeen(entry: Record<string, unknown>, windows: Windows): boolean {
  const start = timeOf(entry)
  if (start === undefined) return false
  const end = Number(entry.end_s ?? entry.end)
  return isIn(start, windows) || windows.some(([from]) => start < from && end > from + EDGE_S)
}

const inside = (value: unknown, windows: Windows): unknown =>
  Array.isArray(value) && timeOf(value[0]) !== undefined
    ? value.filter((entry) => isRecord(entry) && isSeen(entry, windows))
    : value

const fieldsInside = (fields: object, windows: Windows) =>
  Object.fromEntries(Object.entries(fields).map(([name, value]) => [name, inside(value, windows)]))

/** What a cut needs of a video's record when it is made from some of its stretches. */
export function recordForWindows(record: Vdm2Record, windows: Windows | undefined): Vdm2Record {
  if (!windows?.length) return record
  const { stages = {}, analysis = {}, run } = record
  const covered = Object.entries(run?.stageCoverage ?? {}).map(([stage, coverage]) => [
    stage,
    stage === 'probe' || WHOLE_STAGES.has(stage) ? coverage : { ...coverage, ranges: windows },
  ])
  return {
    ...record,
    stages: Object.fromEntries(
      Object.entries(stages).map(([stage, found]) => [
        stage,
        isRecord(found) && !WHOLE_STAGES.has(stage) ? fieldsInside(found, windows) : found,
      ]),
    ),
    analysis: Object.fromEntries(
      Object.entries(analysis).map(([name, value]) => {
        const isMoments = Array.isArray(value) && value.length > 0 && value.every(Number.isFinite)
        if (name === 'audio') return [name, value]
        return [name, isMoments ? value.filter((at) => isIn(at, windows)) : inside(value, windows)]
      }),
    ),
    run: {
      ...run,
      directorParts: windows,
      ...(run?.stageCoverage && { stageCoverage: Object.fromEntries(covered) }),
    },
  }
}

/** What travels with the next request: of each target the stretches that the cut is made from. */
export async function analysesForWave(
  results: DirectorResults,
  use: DirectorMove['use'] = [],
): Promise<Analyses> {
  const targets = await Promise.all(
    results.targets.map(async (analysed, index) => {
      const windows = use.find(({ target }) => target === index)?.windows
      const record = windows?.length ? await recordOf(analysed) : null
      return analysed && record ? withRecord(analysed, recordForWindows(record, windows)) : analysed
    }),
  )
  const { reference, pictureBox } = results
  return { reference, targets, target: targets[0] ?? null, ...(pictureBox && { pictureBox }) }
}
