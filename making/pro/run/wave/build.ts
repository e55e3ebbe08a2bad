import { messageOf, pick } from '@/common/basics'
import { patchChatRun } from '@/making/chat/records'
import { attachEditedVideo, keepRunParts, keepStylePack, type SaveRef } from '@/making/chat/saved'
import { cancelError } from '@/making/model'
import { wordsOfAnalysis } from '@/making/pro/captions'
import { duzProjectNameFromPrompt, fetchRunPart } from '@/making/pro/gateway'
import { type PlanReady, type RunPlanResult, runPlanIntoProject } from '@/making/pro/plan'
import { PlanFault, PlanWaits } from '@/making/pro/plan/agree'
import { proCraftOverrides } from '../craft'
import { recordOf } from '../director'
import { isStop } from '../progress'
import { planQuestions } from './ask'
import { decisionsCard, tellDropped, videoFields } from './cards'
import { settleInProject } from './place'
import { statusOn } from './status'
import type { PlanFate, ProBuiltCut, ProWaveInput } from './types'
import { type RunWork, replaceDraft } from './work'

const STOPPED = 'Der Render wurde abgebrochen. Der Schnitt liegt im Projekt.'

interface Build {
  plan: PlanReady
  wave: number
  finishLater: boolean
  /** Its text, for the chat's memory of the run. */
  planText: string
  /** The card that lets people save the plan. */
  planCard: { id: string; saveRef: SaveRef } | null
}

type Built =
  | { built: ProBuiltCut; videoError: string | null }
  | { error: string; plan: PlanFate }
  | { rewrite: readonly string[] }

/** What is said in each target: it was found out here, or the gateway remembers. */
const spokenWords = (input: ProWaveInput, requestId: string | null) => (count: number) =>
  Promise.all(
    Array.from({ length: count }, async (_, index) => {
      const known = wordsOfAnalysis(await recordOf(input.analyses?.targets[index]))
      if (known.length > 0 || !requestId) return known
      const part = index === 0 ? 'target' : `target-${index + 1}`
      return fetchRunPart(requestId, part)
        .then(wordsOfAnalysis)
        .catch((error) => {
          console.warn('[ProPipeline] target words for the subtitles:', messageOf(error))
          return []
        })
    }),
  )

function fateAfter(error: unknown): PlanFate {
  if (error instanceof PlanWaits) return 'waits'
  return error instanceof PlanFault ? 'gone' : 'again'
}

/** How long the only video was when it was analysed: the plan's times are those of that file. */
async function plannedLength({ analyses, sourceFiles }: ProWaveInput): Promise<number | undefined> {
  if (sourceFiles.length !== 1) return undefined
  return (await recordOf(analyses?.targets[0]))?.media?.duration_s
}

function startingStatus(project: ProWaveInput['existingProject']): string {
  if (!project) return 'Projekt wird angelegt…'
  return project.fresh ? 'Projekt wird eingerichtet…' : 'Projekt wird bearbeitet…'
}

const nameOf = ({ turn: { text } }: RunWork, project: ProWaveInput['existingProject']) =>
  project?.projectName ?? (text ? duzProjectNameFromPrompt(text) : null)

const placeOf = ({ projectPath, projectId }: Pick<RunPlanResult, 'projectPath' | 'projectId'>) => ({
  path: projectPath,
  ...(projectId && { id: projectId }),
})

/** Builds a plan into the project, with a card that becomes the finished film's. */
export async function buildFromPlan(input: ProWaveInput, work: RunWork, build: Build): Promise<Built> {
  const { chat, sharp } = work
  const { plan, wave, finishLater, planText, planCard } = build
  const { signal, clock } = chat
  const project = input.existingProject
  const requestId = plan.request_id ?? null
  const decisions = decisionsCard(plan)
  if (decisions) chat.card(decisions)
  const isReplay = input.replay !== null
  const store = { fetchPart: fetchRunPart }
  const keeping = isReplay ? Promise.resolve(null) : keepStylePack(requestId, input.styleInfo, store)
  if (requestId && !isReplay) {
    const about = { targets: input.uploadTargets.length, hasReference: !input.referenceStyle }
    void keepRunParts(requestId, about, store).catch(() => {})
  }
  const ids = { ...(requestId && { proRequestId: requestId }) }
  const id = chat.card({
    role: 'pro_render_pending',
    ...ids,
    statusText: startingStatus(project),
    localProject: project && placeOf(project),
  })
  void keeping.then((styleRef) => styleRef && chat.patch(id, { styleRef })).catch(() => {})
  const onStatus = statusOn(chat, id, `Welle ${wave}`)
  let isCut = false
  try {
    const craft = await work.away(() => proCraftOverrides(work.craft))
    const result = await runPlanIntoProject({
      ...input,
      planReady: plan,
      ...pick(work, ['runId', 'done', 'assets']),
      plannedDurationS: await plannedLength(input),
      narration: input.narrationMedia,
      loadSourceWords: spokenWords(input, requestId),
      craft,
      projectName: duzProjectNameFromPrompt(work.turn.text),
      exportVideo: true,
      finishLater,
      ...planQuestions(work),
      signal,
      onStatus,
      onProject(place) {
        if (!place.existing) settleInProject(work, place)
        chat.ctl.setProject(place)
        chat.patch(id, { localProject: placeOf(place) })
      },
      onCuts(state, { projectPath }) {
        const count = sharp.add(state, { projectPath, signal })
        if (count > 0)
          console.log(`[ProPipeline] Welle ${wave}: ${count} scharfe(r) Ausschnitt(e) werden schon geladen`)
      },
      sharpReady: sharp.entries,
      laid: input.laying,
      onLaying: (laying) => work.notes.note('laid', { laying }),
      async onCutDone({ projectId, ...cut }) {
        // With a director, somebody has yet to judge it.
        if (finishLater) return
        const built = { ...cut, projectId, requestId, projectName: nameOf(work, project), styleRef: null }
        await work.notes.note('finishing', { built: { ...built, finishLater: true } })
      },
      onCutMade() {
        isCut = true
        chat.patch(id, { isCut })
      },
      onRenderTarget: (outputPath) => chat.patch(id, { outputPath }),
    })
    clock.closeAll()
    const { lowering, planRestored: restored, video, appliedCount, report } = result
    const droppedLines = [
      ...lowering.unrecognizedLines,
      ...lowering.recognizedUnapplied,
      ...lowering.featureFlagDisabled,
    ]
    tellDropped(chat, droppedLines, 'Der Rest des Plans steckt im Projekt.')
    const projectName = nameOf(work, project)
    const { projectPath, projectId } = result
    const existing = project !== null && !project.fresh
    const summary = { plan: planText, appliedCount, droppedLines, existing, projectName, projectPath }
    patchChatRun(work.chatId, { summary })
    if (planCard) {
      const place = { path: projectPath, id: projectId }
      const saveRef = { ...planCard.saveRef, project: place, outputPath: video?.outputPath ?? null }
      chat.patch(planCard.id, { saveRef })
    }
    const styleRef = await keeping.catch(() => null)
    chat.card({
      id,
      role: 'pro_video',
      ...ids,
      ...(styleRef && { styleRef }),
      localProject: placeOf(result),
      appliedCount,
      ...(finishLater && { filmBy: 'run' }),
      ...videoFields(video),
      videoError: result.videoError,
    })
    // While the card waits it takes such notes for its own, and they go with it.
    if (restored)
      chat.notice(
        `Das Gateway hatte den Schnittplan auf ${restored.gatewayChars} Zeichen gekürzt — die App hat den vollständigen Plan (${restored.sentChars} Zeichen) wiederhergestellt. Der Schnitt führt den ganzen Plan aus.`,
      )
    if (report.length > 0) chat.notice(report.join('\n'))
    replaceDraft(work)
    if (finishLater) work.draftCard = id
    void attachEditedVideo(requestId, video?.outputPath).catch(() => {})
    return {
      videoError: result.videoError,
      built: {
        requestId,
        projectPath,
        projectId,
        projectName,
        finishLater,
        appliedCount,
        styleRef,
        captionRequest: result.captionRequest,
        thumbnailRequest: lowering.thumbnailRequest,
        shouldExport: result.shouldExport,
      },
    }
  } catch (error) {
    if (isStop(error, signal)) {
      const localProject = project && placeOf(project)
      const videoError = isCut ? STOPPED : 'Der Lauf wurde gestoppt, bevor sein Schnitt im Projekt war.'
      chat.card({ id, role: 'pro_video', ...ids, localProject, isProcessing: false, isCut, videoError })
      throw cancelError()
    }
    const message = messageOf(error)
    chat.error('plan_into_project', message, { id, ...ids })
    const rewrite = error instanceof PlanFault && error.rewrite
    return rewrite ? { rewrite } : { error: message, plan: fateAfter(error) }
  } finally {
    chat.label('')
  }
}
