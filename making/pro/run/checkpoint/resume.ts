/*
 * Decides where a stopped run goes on. inProject first fits the record to the project of the
 * current request and drops what belongs to another one; resumePointOf then turns phase, wave and
 * the cut that still exists into a starting point, and resumeNotice puts that into words. The
 * order matters, because the second step relies on the wave number that the first one sets.
 */
import type { ExistingProject } from '@/making/runs'
import { isSameProject } from '@/making/world/projects'
import type { ProCheckpoint, ProResumePoint } from './types'

type Place = Pick<ExistingProject, 'projectPath' | 'projectId'>

/** What holds of a record in the request's project: in another one only what was found out and paid for. */
export function inProject(record: ProCheckpoint, project: Place | null): ProCheckpoint {
  if (!project) return record
  const { built, laying } = record
  const { projectPath } = project
  // Something half laid in another project is of no use here. The second pass has no laying any
  // more, so the recursion ends there and checks the built cut.
  if (laying && !isSameProject(laying, project))
    return inProject({ ...record, phase: 'planned', laying: null }, project)
  if (!built) return record
  // The project may have moved since, so its present path replaces the noted one.
  if (isSameProject(built, project)) return { ...record, built: { ...built, projectPath } }
  // The first plan needs nothing that stood there; later ones do.
  const isFirst = Math.max(1, record.waveNo ?? 1) === 1 && record.plan
  // A paid first plan survives the change of project. In other cases wave 2 without a cut is
  // noted, which resumePointOf answers with a new plan from wave 1.
  return {
    ...record,
    phase: 'planned',
    built: null,
    isElsewhere: true,
    ...(!isFirst && { plan: null, waveNo: 2 }),
  }
}

/** Where a run goes on that stood there; `isThere` tells whether the project with its cut still exists. */
export function resumePointOf(record: ProCheckpoint | null, isThere: boolean): ProResumePoint {
  if (!record?.directorState) return { from: 'start' }
  const { phase, waveNo } = record
  // Guards against odd stored numbers: 2.4 becomes 2, while 0, a negative or NaN becomes 1.
  const wave = Math.max(1, Math.round(waveNo ?? 1) || 1)
  const built = record.built?.projectPath && isThere ? record.built : null
  const { isElsewhere } = record
  const anew = { from: 'plan', wave: 1, built: null, replan: true, isElsewhere } as const
  switch (phase) {
    case 'finishing':
      return built ? { from: 'finish', built } : { from: 'start' }
    case 'built':
      return built ? { from: 'review', wave, built } : anew
    case 'planned':
    case 'laid': {
      const { plan, laying } = record
      // A later wave builds on the cut before it, so without that cut it starts over; wave 1 can
      // go on with nothing built.
      return wave > 1 && !built ? anew : { from: 'plan', wave, built, replan: false, plan, laying }
    }
    default:
      return { from: 'start' }
  }
}

export const GOES_ON = 'Der Lauf macht dort weiter, wo er stehen geblieben ist: '

export function resumeNotice(point: ProResumePoint): string {
  switch (point.from) {
    case 'finish':
      return `${GOES_ON}Der Schnitt ist fertig, es fehlt nur noch das Video.`
    case 'review':
      return `${GOES_ON}Welle ${point.wave} ist schon im Projekt und wird jetzt geprüft.`
    case 'plan':
      if (point.plan) return `${GOES_ON}Welle ${point.wave} ist geplant und kommt jetzt ins Projekt.`
      return point.replan
        ? `Der Lauf übernimmt die Analyse und die Entscheidungen von vorhin; ${point.isElsewhere ? '' : 'das Projekt von damals ist nicht mehr da, '}der Schnitt wird ${point.isElsewhere ? 'für dieses Projekt ' : ''}neu geplant.`
        : `${GOES_ON}Die Analyse und die Entscheidungen sind da, Welle ${point.wave} wird geplant.`
    default:
      return ''
  }
}
