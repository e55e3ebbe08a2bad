import { filterValues, isRecord } from '@/common/basics'
import { KEPT_FIELDS, type TimelineFile } from '@/common/project'

/** How a project is looked at: no change of a turn. */
export const TURN_VIEW_KEYS = [
  'saved_at',
  'selectedClipId',
  'selectedClipIds',
  'zoom',
  'scrollPosition',
  'playheadPosition',
  'timelineDisplayMode',
  'loopPlayback',
] as const

/** Any saved timeline; only its tracks and media are looked into. */
export type Timeline = Pick<TimelineFile, 'tracks' | 'media'> & Record<string, unknown>

const APART = new Set<string>([
  ...TURN_VIEW_KEYS,
  'tracks',
  'media',
  'duration',
  'projectDuration',
  'version',
])
const NESTED = 'editorExtensions.compositions'
const VIEW_EXTENSIONS = new Set([...KEPT_FIELDS.map((field) => `editorExtensions.${field}`), NESTED])

export const withoutView = (timeline: Timeline): Partial<Timeline> =>
  filterValues(timeline, (_, key) => !(TURN_VIEW_KEYS as readonly string[]).includes(key))

const hasIds = (list: unknown[]): list is { id: unknown }[] =>
  list.every((entry) => isRecord(entry) && entry.id !== null && entry.id !== undefined)

/** The compositions inside a film, each a timeline of its own. */
export function nestedIn({ editorExtensions }: Timeline): Timeline[] {
  const nested = isRecord(editorExtensions) && editorExtensions.compositions
  return Array.isArray(nested) ? nested : []
}

export const clipsOf = ({ tracks }: Timeline) => (tracks ?? []).flatMap(({ clips }) => clips ?? [])

/** What a turn can change, to be compared. */
export const workOf = (timeline: Timeline) =>
  JSON.stringify([timeline.tracks ?? [], timeline.media ?? [], nestedIn(timeline)])

export const COMPOSITION = 'composition#'

/** A timeline as separate values, so that two states can be compared piece by piece. */
export function flatten(timeline: Timeline): Map<string, unknown> {
  const flat = new Map<string, unknown>()
  for (const { clips, ...track } of timeline.tracks ?? []) {
    flat.set(`track#${track.id}`, track)
    for (const clip of clips ?? []) flat.set(`clip#${clip.id}`, { ...clip, onTrack: track.id })
  }
  for (const [field, value] of Object.entries(timeline)) {
    if (APART.has(field)) continue
    if (isRecord(value))
      for (const [name, entry] of Object.entries(value)) flat.set(`${field}.${name}`, entry)
    else if (!Array.isArray(value) || (value.length > 0 && !hasIds(value))) flat.set(field, value)
    else for (const entry of value) flat.set(`${field}#${entry.id}`, entry)
  }
  for (const key of VIEW_EXTENSIONS) flat.delete(key)
  for (const composition of nestedIn(timeline)) flat.set(`${COMPOSITION}${composition.id}`, composition)
  return flat
}

const sameFields = (a: Map<string, unknown>, b: Map<string, unknown>) =>
  [...new Set([...a.keys(), ...b.keys()])].every((key) => isEqual(a.get(key), b.get(key)))

/** Whether two states hold the same work. */
export const isSame = (a: Timeline, b: Timeline): boolean =>
  a === b || (workOf(a) === workOf(b) && sameFields(flatten(a), flatten(b)))

export const isEqual = (a: unknown, b: unknown) => JSON.stringify(a ?? null) === JSON.stringify(b ?? null)
