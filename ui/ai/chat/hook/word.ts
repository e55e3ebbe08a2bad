import { namesChoice, surely } from '@/making/chat/meaning'
import { newMessageId } from '@/making/chat/pieces'
import { type Reading, readMessage, YOU_DECIDE } from '@/making/chat/reading'
import { type CraftQuestion, craftQuestionBroker, runRegistry, waitsForUser } from '@/making/runs'
import type { Chat } from './chat'
import { asking, type Listener } from './situation'
import { userMessage } from './userMessage'

const WORDS: readonly Reading['want'][] = ['continue', 'stop', 'accept', 'decline', 'answer']
const GONE = 'Darauf wartet hier nichts mehr, es hat nichts begonnen.'
const NO_CHOICE = 'Das steht nicht zur Wahl: Nimm eine der Antworten über dem Eingabefeld.'
const GOES_ON = 'Es läuft schon weiter.'
const WAITS_FOR_YES = 'Es geht weiter, sobald du oben zustimmst.'

/** Answers a question in the words of the chat or of its own field: one of its choices, or what was written. */
export function answerWith(
  { id, kind, options, freeText }: CraftQuestion,
  { choice, music }: Reading,
): boolean {
  if (choice === YOU_DECIDE) return craftQuestionBroker.skip(id)
  const option = options.find(({ label }) => choice && namesChoice(label, choice))
  if (option) return craftQuestionBroker.answer(id, { optionId: option.id })
  // Music is searched by English words.
  const text = (kind === 'music' && music) || choice
  return freeText && text !== null && craftQuestionBroker.answer(id, { text })
}

/** What was written into the question's own field, "egal" too; false when it answers something else. */
export async function answerInWords(question: CraftQuestion, text: string): Promise<boolean> {
  const situation = asking(question)
  const reading = surely(text, situation) ?? (await readMessage(text, situation))
  if (reading?.want === 'answer' && answerWith(question, reading)) return true
  return reading === null && craftQuestionBroker.answer(question.id, { text })
}

/** False when the run has no use for it, or no longer. */
function hears({ run, question }: Listener, reading: Reading): boolean {
  const { want, choice } = reading
  if (want === 'answer') {
    const open = craftQuestionBroker.questionsFor(run.id)
    const isNamed = ({ options }: CraftQuestion) =>
      options.some(({ label }) => choice && namesChoice(label, choice))
    // "Bernd" is a voice, also while the question for the music is in view.
    const meant = open.find(({ id }) => id === question?.id)
    const answered = meant && isNamed(meant) ? meant : (open.find(isNamed) ?? meant)
    return answered !== undefined && answerWith(answered, reading)
  }
  // The assistant would go on without what it has offered.
  const isOver = want === 'stop' && run.kind === 'standard'
  const isDecided = !isOver && run.gate && runRegistry.decideGateByMessage(run.gate.msgId, want === 'accept')
  return isDecided || (want === 'stop' && runRegistry.cancel(run.id))
}

function noticeAfter(listener: Listener, reading: Reading): string | null {
  const { run, question } = listener
  if (reading.want === 'continue') return waitsForUser(run) ? WAITS_FOR_YES : GOES_ON
  if (hears(listener, reading)) return null
  return craftQuestionBroker.questionsFor(run.id).some(({ id }) => id === question?.id) ? NO_CHOICE : GONE
}

/**
 * Tells a run what somebody says to it, where they ask for nothing of its own; false for all else. What comes too late
 * begins nothing.
 */
export function tellRun(
  chat: Chat,
  chatId: string,
  listener: Listener,
  text: string,
  reading: Reading,
): boolean {
  if (!WORDS.includes(reading.want)) return false
  chat.say(chatId, userMessage(text, [], reading))
  const content = noticeAfter(listener, reading)
  if (content)
    chat.say(chatId, { id: newMessageId(), role: 'system', isNotice: true, content, createdAt: Date.now() })
  return true
}

/** Ends what is in the way of another wish. */
export const makeRoom = (listener: Listener, reading: Reading): boolean =>
  hears(listener, { ...reading, want: 'stop' })
