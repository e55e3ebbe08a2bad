import { replayPlanEvents } from '@/making/chat/saved'
import { GATEWAY_BUSY, type ProStreamEvent, runProPipeline } from '@/making/pro/gateway'
import type { RunChat } from '../progress'
import { snapshotForGateway } from './snapshot'
import type { ProWaveInput } from './types'

/** Asks the gateway for the next cut, or carries out a saved plan as if it had just come from there. */
export function waveRequest(input: ProWaveInput, chat: RunChat): AsyncGenerator<ProStreamEvent, void> {
  if (input.replay) return replayPlanEvents(input.replay) as AsyncGenerator<ProStreamEvent, void>
  const { analyses, parentRequestId, uploadTargets, referenceStyle, plannedFor } = input
  const isFollowUp = parentRequestId !== null
  const resends = isFollowUp && input.resendVideos
  const narration = isFollowUp ? input.narration : null
  const bringsAll = !isFollowUp || resends
  const bringsAnalyses = !isFollowUp || input.hasFreshAnalyses
  const reference = analyses?.reference
  const isKnownThere = isFollowUp && !resends && reference?.kept === true
  const sent = bringsAnalyses && !referenceStyle && !isKnownThere ? reference : null
  const targets = bringsAnalyses ? (analyses?.targets ?? []) : []
  return runProPipeline({
    ...input,
    prompt: input.text,
    referenceVideo: bringsAll ? input.uploadRef : null,
    referenceStyle: bringsAll ? referenceStyle : null,
    targetVideos: bringsAll || narration ? uploadTargets : [],
    sourcePaths: {
      reference: input.runInfo.referencePath,
      targets: narration ? [] : input.runInfo.targetPaths,
    },
    research: isFollowUp ? '' : input.research,
    narration,
    resendVideos: resends,
    referenceAnalysis: sent?.analysisBlob,
    referenceReport: sent?.reportBlob,
    targetAnalyses: targets.map((analysis) => analysis?.analysisBlob),
    targetReports: targets.map((analysis) => analysis?.reportBlob),
    referencePictureBox: bringsAnalyses ? analyses?.pictureBox : null,
    projectState:
      (!isFollowUp || input.sendProjectState) && plannedFor ? snapshotForGateway(plannedFor) : null,
    savedIds: isFollowUp ? null : input.savedIds,
    signal: chat.signal,
    onBusy: () => chat.label(GATEWAY_BUSY),
    onUploadProgress({ loaded, total }) {
      chat.label(
        loaded < total
          ? `Videos werden gesendet… ${Math.floor((100 * loaded) / total)} %`
          : 'Der Schnitt wird geplant…',
      )
    },
  })
}
