import type { AnalysisStages } from '@/common/analysis'

type Tracks = NonNullable<NonNullable<AnalysisStages['track']>['tracks']>

/** Tracked people, whoever is seen longest first. */
export const personTracks = (track: AnalysisStages['track'] | null | undefined): Tracks =>
  (track?.tracks ?? [])
    .filter(({ label }) => label === 'person')
    .sort((a, b) => (b.screen_time_fraction ?? 0) - (a.screen_time_fraction ?? 0))

/** How many are seen at once at most: the tracker starts anew at every cut, so tracks alone say too much. */
export function peopleOnCameraCount(tracks: Tracks): number {
  const changes = tracks.flatMap(({ first_s, last_s }) =>
    typeof first_s === 'number' && typeof last_s === 'number'
      ? [
          { at: first_s, by: 1 },
          { at: last_s, by: -1 },
        ]
      : [],
  )
  if (changes.length === 0) return tracks.length
  let now = 0
  let most = 1
  for (const { by } of changes.sort((a, b) => a.at - b.at || a.by - b.by)) {
    now += by
    most = Math.max(most, now)
  }
  return most
}
