import {
  acceptsStartFrame,
  clipRatio,
  engineSupportsRatio,
  keepsFirstFrame,
  pickImageEngine,
  pickVideoEngine,
  seamlessAlternativeEngine,
  startFrameRejectReason,
  textToVideoEngines,
  type VideoEngine,
  videoEngineById,
} from '@/common/generation'
import type { AutoBrief } from '../brief'
import type { AutoDeps } from '../deps'
import { type Fault, RunFault } from '../events'
import { factsOf } from '../facts'
import type { Alternative, AutoVideoManifest } from '../records'

type Ordered = Pick<AutoVideoManifest, 'brief' | 'engineId' | 'imageEngineId' | 'referenceStyle'>

const needsOf = (run: Ordered, { hasKey }: Pick<AutoDeps, 'hasKey'>) => ({
  ratioId: clipRatio(run.brief.ratioId),
  seamless: factsOf(run).seamless,
  hasKey,
})
const styleIdOf = ({ brief, referenceStyle }: Ordered) => (referenceStyle ? null : brief.styleId)

const alternativeOf = ({ id, name, costPerSecondUsd }: VideoEngine): Alternative => ({
  id,
  name,
  costPerSecondUsd,
})

/** Another engine that could do the run. */
export function alternativeTo(
  engine: VideoEngine,
  run: Ordered,
  deps: Pick<AutoDeps, 'hasKey'>,
): Alternative | null {
  const needs = needsOf(run, deps)
  const others = (service: string, id: string) => id !== engine.id && deps.hasKey(service, id)
  const found = pickVideoEngine(styleIdOf(run), { ...needs, hasKey: others }).engine
  return found && alternativeOf(found)
}

export const faultOf = (engine: VideoEngine, faultCode: string, alternative: Alternative | null): Fault => ({
  faultCode,
  engineId: engine.id,
  engineName: engine.name,
  engineIsLocal: engine.local,
  engineTakesStartImage: acceptsStartFrame(engine),
  alternative,
})

/** The automatic choice, which fills the frame with clips of another shape. */
const FILLING: Alternative = { id: 'auto', name: 'zugeschnittenen Clips', costPerSecondUsd: 0 }

/** Raises why an engine can't make the clips of this run. */
export function checkEngine(engine: VideoEngine, run: Ordered, deps: AutoDeps): void {
  const { id, name, local, keyService } = engine
  const { seamless } = factsOf(run)
  const fail = (message: string, code: string) => {
    throw new RunFault(message, faultOf(engine, code, alternativeTo(engine, run, deps)))
  }
  if (!deps.hasKey(keyService, id)) {
    if (!local) fail(`Für ${name} ist kein API-Key hinterlegt.`, 'no-key')
    const { code, message } = deps.explainUnavailable(id)
    fail(message ?? `${name} ist nicht erreichbar — läuft der lokale Server?`, code)
  }
  if (!seamless || keepsFirstFrame(engine)) return
  const other = seamlessAlternativeEngine(engine, {
    styleId: styleIdOf(run),
    ...needsOf(run, deps),
  })
  const help = other ? `${other.name} kann es.` : 'Schalte Schnitte ein oder wähle ein anderes Videomodell.'
  throw new RunFault(
    `Ohne Schnitte muss jeder Clip auf dem letzten Bild des vorigen beginnen. ${name} ${startFrameRejectReason(engine)}. ${help}`,
    faultOf(engine, 'no-chain', other),
  )
}

/** As things are, this engine will make the clips. */
export const likelyVideoEngine = (run: Ordered, deps: Pick<AutoDeps, 'hasKey'>): VideoEngine | null =>
  videoEngineById(run.brief.engineId) ?? pickVideoEngine(styleIdOf(run), needsOf(run, deps)).engine ?? null

/** The engine that makes the clips; raises when none can. */
export function chooseVideoEngine(run: Ordered, deps: AutoDeps): VideoEngine {
  const wished = videoEngineById(run.brief.engineId)
  const choice = wished
    ? { engine: wished, rejected: [] }
    : pickVideoEngine(styleIdOf(run), needsOf(run, deps))
  // Of several that can't work, the user hears of the one that would have been taken.
  const engine = choice.engine ?? textToVideoEngines().find(({ local }) => local)
  if (!engine)
    throw new RunFault('Kein passendes Videomodell verfügbar. Prüfe die API-Keys in den Einstellungen.', {
      faultCode: 'no-key',
      rejected: choice.rejected,
    })
  checkEngine(engine, run, deps)
  const { ratioId } = run.brief
  // Clips of an engine that somebody chose are not cut to another shape unasked.
  if (wished && !engineSupportsRatio(wished, ratioId))
    throw new RunFault(`${wished.name} kann ${ratioId} nicht ausgeben.`, faultOf(wished, 'ratio', FILLING))
  return engine
}

/** The engine that draws people, places and first pictures; null when clips come from words alone. */
export function chooseImageEngine(
  brief: AutoBrief,
  video: VideoEngine,
  { hasKey, tell }: Pick<AutoDeps, 'hasKey' | 'tell'>,
): string | null {
  const warn = (message: string) => tell({ phase: 'warning', message })
  const { engine, rejected, upgraded } = pickImageEngine(brief.imageModelId, { hasKey })
  if (!engine) {
    warn(
      'Kein Bildmodell verfügbar — die Clips entstehen aus dem Text, Figuren und Look können sich zwischen den Clips unterscheiden.',
    )
    return null
  }
  const { id, name, refImages } = engine
  if (upgraded)
    warn(
      `Statt ${upgraded.from.name} zeichnet ${name} — es kann Referenzbilder verwenden, und nur so bleiben Figuren und Orte von Clip zu Clip gleich.`,
    )
  else if (brief.imageModelId && brief.imageModelId !== id) {
    const why = rejected.find((entry) => entry.id === brief.imageModelId)?.why
    warn(
      `Das gewählte Bildmodell "${brief.imageModelId}" ist nicht verfügbar${why ? ` (${why})` : ''} — es zeichnet stattdessen ${name}.${refImages ? '' : ' Dieses Modell kann keine Referenzbilder verwenden.'}`,
    )
  }
  if (!acceptsStartFrame(video))
    warn(
      `${video.name} kann kein Startbild übernehmen — die Clips entstehen aus dem Text, Figuren und Look können sich zwischen den Clips unterscheiden.`,
    )
  else if (!refImages)
    warn(
      video.referenceImages
        ? `${name} kann keine Referenzbilder verwenden — es zeichnet nur die Figurenblätter, und ${video.name} hält jede Figur an ihr Blatt; die Bildkomposition kommt aus dem Text.`
        : `${name} kann keine Referenzbilder verwenden — jeder Clip bekommt ein eigenes Startbild, aber Figuren können sich trotzdem verändern.`,
    )
  return id
}
