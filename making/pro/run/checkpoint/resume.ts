import type { ProCheckpoint, ProResumePoint } from './types'

/** Where a run goes on that stood there; `isThere` tells whether the project with its cut still exists. */
export function resumePointOf(record: ProCheckpoint | null, isThere: boolean): ProResumePoint {
  if (!record?.directorState) return { from: 'start' }
  const { phase, waveNo } = record
  const wave = Math.max(1, Math.round(waveNo ?? 1) || 1)
  const built = record.built?.projectPath && isThere ? record.built : null
  const anew = { from: 'plan', wave: 1, built: null, replan: true } as const
  switch (phase) {
    case 'finishing':
      return built ? { from: 'finish', built } : { from: 'start' }
    case 'built':
      return built ? { from: 'review', wave, built } : anew
    case 'planned':
      return wave > 1 && !built ? anew : { from: 'plan', wave, built, replan: false, plan: record.plan }
    default:
      return { from: 'start' }
  }
}

const GOES_ON = 'Der Lauf macht dort weiter, wo er stehen geblieben ist: '

export function resumeNotice(point: ProResumePoint): string {
  switch (point.from) {
    case 'finish':
      return `${GOES_ON}Der Schnitt ist fertig, es fehlt nur noch das Video.`
    case 'review':
      return `${GOES_ON}Welle ${point.wave} ist schon im Projekt und wird jetzt geprüft.`
    case 'plan':
      if (point.plan) return `${GOES_ON}Welle ${point.wave} ist geplant und kommt jetzt ins Projekt.`
      return point.replan
        ? 'Der Lauf übernimmt die Analyse und die Entscheidungen von vorhin; das Projekt von damals ist nicht mehr da, der Schnitt wird neu geplant.'
        : `${GOES_ON}Die Analyse und die Entscheidungen sind da, Welle ${point.wave} wird geplant.`
    default:
      return ''
  }
}
