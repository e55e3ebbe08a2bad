/*
 * Gives the model a way to put one question with choices to the user and to wait for the reply in
 * the middle of a run. The input is checked before anything is shown, then the label changes and
 * the broker holds the call until it has an answer or gives none. With no answer the tool refuses;
 * otherwise `onAnswer` runs and the model gets the user's words or leave to choose for itself.
 */
import { textIn } from '@/common/basics'
import { type RunTool, refuse } from '@/making/agent'
import { optionsIn } from '@/making/craft'
import { craftQuestionBroker } from '@/making/runs'

/** For chats in which the user wants to be asked. */
export const askUserTool = (
  runId: string,
  setLabel: (label: string) => void,
  onAnswer: () => void,
): RunTool => ({
  name: 'ask_user',
  description: [
    'Ask the user ONE question when the request leaves a real choice open that neither the request nor the',
    'project settles: topic, font, music, which clip, look. Give 3 to 8 concrete choices that fit this project,',
    'the best first. Ask before you make the edit that the answer decides. Never ask about what the request',
    'says, and never for permission.',
  ].join(' '),
  input: {
    question: { type: 'string', description: "The question, in the user's language, one sentence." },
    options: {
      type: 'array',
      description: 'The choices, best first.',
      items: {
        type: 'object',
        bare: 'label',
        properties: {
          label: { type: 'string', description: 'The choice, a few words.' },
          detail: { type: 'string', description: 'One short sentence on what it means for the video.' },
        },
        required: ['label'],
      },
    },
  },
  required: ['question', 'options'],
  touchesLiveTimeline: false,
  changes: false,
  async run(_, input) {
    const question = textIn(input.question)
    const options = optionsIn(input.options)
    if (!question) refuse('ask_user needs a question')
    // `options[0]!` below relies on this check: with an empty list, reading its `id` would throw.
    if (options.length === 0) refuse('ask_user needs at least one option')
    // Who looks elsewhere would see a run that works and works.
    setLabel('Wartet auf deine Antwort im Chat')
    const answer = await craftQuestionBroker.ask(runId, {
      kind: 'choice',
      question,
      options,
      suggested: options[0]!.id,
      freeText: true,
    })
    // Stands before the check of the answer, so that the waiting label also goes when the run was
    // stopped.
    setLabel('Qwen arbeitet…')
    if (!answer) return refuse('the run was stopped before the user answered')
    onAnswer()
    if (answer.auto)
      return {
        answered: false,
        note: 'The user leaves this to you: choose yourself and carry on without asking again.',
      }
    // Typed text goes before a picked option: text “Jazz” beside the option “Pop” gives “Jazz”
    // with the note, and “Pop” alone gives “Pop” without it.
    return {
      answered: true,
      answer: answer.text || answer.option?.label || '',
      ...(answer.text && { note: 'The user wrote their own answer.' }),
    }
  },
})
