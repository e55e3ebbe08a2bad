import { messageOf } from '@/common/basics'
import { type PlanLowering, readPlan } from '@/common/plan'
import { type Finished, finishingPasses, writeThumbnail } from '@/making/pro/finish'
import { initKeyStatus } from '@/making/world/proxy'
import { agreedCut, PlanFault } from './agree'
import type { DrawnGraphics } from './assets'
import { buildFilm, lowered, type Prepared } from './build'
import { findInserts, slotsOf, withReasons } from './inserts'
import { importMaterial, sourcesOf } from './material'
import { type PassWork, passesAfterPlan, type SpokenLists } from './passes'
import { listed, marked, openProject, reduced } from './project'
import { findSounds, musicPlacedNote } from './sounds'
import { planLines } from './text'
import type { RunPlanInput, RunPlanResult } from './types'

const NO_LINES =
  'Das Gateway hat kein Plan-Dokument geschickt, sondern einen v3-Direktiven-Kopf. Daraus lassen sich keine Schnitte ableiten.'

async function spokenWords(
  { loadSourceWords, captionRequestFallback }: RunPlanInput,
  { captionRequest }: PlanLowering,
  sources: number,
): Promise<SpokenLists> {
  if (!loadSourceWords || !(captionRequest ?? captionRequestFallback)) return { lists: [], error: null }
  try {
    return { lists: await loadSourceWords(Math.max(1, sources)), error: null }
  } catch (error) {
    console.warn('[runPlanIntoProject] subtitle words:', messageOf(error))
    return { lists: [], error: messageOf(error) }
  }
}

async function drawn(
  { assets = {}, planReady, onStatus, signal }: RunPlanInput,
  { grafikRequests: graphics }: PlanLowering,
  place: { projectPath: string; state: ReturnType<typeof reduced> },
): Promise<{ graphics: DrawnGraphics | null; failed: string[] }> {
  const slots = slotsOf(planReady).graphics
  if (graphics.length + slots.length === 0) return { graphics: null, failed: [] }
  signal?.throwIfAborted()
  try {
    if (!assets.drawGraphics) throw new Error('das Zeichnen von Grafiken ist nicht eingerichtet')
    const existing = place.state.media
    const made = await assets.drawGraphics({ ...place, existing, graphics, slots, onStatus, signal })
    return { graphics: made, failed: made.missed.map(({ name, error }) => `Grafik [${name}] — ${error}`) }
  } catch (error) {
    signal?.throwIfAborted()
    console.warn('[runPlanIntoProject] graphics:', messageOf(error))
    return { graphics: null, failed: [`Grafik — ${messageOf(error)}`] }
  }
}

const isDelivered = ({ exportVideo }: RunPlanInput, { deliveryFile }: PlanLowering) =>
  exportVideo ?? deliveryFile !== null

async function build(input: RunPlanInput): Promise<RunPlanResult> {
  const { planReady, assets = {}, narration: voice, onStatus, signal } = input
  const given = sourcesOf(input)
  if (given.length === 0 && !voice?.wav?.path) throw new Error('runPlanIntoProject: kein Quellvideo.')
  const { text: written, restored: planRestored } = planLines(planReady)
  if (readPlan(written).every(({ kind, isDoubtful }) => kind === null && !isDoubtful))
    throw new PlanFault(NO_LINES)
  await initKeyStatus()
  const project = await openProject(input)
  const { projectPath } = project
  const report: string[] = []
  const started = await project.state()
  const around = { projectPath, onStatus, signal }
  const { sources, narration, ...material } = await importMaterial(given, input, {
    ...around,
    state: started,
  })
  // The cuts are known before anything is looked for; nothing is written yet.
  signal?.throwIfAborted()
  const parts = { sources, narration }
  const { cut, agreed } = await agreedCut(
    started,
    { ...parts, text: written, media: material.actions },
    input,
  )
  try {
    const cuts = marked(cut.lowering.actions, input.runId, reduced(started, cut.listing))
    await input.onCuts?.(reduced(reduced(started, cut.listing), cuts), { projectPath })
  } catch (error) {
    console.warn('[runPlanIntoProject] cuts:', messageOf(error))
  }

  const inserts = await findInserts({
    plan: planReady,
    text: written,
    assets,
    state: reduced(started, listed(started, material.actions)),
    talk: sources[0],
    isUpright: material.isUpright,
    ...around,
  })
  report.push(...inserts.report)
  const media = [...material.actions, ...inserts.actions]
  const prepared: Prepared = { ...parts, ...agreed, text: inserts.text, media }
  const whole = lowered(started, prepared)
  const place = { projectPath, state: whole.state }
  const sounds = await findSounds(whole.lowering, input, place)
  const { graphics, failed } = await drawn(input, whole.lowering, place)
  report.push(...(graphics?.report ?? []))
  const spoken = await spokenWords(input, whole.lowering, sources.length)

  signal?.throwIfAborted()
  onStatus?.('Schnitte werden angewendet…')
  // The user may have worked on meanwhile: the plan is laid out anew on the film as it is now.
  let built: ReturnType<typeof buildFilm> | undefined
  await project.change((state) => {
    built = buildFilm(state, prepared, { sounds, graphics })
    return built.actions
  })
  input.onCutMade?.()
  const { lowering, count } = built!
  report.push(...(lowering.filmNotes ?? []).map((note) => `Film: ${note}`))
  const unapplied = [
    ...withReasons(lowering.recognizedUnapplied, inserts.missed),
    ...sounds.failed,
    ...failed,
  ]
  const work: PassWork = {
    project,
    input,
    lowering,
    sources,
    narration,
    spoken,
    mayReplace: agreed.mayReplace,
    report,
    unapplied,
    captionRequest: null,
  }
  await passesAfterPlan(work)

  const shouldExport = isDelivered(input, lowering)
  const { finishLater = false } = input
  const finished: Finished | null = finishLater
    ? null
    : await finishingPasses({
        project,
        render: shouldExport,
        onStatus,
        onRenderTarget: input.onRenderTarget,
        signal,
        sharpReady: input.sharpReady,
        requestId: planReady.request_id ?? null,
      })
  report.push(...(finished?.report ?? []))
  const { video = null, videoError = null } = finished ?? {}
  const wished = lowering.thumbnailRequest
  const thumbnail = wished && video ? await writeThumbnail(video, wished.file, unapplied) : null
  const { music } = sounds
  return {
    projectPath,
    projectId: project.projectId,
    lowering: {
      ...lowering,
      recognizedUnapplied: unapplied,
      ...(music && lowering.musicRequest && { musicPlaced: musicPlacedNote(music, lowering.musicRequest) }),
    },
    planRestored,
    appliedCount: count,
    video,
    videoError,
    deliveryFile: lowering.deliveryFile,
    thumbnail,
    report,
    captionRequest: work.captionRequest,
    finishLater,
    shouldExport,
    changes: project.changes,
    steps: project.steps,
  }
}

/** Turns a plan into an editable project with everything that it asks for, and into a film of it. */
export async function runPlanIntoProject(input: RunPlanInput): Promise<RunPlanResult> {
  try {
    return await build(input)
  } catch (error) {
    input.signal?.throwIfAborted()
    throw error
  }
}
