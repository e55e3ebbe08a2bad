/*
 * Writes a script in three stages that build on one another: a plan as JSON, prose from that plan,
 * and shots for the scenes cut from the prose. writeStoryboard runs them in this order, reports
 * progress for each and gathers their weaknesses in one list of warnings. The result holds the
 * parts from which a caller can build a storyboard.
 */
import { type AttemptListeners, askModelJson, type QwenTransport } from '../../model'
import { spineFor, videoFormFor, videoTypeFor } from '../kinds'
import { maxStepsFor, type Outline, outlineSystemPrompt, outlineUserPrompt, sceneCountFor } from '../outline'
import { type ScriptProgress, writeShotsForScenes } from '../pictures'
import { askForProse, proseWordBudget } from '../prose'
import type { ClipEngine, Entity, Scene, ScriptBrief, StyleBible } from '../records'
import { EMPTY_STYLE } from '../storyboard'
import { firstVoicedCharacter } from '../words/characters'
import { proseToSceneRows, type SceneRow } from '../words/sceneRows'
import { maxSentenceWords } from '../words/sentences'
import { cleanText } from '../words/values'
import { type OutlineReading, readOutline } from './outline'
import { type Research, researchedEntities } from './research'

export interface WriteRequest extends Pick<AttemptListeners, 'onRequestId'> {
  brief: ScriptBrief
  transport: QwenTransport
  /** The look of the chosen style. */
  styleFallback?: StyleBible
  /** That look may not be changed. */
  styleLocked?: boolean
  /** Makes the clips, and so limits their length. */
  engine?: ClipEngine | null
  onProgress?: ScriptProgress
  /**
   * Stops the work by throwing; nothing here looks at a return value.
   */
  throwIfCancelled?: () => void
  research?: Research | null
  /** Further facts for the plan. */
  worldContext?: string
}

export interface WrittenScript {
  outline: Record<string, unknown>
  styleBible: StyleBible
  entities: Entity[]
  spine: Record<string, unknown> | null
  scenes: Scene[]
  /** What is weak; German. */
  warnings: string[]
}

/**
 * Only these parts are taken from the style the model wrote.
 */
const LOOK_PARTS = ['look', 'palette', 'camera', 'grade', 'negative'] as const

/** The look that the plan settled on; what it left out comes from the style. */
function styleOf(written: unknown, fallback: StyleBible): StyleBible {
  const style = (written ?? {}) as Partial<StyleBible>
  // A part of length 0 counts as left out, so an empty string or list from the model also gives
  // way to the fallback.
  const parts = LOOK_PARTS.map((part) => [part, style[part]?.length ? style[part] : fallback[part]])
  return { ...EMPTY_STYLE, ...Object.fromEntries(parts) }
}

/** Writes the script of a video: its plan, its words, and a picture for every sentence. */
export async function writeStoryboard(request: WriteRequest): Promise<WrittenScript> {
  const { brief, transport, engine, onProgress, throwIfCancelled, onRequestId } = request
  const { styleFallback = EMPTY_STYLE, styleLocked = false, worldContext = '' } = request
  const type = videoTypeFor(brief.videoTypeId)
  const spine = spineFor(type.id, { episodeNo: brief.episodeNo })
  const form = videoFormFor(type.id, { ratioId: brief.ratioId, rhythm: brief.referenceRhythm })
  const sceneCount = sceneCountFor(brief.targetSeconds, spine)
  const maxSteps = maxStepsFor(sceneCount)

  onProgress?.('outline', 0, 1)
  throwIfCancelled?.()
  const plan = await askModelJson<OutlineReading>({
    transport,
    system: outlineSystemPrompt(brief, { maxSteps, sceneCount, series: worldContext }),
    user: outlineUserPrompt(brief, sceneCount, styleFallback, { locked: styleLocked }),
    temperature: 0.4,
    maxTokens: 4096,
    attempts: 3,
    onRequestId,
    onAttempt: (attempt, attempts) => onProgress?.('outline', 0, 1, { attempt, attempts }),
    // With 3 attempts the last argument is true for attempt 2, the last one when counting from
    // zero. It tells readOutline that no further try follows.
    validate: (answer, attempt, attempts) =>
      readOutline(answer, { brief, type, spine, form, sceneCount, maxSteps }, attempt === attempts - 1),
  })
  const { rows } = plan
  // A copy, so that warnings added later do not end up in the plan's own list.
  const warnings = [...plan.warnings]
  throwIfCancelled?.()
  // The list itself is passed, here and to writeShotsForScenes, so that both can add to it.
  const entities = await researchedEntities(plan.entities, request.research, warnings)
  onProgress?.('outline', 1, 1)

  // This cleaned outline only feeds the prose request; the caller gets plan.outline as the model's
  // reading left it.
  const outline: Outline = {
    title: cleanText(plan.outline.title),
    logline: cleanText(plan.outline.logline),
    spine: plan.spine,
    rows,
  }
  onProgress?.('prose', 0, 1)
  const maxWords = maxSentenceWords(brief.language)
  // The word budget goes by rows.length, the scenes the plan really has, rather than the
  // sceneCount that was asked for.
  const prose = await askForProse({
    transport,
    brief,
    outline,
    entities,
    budget: proseWordBudget(brief.targetSeconds, {
      language: brief.language,
      sceneCount: rows.length,
      engine,
      form,
    }),
    maxWords,
    onRequestId,
    onAttempt: (attempt, attempts) => onProgress?.('prose', 0, 1, { attempt, attempts }),
    throwIfCancelled,
  })
  // Faults left in the prose do not stop the script; they reach the caller as warnings.
  warnings.push(...prose.faults.map((fault) => `Skript-Schwäche: ${fault}`))
  // Undefined if the form wants the protagonist but no character has a voice, and null for every
  // other form.
  const speaker = form.speaker === 'protagonist' ? firstVoicedCharacter(entities)?.id : null
  // Uses the same maxWords as the prose request, so writing and splitting go by one sentence
  // limit.
  const rawScenes: SceneRow[] = proseToSceneRows(prose.text, { rows, maxWords, entities, speaker })
  onProgress?.('prose', 1, 1)

  const scenes = await writeShotsForScenes({
    rawScenes,
    brief,
    transport,
    storyboardSoFar: { entities },
    onRequestId,
    onProgress,
    throwIfCancelled,
    warnings,
    engine,
  })
  // Thus a returned script has at least one scene.
  if (scenes.length === 0) throw new Error('Qwen hat keine verwertbaren Szenen geliefert.')
  // A locked look ignores the model's style_bible altogether. The copy keeps the result from
  // sharing its top-level object with the request.
  return {
    outline: plan.outline,
    styleBible: styleLocked ? { ...styleFallback } : styleOf(plan.outline.style_bible, styleFallback),
    entities,
    spine: plan.spine,
    scenes,
    warnings,
  }
}
