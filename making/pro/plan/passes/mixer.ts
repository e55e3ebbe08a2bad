import { isDuckedOnly, mixerRequestActions, outroLayerActions, trackByPlanName } from '@/common/editing'
import type { TimelineClip } from '@/common/project'
import { speakingTracks } from '../ducked'
import type { Pass } from './types'

export const mixer: Pass = {
  name: 'mixer',
  isNeeded: true,
  async run({ project, lowering: { duckingRequest }, unapplied }) {
    if (duckingRequest.length === 0) return
    let missing: string[] = []
    await project.change((state) => {
      const isDrawn = ({ musicTrack }: (typeof duckingRequest)[0]) =>
        trackByPlanName(state, musicTrack)?.clips.some(
          (clip) => clip.runId === undefined && clip.keyframes?.volume?.length && !isDuckedOnly(clip),
        ) ?? false
      const mayDuck = duckingRequest
        .filter((request) => !isDrawn(request))
        .flatMap((request) =>
          speakingTracks(state, request).map((dialogTrack) => ({ ...request, dialogTrack })),
        )
      const { actions, missed } = mixerRequestActions({ state, duckingRequest: mayDuck })
      const kept = duckingRequest
        .filter(isDrawn)
        .map(({ musicTrack }) => `Auto-Ducking [${musicTrack}] — dort liegt eine eigene Lautstärkekurve`)
      missing = [...missed, ...kept]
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
