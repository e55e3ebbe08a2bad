/*
 * Connects a run with the questions put to the user above the input field. One half starts a craft
 * session beside the analysis and reads its answers, each reader waiting until its topic is
 * settled; the other half passes the gateway's own questions to the same kind of board. Without a
 * session the readers return an empty string or null at once.
 */
import { isRecord } from '@/common/basics'
import {
  type CraftAnswers,
  type CraftSession,
  craftFonts,
  craftVoices,
  musicWordFromAnswer,
  startCraftSession,
  topicFromAnswer,
  voiceFromAnswer,
} from '@/making/craft'
import { askWorldJson, createQwenTransport, stoppable } from '@/making/model'
import type { CraftChoices } from '@/making/pro/plan'
import { craftQuestionBroker } from '@/making/runs'
import type { RunChat } from './progress'

const FOOTAGE = 'The video is cut from the attached footage: the people in it speak with their own voices.'
const NARRATOR = 'There is no footage: a narrator speaks the video.'
const FORM = 'The reference video decides the form of the edit.'

/** Local voices that a narrator can have. */
const NARRATORS = 'voicestudio'

interface CraftStart {
  runId: string
  prompt: string
  hasTargets: boolean
  language: string
  chat: RunChat
  before?: CraftAnswers
  onAnswers(answers: CraftAnswers): void
}

/** Asks what the request leaves open, while the videos are looked at. */
export function startProCraft({ chat, hasTargets, ...asked }: CraftStart): CraftSession {
  const transport = stoppable(createQwenTransport(), chat.signal)
  // Loading starts right away and is not awaited. If it fails, the catalogue has no voices, and
  // the questions can still be asked.
  const voices = craftVoices([], asked.language).catch(() => [])
  return startCraftSession({
    ...asked,
    settled: [hasTargets ? FOOTAGE : NARRATOR, FORM],
    // Whoever is filmed has a voice.
    asks: { topic: true, voice: !hasTargets, text_style: true, music: true },
    catalog: voices.then((all) => ({
      fonts: craftFonts(),
      voices: all.filter(({ provider }) => provider === NARRATORS),
    })),
    askJson: (question) => askWorldJson({ ...question, transport }),
    onAsked: (questions) =>
      chat.notice(`${questions} über dem Eingabefeld — die Videos werden währenddessen analysiert.`),
  })
}

type Session = CraftSession | null

/** What the film is about, as a line of the request. Waits for the answer, like all below. */
export const proTopicLine = async (session: Session) =>
  session ? topicFromAnswer(await session.settle('topic')) : ''

/**
 * Without a session or a chosen voice the result is null, and an empty id counts as none.
 */
export const proVoiceId = async (session: Session): Promise<string | null> =>
  (session && voiceFromAnswer(await session.settle('voice')).voiceId) || null

/**
 * Waits for the text style and then for the music, so it returns once both are settled; null
 * stands for a run without a session.
 */
export async function proCraftOverrides(session: Session): Promise<CraftChoices | null> {
  if (!session) return null
  const textStyle = await session.settle('text_style')
  return { textStyle, musicWord: musicWordFromAnswer(await session.settle('music')) }
}

interface AskedOption {
  id?: unknown
  label?: unknown
}

/** The gateway's questions, above the field like those of the run; null when the run ends first. */
export async function answersFromBoard(
  runId: string,
  questions: readonly unknown[],
  board: Pick<typeof craftQuestionBroker, 'ask'> = craftQuestionBroker,
): Promise<{ answers: Record<string, unknown>; auto?: boolean; text: string } | null> {
  const asked = questions.filter(isRecord)
  // With nothing to ask, the answer is given at once and marked as automatic, so the caller does
  // not wait for a user.
  if (asked.length === 0) return { answers: {}, auto: true, text: '' }
  // The questions are asked side by side, and the answers come back in the order of the questions,
  // whichever is answered first.
  const given = await Promise.all(
    asked.map((question) => {
      const options = ((question.options ?? []) as AskedOption[]).map(({ id, label }) => ({
        id: String(id),
        label: String(label ?? id),
      }))
      // Without a suggestion from the gateway the first option is suggested, and null if there are
      // no options.
      return board.ask(runId, {
        kind: question.id === 'music' ? 'music' : 'choice',
        question: String(question.question ?? ''),
        options,
        suggested: question.suggested ? String(question.suggested) : (options[0]?.id ?? null),
        freeText: true,
      })
    }),
  )
  // One unanswered question is enough to give up the whole set, as no partial answers are
  // returned.
  if (given.some((answer) => answer === null)) return null
  // Automatic answers are left out, so the result holds just what the user decided. Typed text
  // goes before the chosen option: a choice of "a" with the text "ruhiger" is passed on as
  // "ruhiger". The index finds the question, since both lists have the same order.
  const decided = given.flatMap((answer, index) =>
    answer && !answer.auto ? [[String(asked[index]!.id), answer.text || answer.optionId]] : [],
  )
  // The mark is set if the user decided nothing, and missing as soon as one answer is theirs.
  return {
    answers: Object.fromEntries(decided),
    ...(decided.length === 0 && { auto: true }),
    text: '',
  }
}
