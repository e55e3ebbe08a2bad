/*
 * Chooses an engine for videos or pictures from what is offered, reachable and able to meet the
 * needs. Callers pass hasKey, which answers for API keys and local servers alike, and get the
 * engine together with those refused on the way. Video candidates are tried in a fixed order and
 * the first without an objection wins; pictures start from the user's wish and fall back by
 * reference pictures, then price. seamlessAlternativeEngine reuses the video choice with the
 * current engine hidden.
 */
import { type ImageEngine, imageEngineById, isOfferedImageEngine, offeredImageEngines } from './imageEngines'
import { keepsFirstFrame } from './startFrame'
import { styleById } from './styles'
import {
  DEFAULT_VIDEO_ENGINE_ID,
  engineSupportsRatio,
  textToVideoEngines,
  type VideoEngine,
} from './videoEngines'

type HasKey = (keyService: string, engineId: string) => boolean

interface Rejected {
  id: string
  name: string
  why: string
}

export interface EngineChoice<Engine> {
  engine: Engine | null
  /** In the order in which they were tried. */
  rejected: Rejected[]
}

interface VideoNeeds {
  ratioId: string
  /** Each clip begins with the last picture of the one before. */
  seamless?: boolean
  wantsNativeAudio?: boolean
  hasKey: HasKey
  /** Those that come into question; without it the usual ones. */
  among?: readonly VideoEngine[]
}

const unavailable = ({ local }: { local: boolean }) =>
  local ? 'lokaler Server nicht erreichbar' : 'kein API-Key'

const rejection = ({ id, name }: { id: string; name: string }, why: string): Rejected => ({ id, name, why })

/**
 * Gives just the first objection, so the order of the checks decides what is reported: an
 * unreachable engine with a wrong ratio counts as unreachable.
 */
function reasonAgainst(engine: VideoEngine, needs: VideoNeeds): string | null {
  if (!needs.hasKey(engine.keyService, engine.id)) return unavailable(engine)
  if (!engineSupportsRatio(engine, needs.ratioId)) return `${needs.ratioId} nicht unterstützt`
  if (needs.seamless && engine.firstFrameFidelity !== 'strong') return 'kein exakter Bildanschluss'
  if (needs.wantsNativeAudio && !engine.nativeAudio) return 'kein Ton im Clip'
  return null
}

/** The usual engine first, then those that suit the style, then the cheapest. */
export function pickVideoEngine(styleId: string | null | undefined, needs: VideoNeeds) {
  const style = styleById(styleId)
  const offered = needs.among ?? textToVideoEngines()
  const wanted = [DEFAULT_VIDEO_ENGINE_ID, ...(style?.prefer ?? [])]
  // A Set keeps the first place of each engine, so one that is both wanted and offered is tried
  // once, early. This needs the same objects in both lists, hence the lookup in offered; wanted
  // ids that are not offered drop out.
  const order = new Set([
    ...wanted.flatMap((id) => offered.find((engine) => engine.id === id) ?? []),
    ...offered.toSorted((a, b) => a.costPerSecondUsd - b.costPerSecondUsd),
  ])
  const rejected: Rejected[] = []
  for (const engine of order) {
    const why = reasonAgainst(engine, needs)
    if (why) {
      rejected.push(rejection(engine, why))
      continue
    }
    // Parts that do not apply are false or undefined and are filtered out.
    const reasons = [
      style?.prefer.includes(engine.id) && `gut für ${style.label}`,
      needs.seamless && 'exakter Bildanschluss',
      engine.nativeAudio && 'Ton im Clip',
      engine.local ? 'kostenlos, auf diesem PC' : `ca. $${engine.costPerSecondUsd.toFixed(2)}/s`,
    ].filter((reason) => typeof reason === 'string')
    return { engine, reasons, rejected }
  }
  return { engine: null, reasons: [], rejected }
}

interface ImageEngineChoice extends EngineChoice<ImageEngine> {
  /** The wish gave way to a local engine that can do more. */
  upgraded?: { from: ImageEngine }
}

export function pickImageEngine(
  wishedId: string | null | undefined,
  { hasKey = () => true }: { hasKey?: HasKey } = {},
): ImageEngineChoice {
  const wish = imageEngineById(wishedId)
  const isThere = (engine: ImageEngine) => hasKey(engine.keyService, engine.id)
  const offered = offeredImageEngines()
  const isOffered = isOfferedImageEngine(wishedId)
  // Only a reachable wish is upgraded; otherwise it goes through the refusal below and is listed
  // with its reason.
  if (wish?.local && !wish.refImages && !isOffered && isThere(wish)) {
    const better = offered.find((engine) => engine.local && engine.refImages && isThere(engine))
    if (better) return { engine: better, upgraded: { from: wish }, rejected: [] }
  }
  const rejected: Rejected[] = []
  if (wish && !isOffered) rejected.push(rejection(wish, 'nicht mehr im Angebot'))
  else if (wish) {
    if (isThere(wish)) return { engine: wish, rejected }
    rejected.push(rejection(wish, unavailable(wish)))
  }
  const others = offered.filter((engine) => engine !== wish)
  for (const engine of others) if (!isThere(engine)) rejected.push(rejection(engine, unavailable(engine)))
  const usable = others.filter(isThere).toSorted((a, b) => a.costPerImageUsd - b.costPerImageUsd)
  // usable is sorted by price, so each step takes the cheapest that qualifies; equal prices keep
  // the offered order.
  const engine =
    usable.find(({ maxRefImages }) => maxRefImages >= 2) ??
    usable.find(({ refImages }) => refImages) ??
    usable[0]
  return { engine: engine ?? null, rejected }
}

/** Another engine that holds start pictures exactly, local ones first. */
export function seamlessAlternativeEngine(
  current: Pick<VideoEngine, 'id'> | null | undefined,
  { styleId, ratioId, hasKey }: { styleId?: string | null; ratioId: string; hasKey?: HasKey },
): Pick<VideoEngine, 'id' | 'name' | 'costPerSecondUsd'> | null {
  // Unlike pickImageEngine, which takes a missing hasKey as everything being there, this suggests
  // nothing unchecked.
  if (!hasKey) return null
  // The current engine is treated as unreachable, so neither search below can return it.
  const others: HasKey = (service, id) => id !== current?.id && hasKey(service, id)
  const offered = textToVideoEngines()
  const preferred = (styleById(styleId)?.prefer ?? []).flatMap(
    (id) => offered.find((engine) => engine.id === id) ?? [],
  )
  const fits = (engine: VideoEngine) =>
    engine.local &&
    keepsFirstFrame(engine) &&
    engineSupportsRatio(engine, ratioId) &&
    others(engine.keyService, engine.id)
  // Paid engines get their turn only when no local one fits.
  const found =
    [...preferred, ...offered].find(fits) ??
    pickVideoEngine(styleId, { ratioId, seamless: true, hasKey: others }).engine
  return found && { id: found.id, name: found.name, costPerSecondUsd: found.costPerSecondUsd }
}
