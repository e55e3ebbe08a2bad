import { mixerRequestActions, outroLayerActions } from '@/common/editing'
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

/** All layers leave together with the last clip. */
export const endFade: Pass = {
  name: 'end fade',
  run: async ({ project }) => void (await project.change((state) => outroLayerActions(state).actions)),
}
