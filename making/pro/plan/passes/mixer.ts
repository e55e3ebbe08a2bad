import { mixerRequestActions, outroLayerActions } from '@/common/editing'
import type { TimelineClip } from '@/common/project'
import type { Pass } from './types'

export const mixer: Pass = {
  name: 'mixer',
  isNeeded: true,
  async run({ project, lowering: { duckingRequest, trackRequests }, unapplied }) {
    if (duckingRequest.length + trackRequests.length === 0) return
    let missing: string[] = []
    await project.change((state) => {
      const { actions, missed } = mixerRequestActions({ state, duckingRequest, trackRequests })
      missing = missed
      return actions
    })
    unapplied.push(...missing)
  },
}

/** All layers that a run has laid leave together with the last clip. */
export const endFade: Pass = {
  name: 'end fade',
  async run({ project }) {
    const mayChange = ({ runId }: TimelineClip) => runId !== undefined
    await project.change((state) => outroLayerActions(state, { mayChange }).actions)
  },
}
