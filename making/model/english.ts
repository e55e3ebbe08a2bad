import { within } from '@/common/async'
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
  'What stands in quotes is written or said in the picture: it stays as it is, letter by letter.',
  'Answer with the translation alone.',
].join(' ')

const QUOTED = /„[^“”"]+[“”"]|“[^“”]+”|"[^"]+"|»[^«»]+«|«[^«»]+»/gu

/** What is to be written or said in a picture, as it was typed, also where the model has translated it. */
function withQuotesOf(prompt: string, english: string): string {
  const wanted = prompt.match(QUOTED) ?? []
  const lost = wanted.filter((one) => !english.includes(one.slice(1, -1)))
  if (lost.length === 0) return english
  const plain = (one: string) => `"${one.slice(1, -1)}"`
  if ((english.match(QUOTED) ?? []).length === wanted.length) {
    let at = 0
    return english.replace(QUOTED, () => plain(wanted[at++]!))
  }
  return `${english} The words in it are, letter by letter: ${lost.map(plain).join(', ')}.`
}

/**
 * For models that were taught in English: all of a description translated, or as it was typed; nobody understands a
 * half of each.
 */
export async function inEnglish(prompt: string, signal?: AbortSignal): Promise<string> {
  if (!prompt.trim() || isPlainEnglish(prompt)) return prompt
  const wait = within(LONGEST_WAIT_MS, signal)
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
    return said && said.length < 3 * prompt.length + 40 ? withQuotesOf(prompt, said) : prompt
  } catch (error) {
    signal?.throwIfAborted()
    console.warn('[generate] The description stays as it was typed:', error)
    return prompt
  }
}
