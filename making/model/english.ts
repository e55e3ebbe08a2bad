import { withoutThoughts } from '@/common/models'
import { callModel } from './ask'
import { untilStopped } from './stopping'
import { createQwenTransport } from './transport'

const LONGEST_WAIT_MS = 30_000

/** Words that a German sentence can't do without, and English ones don't know. */
const GERMAN =
  /[äöüß]|\b(der|die|das|den|dem|des|ein|eine|einen|einem|einer|und|oder|ist|sind|mit|auf|im|ins|am|zum|zur|vom|bei|beim|für|nicht|sein|seine|ihr|ihre|sich|wird|werden|von|nach|aus|auch|noch)\b/i
/** The same of English ones. */
const ENGLISH = /\b(the|a|of|and|with|without|by|from|on|at|into|is|are|his|their|to)\b/i

/** What has neither, such as "Sonnenuntergang, Strand", the language model tells apart. */
const isPlainEnglish = (text: string) => ENGLISH.test(text) && !GERMAN.test(text)

const TASK = [
  'Translate the description of a picture or film into English.',
  'Say exactly what it says: add nothing, leave nothing out, keep names, numbers and what is English already, be it all of it.',
  'Answer with the translation alone.',
].join(' ')

/**
 * What is sent to models that were taught in English: the whole description as the language model says it, or as it was
 * typed where none answers. Most services understand German; a half translated sentence nobody does.
 */
export async function inEnglish(prompt: string, signal?: AbortSignal): Promise<string> {
  if (!prompt.trim() || isPlainEnglish(prompt)) return prompt
  const wait = AbortSignal.any([AbortSignal.timeout(LONGEST_WAIT_MS), ...(signal ? [signal] : [])])
  let running: string | undefined
  try {
    const transport = createQwenTransport()
    const messages = [
      { role: 'system' as const, content: TASK },
      { role: 'user' as const, content: prompt },
    ]
    const asked = callModel(transport, { messages, temperature: 0, max_tokens: 1000 }, (id) => {
      running = id
    })
    const answer = await untilStopped(asked, wait)
    signal?.throwIfAborted()
    if (!answer && running) transport.cancelBlocking(running)
    const said = answer && withoutThoughts(answer.fullText).trim()
    // A model that chats instead has not translated.
    return said && said.length < 3 * prompt.length + 40 ? said : prompt
  } catch (error) {
    signal?.throwIfAborted()
    console.warn('[generate] The description stays as it was typed:', error)
    return prompt
  }
}
