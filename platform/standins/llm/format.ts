/*
 * Puts a scripted answer into the form of a chat completion, as one JSON text or as the events of
 * a stream. Both ways start from the same message and the same finish reason, so they differ in
 * how the content is cut up, not in what it says. Calls of tools travel either in their own field
 * or as text within the content, as the script chooses.
 */
import type { ChatRequest, ScriptedAnswer, ScriptedCall } from './script'

/**
 * Arguments given as a string go in as they are, so a script can play a model that writes broken
 * JSON; `JSON.stringify` would turn them into a quoted string.
 */
const callRecord = ({ name, arguments: args }: ScriptedCall) =>
  typeof args === 'string'
    ? `{"name": "${name}", "arguments": ${args}}`
    : JSON.stringify({ name, arguments: args })

const TEXT_FORMS = {
  tag: (call: ScriptedCall) => `<tool_call>${callRecord(call)}</tool_call>`,
  json: callRecord,
}

/** The assistant's message, with its calls in the form that the script asks for. */
export function messageOfAnswer({ text = '', calls = [], callsAs = 'native' }: ScriptedAnswer) {
  if (calls.length === 0) return { role: 'assistant', content: text }
  if (callsAs !== 'native') {
    // One call per line, after the text if there is some.
    const written = calls.map(TEXT_FORMS[callsAs]).join('\n')
    return { role: 'assistant', content: text ? `${text}\n${written}` : written }
  }
  // Native arguments are always a string of JSON. Calls without an id are numbered from `call_1`
  // by their place.
  const toolCalls = calls.map(({ id, name, arguments: args }, index) => ({
    id: id ?? `call_${index + 1}`,
    type: 'function',
    function: { name, arguments: typeof args === 'string' ? args : JSON.stringify(args) },
  }))
  // Beside native calls, an empty text becomes null.
  return { role: 'assistant', content: text || null, tool_calls: toolCalls }
}

/**
 * A reason in the script wins. Calls written as text end with "stop", since the answer holds no
 * native call.
 */
const finishReasonOf = ({ finishReason, calls, callsAs = 'native' }: ScriptedAnswer) =>
  finishReason ?? (calls?.length && callsAs === 'native' ? 'tool_calls' : 'stop')

const headOf = (answer: ScriptedAnswer, request: ChatRequest, object: string) => ({
  id: 'chatcmpl-1',
  object,
  created: 0,
  model: answer.model ?? request.model,
})

export function wholeCompletion(answer: ScriptedAnswer, request: ChatRequest): string {
  // The script's own fields are spread last below, so they can replace any part at the top level,
  // even the choices.
  const choice = { index: 0, message: messageOfAnswer(answer), finish_reason: finishReasonOf(answer) }
  return JSON.stringify({
    ...headOf(answer, request, 'chat.completion'),
    choices: [choice],
    ...answer.fields,
  })
}

/** The frames of a stream, each with its line breaks. */
export function streamFrames(answer: ScriptedAnswer, request: ChatRequest): string[] {
  // The reason stays null up to the frame that closes the answer, and the empty line ends each
  // event.
  const frame = (delta: object, reason: string | null = null) => {
    const choices = [{ index: 0, delta, finish_reason: reason }]
    return `data: ${JSON.stringify({ ...headOf(answer, request, 'chat.completion.chunk'), choices })}\n\n`
  }
  const message = messageOfAnswer(answer)
  const text = message.content ?? ''
  const { pieceLength = 8 } = answer
  // With the usual length of 8, "Guten Tag" becomes "Guten Ta" and "g"; an empty text gives no
  // piece at all.
  const pieces = Array.from({ length: Math.ceil(text.length / pieceLength) }, (_, index) =>
    text.slice(index * pieceLength, (index + 1) * pieceLength),
  )
  // Each call gets its index, which streamed calls carry, and all of them go out whole in a single
  // frame.
  const calls = message.tool_calls?.map((call, index) => ({ index, ...call }))
  return [
    frame({ role: 'assistant' }),
    ...pieces.map((content) => frame({ content })),
    ...(calls ? [frame({ tool_calls: calls })] : []),
    frame({}, finishReasonOf(answer)),
    'data: [DONE]\n\n',
  ]
}
