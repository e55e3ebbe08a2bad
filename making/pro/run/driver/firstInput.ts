import { savedIdsFor, styleDecisions } from '@/making/chat/saved'
import type { ProRunTurn } from '@/making/runs'
import type { RunChat } from '../progress'
import { snapshotProject } from '../wave/snapshot'
import type { ProWaveInput } from '../wave/types'
import { type Known, makeUploads } from './analyse'
import type { RunFacts } from './facts'

export async function firstWaveInput(
  turn: ProRunTurn,
  facts: RunFacts,
  { uploads, analyses, analysisSource, direction, isFresh }: Known,
  { chat, topic, research }: { chat: RunChat; topic: string; research: string },
): Promise<ProWaveInput> {
  const { existingProject, uploadNames, parentRequestId, saved } = turn
  const { isFollowUp, isParentGone, reference, targets, style, replay } = facts
  const move = direction?.directed.move
  const asked = (move?.move === 'plan' && move.prompt) || turn.text
  const packed = style?.pack.director_decisions as Record<string, unknown> | undefined
  const ownName = style?.name.replace(/^Stil: /, '')
  return {
    ...uploads,
    text: [asked, topic].filter(Boolean).join('\n'),
    uploadNames,
    referenceStyle: style?.blob ?? null,
    analyses: analyses ?? null,
    analysisSource: analysisSource ?? null,
    plannedFor: await snapshotProject(existingProject),
    sourceFiles: targets.map(({ path, name }, index) => ({ path, name: uploadNames[index] || name })),
    sourceUrls: facts.urls.targets,
    existingProject,
    auto: turn.auto,
    parentRequestId,
    hasFreshAnalyses: isFresh,
    resendVideos: isParentGone,
    uploadsForGoneParent:
      isFollowUp && !isParentGone && !replay ? () => makeUploads(facts, turn, chat) : null,
    replay,
    laying: null,
    savedIds: isFollowUp ? null : savedIdsFor(saved),
    styleInfo: {
      name: ownName ?? turn.proRefFile?.name ?? null,
      prompt: turn.text,
      decisions: styleDecisions(direction?.directed.state ?? null) ?? packed ?? null,
    },
    runInfo: {
      referencePath: reference?.path ?? null,
      targetPaths: targets.map(({ path }) => path),
      uploadNames,
      prompt: turn.text,
    },
    sendProjectState: isFollowUp,
    answers: null,
    narration: null,
    narrationMedia: null,
    research,
  }
}
