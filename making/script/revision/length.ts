import { messageOf, pick, sum } from '@/common/basics'
import { isCancel } from '@/making/model'
import { videoTypeFor } from '../kinds'
import type { Outline } from '../outline'
import { type ScriptProgress, writeShotsForScenes } from '../pictures'
import type { Scene, ScriptWork, Storyboard } from '../records'
import { NO_CONTEXT, type StoryContext } from '../run/storyContext'
import { type Words, type WordsRequest, writeDialogue, writeNarration } from '../run/words'
import { storyboardToScreenplay } from '../screenplay/rows'
import { allLines, spokenLines } from '../storyboard'
import { lineSpeechSeconds, type Measured } from '../timing'
import { type OutlineRow, rowPlace, scenesToScriptText } from '../words/sceneRows'
import { wordsOf } from '../words/sentences'

/** Fewer words are not worth another script. */
const FEWEST_WORDS = 5
const USUAL_WORDS_PER_SECOND = 2.5

interface RevisionRequest extends ScriptWork {
  storyboard: Storyboard
  /** What is missing to the wanted length; negative when the script is too long. */
  deltaSeconds: number
  measuredLineSeconds?: Measured | null
  onProgress?: ScriptProgress
  storyContext?: StoryContext
}

interface Revision {
  /** Null when nothing changed. */
  scenes: Scene[] | null
  warnings: string[]
  /** As it is now. */
  storyContext?: StoryContext
}

/** How many words there are, and how many to add; negative to cut. */
function changeOf({ storyboard, brief, deltaSeconds, measuredLineSeconds }: RevisionRequest) {
  const lines = spokenLines(storyboard)
  const timing = { language: brief.language, measured: measuredLineSeconds }
  const seconds = sum(lines.map((line) => lineSpeechSeconds(line, timing)))
  const current = sum(lines.map(({ text }) => wordsOf(text).length))
  const perSecond = seconds > 0 ? current / seconds : USUAL_WORDS_PER_SECOND
  return { words: Math.round(deltaSeconds * perSecond), current, perSecond }
}

/** The rows of the outline as the scenes stand now, with what each of them is there for. */
function rowsOf(
  { scenes }: Storyboard,
  { rows, screenplay }: StoryContext,
): { row: OutlineRow; goal: string }[] {
  const sameScene = <T extends { title?: string }>(list: readonly T[], title: string, index: number) =>
    [list[index], ...list].find((entry) => entry?.title === title) ?? list[index]
  return scenes.map(({ title, environmentId }, index) => {
    const planned = sameScene(rows, title, index)
    const goal = sameScene(screenplay?.scenes ?? [], title, index)?.goal ?? ''
    return {
      goal: goal || planned?.beat || '',
      row: {
        title: title || planned?.title,
        beat: planned?.beat || goal,
        environment_id: environmentId ?? rowPlace(planned),
        ...(planned?.covers && { covers: planned.covers }),
        ...(planned?.outcome && { outcome: planned.outcome }),
      },
    }
  })
}

const narrationFault = (seconds: number, words: number): string =>
  words > 0
    ? `It is ${seconds} seconds too SHORT. Extend it by about ${words} words of real, new content in the middle — deepen the explanation; do not add a second ending.`
    : `It is ${seconds} seconds too LONG. Shorten it by about ${-words} words — cut what adds least; keep every paragraph and the structure.`

const dialogueFault = (seconds: number, words: number): string =>
  words > 0
    ? `It is ${seconds} seconds too SHORT. Extend the speech beats by about ${words} words of real, new exchange in the middle, or add a beat that happens; do not add a second ending.`
    : `It is ${seconds} seconds too LONG. Cut about ${-words} words of speech — what adds least; keep every scene and every silent beat.`

async function rewrite(
  request: RevisionRequest,
  change: ReturnType<typeof changeOf>,
  warnings: string[],
): Promise<Revision> {
  const { storyboard, brief, onProgress } = request
  const { entities } = storyboard
  const context = request.storyContext ?? NO_CONTEXT
  const rows = rowsOf(storyboard, context)
  const outline: Outline = {
    ...pick(storyboard, ['title', 'logline', 'spine']),
    rows: rows.map(({ row }) => row),
  }
  const seconds = Math.round(Math.abs(request.deltaSeconds))
  const { dialogue } = videoTypeFor(brief.videoTypeId)
  const asked: WordsRequest = {
    ...request,
    outline,
    entities,
    series: context.series,
    onAttempt: (attempt, attempts) => onProgress?.('prose', 0, 1, { stage: 'revise', attempt, attempts }),
    onRepair: () => onProgress?.('prose', 0, 1, { stage: 'revise' }),
  }
  onProgress?.('prose', 0, 1, { stage: 'revise' })
  let words: Words
  if (dialogue) {
    const previous = storyboardToScreenplay(storyboard)
    words = await writeDialogue(asked, {
      previous: {
        scenes: previous.scenes.map((scene, index) => ({ ...scene, goal: scene.goal || rows[index]!.goal })),
      },
      faults: [dialogueFault(seconds, change.words)],
      attempts: 2,
    })
  } else {
    const sentences = allLines(storyboard).length
    const wanted = change.current + change.words
    words = await writeNarration(asked, {
      previous: scenesToScriptText(storyboard.scenes, { entities }),
      faults: [narrationFault(seconds, change.words)],
      attempts: 2,
      budget: {
        words: wanted,
        sentences,
        wordsPerSentence: Math.round(wanted / sentences),
        speechSeconds: Math.round(wanted / change.perSecond),
      },
    })
  }
  const said = words.rawScenes
    .flatMap(({ narration }) => narration)
    .reduce((sum, { kind, text }) => sum + (kind === 'beat' ? 0 : wordsOf(text).length), 0)
  const isWhole = words.rawScenes.length >= storyboard.scenes.length
  if (!isWhole || said < (change.current + change.words) / 2) throw new Error('Die neue Fassung brach ab.')
  const [was, done] = change.words > 0 ? ['kurz', 'ergänzt'] : ['lang', 'gekürzt']
  const made = said - change.current
  const title = dialogue ? 'Drehbuch' : 'Skript'
  if (made * Math.sign(change.words) < FEWEST_WORDS)
    return {
      scenes: null,
      warnings: [`Das ${title} ist ${seconds} s zu ${was}, und das Sprachmodell hat es nicht ${done}.`],
    }
  warnings.push(...words.warnings)

  const { rawScenes } = words
  const scenes = await writeShotsForScenes({ ...request, rawScenes, storyboardSoFar: { entities }, warnings })
  if (scenes.length === 0) return { scenes: null, warnings }
  warnings.push(`Das ${title} war ${seconds} s zu ${was} — um ${Math.abs(made)} Wörter ${done}.`)
  const screenplay = words.screenplay ?? context.screenplay
  return { scenes, warnings, storyContext: { ...context, rows: outline.rows, screenplay } }
}

/** Rewrites a script whose recorded words are too long or too short for the video. */
export async function reviseScript(request: RevisionRequest): Promise<Revision> {
  const warnings: string[] = []
  // A film without words has the length of its pictures.
  if (spokenLines(request.storyboard).length === 0) return { scenes: null, warnings }
  const change = changeOf(request)
  if (Math.abs(change.words) < FEWEST_WORDS) return { scenes: null, warnings }
  try {
    return await rewrite(request, change, warnings)
  } catch (error) {
    if (isCancel(error)) throw error
    warnings.push(`Skript konnte nicht auf die gewünschte Länge gebracht werden: ${messageOf(error)}`)
    return { scenes: null, warnings }
  }
}
