import type { FindShots } from '@/common/editing'
import { desktop } from '@/host/bridge'
import { endingActions } from '../ending'
import { endOnOwnShot } from '../ending/ownShot'
import { stillFitting, withEdgesOfRun } from '../fresh'
import type { Pass } from './types'

export const ending: Pass = {
  name: 'the ending',
  onFailure: (reason, { unapplied }) => void unapplied.push(`Ending — ${reason}`),
  async run({ project, input, lowering: { endingRequest, overEnding }, report, unapplied }) {
    if (!endingRequest) return
    const before = await project.state()
    const shotStarts: FindShots = async (file, stretch) => desktop().ffmpegEncodeAPI.shotStarts(file, stretch)
    const shorter = await endOnOwnShot(before, shotStarts, withEdgesOfRun(project))
    if (shorter.length > 0) await project.change((now) => stillFitting(shorter, before, now))
    let lines: string[] = []
    let isBuilt = false
    await project.change((state) => {
      const made = endingActions(state, endingRequest, overEnding)
      lines = made.report
      isBuilt = made.endsAt !== null
      return made.actions
    })
    report.push(...lines)
    if (isBuilt) input.onStatus?.('Ende wie in der Referenz gebaut')
    else if (lines.length === 0)
      unapplied.push('Ending — kein Clip auf der Hauptspur, nach dem das Ende gebaut werden kann')
  },
}
