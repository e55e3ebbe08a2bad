/*
 * Works out which engines can make the film and puts that into words and list entries for the
 * form. engineFacts comes first: it settles the engine in use, the automatic pick, the rejected
 * ones and the problem, and the video list and status lines build on its result. Keys and the
 * state of local servers are asked through functions handed in, so nothing here loads or stores
 * anything. A problem is a sentence without its full stop, and an empty one means that the engine
 * can run.
 */
import {
  clipRatio,
  engineSupportsRatio,
  keepsFirstFrame,
  nearestDuration,
  offeredImageEngines,
  pickImageEngine,
  pickVideoEngine,
  seamlessAlternativeEngine,
  startFrameRejectReason,
  textToVideoEngines,
  type VideoEngine,
  videoEngineById,
} from '@/common/generation'
import { ASPECT_RATIOS } from '@/common/geometry'
import { type AutoBrief, factsOf } from '@/making/auto'
import type { DropdownOption } from '@/ui/shell/kit'

/** Stands in lists for what the run chooses by itself. */
export const AUTOMATIC = 'auto'

export type HasKey = (service: string, engineId?: string) => boolean

/** What stands in the way of a local engine, in one sentence. */
type Explain = (engineId: string) => string | null

/**
 * Availability comes before the format, so an engine that cannot be reached is not blamed for its
 * ratio. The ratio is checked just for an engine chosen by hand, because the automatic pick was
 * already made with the ratio in view.
 */
function problemOf(engine: VideoEngine, { engineId, ratioId }: AutoBrief, hasKey: HasKey, explain: Explain) {
  if (hasKey(engine.keyService, engine.id))
    return engineId !== engine.id || engineSupportsRatio(engine, ratioId)
      ? ''
      : `${ratioId} wird nicht unterstützt`
  if (!engine.local) return 'kein API-Key hinterlegt'
  // The full stop goes because the texts that use this add their own. The fallback covers an
  // explanation that is null as well as an empty one.
  return explain(engine.id)?.replace(/\.$/, '') || 'lokaler Server nicht erreichbar'
}

/** The engine that would make the film now, and why it can't; that is empty when it can. */
export function engineFacts(brief: AutoBrief, hasKey: HasKey, explain: Explain) {
  const { styleId, cuts, engineId } = brief
  const ratioId = clipRatio(brief.ratioId)
  // Picked without regard to the user's choice, so that the lists can name it and lipsLine can
  // recommend it. A film without cuts asks for an engine that can join its clips.
  const { engine: automatic, rejected } = pickVideoEngine(styleId, { ratioId, seamless: !cuts, hasKey })
  // The user's engine wins even if it cannot run, as the form has to say what is wrong with it. An
  // id that is not found falls back to the automatic pick.
  const engine = videoEngineById(engineId) ?? automatic
  return { engine, automatic, rejected, problem: engine ? problemOf(engine, brief, hasKey, explain) : '' }
}
export type EngineFacts = ReturnType<typeof engineFacts>

/** The formats that some engine can make now, and the one that the request or its project has. */
export const ratioOptions = (ordered: string, hasKey: HasKey): DropdownOption[] =>
  ASPECT_RATIOS.filter(({ id }) =>
    textToVideoEngines().some(
      (engine) => (id === ordered || engineSupportsRatio(engine, id)) && hasKey(engine.keyService, engine.id),
    ),
  ).map(({ id, name }) => ({ value: id, label: id, hint: name }))

const named = (name?: string) => (name ? ` (${name})` : '')

export function videoOptions(brief: AutoBrief, { automatic, rejected }: EngineFacts): DropdownOption[] {
  const byItself = brief.reference ? ' (nach Referenz)' : named(automatic?.name)
  // One of a service that was chosen earlier makes the film all the same.
  const engines = new Set([...textToVideoEngines(), videoEngineById(brief.engineId)])
  // The set may hold null when no engine is chosen, hence the filter, and it lists a chosen engine
  // once if that is already among the others.
  return [
    { value: AUTOMATIC, label: `Automatisch${byItself}` },
    ...[...engines]
      .filter((engine) => engine !== null)
      .map(({ id, name, caveat }) => {
        // A rejected engine stays in the list and can still be chosen; its reason takes the place
        // of the caveat.
        const why = rejected.find((other) => other.id === id)?.why
        return { value: id, label: name, hint: why, title: why ?? caveat }
      }),
  ]
}

export function imageOptions(brief: AutoBrief, hasKey: HasKey) {
  // Picks for the brief's choice, while the label below picks again with null. Using this result
  // there would make “Automatisch” name the chosen model.
  const { engine, rejected } = pickImageEngine(brief.imageModelId, { hasKey })
  const options: DropdownOption[] = [
    { value: AUTOMATIC, label: `Automatisch${named(pickImageEngine(null, { hasKey }).engine?.name)}` },
    ...offeredImageEngines().map(({ id, name, desc, refImages }) => {
      const why = rejected.find((other) => other.id === id)?.why
      return {
        value: id,
        label: name,
        hint: why ?? (refImages ? 'mit Referenzbild' : 'ohne Referenz'),
        title: why ?? desc,
      }
    }),
  ]
  return { engine, options }
}

/** A film of a minute is made of about nine clips. */
const SECONDS_A_CLIP = 6.5
/**
 * End of the length slider and the limit above which the clip count is shown; exactly 600 gives no
 * warning yet. At 650 seconds and without an engine the count is 650 / 6.5 = 100; with an engine
 * whose nearest duration were 5 it would be 130.
 */
export const LONG_FILM_S = 600

/** For lengths at which people should know what they order. */
export const clipCount = (seconds: number, engine: VideoEngine | null): number =>
  Math.round(seconds / (engine ? nearestDuration(engine, SECONDS_A_CLIP) : SECONDS_A_CLIP))

/**
 * Without the flag a line is plain information.
 */
interface StatusLine {
  text: string
  isWarning?: boolean
}

/**
 * Returns a list so that no reference simply adds no line. A saved analysis is tested before the
 * kind, because it is not analysed again whether it came from a picture or a video.
 */
function referenceLine({ reference, engineId }: AutoBrief): StatusLine[] {
  if (!reference) return []
  const source = reference.saved
    ? 'der gespeicherten Analyse (ohne neue Analyse)'
    : reference.kind === 'image'
      ? 'dem Bild'
      : 'dem Video (VDM-Analyse, kann 10–30 Minuten dauern)'
  const then = engineId ? '' : '; das Videomodell wird danach passend gewählt'
  return [{ text: `Look, Farben und Kamera werden beim Start aus ${source} gelesen${then}.` }]
}

/**
 * Goes from the worst case to the mildest: no engine, an engine that cannot run, one that cannot
 * join clips without cuts, and last the plain caveat. The later steps need an engine, so the first
 * test has to stay in front.
 */
function engineLine(brief: AutoBrief, facts: EngineFacts, hasKey: HasKey): StatusLine {
  const { engine, problem, rejected } = facts
  if (!engine) {
    const reasons = rejected.slice(0, 3).map(({ name, why }) => `${name} — ${why}`)
    return { text: `Kein passendes Videomodell: ${reasons.join(' · ')}`, isWarning: true }
  }
  if (problem) {
    // problemOf names a problem despite a valid key in one case alone, an unsupported ratio. That
    // is why a key here leads to the advice about the format.
    const help = hasKey(engine.keyService, engine.id)
      ? 'Ändere das Format'
      : engine.local
        ? 'Starte den lokalen Server'
        : 'Hinterlege den Key in den Einstellungen'
    return {
      text: `${engine.name}: ${problem}. ${help}, oder wähle ein anderes Videomodell. Ohne das bricht der Lauf sofort ab.`,
      isWarning: true,
    }
  }
  // Clips need to continue from a given picture only when the film has no cuts; otherwise the
  // engine's treatment of the first frame does not matter.
  if (brief.cuts || keepsFirstFrame(engine)) return { text: engine.caveat }
  const { styleId, ratioId } = brief
  // If no other engine suits this style and ratio, turning cuts on is the advice that remains.
  const other = seamlessAlternativeEngine(engine, { styleId, ratioId: clipRatio(ratioId), hasKey })
  const help = other ? `wähle ${other.name}` : 'schalte Schnitte ein'
  return {
    text: `${engine.caveat} · Ohne Schnitte ungeeignet — ${startFrameRejectReason(engine)}; ${help}.`,
    isWarning: true,
  }
}

/** What a film needs whose speakers are recorded, while no clip is made with a recording. */
export const needsLips = (brief: AutoBrief, { engine }: EngineFacts, hasKey: HasKey, simple: boolean) =>
  engine !== null &&
  factsOf({
    brief,
    engineId: engine.id,
    imageEngineId: simple ? null : (pickImageEngine(brief.imageModelId, { hasKey }).engine?.id ?? null),
    referenceStyle: null,
  }).needsLips

/**
 * Explains lips that do not follow the words and names a way out if there is one. For a series
 * ordered with an engine that needs help, the automatic engine is tried in its place and named if
 * it does without.
 */
function lipsLine(brief: AutoBrief, facts: EngineFacts, hasKey: HasKey): StatusLine {
  const { engine, automatic } = facts
  // Tried with the simple flag set, so the other engine has to manage without an image engine
  // being handed on. If it is the engine already in use, it is no alternative.
  const other = automatic !== engine && !needsLips(brief, { ...facts, engine: automatic }, hasKey, true)
  // With no automatic engine there is no name either, and the sentence about help is dropped. The
  // same happens when the engine in use takes no recording.
  const way = other ? automatic?.name : engine?.audioDriven && '„Advanced AI“'
  const help = way ? ` Mit ${way} geht es.` : ''
  return {
    text: `Die Lippen folgen in diesem Film nicht den Worten: Die Lippen-Synchronisation fehlt hier.${help}`,
    isWarning: true,
  }
}

/** What the user should know before ordering, below the fields. */
export const statusLines = (brief: AutoBrief, facts: EngineFacts, hasKey: HasKey, lacksLips = false) => [
  ...(facts.problem ? [] : referenceLine(brief)),
  engineLine(brief, facts, hasKey),
  ...(lacksLips ? [lipsLine(brief, facts, hasKey)] : []),
]
