import { isRecord } from '@/common/basics'
import { DEFAULT_VIDEO_TYPE_ID } from '@/common/generation'
import type { Music, NarrationLine, ScriptBrief, Shot, Storyboard, StyleBible } from '../records'
import { makeId } from '../words/ids'
import { cleanText, memberOf, pickEnum, textOf } from '../words/values'
import { parseEntities } from './entities'
import { assignShotJoins } from './joins'
import { parseScenes } from './scenes'
import { parseStyleBible } from './styleBible'
import { stripTimingFields } from './timingFields'

/** For what a brief leaves open. */
export const DEFAULT_SCRIPT_BRIEF: ScriptBrief = {
  prompt: '',
  targetSeconds: 60,
  styleId: 'cinematic',
  ratioId: '16:9',
  videoTypeId: DEFAULT_VIDEO_TYPE_ID,
  subtitles: false,
  cuts: true,
  engineId: null,
  imageModelId: null,
  language: 'de',
  voiceId: null,
  voiceProvider: null,
  reference: null,
  seriesId: null,
  styleLora: false,
}

const musicOf = (raw: unknown): Music | null =>
  isRecord(raw)
    ? {
        present: raw.present !== false,
        mood: cleanText(raw.mood, 120),
        intensity: pickEnum(['low', 'mid', 'high'], raw.intensity, 'mid'),
      }
    : null

/** A script as the model wrote it, made whole: what is wrong in it is left out and told. */
export function storyboardFromModel(
  output: unknown,
  { brief = {}, styleFallback }: { brief?: Partial<ScriptBrief>; styleFallback?: Partial<StyleBible> } = {},
): { storyboard: Storyboard | null; errors: string[]; warnings: string[] } {
  if (!isRecord(output)) return { storyboard: null, errors: ['Modell-Output ist kein Objekt.'], warnings: [] }
  const { value, removed } = stripTimingFields(output)
  const raw = value as Record<string, unknown>
  const warnings =
    removed.length > 0
      ? [`${removed.length} Zeitangabe(n) aus dem Modell-Output entfernt — Dauern werden berechnet.`]
      : []
  const entities = parseEntities(raw.entities, warnings)
  const read = parseScenes(raw.scenes, { entities })
  warnings.push(...read.warnings)
  if (read.scenes.length === 0) {
    const errors = read.errors.length > 0 ? read.errors : ['Keine verwertbaren Szenen.']
    return { storyboard: null, errors, warnings }
  }
  const known = Object.fromEntries(Object.entries(brief).filter(([, member]) => member !== undefined))
  const wholeBrief: ScriptBrief = { ...DEFAULT_SCRIPT_BRIEF, ...known }
  const storyboard = assignShotJoins(
    {
      version: 1,
      id: makeId('sb'),
      brief: wholeBrief,
      title: cleanText(raw.title, 160) || cleanText(wholeBrief.prompt, 80) || 'KI-Video',
      logline: textOf(raw, ['logline', 'summary'], 400),
      styleBible: parseStyleBible(memberOf(raw, 'style_bible', 'styleBible'), styleFallback),
      spine: isRecord(raw.spine) ? raw.spine : null,
      entities,
      scenes: read.scenes,
      music: musicOf(raw.music),
      estimate: null,
    },
    { cuts: wholeBrief.cuts !== false },
  )
  return { storyboard, errors: read.errors, warnings }
}

export const allShots = (storyboard: Pick<Storyboard, 'scenes'>): Shot[] =>
  storyboard.scenes.flatMap(({ shots }) => shots)

export const allLines = (storyboard: Pick<Storyboard, 'scenes'>): NarrationLine[] =>
  storyboard.scenes.flatMap(({ narration }) => narration)

export const spokenLines = (storyboard: Pick<Storyboard, 'scenes'>): NarrationLine[] =>
  allLines(storyboard).filter(({ kind }) => kind !== 'beat')
