import {
  acceptsStartFrame,
  clipRatio,
  DEFAULT_VIDEO_ENGINE_ID,
  imageEngineById,
  styleById,
  videoEngineById,
} from '@/common/generation'
import { aspectRatioById } from '@/common/geometry'
import { clipsOfFilm, takeOf } from '@/common/project'
import {
  EMPTY_STYLE,
  type PlannedShot,
  planShotDurations,
  type StyleBible,
  videoFormFor,
  videoTypeFor,
  withoutWorld,
  withReferenceCamera,
} from '@/making/script'
import type { AutoAssets, AutoVideoManifest } from './records'

type Known = Pick<AutoVideoManifest, 'brief' | 'engineId' | 'imageEngineId' | 'referenceStyle'> &
  Partial<Pick<AutoVideoManifest, 'series'>>

/** Whether the user wants this very film to look so. */
export const isStyleChosen = ({ chosen }: AutoVideoManifest['brief']): boolean =>
  chosen?.fields.includes('styleId') ?? false

/** What the film looks like before its script says more: as its reference, its series, or the chosen style. */
const lookOf = ({ brief, referenceStyle, series }: Known) =>
  (referenceStyle?.styleBible ??
    (!isStyleChosen(brief) && series?.styleBible ? withoutWorld(series.styleBible) : null) ??
    styleById(brief.styleId)?.bible ??
    EMPTY_STYLE) as StyleBible

/** What follows from the order and from the engines that were chosen for it. */
export function factsOf(run: Known) {
  const { brief, engineId, imageEngineId } = run
  const { videoTypeId, referenceRhythm, speechSource, voiceId } = brief
  const type = videoTypeFor(videoTypeId)
  const form = videoFormFor(type.id, { ratioId: brief.ratioId, rhythm: referenceRhythm })
  const engine = videoEngineById(engineId) ?? videoEngineById(DEFAULT_VIDEO_ENGINE_ID)!
  const imageEngine = imageEngineById(imageEngineId)
  const startImages = imageEngine !== null && acceptsStartFrame(engine)
  const isProtagonist = form?.speaker === 'protagonist'
  const speaksThemselves = type.dialogue || isProtagonist
  // A voice that the user has chosen is heard only where it is recorded.
  const isRecorded = speechSource === 'recorded' || (isProtagonist && voiceId !== null)
  const speechInClip = speaksThemselves && Boolean(engine.nativeAudio || (engine.speaksPrompt && !isRecorded))
  const startFramesPerShot = startImages && (imageEngine!.refImages || !engine.referenceImages)
  return {
    /** Of the pictures and clips that are made. */
    ratio: aspectRatioById(clipRatio(brief.ratioId, engine))!,
    type,
    form,
    engine,
    imageEngine,
    /** Each clip begins with the last picture of the one before. */
    seamless: brief.cuts === false,
    isSimple: brief.pipeline === 'simple',
    startImages,
    startFramesPerShot,
    speechInClip,
    /** Whoever tells the film does so in its clips, with a voice that nobody can choose. */
    hasOwnVoice: isProtagonist && Boolean(engine.nativeAudio),
    /** Whoever speaks is recorded, and no clip is made with that recording. */
    needsLips: speaksThemselves && !speechInClip && !(engine.audioDriven && startFramesPerShot),
    style: withReferenceCamera(lookOf(run), referenceRhythm),
  }
}

/** Services make several clips at once, the card of this machine one. */
const CLOUD_CLIPS_AT_ONCE = 3

export const clipParallelism = ({ local }: { local: boolean }): number => (local ? 1 : CLOUD_CLIPS_AT_ONCE)

const twoThirds = (side: number) => Math.round(side / 3) * 2

/** Large enough to begin a clip with, and quicker to handle. */
export const reducedSize = ({ width, height }: { width: number; height: number }) => ({
  width: twoThirds(width),
  height: twoThirds(height),
})

/** The shots of the script with the lengths that their clips are asked to have. */
export function plannedShots(run: AutoVideoManifest): PlannedShot[] {
  const { storyboard, brief } = run
  if (!storyboard) return []
  return planShotDurations(storyboard, {
    engine: factsOf(run).engine,
    language: brief.language,
    targetSeconds: brief.targetSeconds,
    measuredLineSeconds: lineSeconds(run),
  })
}

export const lineSeconds = ({ assets }: Pick<AutoVideoManifest, 'assets'>): Record<string, number> =>
  Object.fromEntries(
    Object.entries(assets.lines).flatMap(([id, { durationS }]) => (durationS ? [[id, durationS]] : [])),
  )

/** A run with another file; of the same shot or line it has one. */
export const withAsset =
  <Kind extends keyof AutoAssets>(kind: Kind, id: string, asset: AutoAssets[Kind][string]) =>
  ({ assets }: AutoVideoManifest): Partial<AutoVideoManifest> => ({
    assets: { ...assets, [kind]: { ...assets[kind], [id]: asset } },
  })

type Film = Parameters<typeof clipsOfFilm>[0]

/** Whether a picture that stands for a clip still lies in the film: who has deleted it wants no clip there. */
export const isAwaited = (film: Film, pictureId: string): boolean =>
  clipsOfFilm(film).some((clip) => takeOf(clip) === pictureId)

/** Shots of a film that has no clip of them: a picture may stand in their place. */
export const unmadeShots = (run: AutoVideoManifest, film: Film): PlannedShot[] =>
  plannedShots(run).filter(({ id }) => {
    const clip = run.assets.shots[id]
    if (clip && !clip.substituted) return false
    const pictureId = run.standIns?.[id] ?? clip?.mediaId
    return !pictureId || isAwaited(film, pictureId)
  })

export const missingShots = (run: AutoVideoManifest): PlannedShot[] =>
  plannedShots(run).filter(({ id }) => !run.assets.shots[id])

/** Missing clips that no service makes and was paid for yet. */
export const unorderedShots = (run: AutoVideoManifest): PlannedShot[] =>
  missingShots(run).filter(({ id }) => run.clipOrders?.[id]?.engineId !== factsOf(run).engine.id)
