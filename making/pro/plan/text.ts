import { isNothing, partOf, readPlan } from '@/common/plan'
import type { EditorState } from '@/common/project'
import { type PlanText, planTextFromGateway } from '@/making/pro/gateway'
import type { PlanReady } from './ready'

const beforeIn = ({ step0 }: Pick<PlanReady, 'step0'>) => readPlan((step0 ?? []).join('\n'))

/** The tracks that a plan empties before anything else. */
export const clearedTracks = (plan: Pick<PlanReady, 'step0'>): string[] =>
  beforeIn(plan).flatMap(({ kind, names }) => (kind === 'clear track' ? names : []))

/** The lines of a plan, with what it does to the cut that is there in front of them. */
export function planLines(plan: PlanReady): PlanText {
  const { text, ...more } = planTextFromGateway(plan)
  // "Leere [Main Track]" is no line of a plan, and is asked about with it.
  const before = beforeIn(plan).filter(({ kind, raw }) => kind === 'clear track' || raw.includes('['))
  return { text: [...new Set(before.map(({ raw }) => raw)), text].join('\n'), ...more }
}

/** Music that the user has chosen is in the film, also where its plan has none. */
export function withChosenMusic(
  plan: string,
  { tracks, media }: Pick<EditorState, 'tracks' | 'media'>,
  word: string | null | undefined,
): string {
  const mediumOf = (id: string | null | undefined) => media.find((item) => item.id === id)
  const hasMusic =
    readPlan(plan).some((line) => line.kind === 'Musik' && !isNothing({ ...line, kind: line.kind })) ||
    tracks.some((track) =>
      track.clips.some((clip) => partOf(clip, track, mediumOf(clip.mediaId)) === 'music'),
    )
  return word && !hasMusic ? `${plan}\nMusik [Music 1]: Music at 0 — "${word.replaceAll('"', '')}"` : plan
}
