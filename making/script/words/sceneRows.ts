import { inRuns, recordsIn } from '@/common/basics'
import type { Entity, NarrationLine, Scene } from '../records'
import { namedCharacters } from './characters'
import { splitLongSentence, splitParagraphs, splitSentences, wordsOf } from './sentences'
import { cleanText } from './values'

export interface OutlineRow {
  title?: string
  environment_id?: string
  environmentId?: string
  /** What happens. */
  beat?: string
  /** The part of the spine that it delivers. */
  covers?: string
  /** What is different afterwards. */
  outcome?: string
}

const ROW_TEXTS = ['title', 'environment_id', 'environmentId', 'beat', 'covers', 'outcome'] as const

/** The planned scenes of an answer. Some models write a text as a list of its sentences. */
export const readOutlineRows = (list: unknown): OutlineRow[] =>
  recordsIn(list).map((row) =>
    Object.fromEntries(
      ROW_TEXTS.flatMap((name) => {
        const text = [row[name]].flat().map((part) => cleanText(part))
        return name in row ? [[name, text.filter(Boolean).join(' ')]] : []
      }),
    ),
  )

/** A line on its way to its picture, in the words of the model's JSON. */
export interface RowLine
  extends Partial<
    Pick<NarrationLine, 'emphasis' | 'kind' | 'tone' | 'delivery' | 'action' | 'sound' | 'sfx' | 'covers'>
  > {
  speaker: string | null
  text: string
  pause_after_ms: number
  in_frame?: string[]
  heard_from?: string
  beat_seconds?: number
  shot?: unknown
}

/** A scene that has its words and not yet its pictures. */
export interface SceneRow {
  title: string
  environment_id: string
  narration: RowLine[]
}

const PAUSE = 300
const SCENE_PAUSE = 900

export const rowPlace = (row?: OutlineRow | null): string =>
  cleanText(row?.environment_id) || cleanText(row?.environmentId)

/** The sentences of each scene: by paragraph, or dealt out when these don't fit the outline. */
function sentencesByScene(text: string, scenes: number): string[][] {
  const paragraphs = splitParagraphs(text).map(splitSentences)
  if (paragraphs.length === scenes) return paragraphs
  const all = paragraphs.flat()
  const size = Math.ceil(all.length / scenes)
  return inRuns(all, ({ length }) => length < size)
}

const SHORT = 4

/** Two short sentences share a picture: each alone would be a clip of a second. */
function joinedShort(sentences: readonly string[]): string[] {
  const lines: string[] = []
  for (const sentence of sentences) {
    const isPair = [lines.at(-1) ?? '', sentence].every((text) => text && wordsOf(text).length <= SHORT)
    lines.push(isPair ? `${lines.pop()} ${sentence}` : sentence)
  }
  return lines
}

interface ProseOptions {
  rows: readonly OutlineRow[]
  maxWords: number
  entities?: readonly Entity[]
  /** Who says all of it; an off-screen narrator when nobody in the video does. */
  speaker?: string | null
}

export function proseToSceneRows(
  text: string,
  { rows, maxWords, entities = [], speaker }: ProseOptions,
): SceneRow[] {
  const voice = entities.some(({ id }) => id === speaker) ? speaker! : 'narrator'
  return sentencesByScene(text, Math.max(1, rows.length)).map((sentences, index) => {
    const row = rows[Math.min(index, rows.length - 1)]
    const lines = joinedShort(sentences).flatMap((sentence) => splitLongSentence(sentence, maxWords))
    return {
      title: cleanText(row?.title) || `Szene ${index + 1}`,
      environment_id: rowPlace(row),
      narration: lines.map((line, position) => ({
        speaker: voice,
        text: line,
        pause_after_ms: position === lines.length - 1 ? SCENE_PAUSE : PAUSE,
        emphasis: 'neutral',
        kind: 'speech',
      })),
    }
  })
}

/** The words of a script as one text, for somebody who rewrites them. */
export function scenesToScriptText(
  scenes: readonly Pick<Scene, 'narration'>[],
  { entities = [] }: { entities?: readonly Entity[] } = {},
): string {
  const names = new Map(namedCharacters(entities).map(({ id, name }) => [id, name]))
  return scenes
    .map(({ narration }) => {
      if (!narration.some(({ speaker }) => names.has(speaker ?? '')))
        return narration.map(({ text }) => text).join(' ')
      return narration
        .map(({ kind, speaker, tone, text }) => {
          if (kind === 'beat') return `(${text})`
          const name = names.get(speaker ?? '')
          return name ? `${name}${tone ? ` (${tone})` : ''}: ${text}` : text
        })
        .join('\n')
    })
    .filter(Boolean)
    .join('\n\n')
}
