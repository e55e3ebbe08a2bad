/*
 * Turns a script from the gateway into a spoken voice and into the input that goes on with it.
 * Speech from an earlier run goes straight to the analysis; otherwise the text is spoken first,
 * and the result is noted before it is analysed. The voice's mp4 takes the place of the uploads,
 * and its word times come from the analysis or else from the lines. A failure to speak ends the
 * turn, a failed analysis does not.
 */
import { untilAborted } from '@/common/async'
import { messageOf, withComma } from '@/common/basics'
import { produceNarration, realNarrationDeps, wordsFromLines } from '@/making/pro/assets/narration'
import { wordsOfAnalysis } from '@/making/pro/captions'
import { keepVoice } from '@/making/pro/plan'
import type { SpokenText } from '../checkpoint/types'
import { proVoiceId } from '../craft'
import { narrationQuestions } from '../wave/ask'
import { ANSWERED } from '../wave/next'
import type { ProWaveInput } from '../wave/types'
import type { RunWork } from '../wave/work'
import { analyseOwn } from './analyse'
import { withKeptSpeech } from './paidSpeech'

/**
 * The optional text does more than explain: it makes analyseOwn answer null on a failure instead
 * of throwing.
 */
const LOOK = {
  clip: 'Sprecher',
  running: 'VDM2-Analyse Sprecher',
  done: 'Analyse — Sprecher (VDM2)',
  detail: 'Wort-Zeiten des Sprechertexts für den Schnittplan und die Untertitel',
  optional: 'Der Lauf geht weiter: die Zeiten der Zeilen stehen fest.',
}

/** Speaks what the gateway has written, and keeps it in the project. */
async function speak(
  script: Record<string, unknown>,
  input: ProWaveInput,
  work: RunWork,
): Promise<SpokenText> {
  const { chat, turn, craft } = work
  const { signal } = chat
  const { done, failed } = chat.step('Sprecher')
  try {
    const voiceId = await work.away(() => proVoiceId(craft))
    const deps = realNarrationDeps(signal)
    const making = produceNarration({
      script,
      prompt: turn.text,
      seriesKey: input.existingProject?.projectId,
      voiceId,
      deps: { ...deps, createTts: async () => withKeptSpeech(await deps.createTts()) },
      questions: narrationQuestions(work),
      signal,
      // A status may still arrive after a stop; it must not bring back the label that the finally
      // block empties.
      onStatus: (text) => {
        if (!signal.aborted) chat.label(text)
      },
    })
    // The notes are told on the card; what remains is the spoken text that is handed back and
    // noted.
    const { notes, ...made } = await untilAborted(making, signal)
    const { lines, duration_s: seconds, voice } = made.narration
    const name = [voice.provider, voice.id].filter(Boolean).join(' ') || 'Standard'
    const facts = `${lines.length} Zeile(n) · ${withComma(seconds, 1)} s · Stimme: ${name}`
    done('Sprecher', [facts, ...notes])
    const { projectPath } = input.existingProject ?? {}
    // Without a project, or when keepVoice gives no path, the wav stays at the path where it was
    // made.
    const path = projectPath && (await keepVoice(projectPath, { wav: made.wav }))
    return { ...made, wav: { ...made.wav, path: path || made.wav.path } }
  } catch (error) {
    failed(error, 'Sprecher', [messageOf(error)])
    throw error
  } finally {
    chat.label('')
  }
}

/** The gateway goes on with a voice in place of videos. */
async function withVoice(
  input: ProWaveInput,
  script: Record<string, unknown>,
  { mp4File, wav, narration }: SpokenText,
  { chat }: RunWork,
): Promise<ProWaveInput> {
  // A failed analysis comes as null and leaves analysis null through the two defaults; a stop is
  // still thrown from here.
  const [analysis = null] = (await analyseOwn([mp4File], LOOK, chat)) ?? []
  // An analysis can also yield no words. The times of the lines then serve below, just as they do
  // without an analysis.
  const heard = analysis ? wordsOfAnalysis(analysis.record) : []
  // Fresh analyses are claimed only when there is one. The uploads become the single mp4, and what
  // belonged to the earlier videos is emptied.
  return {
    ...input,
    ...ANSWERED,
    parentRequestId: typeof script.request_id === 'string' ? script.request_id : input.parentRequestId,
    uploadRef: null,
    uploadTargets: [mp4File],
    uploadNames: [mp4File.name],
    sourceFiles: [],
    sourceUrls: [],
    analyses: { reference: null, targets: analysis ? [analysis] : [], target: analysis },
    hasFreshAnalyses: analysis !== null,
    research: '',
    narration,
    narrationMedia: { wav, words: heard.length > 0 ? heard : wordsFromLines(narration.lines) },
  }
}

/** Speaks the text of a film, unless an earlier run has done so. */
export async function narrationTurn(
  script: Record<string, unknown>,
  input: ProWaveInput,
  work: RunWork,
  before?: SpokenText,
): Promise<ProWaveInput> {
  // Nothing is noted or spoken a second time, but the voice is analysed anew.
  if (before) return withVoice(input, script, before, work)
  // One without lines is to be written anew.
  if (Array.isArray(script.lines) && script.lines.length > 0)
    await work.notes.note('narration', { narration: { script } })
  // A script with lines has been noted by now, so a failure to speak leaves it in the notes.
  const spoken = await speak(script, input, work)
  // Comes before the analysis, so that a run stopped there has its finished speech in the notes.
  await work.notes.note('narration', { narration: { script, spoken } })
  return withVoice(input, script, spoken, work)
}
