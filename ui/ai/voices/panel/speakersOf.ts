import { askWorldJson, createQwenTransport, stoppable, untilStopped } from '@/making/model'
import { labelsOf } from './scriptOf'

const LONGEST_WAIT_MS = 30_000

const TASK = [
  'A text will be read aloud. Some of its lines begin with a label and a colon.',
  'Some labels name who speaks the line: a person, an animal, a character, a part such as "Moderatorin" or "Kind 2".',
  'Others belong to the text and are read aloud with it: headings, steps, ingredients, tips, places, dates.',
  'Answer with JSON alone: {"speakers": [the labels that name who speaks]}.',
].join(' ')

/** Who speaks in a text, in small letters; `unread` are labels, as written, of which nobody could say what they are. */
export async function speakersOf(
  text: string,
  signal: AbortSignal,
): Promise<{ speakers: string[]; unread: string[] }> {
  const { sure, unsure, repeated } = labelsOf(text)
  if (unsure.length === 0) return { speakers: sure, unread: [] }
  const user = `Labels: ${JSON.stringify(unsure)}\n\nText:\n${text.slice(0, 6000)}`
  const wait = AbortSignal.any([AbortSignal.timeout(LONGEST_WAIT_MS), signal])
  const transport = stoppable(createQwenTransport())
  const asked = askWorldJson({ transport, system: TASK, user })
  const answer = (await untilStopped(asked, wait).catch(() => null)) as { speakers?: unknown } | null
  // Nobody waits for a late answer.
  transport.stop()
  const named = Array.isArray(answer?.speakers)
    ? answer.speakers.map((name) => `${name}`.toLowerCase())
    : null
  const found = unsure.filter((label) => (named ?? repeated).includes(label.toLowerCase()))
  return {
    speakers: [...sure, ...found.map((label) => label.toLowerCase())],
    unread: named ? [] : unsure.filter((label) => !found.includes(label)),
  }
}
