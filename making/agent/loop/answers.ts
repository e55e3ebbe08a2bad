/*
 * Decides whether what the model said ends the run or whether it must go on. The answer is pushed
 * to the conversation first; then the checks run in a fixed order, and the first that applies
 * sends a note, or makes an owed call, and yields null. Some notes take the place of the answer,
 * others stand behind it. When no check applies, the answer is final, and an empty one gets words
 * that fit what the run has done.
 */
import type { ModelCallSuccess } from '@/common/models'
import { EDITOR_NOTE } from '../conversation'
import { canvasCheck } from './canvasCheck'
import { callOwedTool } from './extraTools'
import { ASKS_BACK, PROMISES_MORE } from './patterns'
import type { Run } from './run'
import {
  EMPTY_AFTER_TOOLS_TEXT,
  EMPTY_BEFORE_REVIEW_TEXT,
  EMPTY_FALLBACK_TEXT,
  NOTHING_DONE_TEXT,
  NUDGE_EMPTY_ANSWER,
  NUDGE_NO_TOOL_FOR_REQUEST,
  NUDGE_OUT_OF_SPACE,
  NUDGE_PROMISED_STEP,
} from './texts'

const MOST_PROMISES = 3

const withRequest = ({ instruction, calls }: Run) =>
  instruction && calls > 0
    ? `${NUDGE_EMPTY_ANSWER}\n\nThe request, again:\n${instruction}\n\nIf any part of it is not done yet, call the tool for the next part now.`
    : NUDGE_EMPTY_ANSWER

/** What stands in for an answer that never came. */
function wordsFor({ calls, hasActed, planned }: Run): string {
  if (calls === 0) return EMPTY_FALLBACK_TEXT
  if (!hasActed) return NOTHING_DONE_TEXT
  return planned.length > 0 ? EMPTY_BEFORE_REVIEW_TEXT : EMPTY_AFTER_TOOLS_TEXT
}

/** Small models stop too early: null when the model got a note, or a call in place of its answer, and goes on. */
export async function judgeAnswer(
  run: Run,
  { finishReason }: Pick<ModelCallSuccess, 'finishReason'>,
  said: string,
): Promise<{ text: string; empty: boolean; stuck: boolean } | null> {
  const answer = said.trim()
  const { messages, instruction, notes } = run
  messages.push({ role: 'assistant', content: answer })
  const stuck = !answer && finishReason === 'length'
  const hasRequest = instruction !== ''
  // The note takes a turn and the reply needs another: with maxTurns 5 a note may go out at turns
  // 3, not at 4.
  const canAsk = run.turns + 1 < run.maxTurns
  const nothingCalled = hasRequest && run.calls === 0 && !run.isTalk

  const send = (note: string) => {
    messages.push({ role: 'user', content: `${EDITOR_NOTE} ${note}` })
    run.turns++
    return null
  }
  // Callers put this last in their conditions because it uses the key up: a check that fails
  // earlier keeps its one note for later.
  const once = (key: string) => canAsk && !notes.has(key) && Boolean(notes.add(key))
  const instead = (note: string) => {
    messages.pop()
    return send(note)
  }

  // Comes before the other checks and does not look at canAsk, so an owed tool is called even on
  // the last turn.
  if (run.owed) {
    messages.pop()
    await callOwedTool(run, run.owed)
    return null
  }
  if (stuck && once('space')) return instead(NUDGE_OUT_OF_SPACE)
  if (answer && nothingCalled && once('tool')) return instead(NUDGE_NO_TOOL_FOR_REQUEST)
  if (run.toolsets.drawing && hasRequest && run.calls > 0 && once('canvas'))
    return send(await canvasCheck(run))
  const promises = hasRequest && run.calls > 0 && !ASKS_BACK.test(answer) && PROMISES_MORE.test(answer)
  if (promises && canAsk && run.promises < MOST_PROMISES) {
    run.promises++
    return send(NUDGE_PROMISED_STEP)
  }
  if (!answer && !stuck && once('empty')) return instead(withRequest(run))

  const empty = !answer && !stuck
  const text = empty ? wordsFor(run) : answer
  // The conversation must hold the words that are handed back, not the empty message pushed above.
  if (empty) messages[messages.length - 1] = { role: 'assistant', content: text }
  return { text, empty, stuck }
}
