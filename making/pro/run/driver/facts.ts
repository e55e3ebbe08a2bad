import { keptRecordsFor, type UploadAnalysis } from '@/making/analysis'
import { loadSavedPlan, loadStyle, type SavedPlan, type SavedStyle } from '@/making/chat/saved'
import { proRunExists, type ReadRequest } from '@/making/pro/gateway'
import type { ProFile, ProRunTurn } from '@/making/runs'
import { soundLanguageOf } from '../preflight'
import type { RunChat } from '../progress'
import { filesInProject, followUpFilesOnDisk, resolveSourceUrls, type SourceUrls } from '../sources/files'
import { fetchInSoundLanguage } from '../sources/soundLanguage'
import { StepFailure } from './failure'
import { withSpeech } from './speech'

export interface RunFacts {
  isFollowUp: boolean
  /** The run that this one follows has been forgotten. */
  isParentGone: boolean
  hasTargets: boolean
  /** Leads the looks and the waves; else everything is analysed once, and cut once. */
  hasDirector: boolean
  reference: ProFile | null
  targets: readonly ProFile[]
  urls: SourceUrls
  /** Of a follow-up: its videos, and what is known of them. */
  there: { reference: ProFile; targets: ProFile[] } | null
  kept: { reference: UploadAnalysis | null; targets: (UploadAnalysis | null)[] } | null
  style: SavedStyle | null
  replay: SavedPlan | null
}

/** Finds out what a request stands on, before anything is analysed or sent. */
export async function factsOf(turn: ProRunTurn, request: ReadRequest, chat: RunChat): Promise<RunFacts> {
  const { parentRequestId, fullAnalysis, director } = turn
  const isFollowUp = parentRequestId !== null
  const urls = await resolveSourceUrls(turn)
  let reference = turn.proRefFile
  let targets = isFollowUp ? await filesInProject(turn, urls) : turn.proTargetFiles
  const language = soundLanguageOf(request)
  if (language && !isFollowUp) {
    const loaded = await fetchInSoundLanguage({ reference, targets }, { urls, language, chat })
    reference = loaded.reference
    targets = loaded.targets
  }
  const isParentGone = isFollowUp && (await proRunExists(parentRequestId)) === false
  const saved = isFollowUp ? null : turn.saved
  const mark = saved?.reference
  const unread = (what: string) => (error: unknown) => {
    throw new StepFailure('pipeline', error, `Gespeicherter ${what} nicht lesbar: `)
  }
  const style = mark?.kind === 'editing_style' ? await loadStyle(mark).catch(unread('Stil')) : null
  const planId = saved?.replayPlanId
  const replay = planId ? await loadSavedPlan(planId).catch(unread('Schnittplan')) : null
  const there = isFollowUp ? await followUpFilesOnDisk({ ...turn, proTargetFiles: targets }) : null
  const known = there && !fullAnalysis ? await keptRecordsFor(there.reference, there.targets) : null
  const kept = there && known && (await withSpeech(known, there, chat))
  const hasTargets = isFollowUp || targets.length > 0
  const needsLooks = !isFollowUp || (there !== null && !kept?.targets.every(Boolean))
  const isOpen = !saved || (style !== null && saved.targets.every((target) => !target))
  return {
    isFollowUp,
    isParentGone,
    hasTargets,
    reference,
    targets,
    urls,
    there,
    kept,
    style,
    replay,
    hasDirector: needsLooks && isOpen && !fullAnalysis && director !== false && hasTargets,
  }
}
