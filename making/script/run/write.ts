import { askModelJson, roomFor } from '@/making/model'
import { spineFor, videoFormFor, videoTypeFor } from '../kinds'
import { maxStepsFor, type Outline, outlineSystemPrompt, outlineUserPrompt, sceneCountFor } from '../outline'
import { type ScriptProgress, writeShotsForScenes } from '../pictures'
import type { Entity, ScriptWork, StyleBible } from '../records'
import { applyWhoPlaysWhom, playedBefore } from '../reference/names'
import { askWhoPlaysWhom } from '../reference/whoPlaysWhom'
import { EMPTY_STYLE } from '../storyboard'
import { cleanText } from '../words/values'
import { type KnownStory, knownTexts } from './known'
import { type OutlineReading, readOutline } from './outline'
import { type Research, researchedEntities } from './research'
import { wantsNoWords, writeMoments } from './silent'
import { writeWords } from './words'

interface WriteRequest extends KnownStory, ScriptWork {
  /** The look of the chosen style. */
  styleFallback?: StyleBible
  /** That look may not be changed. */
  styleLocked?: boolean
  /** The user has set it for this very video. */
  styleChosen?: boolean
  /** Whom the people of the reference film have played in earlier episodes. */
  played?: readonly Entity[]
  onProgress?: ScriptProgress
  research?: Research | null
}

const LOOK_PARTS = ['look', 'palette', 'camera', 'grade', 'negative'] as const

/** The look that the plan settled on; what it left out comes from the style. */
function styleOf(written: unknown, fallback: StyleBible): StyleBible {
  const style = (written ?? {}) as Partial<StyleBible>
  const parts = LOOK_PARTS.map((part) => [part, style[part]?.length ? style[part] : fallback[part]])
  return { ...EMPTY_STYLE, ...Object.fromEntries(parts) }
}

/** With the people, places and things that it brings along. */
const TOKENS_PER_SCENE = 450

async function askForPlan(request: WriteRequest, known: string): Promise<OutlineReading> {
  const { brief, transport, styleFallback = EMPTY_STYLE, styleLocked = false, onProgress } = request
  const type = videoTypeFor(brief.videoTypeId)
  const spine = spineFor(type.id, { episodeNo: brief.episodeNo })
  const form = videoFormFor(type.id, { ratioId: brief.ratioId, rhythm: brief.referenceRhythm })
  const sceneCount = sceneCountFor(brief.targetSeconds, spine)
  const maxSteps = maxStepsFor(sceneCount)
  return askModelJson<OutlineReading>({
    transport,
    system: outlineSystemPrompt(brief, { maxSteps, sceneCount, series: known }),
    user: outlineUserPrompt(brief, sceneCount, styleFallback, {
      locked: styleLocked,
      chosen: request.styleChosen,
      fromReference: Boolean(request.referenceStory?.text),
    }),
    temperature: 0.4,
    maxTokens: roomFor(TOKENS_PER_SCENE * sceneCount),
    attempts: 3,
    onRequestId: request.onRequestId,
    onAttempt: (attempt, attempts) => onProgress?.('outline', 0, 1, { attempt, attempts }),
    validate: (answer, attempt, attempts) =>
      readOutline(answer, { ...request, type, spine, form, sceneCount, maxSteps }, attempt === attempts - 1),
  })
}

/** The people of the reference film play the characters. */
async function withPlayers(entities: Entity[], request: WriteRequest): Promise<Entity[]> {
  const all = request.referenceStory?.people ?? []
  const { entities: known, people } = playedBefore(entities, all, request.played ?? [])
  if (people.length === 0) return known
  return applyWhoPlaysWhom(known, people, await askWhoPlaysWhom({ ...request, entities: known, people }))
}

export async function writeStoryboard(request: WriteRequest) {
  const { brief, onProgress, throwIfCancelled } = request
  const { styleFallback = EMPTY_STYLE, styleLocked = false } = request
  const { forPlan, forWords } = knownTexts(request, brief, videoTypeFor(brief.videoTypeId).dialogue)

  onProgress?.('outline', 0, 1)
  throwIfCancelled?.()
  const plan = await askForPlan(request, forPlan)
  const warnings = [...plan.warnings]
  throwIfCancelled?.()
  const cast = await withPlayers(plan.entities, request)
  const entities = await researchedEntities(cast, request.research, warnings)
  onProgress?.('outline', 1, 1)

  const outline: Outline = {
    title: cleanText(plan.outline.title),
    logline: cleanText(plan.outline.logline),
    spine: plan.spine,
    rows: plan.rows,
  }
  onProgress?.('prose', 0, 1)
  const write = wantsNoWords(brief) ? writeMoments : writeWords
  const words = await write({
    ...request,
    outline,
    entities,
    series: forWords,
    onAttempt: (attempt, attempts) => onProgress?.('prose', 0, 1, { attempt, attempts }),
    onRepair: () => onProgress?.('prose', 0, 1),
  })
  warnings.push(...words.warnings)
  onProgress?.('prose', 1, 1)

  const { rawScenes } = words
  const scenes = await writeShotsForScenes({ ...request, rawScenes, storyboardSoFar: { entities }, warnings })
  if (scenes.length === 0) throw new Error('Qwen hat keine verwertbaren Szenen geliefert.')
  return {
    outline: plan.outline,
    styleBible: styleLocked ? { ...styleFallback } : styleOf(plan.outline.style_bible, styleFallback),
    entities,
    spine: plan.spine,
    /** For whoever revises it. */
    storyContext: { series: forWords, rows: plan.rows, screenplay: words.screenplay ?? null },
    scenes,
    warnings,
  }
}
