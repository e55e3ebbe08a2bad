import { isRecord, recordsIn } from '@/common/basics'
import { askModelJson, roomFor } from '@/making/model'
import type { ScriptBrief } from '../records'
import { type RowLine, rowPlace, type SceneRow } from '../words/sceneRows'
import { cleanText } from '../words/values'
import type { Words, WordsRequest } from './words'

/** "Ohne Sprecher, nur Bilder und Meeresrauschen": nothing is said in the film. */
export const wantsNoWords = ({ reading }: Pick<ScriptBrief, 'reading'>): boolean => reading?.spoken === false

/** How long one thing can be looked at. */
const MOMENT_SECONDS = 4
const TOKENS_PER_MOMENT = 80

const SYSTEM =
  'You write a film in which nobody speaks: no narrator, no dialogue, no text. You tell it in moments. A moment is ONE thing that happens and can be seen in a few seconds, in one plain sentence, with a strong verb; each follows from the one before. Answer with JSON only: {"scenes": [{"moments": [{"text": "what is seen happening", "sound": "what is heard of it, in three to eight words"}]}]}'

function momentIn(value: unknown): Pick<RowLine, 'text' | 'sfx'> | null {
  const moment = isRecord(value) ? value : { text: value }
  const text = cleanText(moment.text, 300)
  return text ? { text, sfx: cleanText(moment.sound, 120) } : null
}

/** The moments of a film without words. */
export async function writeMoments(request: WordsRequest): Promise<Words> {
  const { transport, brief, outline, entities, series, onRequestId, onAttempt } = request
  const { rows } = outline
  const count = Math.max(rows.length, Math.round(brief.targetSeconds / MOMENT_SECONDS))
  const user = [
    `TITLE: ${outline.title}${outline.logline && ` — ${outline.logline}`}`,
    `THE ORDER: ${brief.prompt}`,
    series ? `WHAT IS KNOWN:\n${series}` : '',
    `WHO AND WHAT IS SEEN: ${entities.map(({ name, kind }) => `${name} (${kind})`).join(', ')}`,
    `THE ${rows.length} SCENES, in order:`,
    ...rows.map(({ title = '', beat = '' }, index) => `${index + 1}. ${title} — ${beat}`),
    `LENGTH: ${count} moments in all, shared among the scenes.`,
  ]
  const { scenes } = await askModelJson<{ scenes: Pick<RowLine, 'text' | 'sfx'>[][] }>({
    transport,
    system: SYSTEM,
    user: user.filter(Boolean).join('\n'),
    temperature: 0.6,
    maxTokens: roomFor(TOKENS_PER_MOMENT * count),
    onRequestId,
    onAttempt,
    validate(answer) {
      const told = isRecord(answer) ? recordsIn(answer.scenes) : []
      const read = told.map(({ moments }) =>
        Array.isArray(moments) ? moments.map(momentIn).filter((moment) => moment !== null) : [],
      )
      return read.length >= rows.length && read.every((moments) => moments.length > 0)
        ? { ok: true, scenes: read.slice(0, rows.length) }
        : { ok: false, errors: [`Each of the ${rows.length} scenes needs at least one moment.`] }
    },
  })
  const seconds = brief.targetSeconds / scenes.flat().length
  return {
    warnings: [],
    rawScenes: scenes.map(
      (moments, index): SceneRow => ({
        title: rows[index]!.title || `Szene ${index + 1}`,
        environment_id: rowPlace(rows[index]),
        narration: moments.map(({ text, sfx }) => ({
          speaker: null,
          text,
          kind: 'beat',
          sound: sfx ? 'sfx' : 'silence',
          ...(sfx && { sfx }),
          beat_seconds: seconds,
          pause_after_ms: 0,
          emphasis: 'neutral',
        })),
      }),
    ),
  }
}
