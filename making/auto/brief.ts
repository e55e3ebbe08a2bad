import { isRecord, jsonOrNull } from '@/common/basics'
import type { SubtitleStyle } from '@/common/captions'
import { isOfferedImageEngine, isOfferedVideoEngine, styleById, videoEngineById } from '@/common/generation'
import type { BriefMix, ReferenceDescriptor } from '@/making/generation'
import { DEFAULT_SCRIPT_BRIEF, type ScriptBrief } from '@/making/script'
import { hasKey } from '@/making/world/proxy'

export interface AutoBrief extends ScriptBrief {
  /** Which services may speak: "auto", "elevenlabs" or "free". */
  voiceSource: string
  subtitleStyle: SubtitleStyle
  reference: ReferenceDescriptor | null
  /** The folder of a series or a style, whose facts the film follows. */
  projectFolder: { id: string; name: string; path: string; kind: string } | null
  /** "advanced" draws people and places first. */
  pipeline: 'simple' | 'advanced'
  /** Asks the user while the film is made. */
  crafting: boolean
  /** Attached footage. */
  mix: BriefMix['mix'] | null
  /** The voices that told the film before somebody asked for another one each time. */
  unwantedVoices?: readonly string[]
  /** "recorded" keeps an engine from speaking the text itself. */
  speechSource?: string
  /** What the user has set in the form for the next film; once that is ordered, for its request alone. */
  chosen?: { fields: readonly (keyof AutoBrief)[]; request?: string }
  /** What the user wants to hear under the film; empty for nothing. */
  musicWord?: string
  /** Nobody has ordered it in so many words: it is shown first, and waits for a yes also where it costs nothing. */
  needsYes?: boolean
  /** The runs of this film as it was ordered before: nobody who agrees to this one wants them as well. */
  replaces?: readonly string[]
}

/** Three scenes, each with a clip that can be followed. */
export const SHORTEST_FILM_S = 12

const AUTO_BRIEF_KEY = 'videoeditor_auto_brief'

export const DEFAULT_AUTO_BRIEF: AutoBrief = {
  ...DEFAULT_SCRIPT_BRIEF,
  voiceSource: 'auto',
  subtitleStyle: {},
  reference: null,
  projectFolder: null,
  pipeline: 'simple',
  crafting: false,
  mix: null,
}

/** Engines that are gone leave the choice to the run; one of a service stays while that has a key. */
export function normaliseAutoBrief(brief: AutoBrief): AutoBrief {
  const { engineId, imageModelId } = brief
  const engine = videoEngineById(engineId)
  const isThere = isOfferedVideoEngine(engineId) || (engine && !engine.local && hasKey(engine.keyService))
  return {
    ...brief,
    engineId: isThere ? engineId : null,
    imageModelId: isOfferedImageEngine(imageModelId) ? imageModelId : null,
  }
}

/** As it was ordered last, also with engines that nobody offers just now. */
export function storedAutoBrief(
  storage: Pick<Storage, 'getItem'> | undefined = globalThis.localStorage,
): AutoBrief {
  const stored = jsonOrNull(storage?.getItem(AUTO_BRIEF_KEY))
  const brief = { ...DEFAULT_AUTO_BRIEF, ...(isRecord(stored) && stored) }
  if (!styleById(brief.styleId)) brief.styleId = DEFAULT_AUTO_BRIEF.styleId
  return brief
}

export const loadAutoBrief = (storage?: Pick<Storage, 'getItem'>): AutoBrief =>
  normaliseAutoBrief(storedAutoBrief(storage))

export const storeAutoBrief = (brief: AutoBrief): void =>
  globalThis.localStorage?.setItem(AUTO_BRIEF_KEY, JSON.stringify(brief))
