import type { StageEvent } from '@/common/generation'
import type { MotionScore } from '@/common/media'
import type { ClipDirections } from '@/making/generation'
import { isClose, leadsWithTravelVerb, type PlannedShot } from '@/making/script'
import type { KeptFile } from '../deps'
import { factsOf } from '../facts'
import { loadReferenceImage } from '../manifest'
import { readShot } from '../prompts/seen'
import { buildVideoPrompt } from '../prompts/video'
import { layoutLineOf } from '../rooms/atShot'
import { sketchOf } from '../rooms/sketched'
import { ClipFault, codeOf } from './faults'
import { motionScoreOf } from './motion'
import { pollBudgetSeconds, withStallBudget } from './patience'
import type { ShotPictures } from './pictures'
import type { ShotVoice } from './recording'
import { type RequestedClip, requestClip } from './request'
import { withOwnWords } from './spokenPart'
import { type ClipWork, withoutOrder } from './work'

/** On top of what an engine may take, since other jobs may have the card. */
const EXTRA_MS = 600_000
/** Clips that are made again have other seeds than those before them. */
const SEED_STEP = 7919
const LTX = 'ltx-2.5-local'

/** A shot with all that is settled before its first take. */
export interface PreparedShot {
  shot: PlannedShot
  pictures: ShotPictures
  voice: ShotVoice | null
}

export interface TakeOptions {
  /** With the engine's short way. */
  distilled: boolean
  /** The take before barely moved. */
  motionBoost?: boolean
  attempt?: number
  camera?: string
  /** Isn't held to the closing picture. */
  isFree?: boolean
}

/** Tells what the server does while the user waits for a clip. */
const listener =
  ({ id }: PlannedShot, { tell, warn }: ClipWork): ClipDirections['onEvent'] =>
  (event) => {
    if ('kind' in event) {
      const [from, to] = [event.from, event.to].map(({ width, height }) => `${width}×${height}`)
      warn(id, `${from} passte nicht auf die Grafikkarte — in ${to} gerendert.`)
    } else tellWaiting({ ...event, shotId: id }, tell)
  }

export const tellWaiting = (
  { stage, summary, shotId }: StageEvent & { shotId?: string },
  tell: ClipWork['tell'],
): void => {
  if (stage === 'queue' && summary) tell({ phase: 'video', status: 'waiting', shotId, message: summary })
}

export async function makeTake(
  { shot: planned, pictures, voice }: PreparedShot,
  options: TakeOptions,
  work: ClipWork,
) {
  const { deps, ctl, engine, tell } = work
  const run = ctl.state()
  const { brief, shotHistory, reworkNotes, notes, voiceRefs } = run
  const { ratio, speechInClip } = factsOf(run)
  const script = speechInClip
    ? withOwnWords(run.storyboard!, planned, work.planned, deps.onlyWords)
    : run.storyboard!
  const entities = script.entities.map((entity) => {
    const voiceQuality = notes?.voices?.[entity.id]?.words
    // What somebody is to sound like stands in place of what was planned.
    return voiceQuality ? { ...entity, voice: '', voiceAge: '', voiceQuality } : entity
  })
  const storyboard = { ...script, entities }
  const { distilled, motionBoost, attempt } = options
  const { start, identity } = pictures
  const end = options.isFree ? null : pictures.end
  // Without a recording nobody moves the mouth.
  const wantsDialogue = planned.wantsDialogue && (voice !== null || !engine.audioDriven || speechInClip)
  const shot = { ...planned, wantsDialogue, camera: options.camera ?? planned.camera }
  const seen = readShot(shot, storyboard)
  const { speaker, unseen } = seen
  const said = speaker ?? unseen
  const speaks = Boolean(speechInClip && engine.speaksPrompt && said && !voice)
  const { chainFromShotId } = shot.continuity
  const compiled = buildVideoPrompt(shot, storyboard, {
    engine,
    hasStartImage: start !== null,
    hasEndImage: end !== null,
    chained: pictures.startKind === 'chain',
    previousShot: work.planned.find(({ id }) => id === chainFromShotId),
    motionBoost,
    attempt,
    modelSpeaks: speaks,
    recordedVoice: voice !== null,
    layoutLine: layoutLineOf(seen),
    userNote: reworkNotes?.[shot.id],
  })
  const earlier = shotHistory?.[shot.id]?.length ?? 0
  compiled.seed = (compiled.seed + earlier * SEED_STEP) >>> 0

  const isLtx = engine.id === LTX
  const travels = leadsWithTravelVerb(shot.subjectAction || shot.action, brief.language)
  const { upscale, styleLora, layoutLora } = deps.localVideoOptions
  const layout = isLtx && layoutLora && sketchOf(planned, run)?.video
  const layoutVideo = layout ? await loadReferenceImage(deps.fs, layout) : null
  const sounds = speaks ? await loadReferenceImage(deps.fs, voiceRefs?.[said!.id]) : null
  const local: ClipDirections = {
    distilled,
    // More movement takes longer; a series is worth it.
    motion: brief.projectFolder?.kind === 'series',
    styleLora: brief.styleLora && styleLora,
    upscaleTo: upscale ? { width: ratio.width, height: ratio.height } : null,
    speaks,
    referenceAudio: sounds && { base64: sounds.base64, mimeType: 'audio/wav' },
    layoutVideo: layoutVideo && { base64: layoutVideo.base64, mimeType: 'video/mp4' },
    layoutLora: layoutVideo !== null,
    attention: work.attention,
    holdGuide: isLtx && start !== null && !voice && !speaks && isClose(shot) && !travels,
    onEvent: listener(shot, work),
  }
  const seconds = shot.quantisedSeconds
  // Later takes are orders of their own.
  const order = attempt === undefined ? run.clipOrders?.[shot.id] : undefined
  const made = await withStallBudget(
    (signsOfLife, signal) =>
      requestClip({
        compiled,
        engine,
        seconds,
        start,
        identity,
        end,
        local,
        order,
        onOrder: (order) =>
          void ctl.keep(({ clipOrders }) => ({ clipOrders: { ...clipOrders, [shot.id]: order } })),
        signal,
        client: deps.clients[engine.provider],
        ratioId: ratio.id,
        voice: voice?.audio,
        onProgress(percent) {
          signsOfLife()
          tell({ phase: 'video', status: 'progress', shotId: shot.id, percent })
        },
      }),
    {
      budgetMs: pollBudgetSeconds(engine, seconds) * 1000 + EXTRA_MS,
      label: engine.name,
      signal: ctl.signal,
    },
  )
  ctl.throwIfStopped()
  const { file, motion } = await keptClip(made, work)
    .catch(async (error: unknown) => {
      // Fetched by two attempts of the run, it won't get better.
      if (order && codeOf(error) === 'unreadable')
        await ctl.keep((now) => ({ clipOrders: withoutOrder(now, shot.id) }))
      throw error
    })
    .finally(() => {
      if (made.url.startsWith('blob:')) URL.revokeObjectURL(made.url)
    })
  const score = motion && motionScoreOf(motion)
  return { compiled, made, file, motion, score, distilled, heldToEnd: end !== null }
}

export type Take = Awaited<ReturnType<typeof makeTake>>

/** Half of a film is a download that broke off; a page in its place is an error of the service. */
const LEAST_OF_FILM = 0.55
const USUAL_FPS = 24

/**
 * The clip as a file that can be played, with its movement where that can be measured: what was paid for is fetched
 * once more before it is given up.
 */
async function keptClip(
  { url }: RequestedClip,
  { deps, ctl, engine }: ClipWork,
): Promise<{ file: KeptFile; motion: MotionScore | null }> {
  for (let isLast = false; ; isLast = true) {
    const file = await deps.persist(url, 'video')
    ctl.throwIfStopped()
    const measured = await deps.measureMotion?.(file.path).catch(() => null)
    const least = file.duration * (engine.fps || USUAL_FPS) * LEAST_OF_FILM
    // Whoever can't measure judges nothing.
    if (!measured || (measured.success && !(measured.frames < least)))
      return { file, motion: measured?.success ? measured : null }
    if (isLast)
      throw new ClipFault(
        'unreadable',
        `${engine.name} hat einen Clip geliefert, der sich nicht abspielen lässt.`,
      )
  }
}
