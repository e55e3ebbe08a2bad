/*
 * Turns the tracks of an analysis into short German phrases that say what is in sight, where and
 * when. Both exported functions filter by label, group the tracks by a name that includes the
 * place, put the group with the most time first and join its spans into stretches.
 */
import type { AnalysisStages } from '@/common/analysis'
import { firstOf, groupedBy, joinedSpans } from '@/common/basics'
import { moment } from './forms'
import { THINGS } from './things'

type Track = NonNullable<NonNullable<AnalysisStages['track']>['tracks']>[number]

const PERSON = 'person'
/** Seconds that something may be out of sight and still be the same stretch. */
const GAP_S = 1.5

function placeOf({ bbox_norm: box }: Track): string {
  // Half of the left and right edges: 0.1 and 0.5 give 0.3, which is "links". Without a box the
  // track counts as central.
  const middle = box ? (box[0] + box[2]) / 2 : 0.5
  return middle < 0.36 ? 'links' : middle > 0.64 ? 'rechts' : 'in der Mitte'
}

function stretchesOf(tracks: readonly Track[]): string {
  const spans = tracks.map(({ first_s = 0, last_s = first_s }) => [first_s, last_s] as const)
  return firstOf(joinedSpans(spans, GAP_S).map(([start, end]) => `${moment(start)}–${moment(end)}`))
}

/**
 * Overlapping tracks count in full: 0–4 and 2–5 make 7 seconds, not 5. The sum only decides the
 * order.
 */
const seconds = (tracks: readonly Track[]) =>
  tracks.reduce((sum, { first_s = 0, last_s = first_s }) => sum + last_s - first_s, 0)

/** Tracks by a name, what is longest in sight first. */
const grouped = (tracks: readonly Track[], nameOf: (track: Track) => string) =>
  [...groupedBy(tracks, nameOf)].sort(([, one], [, other]) => seconds(other) - seconds(one))

/** Who stands where, and when. */
export function peopleWords({ track, detect }: AnalysisStages): string {
  const people = track?.tracks?.filter(({ label }) => label === PERSON) ?? []
  // "Keine" says that tracking ran and found nobody; the empty string says that there was no
  // tracking.
  if (people.length === 0) return track ? 'Keine' : ''
  const counts = detect?.per_frame?.map(({ objects = [] }) => objects.filter((one) => one.label === PERSON))
  // The leading 1 keeps the maximum finite when no frames were counted.
  const most = Math.max(1, ...(counts?.map(({ length }) => length) ?? []))
  const places = grouped(people, placeOf).map(([place, own]) => `${place} ${stretchesOf(own)}`)
  return `${most > 1 ? `bis zu ${most} zugleich: ` : ''}${places.join(' · ')}`
}

/** What else is in sight, and when. */
export function thingWords({ track }: AnalysisStages): string {
  const things = track?.tracks?.filter(({ label }) => label !== PERSON) ?? []
  const kinds = grouped(things, (one) => `${THINGS[one.label!] ?? one.label} ${placeOf(one)}`)
  return firstOf(
    kinds.map(([name, own]) => `${name} ${stretchesOf(own)}`),
    12,
    ' · ',
  )
}
