import { within } from '@/common/async'
import { isRecord } from '@/common/basics'
import type { CastEntity } from '@/common/voices'
import { askWorldJson, createQwenTransport, stoppable, untilStopped } from '@/making/model'
import { labelsOf } from './scriptOf'

const LONGEST_WAIT_MS = 30_000

const TASK = [
  'A text will be read aloud. Some of its lines begin with a label and a colon.',
  'Some labels name who speaks the line: a person, an animal, a character, a part such as "Moderatorin" or "Kind 2".',
  'Others belong to the text and are read aloud with it: headings, steps, ingredients, tips, places, dates.',
  'Answer with JSON alone, one entry for each label that names who speaks: {"speakers": [{"label": the label as it is written, "voice": "female" or "male", "age": "young", "adult" or "old"}]}.',
  'Take voice and age from the label and from the text; leave one out where neither tells.',
].join(' ')

/** Forms of address that say it in every text, whatever a small model answers. */
const ADDRESSES = { female: /^(frau|mrs|ms)\b/i, male: /^(herr|mr)\b/i }

/** Somebody who speaks in a text, whose label is as it is written there. */
export interface Role extends CastEntity {
  label: string
}

/** Who speaks in a text; `unread` are labels, as written, of which nobody could say what they are. */
export async function speakersOf(text: string, signal: AbortSignal) {
  const { labels, sure, repeated } = labelsOf(text)
  if (labels.length === 0) return { roles: [], unread: [] }
  const user = `Labels: ${JSON.stringify(labels)}\n\nText:\n${text.slice(0, 6000)}`
  const wait = within(LONGEST_WAIT_MS, signal)
  const transport = stoppable(createQwenTransport())
  const asked = askWorldJson({ transport, system: TASK, user })
  const answer = (await untilStopped(asked, wait).catch(() => null)) as { speakers?: unknown } | null
  // Nobody waits for a late answer.
  transport.stop()
  // Small models write the label alone.
  const named: { label?: unknown; voice?: unknown; age?: unknown }[] | null = Array.isArray(answer?.speakers)
    ? answer.speakers.map((one: unknown) => (isRecord(one) ? one : { label: one }))
    : null
  const roles = labels.flatMap((label): Role[] => {
    const id = label.toLowerCase()
    const found = named?.find((one) => `${one.label}`.toLowerCase() === id)
    if (!found && !sure.includes(id) && (named || !repeated.includes(id))) return []
    const address = Object.entries(ADDRESSES).find(([, form]) => form.test(label))?.[0]
    const voice = address ?? (found?.voice ? `${found.voice}` : undefined)
    return [
      {
        id,
        label,
        kind: 'character',
        ...(voice && { voice }),
        ...(found?.age ? { voiceAge: `${found.age}` } : {}),
      },
    ]
  })
  const isRead = (label: string) => named || roles.some(({ id }) => id === label.toLowerCase())
  return { roles, unread: labels.filter((label) => !isRead(label)) }
}
